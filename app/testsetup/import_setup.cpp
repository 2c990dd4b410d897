// The next run repeats the conditions of an earlier one.
#include <optional>

#include "app/config/config.h"
#include "app/corrections/corrections.h"
#include "app/services/services.h"
#include "app/testfiles/testfiles.h"
#include "app/testsetup/frm_test_data.h"
#include "app/testsetup/gear_ratios.h"
#include "app/testsetup/run_limits.h"
#include "app/testsetup/testsetup.h"
#include "shared/bench.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

namespace app {

using namespace shared;

// What a test does not tell, or what can not be, stays as it is.
template <class T>
static void Take(T& setting, const QString& text, const Plausible& range) {
  if (const auto value = TypedNumber(text, range)) setting = T(*value);
}

// "name=value|name=value"; the names in lower case.
static void ForEachDetail(QString text, QChar separator,
                          const std::function<void(const QString& name, const QString& value)>& take) {
  while (!text.isEmpty()) {
    QString value = PopToken(text, '|');
    const QString name = PopToken(value, separator).toLower();
    take(name, value);
  }
}

constexpr Plausible onOrOff{0, 1}, anyRate{-highestRpm, highestRpm};

// A test that had no such limit holds 0 for it.
static void ImportLimit(Limit limit, const QString& value, bool saves) {
  const auto rpm = TypedNumber(value, HeldSpeeds());
  if (!rpm) return;
  SetLimitRpm(limit, std::floor(*rpm));
  if (saves) SaveAutoStartSettings();
}

static void ImportInertiaDetail(const QString& name, const QString& value) {
  if (name == "steady_inertia_on") Take(Config.steady_inertia_on, value, onOrOff);
  if (name == "steady_inertia") Take(Config.steady_inertia_rpm, value, HeldSpeeds());
  if (name == "auto_start") ImportLimit(Limit::Start, value, false);
  if (name == "auto_stop") ImportLimit(Limit::End, value, false);
  if (name == "stop_mode" && TypedNumber(value, {SM_STOP_LOWER, SM_STOP_REVERSED})) {
    RecCtrl(CTRL_stopmode, ValToInteger(value));
  }
}

static void ImportRampDetail(const QString& name, const QString& value) {
  if (name == "ramp_ini") ImportLimit(Limit::Start, value, true);
  if (name == "ramp_end") ImportLimit(Limit::End, value, true);
  if (name == "ramp_time") Take(Config.RampTime, value, {0, highestRpm});
  if (name == "ramp_rate") Take(Config.RampRate, value, anyRate);
  if (name == "do_not_hold_at_max_rpm") Take(Config.DoNotHoldAtMaxRpm, value, onOrOff);
}

// Older tests tell only the unit's parameters of their ramp.
static void ImportUnitDetail(const QString& name, const QString& value) {
  if (name == "min rpm") ImportLimit(Limit::Start, value, true);
  if (name == "ramp rate") Take(Config.RampRate, value, anyRate);
  if (name != "max rpm") return;
  Config.DoNotHoldAtMaxRpm = ValToInteger(value) < 1;
  ImportLimit(Limit::End, value, true);
}

// A steady phase before a pull has marked it as a ramp, but the unit followed none. Of a ramp the details may tell such
// a phase too: that of the last pull.
static bool IsPullAfterSteadyPhase(int test) {
  bool hadPhase = false, hadRamp = true;
  ForEachDetail(Tests.Text(test, column::InertiaDetails), '=', [&](const QString& name, const QString& value) {
    if (name == "steady_inertia_on") hadPhase = ValToInteger(value) != 0;
  });
  ForEachDetail(Tests.Text(test, column::UnitConfiguration), ':', [&](const QString& name, const QString& value) {
    if (name == "mode") hadRamp = ValToInteger(value) == TM_RAMP;
  });
  return hadPhase && !hadRamp;
}

static std::optional<int> TypeOfRun(int test) {
  const auto type = TypedNumber(Tests.Text(test, column::TestMode), {TM_INERTIAL, TM_END - 1});
  if (!type || *type == float(TM_UNKNOWN)) return {};
  return ToInteger(*type) == TM_RAMP && IsPullAfterSteadyPhase(test) ? int(TM_INERTIAL) : ToInteger(*type);
}

// mm, of what the ratio was measured to: rollers, or on hubs the wheels. 0 where nobody has told the tyre.
static float DiameterOfRun(int test) {
  const int bench = int(TestValue(test, TD_dyno_type));
  const bool wasOnHubs = bench == DT_CAR_HUB2 || bench == DT_CAR_HUB4;
  return wasOnHubs ? float(Tests.Number(test, column::TyreDiameter)) : TestDiameter(test);
}

// The ratio is that of engine to rollers: on rollers of another diameter the same gear has another one, and on hubs.
static float RatioOnThisBench(int test) {
  constexpr float measuredAnew = 0.05F;  // the same rollers, whose diameter was corrected
  const float ratio = TypedNumber(Tests.Text(test, column::Ratio), {0, highestRatio}).value_or(0);
  const float before = DiameterOfRun(test), now = IsHubBench() ? TyreOnHubs() : MainRollerDiameter();
  const float change = before > 1 && now > 1 ? now / before : 1;
  const bool hasOtherRollers = IsOfVehicle(test) && Config.DynoType != DT_ENGINE;
  return hasOtherRollers && std::abs(change - 1) > measuredAnew ? std::min(ratio * change, highestRatio) : ratio;
}

static void ImportRun(int test) {
  const auto cell = [test](int column) { return Tests.Text(test, column); };
  if (const std::optional<int> type = TypeOfRun(test)) {
    if (*type != TM_RAMP) EndReversedRamp();
    SetTestType(*type);
  }
  if (const auto source = TypedNumber(cell(column::RatioMode), {RM_USE_CLAMP, RM_TEST_RATIO})) {
    RecCtrl(CTRL_RatioMode, *source);
  }
  if (const float ratio = RatioOnThisBench(test); ratio > unknownRatio) {
    SendUnitParameter(CMD_RATIO, ratio);
    SaveDynoProfile();
  }
  ForEachDetail(cell(column::InertiaDetails), '=', ImportInertiaDetail);
  if (Config.steady_inertia_on) Config.inertial_auto_start = 0;  // they exclude each other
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
  const auto cell = [test](int column) { return Tests.Text(test, column); };
  NextTest& next = Config.CurrentTestHeader;
  next.comment = WithoutStepResults(cell(column::Comments));
  next.brand = cell(column::Brand);
  next.model = cell(column::Model);
  next.customer = cell(column::Customer);
  next.plate = cell(column::Plate);
  next.year = cell(column::Year);
  next.tyre_size = cell(column::TyreSize);
  const auto tyre = TypedNumber(cell(column::TyreDiameter), tyreDiameterLimits);  // of this vehicle: none is none
  next.tyre_diameter = tyre ? float(*tyre) : TyreDiameter(next.tyre_size);
  next.vehicle_customer_email = cell(column::Email);
  Take(next.engine_type, cell(column::EngineType), {0, 5});
  Take(next.displacement, cell(column::Displacement), {-1, 1e6});
  Take(next.weight, cell(column::Weight), weightLimits);
  Take(Config.WheelBaseTarget, cell(column::WheelBase), wheelBaseLimits);
  Take(next.vehicle_engine_inertia, cell(column::EngineInertia), engineInertiaLimits);
}

static void ImportCorrections(int test) {
  const auto cell = [test](int column) { return Tests.Text(test, column); };
  Take(Config.transmission_correction, cell(column::TransmissionCorrection), transmissionLimits);
  Take(Config.CurrentTestHeader.drivetrain_inertia, cell(column::DrivetrainInertia), engineInertiaLimits);
  Config.drivetrain_corr_enable = cell(column::DrivetrainCorrected) == "Y";
  Config.engine_corr_enable = cell(column::EngineCorrected) == "Y";
  if (const auto isOff = TypedNumber(cell(column::CellCoasting), onOrOff)) RecCtrl(CTRL_disable_cell_coasting, *isOff);
}

static void ImportDriveMode(int test) {
  const auto stored = TypedNumber(Tests.Text(test, column::DriveMode), {WD_FRONT, WD_HUB4_AWD});
  if (!stored || !OffersDriveMode(int(*stored)) || GetUnitParameter(CMD_DRIVE_MODE) == *stored) return;
  int mode = int(*stored);
  SetDriveMode(MainWindow.window, mode);
}

void ImportTestSetup(int test) {
  const TestId id = Tests.Id(test);
  if (id == TestId::None || !IsBenchFreeFor("another set-up")) return;
  const HoldOffRuns untilDone;
  ImportDriveMode(test);  // first, for the ratio depends on the rollers in use; events run
  if (test = Tests.IndexOf(id); test < 0) return;
  ImportVehicle(test);
  ApplyLiveTestDiameters();  // by which the engine works out the limits of the run
  ImportRun(test);
  NoteImportedRatio(RatioOnThisBench(test));
  if (TestValue(test, TD_Recalculable) != 0) {  // an average has its corrections in its samples
    const QString& standard = Tests.Text(test, column::CorrectionStandard);
    if (IsCorrectionStandard(standard)) Config.correction = standard;
    if (Config.import_test_corrections) ImportCorrections(test);
  }
  if (auto* window = platform::Loaded<frmTestData>()) window->LoadAll();
  SelTest();
}

}  // namespace app
