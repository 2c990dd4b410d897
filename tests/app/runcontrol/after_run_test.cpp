/*
 * Checks how brakes, mode, fan and setup window behave from the end of a run until the engine is
 * slow. Record() takes a run straight from the start pause to its end at high speed, and Frame()
 * feeds one engine speed and lets CheckStartRpmReached act on it. The hold set at the end of a run
 * lasts until a slow frame, the next run or ReleaseDynoControls ends it.
 */
#include "tests/app/runcontrol/run_bench.h"

using namespace app;
using namespace shared;

namespace {

struct Slowing : RunBench {
  Slowing() {
    UnitConnected = true;
    Config.Brake_end_of_test = 1;
    control.RecCtrl(CTRL_auto_rpm_ini, 2000);
  }
  void Frame(float rpm) {
    control.ChValue(CH_CALC_RPM, rpm);
    CheckStartRpmReached();
  }
  // The speeds are set before WM_END_NOW, because the end of the run must find a fast bench to
  // slow down.
  void Record() {
    RunState(WM_START_PAUSE);
    control.ChValue(CH_CALC_RPM, 6000);
    control.ChValue(CH_ROLLER_M, 2000);
    RunState(WM_END_NOW);
  }
};

TEST(EndOfTest, SlowsTheBenchDownUntilTheEngineIsSlow) {
  // A deceleration brake above 0 selects TM_BRAKE; with 0 the bench ramps down. Without a ramp
  // setting the rate of the ramp before is negated, but is at least 10 in size: 300 gives -300, 5
  // gives -10. The positive setting 25 is not used as it stands and gives -10.
  const struct {
    int brake, ramp;
    float rate;  // of the ramp before
    int mode, sentRamp;
  } cases[] = {
      {30, 0, 300, TM_BRAKE, 0}, {0, 0, 5, TM_RAMP, -10}, {0, 0, 300, TM_RAMP, -300}, {0, 25, 300, TM_RAMP, -10}};
  for (const auto& [brake, ramp, rate, mode, sentRamp] : cases) {
    SCOPED_TRACE(ramp + rate);
    Slowing on;
    Config.decel_brake = int16_t(brake);
    Config.decel_ramp = int16_t(ramp);
    SetUnitParameter(CMD_RAMP_RATE, rate);
    on.Record();
    EXPECT_EQ(mode, GetUnitParameter(CMD_MODE));
    if (mode == TM_RAMP) {
      // The downward rate goes to the unit and into Config, while the stored parameter keeps the
      // rate of the test, so the next ramp is not run with the slowing rate.
      EXPECT_EQ(sentRamp, on.control.ReadCommand(CMD_RAMP_RATE));
      EXPECT_EQ(sentRamp, Config.decel_ramp);
      EXPECT_EQ(rate, GetUnitParameter(CMD_RAMP_RATE));
    }
    // With a start speed of 2000 the hold still stands at 2100 and falls at 2099.
    on.Frame(2100);
    EXPECT_TRUE(EndOfTestHold());
    on.Frame(2099);
    EXPECT_FALSE(EndOfTestHold());
    EXPECT_EQ(0, GetUnitParameter(CMD_MODE));
    for (const int output : {CMD_BRAKE1, CMD_BRAKE2}) EXPECT_EQ(0, GetUnitParameter(output));
  }
}

TEST(EndOfTest, FreesTheBrakesForAnEarlyNextRun) {
  Slowing on;
  Config.keep_gauges_open = 1;
  Config.decel_brake = 30;
  on.Record();
  EXPECT_EQ(WM_GAUGES, RunState());
  for (const int brake : BrakesInUse()) EXPECT_EQ(30, GetUnitParameter(brake));
  platform::SkipAhead(1);
  NextRunState(0);
  EXPECT_EQ(WM_START, RunState());
  for (const int brake : BrakesInUse()) EXPECT_EQ(0, GetUnitParameter(brake));
  EXPECT_EQ(0, GetUnitParameter(CMD_MODE));
  // A slow frame that arrives after the next run was armed must not end that run; the hold was
  // already over.
  on.Frame(100);
  EXPECT_EQ(WM_START, RunState());
}

TEST(EndOfTest, RollsOutWhereNoRatioTellsTheSpeedToSlowDownFrom) {
  Slowing on;
  Config.decel_brake = 0;
  // Without a ratio and without a brake value there is nothing to ramp from, so mode and target
  // stay untouched. The hold is set all the same.
  Bench.GearRatio = 0;
  SetUnitParameter(CMD_MODE, 0);
  SetUnitParameter(CMD_PID_TARGET, 3000);
  on.Record();
  EXPECT_TRUE(EndOfTestHold());
  EXPECT_EQ(0, GetUnitParameter(CMD_MODE));
  EXPECT_EQ(3000, GetUnitParameter(CMD_PID_TARGET));
}

TEST(EndOfTest, IsOverWhenTheProgramEnds) {
  Slowing on;
  Config.decel_brake = 0;
  on.Record();
  EXPECT_EQ(TM_RAMP, GetUnitParameter(CMD_MODE));
  ReleaseDynoControls();
  EXPECT_EQ(0, GetUnitParameter(CMD_MODE));
}

TEST(EndOfTest, BrakesOnWhenTheNextRunIsRefused) {
  Slowing on;
  Config.keep_gauges_open = 1;
  Config.decel_brake = 30;
  on.Record();
  // An empty test name makes the program refuse the next run. The refused attempt must not free
  // the brake at speed; only the slow frame does.
  Config.CurrentTestHeader.test_name.clear();
  platform::SkipAhead(1);
  NextRunState(0);
  EXPECT_EQ(30, GetUnitParameter(CMD_BRAKE1));
  on.Frame(100);
  EXPECT_EQ(0, GetUnitParameter(CMD_BRAKE1));
}

TEST(EndOfTest, LeavesARunAloneThatBeganFromTheSetup) {
  Slowing on;
  SetupWindow setup;
  on.Record();
  EXPECT_LT(RunState(), WM_GAUGES);  // the unit tells on when the vehicle is slow
  platform::SkipAhead(1);
  NextRunState(0);
  on.Frame(100);
  EXPECT_EQ(WM_START, RunState());
}

TEST(EndOfTest, LeavesARunAloneThatWasArmedMeanwhile) {
  Slowing on;
  on.Record();
  platform::SkipAhead(1);
  NextRunState(0);
  on.Frame(100);
  EXPECT_EQ(WM_GAUGES, RunState());
}

TEST(EndOfTest, KeepsTheBrakeOfABrakeTest) {
  for (const bool startsEarly : {false, true}) {
    Slowing on;
    on.control.RecCtrl(CTRL_qvx_device, DEVICE_QV5);
    Config.TestTypeMode = TM_BRAKE;
    Config.keep_gauges_open = 1;
    Config.keep_brake_after_test = !startsEarly;  // a brake test that goes on at once needs it anyhow
    Config.decel_brake = 30;
    Config.manual_brake_Value = 12;
    on.Record();
    EXPECT_EQ(30, GetUnitParameter(CMD_BRAKE2));
    platform::SkipAhead(1);
    // Both ways out of the slowing, an early next run and a slow engine, must go from 30 to the
    // manual value 12 and not to 0.
    startsEarly ? NextRunState(0) : on.Frame(100);
    EXPECT_EQ(TM_BRAKE, GetUnitParameter(CMD_MODE));
    EXPECT_EQ(12, GetUnitParameter(CMD_BRAKE1));
    EXPECT_EQ(12, GetUnitParameter(CMD_BRAKE2));
  }
}

TEST(EndOfTest, LetsTheFanRunOn) {
  for (const bool keepsBrake : {false, true}) {
    Slowing on;
    SequencerState.stop_air_speed = 1;
    if (keepsBrake) Config.TestTypeMode = TM_BRAKE;
    Config.keep_gauges_open = Config.keep_brake_after_test = keepsBrake;
    on.Record();
    SetUnitParameter(CMD_AIR_SPEED_TEST, 80);
    on.Frame(100);
    // The times add up: after 9 s the fan still runs at 80, after 10.1 s it is off.
    for (const auto& [seconds, speed] : {std::pair(9.0, 80), {1.1, 0}}) {
      platform::SkipAhead(seconds);
      CheckFanRunOn();
      EXPECT_EQ(speed, GetUnitParameter(CMD_AIR_SPEED_TEST));
    }
  }
}

TEST(EndOfTest, BlocksTheSetupWhereTheRatioIsMeasuredDirectly) {
  Slowing on;
  SetupWindow setup;
  Config.keep_gauges_open = Config.enable_direct_ratio_mode = 1;
  setup.SetEnable(false);
  on.Record();
  EXPECT_TRUE(setup.offersUnblock);
  // The setup has a lower limit than the hold: it stays blocked at the start speed of 2000 itself
  // and is freed at 1999.
  on.Frame(2000);
  EXPECT_FALSE(setup.isEnabled);
  on.Frame(1999);
  EXPECT_TRUE(setup.isEnabled);
}

}  // namespace
