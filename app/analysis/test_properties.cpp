#include "app/analysis/test_properties.h"

#include <QRegularExpression>

#include "app/analysis/tool_windows.h"
#include "app/config/config.h"
#include "shared/test_fields.h"

namespace app {

using namespace shared;

namespace {

constexpr int noItem = -1;
constexpr double absurd = 1e6;

// A column that holds a number.
struct NumberProperty {
  int column, item;
  enum { AsTyped, AsNumber, OneDecimal, AsInEngine } cell;
  double least = 0, most = absurd;
};
using P = NumberProperty;
constexpr NumberProperty numberProperties[] = {
    {column::Displacement, noItem, P::AsNumber, -1},  // -1 is none
    {column::EngineInertia, TD_EngineInertia, P::AsNumber},
    {column::DrivetrainInertia, noItem, P::AsNumber},
    {column::TransmissionCorrection, TD_TransCorr, P::AsTyped, 0, 30},
    {column::AwdLinkCorrection, TD_AWDLinkCorr, P::AsTyped, -absurd},
    {column::Ratio, TD_Ratio, P::AsTyped, 0, 250},
    {column::Temperature, noItem, P::AsTyped, -absurd},
    {column::ShownTemperature, noItem, P::OneDecimal, -absurd},
    {column::Humidity, noItem, P::AsTyped},
    {column::Pressure, noItem, P::AsTyped},
    {column::ShownPressure, noItem, P::OneDecimal},
    {column::CorrectionFactor, noItem, P::AsTyped},
    {column::AirDensity, TD_AirDensity, P::AsTyped},
    {column::UpdateLosses, TD_UpdateLossesByComp, P::AsTyped, 0, 127},
    {column::TimeOffset, TD_TimeOffset, P::AsInEngine, -absurd},
    {column::Weight, noItem, P::OneDecimal},
    {column::TyreDiameter, TD_WheelDiameter, P::AsInEngine},
    {column::Diameter1, noItem, P::AsTyped},
    {column::Diameter1 + 1, noItem, P::AsTyped},
    {column::ClutchFilter, TD_ClutchFilter, P::AsInEngine, 0, 3},
    {column::EnhancedFilter, TD_EnhancedFilter, P::AsInEngine, 0, 1},
    {column::Inertia1, TD_Inertia1, P::AsInEngine},
    {column::Inertia1 + 1, TD_Inertia2, P::AsInEngine},
    {column::Inertia1 + 2, TD_Inertia3, P::AsInEngine},
    {column::Inertia1 + 3, TD_Inertia4, P::AsInEngine},
    {column::Slip, TD_Slip_Comp, P::AsNumber},
    {column::SlipCompensation, TD_Slip_Comp, P::AsInEngine},
    {column::UnitModel, TD_QVx_device, P::AsTyped, 0, 127},
    {column::TestMode, TD_Test_Mode, P::AsTyped, 0, 127},
    {column::AwdMode, TD_AWD_mode, P::AsTyped, 0, 127},
    {column::DriveMode, TD_transmission, P::AsTyped, 0, 127},
    {column::PolynomCoasting, TD_UsePolynomCoast, P::AsTyped, 0, 127},
    {column::PolynomPower, TD_UsePolynomHP, P::AsTyped, 0, 127},
    {column::RollerFilter, TD_RollerFilter, P::AsTyped, 0, 200},
    {column::HighFilter, TD_HFfilter, P::AsTyped, 0, 20},
    {column::LowPassFilter, TD_LPfilter, P::AsTyped, 0, 200},
    {column::CellCoasting, TD_disable_cell_coast, P::AsTyped, 0, 127},
    {column::BrakedCoasting, TD_braked_coasting_val, P::AsTyped, 0, 100},
    {column::AddLosses, TD_add_losses_test, P::AsTyped, 0, 127},
};

void StoreNumber(int test, const NumberProperty& property, QString text) {
  const double typed = TextValue(text), number = std::clamp(typed, property.least, property.most);
  if (property.item != noItem) EngineControl->Test(test, property.item, number);
  if (number != typed || property.cell == P::AsNumber) text = PlainNumber(number);
  if (property.cell == P::OneDecimal) text = FormatDecimals(number, 1);
  if (property.cell == P::AsInEngine) text = PlainNumber(TestValue(test, property.item));
  Tests.Text(test, property.column, text);
}

// The next test starts from the weather of a run today. Without its factor the test works that out anew.
void NormaliseWeather(int test) {
  const auto number = [test](int column) { return float(Tests.Number(test, column)); };
  Weather weather{number(column::Temperature), number(column::Pressure), number(column::Humidity)};
  ClampWeatherInputs(weather);
  Tests.Text(test, column::Temperature, FormatDecimals(weather.temperature, 1));
  Tests.Text(test, column::Pressure, FormatDecimals(weather.pressure, 0));
  Tests.Text(test, column::Humidity, FormatDecimals(weather.humidity, 1));
  Tests.Text(test, column::CorrectionFactor, {});
  if (!Tests.Is(test, TestList::Recorded)) return;
  NextTest& next = Config.CurrentTestHeader;
  next.temperature = weather.temperature;
  next.pressure = weather.pressure;
  next.humidity = weather.humidity;
}

// What hangs on a number that was stored.
void FollowNumber(int test, int col, double typed) {
  const Units& units = MeasurementUnits;
  if (col == column::TransmissionCorrection && typed <= 0) {
    Tests.Text(test, col, "0");
    if (Tests.Text(test, column::CompensationTable).contains(';')) ApplyVariableCompensation(test);
  }
  if (col == column::AwdLinkCorrection) EngineControl->Test(test, TD_rollers_array, 0);
  if (col == column::CorrectionFactor && typed <= 0) Tests.Text(test, col, {});
  if (col == column::ShownTemperature) {
    const double celsius = (Tests.Number(test, col) - units.temperatureOffset) / units.temperatureFactor;
    Tests.Text(test, column::Temperature, FormatDecimals(celsius, 1));
  }
  if (col == column::ShownPressure) {
    Tests.Text(test, column::Pressure, FormatDecimals(std::clamp(typed, 0., absurd) / units.pressureFactor, 1));
  }
  if (col >= column::Temperature && col <= column::ShownPressure) NormaliseWeather(test);
}

// Answers whether the power is to be calculated anew.
bool StoreCell(int test, int col, const QString& text) {
  const auto number = std::ranges::find(numberProperties, col, &NumberProperty::column);
  if (number != std::end(numberProperties)) {
    StoreNumber(test, *number, text);
    FollowNumber(test, col, TextValue(text));
    return col != column::TimeOffset;
  }
  switch (col) {
    case column::Name:
      NameTest(test, text);
      Tests.Text(test, column::Mark, "r");
      break;
    case column::EngineCorrected:
      EngineControl->Test(test, TD_Enable_EngInertia, text == "Y" ? 1 : 0);
      [[fallthrough]];
    case column::DrivetrainCorrected:
      Tests.Text(test, col, text == "Y" ? "Y" : "N");
      return true;
    case column::CompensationTable:
      return false;
    case column::CorrectionStandard:
      NormaliseWeather(test);
      break;
    case column::Comments:
      SetTestComments(test, text);
      return false;
    case column::Kind:
      if (text.startsWith('E', Qt::CaseInsensitive)) Tests.Text(test, col, "engine");
      if (text.startsWith('V', Qt::CaseInsensitive)) Tests.Text(test, col, "vehicle");
      return false;
    case column::SlipTable:
      ParseSlipTable(test, text);
      break;
    case column::Losses:
      ParseLossesData(test, text);
      break;
  }
  Tests.Text(test, col, text);
  return col == column::SlipTable || col == column::Losses;
}

// Saved once, with its new results.
void ShowEditedTest(TestId id, bool recalculate) {
  const HoldAutomaticSaves untilCalculated;
  MarkTestEdited(Tests.IndexOf(id));
  hooks::UpdateAll(recalculate ? HPC_ALL : HPC_NONE, Tests.IndexOf(id));
  const int test = Tests.IndexOf(id);
  if (test >= 0 && IsAutoSaveOrManagedFolders() && !Tests.Is(test, TestList::Damaged)) SaveTestByItself(test);
}

}  // namespace

bool CanEdit(TestId id, int column) {
  const int test = Tests.IndexOf(id);
  return EngineControl && test >= 0 && !Tests.IsReadOnly(test, column) && !(test == 0 && TestIsRecording());
}

void StoreProperty(TestId id, int col, const QString& typed) {
  // Each value is one line of the test's file.
  static const QRegularExpression controlCharacters("[\\x00-\\x1F]+");
  QString text = col == column::Comments ? EncodeCommentText(typed) : typed;
  text.replace(controlCharacters, " ");
  const bool isNumber = std::ranges::find(numberProperties, col, &NumberProperty::column) != std::end(numberProperties);
  if (isNumber || col == column::SlipTable || col == column::Losses) text.replace(',', '.');
  if (col == column::Name) {
    SanitizeFileName(text);
    if (Config.CurrentTestHeader.use_upper_case) text = text.toUpper();
    if (text.trimmed().isEmpty()) return;
  }
  if (!CanEdit(id, col)) return;
  if (col == column::Ratio && TextValue(text) <= 0) return TakeRatioFromHistogram(id);
  ShowEditedTest(id, StoreCell(Tests.IndexOf(id), col, text));
}

void TakeRatioFromHistogram(TestId id) {
  if (!CanEdit(id, column::Ratio)) return;
  const int test = Tests.IndexOf(id);
  if (EngineControl->GetHisto(test) <= 0) EngineControl->HPcalculate(test, HPC_ALL);  // a file holds no histogram
  const float ratio = EngineControl->GetHisto(test);
  if (ratio <= 0) return ShowMessage("This test has no engine RPM to take the ratio from.", MessageIcon::Warning);
  // As if it were typed: the exports and the engine's inertia go by the engine's ratio, not by the list's.
  ShowEditedTest(id, StoreCell(test, column::Ratio, FormatDecimals(ratio, 2)));
}

}  // namespace app
