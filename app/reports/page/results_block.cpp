// The strip below the chart: peaks, weather and origin of one test, or of two side by side.
#include <map>

#include "app/channels/channels.h"
#include "app/config/config.h"
#include "app/reports/page/report_page.h"
#include "app/services/services.h"
#include "app/testfiles/testfiles.h"
#include "platform/places.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"
#include "shared/rec_ctrl.h"

namespace app {

using namespace shared;

namespace {

class ResultsOfTest {
 public:
  ResultsOfTest(ReportPage& page, int test, double left) : page(page), test(test), left(left) {
    page.sheet.foreColour = DarkenColour(DarkenColour(CurveColour(CH_POWER)));
  }

  void Peaks() {
    const int engineKey = EnginePowerKey(test);
    const int atEngine = PeakPosition(test, Channel(engineKey));
    const bool isEngineKnown = IsEnginePowerKnown(test);
    const auto whereEngineIsStrongest = [&](int key, float watts, const QString& speed) {
      isEngineKnown ? Power(key, watts, speed) : page.PrintAt(valueX, missingValue);
    };
    if (Config.show_engine_hp_chart) {
      Begin(LangText(texts::EnginePower), true, CurveColour(CH_ENGINE_HP));
      whereEngineIsStrongest(engineKey, Maximum(engineKey), XValueText(atEngine));
      if (Config.show_wheel_hp_chart) {
        Begin('*' + WheelPowerLabel(test) + " (eng) ", false, PrintColour(CurveColour(CH_POWER)));
        whereEngineIsStrongest(CH_POWER, Sample(CH_POWER, atEngine), '(' + XValueText(atEngine) + ')');
      }
    }
    if (Config.show_tq_chart) Torque(LangText(texts::TorqueOfResults), CH_TORQUE, MeasurementUnits.TorqueUnitText);
    if (Config.show_aux_tq_chart) {
      static const std::map<int, int> labels = {{AT_ROLLER, texts::RollerTorque},
                                                {AT_WHEEL_FORCE, texts::WheelForce},
                                                {AT_UNCORRECTED, texts::UncorrectedTorque}};
      const auto label = labels.find(AuxTorqueMode());
      Torque(label == labels.end() ? QString() : LangText(label->second), CH_AUX_TQ,
             MeasurementUnits.AuxTorqueUnitText);
    }
    if (Config.show_wheel_hp_chart || (Config.show_engine_hp_chart && !isEngineKnown)) {
      const int at = PeakPosition(test, Channel(CH_POWER));
      Begin(WheelPowerLabel(test) + " (pk) ", true, PrintColour(CurveColour(CH_POWER)));
      Power(CH_POWER, Sample(CH_POWER, at), XValueText(at));
    }
    if (Config.show_losses_chart) {
      Begin(LangText(texts::EngineLosses) + " (eng) ", false, PrintColour(CurveColour(CH_LOSSES_HP)));
      if (Maximum(CH_LOSSES_HP) > 0)
        Power(CH_LOSSES_HP, Sample(CH_LOSSES_HP, atEngine), '(' + XValueText(atEngine) + " )");
      else
        page.PrintAt(valueX, missingValue);  // nobody let it coast down
    }
    page.sheet.fontBold = false;
    if (!Config.report_show_hp_kw) Line(LangText(texts::Power), PowerUnitName());
  }

  void Weather() {
    const auto measured = [this](int cell, const QString& unit) {
      return Cell(cell).isEmpty() ? missingValue : Cell(cell) + ' ' + unit;
    };
    Line(LangText(texts::AirTemperature), measured(column::ShownTemperature, MeasurementUnits.TemperatureUnitText));
    Line(LangText(texts::Humidity), measured(column::Humidity, "%"));
    Line(LangText(texts::AirPressure), measured(column::ShownPressure, MeasurementUnits.PressureUnitText));
    Line(LangText(texts::CorrectionType), Cell(column::CorrectionStandard));
    page.sheet.fontBold = true;
    Line(LangText(texts::CorrectionFactor), Cell(column::CorrectionFactor));
    page.sheet.fontBold = false;
  }

  void Origin() {
    Line(platform::ProgramName() + " SW", Cell(column::ProgramVersion) + " (" + Cell(column::ProgramDate) + ')');
    Line(LangText(texts::Ratio),
         Cell(column::Ratio).isEmpty() ? missingValue : NumberOrDash(Tests.Number(test, column::Ratio), 3));
  }

 private:
  int Channel(int key) const { return EngineControl->FindCh(test, key); }
  QString Cell(int number) const { return Tests.Text(test, number).trimmed(); }
  int CurveColour(int key) const { return int(ChannelColour(EngineControl->TestCount() - 1 - test, key)); }
  float Maximum(int key) const { return EngineControl->Info(test, Channel(key), ch_max).toFloat(); }
  float Sample(int key, int position) const { return EngineControl->DataMatrix(test, position, Channel(key)); }
  QString XValueText(int position) const {
    return NumberOrDash(Sample(CH_ROLLER_M, position) * EngineControl->Xratio(test), KeyDecimals(CH_CALC_RPM)) + ' ' +
           LangText(texts::Rpm);
  }

  void Line(const QString& label, const QString& value) {
    page.WriteAt(left, label);
    page.PrintAt(valueX, value);
  }

  void Begin(const QString& label, bool bold, int colour) {
    page.sheet.fontBold = bold;
    if (Config.report_colorful_text) page.sheet.foreColour = TextColour(colour);
    page.WriteAt(left, label);
  }

  void Power(int key, float watts, const QString& speed) {
    if (Channel(key) < 0) return page.PrintAt(valueX, missingValue);
    const int decimals = KeyDecimals(CH_POWER);
    if (Config.report_show_hp_kw) {
      const double correction = Tests.Number(test, column::CorrectionFactor);
      const double hp = watts * (correction != 0 ? correction : 1) / 745;
      page.WriteAt(valueX, NumberOrDash(hp, decimals) + " HP");
      page.WriteAt(valueX + 0.1 * page.DrawWidth, NumberOrDash(hp * 0.745, decimals) + " KW");
    } else {
      page.WriteAt(valueX, NumberOrDash(UnitOf(test, Channel(key)).Shown(watts), decimals) + ' ' +
                               MeasurementUnits.PowerUnitText);
    }
    page.PrintAt(speedX, speed);
  }

  void Torque(const QString& label, int key, const QString& unit) {
    Begin(label, true, PrintColour(CurveColour(key)));
    if (Channel(key) < 0) return page.PrintAt(valueX, missingValue);
    page.WriteAt(valueX, NumberOrDash(UnitOf(test, Channel(key)).Shown(Maximum(key)), KeyDecimals(key)) + ' ' + unit);
    page.PrintAt(speedX, XValueText(PeakPosition(test, Channel(key))));
  }

  ReportPage& page;
  const int test;
  const double left, valueX = left + 0.187 * page.DrawWidth;
  const double speedX = valueX + (Config.report_show_hp_kw ? 0.2 : 0.128) * page.DrawWidth;
};

}  // namespace

void PrintResultsBlock(ReportPage& page, int test) {
  platform::Sheet& sheet = page.sheet;
  constexpr int mostLines = 14;  // they must fit in a font with tall lines too
  sheet.fontSize *= std::min(1.0, (page.TableReserve - 6 * page.padding) / (mostLines * sheet.TextHeight()));
  const double middle = ToLong(page.PageWidth / 2);
  double top = page.DrawHeight - page.TableReserve;
  sheet.foreColour = 0;
  sheet.Line(middle, top, middle, page.DrawHeight);
  for (const auto band : {&ResultsOfTest::Peaks, &ResultsOfTest::Weather, &ResultsOfTest::Origin}) {
    sheet.foreColour = 0;
    sheet.Line(page.LeftMargin / 2, top, page.DrawWidth, top);
    double left = ToLong(0.017 * page.DrawWidth), bottom = top;
    for (const int shown : TestsOfBlocks(test)) {
      sheet.currentY = top + page.padding;
      (ResultsOfTest(page, shown, left).*band)();
      bottom = std::max(bottom, sheet.currentY);  // one may have more lines than the other
      left = middle + 2 * page.padding;
    }
    top = bottom + page.padding;
  }
}

}  // namespace app
