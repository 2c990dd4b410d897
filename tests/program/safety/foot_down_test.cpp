// What holds a driver on two axles ends, and his foot stays down.
#include "tests/program/sequencer/sequencer_bench.h"

using namespace app;
using namespace shared;

namespace {

struct FootDownBench : SequencerBench {
  FootDownBench() : SequencerBench({{"main", "keep_gauges_open", "1"}, {"dyno1", "AWD_MODE", "2"}}) {
    KeepUnitRunning = true;
    SendUnitParameter(CMD_BRAKE_PANIC, 60);
    SequencerSettings.FileName_seq = Written("a.seq", "REF = 2500\nMODE = S\nTHR = 60\nTIME = 99\n");
    SequencerSettings.FileName_csv = Written("a.csv", "1;2500;50\n99;2500;50\n");
  }
  void RunSteady() {
    ChooseType(TM_STEADY);
    OpenTestSetup()->TakeSteadyTarget(2500);
    Pass(0.6);
    NextRunState(0);
  }
};

TEST(AlarmWithAFootDown, LetsNobodyRace) {
  const std::pair<const char*, void (*)(FootDownBench&)> holds[] = {
      {"steady run", [](FootDownBench& program) { program.RunSteady(); }},
      {"script", [](FootDownBench&) { StartSequencer(SEQ_SCRIPT); }},
      {"drive profile", [](FootDownBench&) { StartSequencer(SEQ_DRIVE_PROFILE); }},
  };
  FootDownBench program;
  for (const int action : {ALARM_IGNITION_OFF, ALARM_THROTTLE_CLOSED, ALARM_EMERGENCY_BRAKE}) {
    for (const auto& [name, hold] : holds) {
      SCOPED_TRACE(testing::Message() << name << ", action " << action);
      program.bench.driver.Drive({{.seconds = 1e9, .throttle = 1, .gear = 3}});
      hold(program);
      const auto rpm = [&] { return program.bench.Now().engineRpm; };
      ASSERT_TRUE(program.Await([&] { return rpm() > 2450; }, 30));
      program.Pass(3);
      ExecuteAlarmAction(action, true);
      EXPECT_FALSE(program.Await([&] { return rpm() > 2800; }, 6));
      HandleEscape(true);
      EXPECT_FALSE(program.Await([&] { return rpm() > 2800; }, 6));
      program.bench.driver.Stop();
      EXPECT_TRUE(program.Await([&] { return program.bench.Parameter(CMD_MODE) == 0; }, 20));
      EXPECT_EQ(program.bench.Parameter(CMD_BRAKE1) + program.bench.Parameter(CMD_THR1), 0);
      program.Pass(2);
    }
  }
}

TEST(EscapeWithAFootDown, KeepsTheBrakeForWhoStillSpeedsUp) {
  FootDownBench program;
  const auto rpm = [&] { return program.bench.Now().engineRpm; };
  program.bench.driver.Drive({{.seconds = 1e9, .throttle = 1, .gear = 3}});
  program.RunSteady();
  ASSERT_TRUE(program.Await([&] { return rpm() > 1500; }, 30));
  HandleEscape(true);
  EXPECT_FALSE(program.Await([&] { return rpm() > 2800; }, 15));
  program.bench.driver.Stop();
  EXPECT_TRUE(program.Await([&] { return program.bench.Parameter(CMD_MODE) == 0; }, 20));
}

}  // namespace
