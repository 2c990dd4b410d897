#include "app/runcontrol/results_popup.h"

#include <QApplication>

#include "app/config/config.h"
#include "app/corrections/corrections.h"
#include "app/gauges/gauges.h"
#include "app/runcontrol/hooks.h"
#include "app/runcontrol/recording.h"
#include "app/runcontrol/run_ratio.h"
#include "app/services/services.h"
#include "app/testfiles/testfiles.h"
#include "app/testsetup/testsetup.h"
#include "engine/data/run_parts.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"

namespace app {

using namespace platform;
using namespace shared;

static int ticksLeft = 0;  // until the popup closes; 0: it stays

// What of the text fits into so many lines.
static QString Cut(QString text, const QFont& font, int width, int lines) {
  const QFontMetrics metrics(font);
  QString result;
  for (; lines > 0 && !text.isEmpty(); --lines) {
    qsizetype length = 1;
    while (length < text.size() && metrics.horizontalAdvance(text.left(length + 1)) < width) ++length;
    const qsizetype blank = length < text.size() ? text.lastIndexOf(' ', length) : -1;
    if (blank > 0) length = blank;
    result += text.left(length) + '\n';
    text = text.mid(length).trimmed();
  }
  return result;
}

// "85.3 / 6500" becomes "85.3 HP @ 6500 rpm".
static QString Peak(const QString& text, const QString& unit) {
  const QString axis = EngineControl->Xname().toLower();
  return QString(text).replace("/", unit + " @") + ' ' + (axis.startsWith('t') ? "s" : axis);
}

static QString Heading(int test) {
  const QString &brand = Tests.Text(test, column::Brand), &model = Tests.Text(test, column::Model);
  if (brand.isEmpty()) return Tests.Text(test, column::Name);
  return model.isEmpty() ? brand : brand + ' ' + model;
}

// The engine slows down with the rollers all the way. With the clutch pressed it goes to its idle speed, or stays at
// its limiter while the bench holds the throttle open.
static bool HasCoastedInGear(int test) {
  const engine::RunParts& parts = EngineControl->Parts(test);
  const int rollers = EngineControl->FindCh(test, CH_ROLLER_M);
  const int engine = EngineControl->FindCh(test, ToLong(TestValue(test, TD_histo_ch)));
  if (!parts.Coasts() || engine < 0 || RecCtrl(CTRL_simulateRPM) != 0) return false;
  const auto turned = [&, ratio = TestValue(test, TD_Ratio)](int at) {  // by the rollers
    return EngineControl->DataMatrix(test, at, rollers) * ratio;
  };
  const float lost = 1 - turned(parts.coastEnd - 1) / turned(parts.end);
  int inGear = 0;
  for (int at = parts.end; at < parts.coastEnd; ++at)
    inGear += std::abs(EngineControl->DataMatrix(test, at, engine) / turned(at) - 1) < lost / 2;
  return inGear > (parts.coastEnd - parts.end) * 0.9;  // a spark may be missed
}

// A few readings tell none: a clamp that lies beside the vehicle may count a spark now and then.
static bool HasEngineSpeed(int test) {
  const int engine = EngineControl->FindCh(test, ToLong(TestValue(test, TD_histo_ch)));
  int balance = 0;
  for (int at = samplesBeforeStart; at < EngineControl->testsize(test); ++at)
    balance += EngineControl->DataMatrix(test, at, engine) > 0 ? 1 : -1;
  return balance > 0;
}

QString NoteOnRun(int test) {
  const bool hasRatio = TestValue(test, TD_Ratio) > unknownRatio;  // else there is no torque either
  if (IsOfVehicle(test) && !hasRatio) return QString(NoRatioYet()).simplified();
  if (IsOfVehicle(test) && IsRpmMeasured() && !HasEngineSpeed(test)) return QString(LastRatioKept()).simplified();
  if (const float told = IsOfVehicle(test) && !IsRpmMeasured() ? OtherRatioTold(test) : 0; told > 0)
    return "By the engine's speed the ratio is " + NumberOrDash(told, 3) + ", not " +
           NumberOrDash(TestValue(test, TD_Ratio), 3) + '.';
  const bool hasLosses = EngineControl->Info(test, EngineControl->FindCh(test, CH_LOSSES_HP), ch_max).toFloat() > 0;
  return hasLosses && HasCoastedInGear(test) ? "Coasted in gear: the losses include the engine's drag." : QString();
}

// Esc closes the results, and F11 previews their report, from every window that was open when they came.
static void TakeResultsKey(int& key, int shift) {
  if (!PopupWindowOpen() || shift != 0 || (key != keys::Escape && key != keys::F11)) return;
  if (QApplication::activeModalWidget()) return;
  const bool isReport = std::exchange(key, 0) == keys::F11;
  if (keys::IsRepeat()) return;
  CloseResultsPopup();
  isReport ? hooks::PrintReport(true) : void(StopDriveCycle());  // Esc stops whatever runs
}

void ShowResultsPopup(int test, const QString& note) {
  if (PopupWindowPct == 0 || ProgramClosing) return;
  auto* window = Get<frmPopup>();
  QLabel* text = window->lblPopup;
  for (QWidget* widget : {static_cast<QWidget*>(window), static_cast<QWidget*>(text)}) {
    BackColour(widget, Config.popup_window_background);
  }
  ForeColour(text, Config.popup_window_forecolor);
  QFont font = text->font();
  if (!LanguageSettings.font.isEmpty()) font.setFamily(LanguageSettings.font);
  text->setFont(font);

  if (!window->isVisible()) {
    if (Config.gauges_always_on_top && IsGaugeFrameOpen()) window->Topmost(true);  // or it would lie behind them
    // The keyboard stays where it is: somebody may be typing already.
    window->setAttribute(Qt::WA_ShowWithoutActivating);
    QList<Form*> open = Forms();
    for (Form* form : open << window) QObject::connect(form, &Form::KeyComes, window, TakeResultsKey);
    QObject::connect(window, &Form::KeyComes, window, [](int& key, int shift) {
      if (key != keys::F5 || shift != 0) return;
      key = 0;
      if (!keys::IsRepeat()) hooks::NextRunState(0);
    });
    const double screen = window->screen()->size().width() * double(twipsPerPixel);
    const double width = std::clamp(screen * PopupWindowPct / 100, std::min(5000.0, screen), screen);
    TwipRect(window, QRectF(TwipRect(window).topLeft(), QSizeF(width, width * 0.7)));
  }
  if (PopupWindowPct > 99) {
    WindowState(window, 2);
    text->setAlignment(Qt::AlignCenter);
  }
  const bool wheelOnly = Config.show_only_whp;
  const QString results = Peak(Tests.Text(test, column::PeakPower), MeasurementUnits.PowerUnitText) + '\n' +
                          (wheelOnly ? Peak(Tests.Text(test, column::PeakAuxTorque), MeasurementUnits.AuxTorqueUnitText)
                                     : Peak(Tests.Text(test, column::PeakTorque), MeasurementUnits.TorqueUnitText));
  text->setText(results);
  window->show();
  window->Resize();  // the letters are as large as there is room for them
  const auto cut = [text](const QString& line) { return Cut(line, text->font(), text->width(), 3); };
  text->setText((cut(Heading(test)) + results + '\n' + cut(note)).trimmed());
  window->Resize();
  window->raise();
  ticksLeft = Config.popup_window_time;
}

void CloseResultsPopup() {
  UnloadSafe(Loaded<frmPopup>());
}

void TickPopupTimer() {
  if (ticksLeft > 0 && --ticksLeft == 0) CloseResultsPopup();
}

}  // namespace app
