/*
 * Pairs window names with an action that brings the window up, the conditions it needs and the
 * window it is reached from. Small builders turn a menu entry, a panel click, a key or a button
 * into such an action, and AllWindows collects the rows. VisitWindow runs one row and hands the
 * window to the caller's work, whether or not the action blocks in a modal loop. A row reached
 * from another window relies on the caller having that window open, so visits are nested.
 */
#include "tests/program/windows/all_windows.h"

#include <QScopedValueRollback>

#include "app/config/link/frm_connecting.h"
#include "app/gauges/frm_gauge.h"
#include "app/runcontrol/frm_semaphore.h"
#include "app/runcontrol/results_popup.h"
#include "app/sequencer/frm_sequencer_status.h"
#include "app/sequencer/sequencer.h"
#include "app/services/windows/frm_text_question.h"

using namespace app;
using platform::Form;
using platform::Get;
using platform::LoadedForm;

namespace {

using Opening = std::function<void(WholeProgram&)>;

// Does nothing while the entry is locked.
Opening ByMenu(const char* entry, const char* window = "frmMain") {
  // The lambda keeps the bare pointers, so both names must live as long as the table, as string
  // literals do.
  return [=](WholeProgram&) { LoadedForm(window)->Find<QAction>(entry)->trigger(); };
}

Opening ByPanel(const char* panel) {
  return [=](WholeProgram& program) { Q_EMIT program.Window().estado->PanelClick(panel); };
}

Opening ByKey(Qt::Key key, Qt::KeyboardModifiers held = {}) {
  return [=](WholeProgram& program) { QTest::keyClick(&program.Window(), key, held); };
}

// from serves twice: the button is looked up in that window, and the row is marked as reached from
// it, so the window must be open by the time the action runs.
WindowWay ByButton(const char* name, const char* from, const char* button, int conditions = WindowWay::Always) {
  return {name, [=](WholeProgram&) { LoadedForm(from)->Find<QAbstractButton>(button)->click(); }, conditions, from};
}

void ByStart(WholeProgram& program) {
  if (IsRecording()) return;  // it would stop the run
  program.Pass(0.6);          // no second press counts sooner
  program.Press(Qt::Key_F5);
}

// ShowModal holds this call until the box is closed, so the work on it is done from the timer in
// VisitWindow.
void AskToSave(WholeProgram&) {
  frmMyMsgbox question;
  question.message = QString(LangText(texts::AskToSaveTest)).replace('%', "Bench_001");
  question.show_yes_to_all = question.show_no_to_all = true;
  question.ShowModal();
}

// Needs at least one shown gauge box, since front() on an empty list is undefined.
void ByGaugeMenu(WholeProgram&) {
  frmGauge* gauges = Get<frmGauge>();
  QTest::mouseClick(gauges->ShownBoxes().front(), Qt::LeftButton);
  gauges->Find<QAction>("mnProperties")->trigger();
}

}  // namespace

const std::vector<WindowWay>& AllWindows() {
  using enum WindowWay::Condition;
  const auto ctrl = Qt::ControlModifier;
  // Built once, on the first call. Conditions are bits that add up: NeedsLink | AlsoInRun is 2 | 4
  // = 6. Rows with an empty action name windows that should come up together with the one they are
  // reached from, so a visit just waits for them. The order counts, as callers go from top to
  // bottom.
  static const std::vector<WindowWay> ways = {
      {"frmExport", ByMenu("mnExportRawData"), NeedsTests},
      {"frmDatabase", ByMenu("mnDatabase")},
      {"frmPrinter", ByMenu("mnPrinterConfig")},
      ByButton("frmPrintColumns", "frmPrinter", "cmdColumns"),

      {"frmRatio", ByMenu("mnRatio")},
      {"frmTQpeak", ByMenu("mnTQpeak")},
      {"frmSpeedCal", ByMenu("mnSpeedCal")},
      {"frmHisto", ByMenu("mnHistograma"), NeedsTests},
      {"frmAverageTests", ByMenu("mnAverage"), NeedsTests},
      {"frmAddChannel", ByMenu("mnAddCalcChannel"), NeedsTests},
      {"frmCompareChTests", ByMenu("mnCompareChTests"), NeedsTests},
      {"frmTestProperties", ByMenu("mnProperties"), NeedsTests},
      {"frmCorrections", ByKey(Qt::Key_C, ctrl | Qt::ShiftModifier), AlsoInRun},

      {"frmConfiguration", ByMenu("mnConfiguracion")},
      {"frmPassword",
       [](WholeProgram& program) {
         // Both values hold while the action runs and go back when the lambda ends, so the rows
         // that follow see the former level and password.
         const QScopedValueRollback operatorOnly(Config.UserLevel, 1);
         const QScopedValueRollback guarded(Config.ConfigurationPassword, QString("secret"));
         ByMenu("mnConfiguracion")(program);
       }},
      {"frmThrottle", ByMenu("mnThrottleConfig")},
      {"frmStepper", ByMenu("mnStepper")},
      {"frmPIDMonitor", ByMenu("mnPIDmonitor"), NeedsLink},
      ByButton("frmPIDmap", "frmPIDMonitor", "cmdPIDmap", NeedsLink),
      {"frmHubMonitor", ByMenu("mnHUBmonitor")},
      {"frmSequencer", ByMenu("mnSequencer"), NeedsLink},
      {"frmRoadSimul", ByMenu("mnRoadSimul")},
      ByButton("frmHelp", "frmRoadSimul", "imgHelp(0)"),
      {"frmLoadCell", ByMenu("mnLoadCell"), NeedsLink},
      {"frmRemotePopup", ByMenu("mnOpenRemote"), NeedsLink | AlsoInRun},

      {"frmWeatherStation", ByPanel("weather"), AlsoInRun},
      {"frmOBDII", ByPanel("OBDII"), AlsoInRun},
      {"frmKLN", ByPanel("KLN"), AlsoInRun},
      {"frmExternalDataSources", ByPanel("CAN"), AlsoInRun},
      {"frmEthernetConfig", ByMenu("mnEthernetConfig")},

      {"frmChannelConf", ByMenu("mnConfigurarCanales")},
      {"frmRealTime", ByMenu("mnOnline")},
      {"frmAlarms", ByMenu("mnAlarms")},
      {"frmAbout", ByMenu("mnAcerca")},
      {"frmScales", ByMenu("manual")},
      {"frmAverageRanges", ByMenu("hp_average")},

      {"frmTools", ByKey(Qt::Key_F1, ctrl), AlsoInRun},
      {"frmPIDConfiguration", ByKey(Qt::Key_F2, ctrl), AlsoInRun},
      {"frmGraphXY", ByKey(Qt::Key_F3, ctrl), AlsoInRun},
      {"frmRampAdvanced", ByKey(Qt::Key_R, ctrl | Qt::ShiftModifier), AlsoInRun},

      {"MDIgauge", ByStart},
      {"frmGauge", [](WholeProgram&) {}, Always, "MDIgauge"},
      {"frmTestData", [](WholeProgram&) {}, Always, "MDIgauge"},
      {"frmBoxProperties", ByGaugeMenu, Always, "MDIgauge"},
      {"frmColorBox", ByMenu("mnBackgroundColour", "frmGauge"), Always, "MDIgauge"},
      ByButton("frmComment", "MDIgauge", "cmdComments"),
      ByButton("frmRatioTool", "MDIgauge", "cmdRatioTool"),

      {"frmLanguage", [](WholeProgram&) { hooks::ChooseLanguage(); }, Unasked},
      {"frmConnecting", [](WholeProgram&) { Get<frmConnecting>()->show(); }, Unasked},
      {"frmMyMsgbox", AskToSave, Unasked},
      {"frmTextQuestion", [](WholeProgram&) { frmTextQuestion({"Test Type"}).ShowModal(); }, Unasked},
      {"frmPopup", [](WholeProgram&) { ShowResultsPopup(0); }, Unasked | NeedsTests},
      {"frmSemaphore", [](WholeProgram&) { Get<frmSemaphore>()->ShowMessage(LightsMode::HiddenGauges); }, Unasked},
      {"frmWarning", [](WholeProgram&) { Get<frmWarning>()->ShowWarning(LangText(texts::RollersNotSynchronised)); },
       Unasked | AlsoInRun},
      {"frmAlarmWarning", [](WholeProgram&) { ShowAlarmWarning(); }, Unasked | AlsoInRun},
      {"frmSequencerStatus", [](WholeProgram&) { ShowFormSafe<frmSequencerStatus>(); }, Unasked},

      {"frmAutoComms", ByMenu("mnAuto")},  // last: it ends the link
  };
  return ways;
}

bool VisitWindow(WholeProgram& program, const WindowWay& way, const std::function<void(Form&)>& work) {
  bool wasThere = false;
  const auto enter = [&] {
    const QPointer<Form> window = LoadedForm(way.name);
    // The flag is shared by the timer and the polling below, so the work is done once at most. It
    // is set before the work starts, because events handled during the work can let the timer tick
    // again.
    if (!window || !window->isVisible() || std::exchange(wasThere, true)) return;
    work(*window);
    // The work may have deleted the window, which empties the QPointer. A form embedded in another
    // window is left open.
    if (window && window->isWindow()) {
      EXPECT_TRUE(window->close()) << way.name << " does not close";
    }
  };
  platform::Timer inModalWindow(20, [&] {
    QWidget* modal = QApplication::activeModalWidget();
    if (modal && modal->objectName() == way.name) enter();
  });
  // Has to run before the action, which for a modal window returns only after that window is
  // closed.
  inModalWindow.start();
  way.open(program);
  // For a window that is not modal this is where the work happens; after a modal one the flag is
  // already set and the wait ends at once.
  WholeProgram::Await([&] { return enter(), wasThere; }, 0.1);
  return wasThere;
}
