// Ramps and load cells that go the other way round.
#include "tests/program/numbers/kinds_of_run.h"

using namespace app;
using namespace shared;

namespace {

const Run ramp = {.name = "",
                  .bench = Holding(Unlike(DEVICE_QV6)),
                  .settings = {{"enables", "enable_inverted_tests", "1"}},
                  .hasFixedRatio = true};

// Its fastest sample is one of the first: the run ends where the vehicle no longer pulls.
TEST(ReversedRamp, ListsTheTorqueThatItReachesAtItsEnd) {
  NumbersBench program(ramp);
  program.Connect();
  ChooseKind(program, TM_RAMP);
  auto& setup = *platform::Loaded<frmTestData>();
  hands::Reach<QAbstractButton>(setup, "optTimeRate(1)")->click();
  hands::Reach<QAbstractButton>(setup, "optStopMode(2)")->click();
  RecCtrl(CTRL_auto_rpm_ini, 5500);
  RecCtrl(CTRL_auto_rpm_end, 3000);
  program.bench.driver.Hold();
  NextRunState(0);
  ASSERT_TRUE(program.AwaitState(WM_RECORD, 60));
  program.Pass(1);
  double torque = 0;  // N·m, that leaves the gearbox for each one of the engine
  program.Watch([&] {
    const virtualbench::Truth now = program.bench.Now();
    torque = std::max(torque, now.enginePower / (now.engineRpm * M_PI / 30) * program.bench.model.vehicle.efficiency);
    return now.engineRpm < 3300 || !IsRecording();
  });
  const int end = TestValue(0, TD_PosRecord);
  program.bench.driver.Coast();
  program.Await([&] { return program.bench.driver.Stops() || !IsRecording(); });
  if (IsRecording()) NextRunState(0);
  const NumbersBench::Figures shown = NumbersBench::Listed();
  EXPECT_NEAR(shown.wheelPower, program.truth.wheelPower, program.truth.wheelPower * 0.02);
  // With the losses of the coast-down, and what engine and wheels give back as they become slower.
  EXPECT_NEAR(shown.torque, torque, torque * 0.04);
  EXPECT_NEAR(TestValue(0, TD_pos_negative), end, 25);
}

TEST(ReversedCells, OfASteadyTestAreInvertedWhenTheOperatorAgrees) {
  const struct Run axle = {.name = "", .bench = Holding(Unlike(DEVICE_QV6)), .hasFixedRatio = true};
  struct Run hubs = {.name = "", .bench = Holding(Unlike(DEVICE_QV6, 0.6)), .type = DT_CAR_HUB4, .drive = WD_HUB4_AWD};
  hubs.hasFixedRatio = true;
  for (const auto& [onEach, cell] : {std::tuple(&axle, 0), {&hubs, 0}, {&hubs, 3}}) {
    SCOPED_TRACE(testing::Message() << onEach->drive << " " << cell);
    struct Run steady = *onEach;
    (cell ? steady.bench.otherSets[size_t(cell - 1)] : steady.bench.rollers).cellFactor *= -1;
    NumbersBench program(steady);
    const MessageAnswers agrees(Answer::Yes);
    program.Connect();
    ChooseKind(program, TM_STEADY);
    OpenTestSetup()->TakeSteadyTarget(4000);
    program.bench.driver.Hold();
    NextRunState(0);
    ASSERT_TRUE(program.AwaitState(WM_RECORD, 60));
    program.Pass(2);
    const double end = platform::Now() + 5;
    program.Watch([&] { return platform::Now() >= end; });
    NextRunState(0);
    EXPECT_EQ(agrees.shown.size(), 1u);
    EXPECT_NEAR(NumbersBench::Listed().wheelPower, program.truth.wheelPower, program.truth.wheelPower * 0.02);
  }
}

TEST(ReversedCells, AreFoundInAnInertialRunThatWasBraked) {
  struct Run braked = {.name = "", .bench = Unlike(DEVICE_QV6)};
  braked.bench.rollers.cellFactor *= -1;
  NumbersBench program(braked);
  const MessageAnswers agrees(Answer::Yes);
  program.Connect();
  BrakeInAPull(program);
  EXPECT_EQ(agrees.shown.size(), 1u);
  EXPECT_NEAR(NumbersBench::Listed().wheelPower, program.truth.wheelPower, program.truth.wheelPower * 0.02);
}

}  // namespace
