/*
 * Checks the ramp settings from their defaults through a save and a load to the commands sent to
 * the unit. The fixture's SentBy records the commands of one step in their order, so the tests
 * compare whole sequences.
 */
#include "app/config/ramp_settings.h"

#include "shared/bench.h"
#include "shared/chart_options.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"
#include "tests/app/config/configured_program.h"

using namespace app;
using namespace shared;

namespace {

struct RampSettings : ConfiguredProgram {
  using Sent = std::vector<std::pair<int, float>>;
  Sent SentBy(const std::function<void()>& step) {
    Sent sent;
    hooks::SendPidUnitParameter = [&](int key, float value) { sent.emplace_back(key, value); };
    step();
    // The recording hook refers to the local list, so it must be replaced before the function
    // returns.
    hooks::SendPidUnitParameter = [](int, float) {};
    return sent;
  }
};

TEST_F(RampSettings, TheDefaultsMakeARamp) {
  LoadRampSettings();
  EXPECT_EQ(Config.MaxRampRate, 2000);
  EXPECT_EQ(engine.RecCtrl(CTRL_auto_rpm_end), 5000);
  EXPECT_EQ(engine.RecCtrl(CTRL_RP_turbo_ch), 148);
  EXPECT_EQ(engine.RecCtrl(CTRL_ramp_transition_time), 0.5f);

  Config.RampTime = 10;
  Config.RampRate = 1;
  EXPECT_EQ(BuildRampMap(), 1);  // the advanced ramp is off
  engine.RecCtrl(CTRL_ramp_map_enabled, 1);
  EXPECT_NEAR(BuildRampMap(), 225, 0.01);
  // The time points are 0, 80, 95 and 100 % of 10 s, the speed points 0, 60, 95 and 100 % of the
  // way from 2000 to 5000. The first piece covers 1800 rpm in 8 s, so its slope is 225; the second
  // 1050 in 1.5 s, which gives 700; the last 150 in 0.5 s, which gives 300.
  const float rpm[] = {2000, 3800, 4850, 5000, 2000, 2000}, slope[] = {225, 700, 300, 300, 300, 300};
  for (int i = 0; i < 6; ++i) {
    EXPECT_NEAR(engine.Map(MAP_RAMP_RPM, i), rpm[i], 0.01) << i;
    EXPECT_NEAR(engine.Map(MAP_RAMP_SLOPE, i), slope[i], 0.1) << i;
  }
  EXPECT_EQ(Config.RampRate, 1) << "the operator's";
}

TEST_F(RampSettings, AreTheSameAfterASaveAndALoad) {
  LoadRampSettings();
  Config.LastCoastingData = "1;2|3;4";
  Config.DoNotHoldAtMaxRpm = 0;
  engine.RecCtrl(CTRL_auto_rpm_ini, 1234.5f);
  engine.RecCtrl(CTRL_ramp_transition_time, 0.25f);
  engine.RecCtrl(CTRL_RP_turbo_ch, 160);
  SaveRampSettings();
  EXPECT_EQ(Stored("modes", "ramp_advanced_r1"), " 0; 80; 95; 100; 0;");
  EXPECT_EQ(Stored("modes", "ramp_advanced_r2"), " 0; 60; 95; 100; 0;");
  // Channel numbers are stored in hexadecimal: 160 is "A0".
  EXPECT_EQ(Stored("modes", "ramp_RP_turbo_ch"), "A0");
  EXPECT_EQ(Stored("modes", "TransitionTime"), " .25");

  Config = {};
  engine.RecCtrl(CTRL_auto_rpm_ini, 0);
  engine.RecCtrl(CTRL_RP_turbo_ch, 0);
  // A point behind the stored ones is filled, to show that a load clears what an earlier table
  // left there.
  engine.Map(MAP_RAMP_TIME_PCT, 7, 0, 50.f);
  LoadRampSettings();
  EXPECT_EQ(Config.LastCoastingData, "1;2|3;4");
  EXPECT_EQ(Config.DoNotHoldAtMaxRpm, 0);
  EXPECT_EQ(engine.RecCtrl(CTRL_auto_rpm_ini), 1234.5f);
  EXPECT_EQ(engine.RecCtrl(CTRL_RP_turbo_ch), 160);
  EXPECT_EQ(engine.Map(MAP_RAMP_TIME_PCT, 3), 100);
  EXPECT_EQ(engine.Map(MAP_RAMP_TIME_PCT, 7), 0);
}

TEST_F(RampSettings, TellTheUnitHowToLoadTheEngine) {
  Config.MaxRampRate = 2000;
  Config.RampRate = 2500;
  Config.RampStartRpm = 2000;
  Config.RampEndRpm = 6000;
  const auto send = [](int type, float target) {
    // The inner function copies type and target, so it can run later, inside SentBy.
    return [=] {
      Config.TestTypeMode = int16_t(type);
      Config.SteadyTarget = target;
      SendTestModeToUnit();
    };
  };
  // The mode goes last, after the target it works with.
  const Sent go = {{CMD_RAMP_OFF_THRES, 0}, {CMD_PID_TARGET, 3000}, {CMD_MODE, 1}};
  // An inertial test without a target only sends mode 0; with a target of 3000 it sends the same
  // as a steady one.
  EXPECT_EQ(SentBy(send(TM_INERTIAL, 0)), (Sent{{CMD_MODE, 0}}));
  EXPECT_EQ(SentBy(send(TM_INERTIAL, 3000)), go);
  EXPECT_EQ(SentBy(send(TM_STEADY, 3000)), go);
  Config.ConfigureSteady = 1;
  EXPECT_EQ(SentBy(send(TM_STEP_TEST, 3000)).size(), 5u);
  const Sent ramp = SentBy(send(TM_RAMP, 3000));
  ASSERT_EQ(ramp.size(), 6u);
  EXPECT_EQ(ramp[0], std::pair(int(CMD_MIN_RPM), 2000.f));
  // The rate of 2500 is cut to the maximum of 2000.
  EXPECT_EQ(ramp[2], std::pair(int(CMD_RAMP_RATE), 2000.f));

  engine.RecCtrl(CTRL_stopmode, SM_STOP_REVERSED);
  // In a reversed ramp the first command carries the end speed, 6000, in place of the start speed
  // of 2000.
  EXPECT_EQ(SentBy([] { SendRampToUnit(); })[0], std::pair(int(CMD_MIN_RPM), 6000.f));
}

}  // namespace
