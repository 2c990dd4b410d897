// A run does what the set-up shows, whatever was run, clicked or broken off before it.
#include "app/brakecontrol/brakecontrol.h"
#include "app/sequencer/alarms/alarms.h"
#include "tests/program/sequencer/sequencer_bench.h"

using namespace app;
using namespace shared;

namespace {

struct PlainRuns : SequencerBench {
  using State = std::map<std::string, double>;

  explicit PlainRuns(bool keepsGauges)
      : SequencerBench({{"main", "keep_gauges_open", keepsGauges ? "1" : "0"},
                        {"modes", "auto_rpm_ini", "2200"},
                        {"modes", "auto_rpm_end", "5200"},
                        {"dyno1", "road_A", "123"},
                        {"enables", "enable_inverted_tests", "1"},
                        {"step_test", "step_list_RPM", "3000|"},
                        {"step_test", "rec_time", "1"},
                        {"sequencer", "seqTime0", "0.5"},
                        {"sequencer", "seqTime1", "0.5"},
                        {"sequencer", "seqTime2", "0.5"},
                        {"sequencer", "seqTime3", "0.5"},
                        {"sequencer", "seqTime4", "0.5"}}) {}

  void Rest() {
    HandleEscape(true);
    bench.driver.Drive({{.seconds = 30, .clutchPressed = true, .footBrake = 1}});
    EXPECT_TRUE(Await([&] { return bench.model.Stands() && !Runs() && !EndOfTestHold; }, 40));
    bench.driver.Drive({{.gear = 3}});
    Open();
  }

  // What the unit has been told, and by what the engine starts and stops, once the run records.
  State Run(int type) {
    ChooseType(type);
    Click("cmdEmpezar");
    EXPECT_TRUE(AwaitState(WM_RECORD, 40)) << type;
    Pass(1);  // the rate is reached gradually
    State state;
    for (int key = CMD_MIN_KEY; key <= CMD_MAX_KEY; ++key)
      state["parameter " + std::to_string(key)] = bench.Parameter(key);
    for (const int item : {CTRL_ramp_rpm_mode, CTRL_auto_rpm_ini, CTRL_auto_rpm_end, CTRL_AutomaticStart,
                           CTRL_AutomaticStop, CTRL_stopmode, CTRL_test_mode, CTRL_ramp_transition_time,
                           CTRL_ramp_change_rpm, CTRL_ramp_change_slope, CTRL_road_A, CTRL_fixed_ratio}) {
      state["item " + std::to_string(item)] = RecCtrl(item);
    }
    // Free rollers follow no target.
    for (const int key : {CMD_RAMP_RATE, CMD_MIN_RPM, CMD_MAX_RPM, CMD_PID_TARGET}) {
      if (type == TM_INERTIAL) state.erase("parameter " + std::to_string(key));
    }
    Rest();
    return state;
  }

  // "parameter 200: 5300 for 0", and so on.
  static std::string Difference(const State& now, const State& before) {
    std::ostringstream text;
    for (const auto& [name, value] : now) {
      if (value != before.at(name)) text << name << ": " << value << " for " << before.at(name) << ", ";
    }
    return text.str();
  }

  void Script(const char* end) {
    SequencerSettings.FileName_seq = Written(
        "all.seq", QByteArray("MIN_RPM = 3000\nMAX_RPM = 3500\nSTOP_MODE = H\nRAMP_TRANS_TIME = 3\n"
                              "RAMP_CHANGE_RPM = 3200\nRAMP_CHANGE_SLOPE = 50\nAUTO_START = ON\n"
                              "AUTO_STOP = ON\nRATIO = 2\nKP = 7\nTI = 9\nTD = 3\nMODE = S\nREF = 3000\nTHR = 30\n") +
                       end);
    StartSequencer(SEQ_SCRIPT);
  }
  void Profile(const char* name, const char* rows) {
    SequencerSettings.FileName_csv = Written(name, QByteArray("//TYPE=SPACE\n") + rows);
    StartSequencer(SEQ_DRIVE_PROFILE);
  }
  void Finish() {
    EXPECT_TRUE(Await([] { return !Runs() && !IsRecording(); }, 60));
  }
};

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
