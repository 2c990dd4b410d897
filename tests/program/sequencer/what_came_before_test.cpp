// A run does what the set-up shows, whatever was run, clicked or broken off before it.
#include "tests/program/sequencer/plain_runs.h"

using namespace app;
using namespace shared;
using plain_runs::PlainRuns;

namespace {

struct WhatCameBefore : testing::TestWithParam<std::tuple<bool, int>> {};
INSTANTIATE_TEST_SUITE_P(GaugesKept, WhatCameBefore,
                         testing::Combine(testing::Bool(), testing::Values(TM_RAMP, TM_INERTIAL)));

TEST_P(WhatCameBefore, ChangesNeitherARampNorAPull) {
  const auto [keepsGauges, type] = GetParam();
  PlainRuns program(keepsGauges);
  const auto click = [&](int other) { return [&program, other] { program.ChooseType(other); }; };
  const std::pair<const char*, std::function<void()>> before[] = {
      {"steady", click(TM_STEADY)},
      {"brake", click(TM_BRAKE)},
      {"torque", click(TM_TORQUE)},
      {"steps, clicked", click(TM_STEP_TEST)},
      {"steps, broken off", [&] { EXPECT_TRUE(program.StartsSteps(1)); }},
      {"steps", [&] { EXPECT_TRUE(program.StartsSteps(1)), program.Finish(); }},
      {"reversed ramp",
       [&] { program.ChooseType(TM_RAMP), program.Click("optStopMode(2)"), program.ChooseType(TM_INERTIAL); }},
      {"profile, broken off", [&] { StartSequencer(SEQ_FIXED_PROFILE), program.Pass(1.2); }},
      {"profile", [&] { StartSequencer(SEQ_FIXED_PROFILE), program.Finish(); }},
      {"script, broken off", [&] { program.Script("TIME = 99\n"), program.Pass(1); }},
      {"script", [&] { program.Script("TIME = 0.2\n"), program.Finish(); }},
      {"distance, broken off", [&] { program.Profile("far.csv", "0;300;60\n900;400;60\n"), program.Pass(2); }},
      {"distance", [&] { program.Profile("near.csv", "0;300;60\n5;400;60\n"), program.Finish(); }},
  };
  const PlainRuns::State first = program.Run(type);
  for (const auto& [name, act] : before) {
    SCOPED_TRACE(name);
    act();
    program.Rest();
    EXPECT_EQ(program.Difference(program.Run(type), first), "");
  }
}

TEST(AfterStepWasClicked, ARunSlowsDownAtItsOwnRate) {
  SequencerBench program(
      {{"modes", "Brake_end_of_test", "1"}, {"modes", "decel_brake", "0"}, {"modes", "decel_ramp", "-300"}});
  program.ChooseType(TM_STEP_TEST);
  program.ChooseType(TM_INERTIAL);
  program.Click("cmdEmpezar");
  ASSERT_TRUE(program.Await([&] { return program.bench.Now().engineRpm > 5500; }));
  NextRunState(0);
  const double before = program.bench.Now().engineRpm;
  program.Pass(1);
  ASSERT_EQ(program.bench.Parameter(CMD_MODE), TM_RAMP);
  EXPECT_GT(program.bench.Now().engineRpm, before - 450);
}

TEST(SteadyThenInertial, HoldsBeforeEveryRun) {
  PlainRuns program(true);
  program.Click("chkSteadyInertia");
  for (int run = 0; run < 2; ++run) {
    program.Click("cmdEmpezar");
    EXPECT_TRUE(program.AwaitState(WM_STEADY, 2)) << run;
    ASSERT_TRUE(program.AwaitState(WM_RECORD, 40));
    program.Rest();
  }
}

}  // namespace
