// Real vehicles on benches to suit them: however they roll and however long they coast down, the list tells the power
// of the engine, or that it is not known.
#include "app/analysis/analysis.h"
#include "app/runcontrol/results_popup.h"
#include "engine/data/run_parts.h"
#include "shared/channel_fields.h"
#include "tests/program/numbers/kinds_of_run.h"

using namespace app;
using namespace shared;

namespace {

// Tyres roll with the same force at every speed, a gearbox drags the more the faster it turns.
struct RealVehicle {
  const char* name;
  double kW, limiter, kmh;                         // of the engine; its highest speed, and what the rollers have then
  double mass;                                     // kg, as the rollers feel to it
  double tyres, gearbox;                           // N, N per m/s
  double wheel = 0.6;                              // m
  double engineInertia = 0.1, wheelInertia = 1.2;  // kg·m²
  double bearings = 0.2;                           // N·m, of the bench
};

const RealVehicle vehicles[] = {
    {"Moped", 2, 8000, 45, 100, 28, 0.2, 0.43, 0.002, 0.1},
    {"Scooter", 8, 8500, 95, 150, 45, 0.5, 0.5, 0.005, 0.2},
    {"Kart", 20, 13000, 120, 180, 60, 0.5, 0.27, 0.003, 0.05},
    {"CityCar", 45, 6000, 120, 700, 170, 0.6, 0.56},
    {"Car", 80, 6300, 150, 1000, 200, 1.5},
    {"CarOnLightRollers", 80, 6300, 150, 250, 200, 1.5},
    {"Van", 95, 4500, 130, 1200, 290, 1.5, 0.68, 0.25, 2.5},
    {"Diesel", 120, 4700, 170, 1200, 240, 2.5, 0.63, 0.25, 1.5},
    {"SportsCar", 250, 7500, 200, 1500, 260, 2.5, 0.66, 0.15, 2},
    {"StrongMotorcycle", 130, 12000, 200, 350, 70, 1, 0.63, 0.02, 0.6},
    {"RacingCar", 400, 8000, 240, 2000, 300, 3, 0.68, 0.2, 2.5},
    {"HeavyBearings", 60, 6300, 140, 1000, 200, 1, 0.6, 0.1, 1.2, 30},
};

Run RunOf(const RealVehicle& real) {
  constexpr double diameter = 0.5, turns = M_PI / 30;
  Run run{.name = real.name, .bench = {.model = DEVICE_QV6}, .isCorrected = true};
  run.bench.rollers = {
      .inertia = real.mass * diameter * diameter / 4, .diameter = diameter, .drag = real.bearings, .teeth = 60};
  virtualbench::Vehicle& vehicle = run.bench.vehicle;
  const double most = real.kW * 1000 / (real.limiter * turns);
  vehicle.torque.clear();
  for (const auto& [speed, share] : {std::pair{0.1, 0.6}, {0.3, 0.9}, {0.6, 1.25}, {0.9, 1.11}, {1., 0.9}, {1.2, 0.5}})
    vehicle.torque.emplace_back(speed * real.limiter, share * most);
  vehicle.idle = real.limiter * 0.15;
  vehicle.limiter = real.limiter;
  vehicle.roughness = 0;
  vehicle.engineInertia = real.engineInertia;
  vehicle.engineFriction = most * 0.08;
  vehicle.engineFrictionPerRpm = most * 0.08 / real.limiter;
  vehicle.wheelDiameter = real.wheel;
  vehicle.wheelInertia = real.wheelInertia;
  vehicle.efficiency = 1 / vehicle.slip;  // nothing to correct
  vehicle.rolling = real.tyres;
  vehicle.rollingPerSpeed = real.gearbox;
  const double third = real.limiter / (real.kmh / 3.6 / (real.wheel * M_PI) * 60);
  vehicle.gears = {third * 2.6, third * 1.6, third};
  return run;
}

bool LacksEnginePower(int test) {
  return Tests.Text(test, column::PeakPower).contains('(' + NumberOrDash(missingNumber, 0) + ')');
}

class RealVehicles : public testing::TestWithParam<RealVehicle> {};

TEST_P(RealVehicles, ListTheirEnginePowerHoweverLongTheyCoast) {
  const RealVehicle& real = GetParam();
  const struct Run run = RunOf(real);
  NumbersBench program(run);
  const double turns = run.bench.rollers.diameter / real.wheel;
  program.Preset("TestData", "drivetrain_inertia", QString::number(real.wheelInertia * turns * turns));
  program.Preset("TestData", "vehicle_engine_inertia", QString::number(real.engineInertia));
  program.Preset("menu", "drivetrain_corr_enable", "Y");
  program.Preset("menu", "engine_corr_enable", "Y");
  program.Connect();
  program.bench.driver.GetReady();
  program.Pass(8);
  program.Record();
  program.bench.driver.Pull();
  program.Watch([&] { return program.bench.driver.Coasts(); });
  program.Await([&] { return program.bench.driver.Stops(); }, 21);
  NextRunState(0);
  const int end = int(TestValue(0, TD_pos_negative)), size = EngineControl->testsize(0);
  // As if the recording had ended sooner.
  for (const double seconds : {20., 15., 12., 10., 9., 8., 6., 4., 3., 2., 1.}) {
    SCOPED_TRACE(testing::Message() << "coasts for " << seconds << " s");
    const int length = end + int(seconds * 50);
    ASSERT_LE(length, size);
    EngineControl->testsize(0, length);
    RecalculateTests(HPC_ALL, 0);
    const double power = NumbersBench::Listed().enginePower;
    if (seconds < 2)
      EXPECT_TRUE(LacksEnginePower(0));
    else
      EXPECT_NEAR(power, program.truth.enginePower, program.truth.enginePower * 0.02);
  }
}

INSTANTIATE_TEST_SUITE_P(Table, RealVehicles, testing::ValuesIn(vehicles),
                         [](const auto& info) { return std::string(info.param.name); });

TEST(ATestThatWasCut, KeepsItsPowersAndLossesWhenItsTemperatureIsTyped) {
  const struct Run run = RunOf(vehicles[4]);
  NumbersBench program(run);
  program.Connect();
  program.PullInOneGear();
  const NumbersBench::Figures whole = program.Listed();
  const int end = int(TestValue(0, TD_pos_negative));
  const MessageAnswers yes(Answer::Yes);
  for (const auto& [shift, cursor] :
       {std::pair(0, end + 400), {0, end + 150}, {int(platform::keys::WithShift), end / 3}}) {
    SCOPED_TRACE(cursor);
    EngineControl->curPos(cursor);
    CutTestAtCursor(shift);
    for (const char* temperature : {"5", "35"}) {
      StoreProperty(Tests.Id(0), column::Temperature, temperature);
      EXPECT_FALSE(LacksEnginePower(0));
      EXPECT_NEAR(program.Listed().wheelPower, whole.wheelPower, whole.wheelPower * 0.005);
      EXPECT_NEAR(program.Listed().enginePower, whole.enginePower, whole.enginePower * 0.01);
    }
  }
}

TEST(ACoastDownInGear, IsToldAfterTheRun) {
  const struct Run run = RunOf(vehicles[4]);
  NumbersBench program(run);
  program.Connect();
  for (const auto& [isInGear, isThrottleHeld] : {std::pair(true, false), {false, false}, {false, true}}) {
    SCOPED_TRACE(testing::Message() << isInGear << isThrottleHeld);
    Config.OpenThrottle = isThrottleHeld;
    program.Record();
    program.bench.driver.Pull();
    program.Watch([&] { return program.bench.driver.Coasts(); });
    if (isInGear) program.bench.driver.Drive({{.gear = 3}});
    program.Pass(8);
    NextRunState(0);
    EXPECT_FALSE(LacksEnginePower(0));
    const QString popup = platform::Loaded<frmPopup>()->lblPopup->text().simplified();
    for (const QString& told : {program.Window().estado->Text("comment"), popup})
      EXPECT_EQ(told.contains("Coasted in gear: the losses include the engine's drag."), isInGear)
          << told.toStdString();
    CloseResultsPopup();
    program.bench.driver.Stop();
    program.Await([&] { return program.bench.model.Stands(); });
  }
}

// He lifts his foot first, and the rollers pull the engine along until then.
TEST(ACoastDownAfterASteadyTest, CountsFromWhereTheClutchOpens) {
  struct Run run = RunOf(vehicles[4]);
  run.bench = Holding(run.bench);
  run.hasFixedRatio = true;
  NumbersBench program(run);
  program.Connect();
  Config.OpenThrottle = 0;  // the driver has it
  ChooseKind(program, TM_STEADY);
  OpenTestSetup()->TakeSteadyTarget(5000);
  program.bench.driver.Hold();
  NextRunState(0);
  ASSERT_TRUE(program.AwaitState(WM_RECORD, 40));
  program.Pass(8);
  const double power = program.bench.Now().enginePower;
  program.bench.driver.Drive({{.seconds = 1.5, .gear = 3}, {.seconds = 60, .clutchPressed = true}});
  program.Pass(4);
  NextRunState(0);
  EXPECT_FALSE(LacksEnginePower(0));
  EXPECT_NEAR(program.Listed().enginePower, power, power * 0.03);
}

// On heavy rollers the driver may set off once more before anybody ends the recording.
TEST(GasAfterTheCoastDown, CountsForNothing) {
  struct Run run {
    .name = "A car on heavy rollers", .hasFixedRatio = true
  };
  run.bench.rollers.inertia = 24;
  for (auto& point : run.bench.vehicle.torque) point.second *= 4;
  NumbersBench program(run);
  program.Connect();
  program.Record();
  program.bench.driver.Pull();
  program.Watch([&] { return program.bench.driver.Coasts(); });
  program.Pass(60);
  program.bench.driver.Drive({{.throttle = 1, .gear = 3}});
  program.Pass(2.5);
  NextRunState(0);
  RefreshTestResults(false);
  const int peak = EngineControl->Info(0, EngineControl->FindCh(0, CH_POWER), ch_maxAT).toInt();
  EXPECT_LT(peak, EngineControl->Parts(0).end);
}

}  // namespace
