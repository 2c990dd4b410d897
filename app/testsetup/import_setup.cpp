// The next run repeats the conditions of an earlier one.
#include "app/config/config.h"
#include "app/corrections/corrections.h"
#include "app/services/services.h"
#include "app/testfiles/testfiles.h"
#include "app/testsetup/frm_test_data.h"
#include "app/testsetup/gear_ratios.h"
#include "app/testsetup/run_limits.h"
#include "app/testsetup/testsetup.h"
#include "app/testsetup/typed_number.h"
#include "shared/bench.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

namespace app {

using namespace shared;

// "name=value|name=value"; the names in lower case.
static void ForEachDetail(QString text, QChar separator,
                          const std::function<void(const QString& name, const QString& value)>& take) {
  while (!text.isEmpty()) {
    QString value = PopToken(text, '|');
    const QString name = PopToken(value, separator).toLower();
    take(name, value);
  }
}

// A test that had no such limit holds 0 for it.
static void ImportLimit(Limit limit, const QString& value, bool saves) {
  if (ValToInteger(value) < 1) return;
  SetLimitRpm(limit, ValToInteger(value));
  if (saves) SaveAutoStartSettings();
}

static void ImportInertiaDetail(const QString& name, const QString& value) {
  if (name == "steady_inertia_on") Config.steady_inertia_on = ValToInteger(value);
  if (name == "steady_inertia") Config.steady_inertia_rpm = ValToInteger(value);
  if (name == "auto_start") ImportLimit(Limit::Start, value, false);
  if (name == "auto_stop") ImportLimit(Limit::End, value, false);
  if (name == "stop_mode" && TypedNumber(value, SM_STOP_LOWER, SM_STOP_REVERSED)) {
    RecCtrl(CTRL_stopmode, ValToInteger(value));
  }
}

static void ImportRampRate(const QString& value) {
  Config.RampRate = TypedNumber(value, -highestRpm, highestRpm).value_or(Config.RampRate);
}

static void ImportRampDetail(const QString& name, const QString& value) {
  if (name == "ramp_ini") ImportLimit(Limit::Start, value, true);
  if (name == "ramp_end") ImportLimit(Limit::End, value, true);
  if (name == "ramp_time") Config.RampTime = TypedNumber(value, 0, highestRpm).value_or(Config.RampTime);
  if (name == "ramp_rate") ImportRampRate(value);
  if (name == "do_not_hold_at_max_rpm") Config.DoNotHoldAtMaxRpm = ValToInteger(value);
}

// Older tests have only what the unit was set to.
static void ImportUnitDetail(const QString& name, const QString& value) {
  if (name == "min rpm") ImportLimit(Limit::Start, value, true);
  if (name == "ramp rate") ImportRampRate(value);
  if (name != "max rpm") return;
  Config.DoNotHoldAtMaxRpm = ValToInteger(value) < 1;
  ImportLimit(Limit::End, value, true);
}

// A gear gives the engine one speed for each road speed. Other rollers turn at another one then, a hub turns as before.
static float RatioOnThisBench(int test) {
  constexpr float measuredAnew = 0.05F;  // the same rollers, whose diameter was corrected
  const float ratio = TypedNumber(Tests.Text(test, column::Ratio), 0, highestRatio).value_or(0);
  const float diameter = TestDiameter(test), change = diameter > 1 ? MainRollerDiameter() / diameter : 1;
  const bool isHub = Config.DynoType == DT_CAR_HUB2 || Config.DynoType == DT_CAR_HUB4;
  const bool hasOtherRollers = IsOfVehicle(test) && Config.DynoType != DT_ENGINE && !isHub;
  return hasOtherRollers && std::abs(change - 1) > measuredAnew ? std::min(ratio * change, highestRatio) : ratio;
}

static void ImportRun(int test) {
  const auto cell = [test](int column) { return Tests.Text(test, column); };
  if (const auto type = TypedNumber(cell(column::TestMode), TM_INERTIAL, TM_STEPPER)) {
    if (ToInteger(*type) != TM_RAMP) EndReversedRamp();
    Config.TestTypeMode = ToInteger(*type);
  }
  if (const auto source = TypedNumber(cell(column::RatioMode), RM_USE_CLAMP, RM_TEST_RATIO)) {
    RecCtrl(CTRL_RatioMode, *source);
  }
  if (const float ratio = RatioOnThisBench(test); ratio > unknownRatio) {
    RecCtrl(CTRL_fixed_ratio, Bench.GearRatio = ratio);
    SaveDynoProfile();
  }
  ForEachDetail(cell(column::InertiaDetails), '=', ImportInertiaDetail);
  if (cell(column::RampDetails).isEmpty()) {
    ForEachDetail(cell(column::UnitConfiguration), ':', ImportUnitDetail);
  } else {
    ForEachDetail(cell(column::RampDetails), '=', ImportRampDetail);
  }
  if (!Config.KeepLastCoastingData || !TellsLosses(cell(column::Losses))) return;
  QString& losses = Config.LastCoastingData = cell(column::Losses);
  if (!losses.startsWith('K')) losses.prepend(losses.startsWith(' ') ? "K" : "K ");
}

static void ImportVehicle(int test) {
  NextTest& next = Config.CurrentTestHeader;
  next.comment = Tests.Text(test, column::Comments);
  next.brand = Tests.Text(test, column::Brand);
  next.model = Tests.Text(test, column::Model);
  next.customer = Tests.Text(test, column::Customer);
  next.plate = Tests.Text(test, column::Plate);
  next.year = Tests.Text(test, column::Year);
  next.engine_type = ToLong(Tests.Number(test, column::EngineType));
  next.displacement = ToLong(Tests.Number(test, column::Displacement));
  next.tyre_size = Tests.Text(test, column::TyreSize);
  next.weight = float(Tests.Number(test, column::Weight));
  Config.WheelBaseTarget = float(Tests.Number(test, column::WheelBase));
  next.vehicle_engine_inertia = float(Tests.Number(test, column::EngineInertia));
  next.vehicle_customer_email = Tests.Text(test, column::Email);
}

static void ImportCorrections(int test) {
  Config.transmission_correction = float(Tests.Number(test, column::TransmissionCorrection));
  Config.CurrentTestHeader.drivetrain_inertia = float(Tests.Number(test, column::DrivetrainInertia));
  Config.drivetrain_corr_enable = Tests.Text(test, column::DrivetrainCorrected) == "Y";
  Config.engine_corr_enable = Tests.Text(test, column::EngineCorrected) == "Y";
  RecCtrl(CTRL_disable_cell_coasting, float(Tests.Number(test, column::CellCoasting)));
}

static void ImportDriveMode(int test) {
  const auto stored = TypedNumber(Tests.Text(test, column::DriveMode), WD_FRONT, WD_HUB4_AWD);
  if (!stored || !OffersDriveMode(int(*stored)) || GetUnitParameter(CMD_DRIVE_MODE) == *stored) return;
  int mode = int(*stored);
  SetDriveMode(MainWindow.window, mode);
}

void ImportTestSetup(int test) {
  const TestId id = Tests.Id(test);
  if (id == TestId::None) return;
  const HoldOffRuns untilDone;
  ImportDriveMode(test);  // first, for the ratio depends on the rollers in use; events run
  if (test = Tests.IndexOf(id); test < 0) return;
  Config.correction = Tests.Text(test, column::CorrectionStandard);
  ImportRun(test);
  ImportVehicle(test);
  if (Config.import_test_corrections) ImportCorrections(test);
  if (auto* window = platform::Loaded<frmTestData>()) window->LoadAll();
  SelTest();
}

}  // namespace app
