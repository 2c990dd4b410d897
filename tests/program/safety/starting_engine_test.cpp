// An engine on its own bench: it has no oil pressure before it is started, and then idles against the brake.
#include "tests/program/sequencer/sequencer_bench.h"

using namespace app;
using namespace shared;

namespace {

// Its shaft turns the rollers from the starter on. Relays start it, and the unit measures its oil pressure.
struct EngineBench : SequencerBench {
  explicit EngineBench(double inertia = 0.3, const char* ratio = "1")
      : SequencerBench({{"dyno1", "dyno_type", "0"}, {"dyno1", "ratio", ratio}}, Engine(inertia)) {
    KeepUnitRunning = true;
    Pass(1);
  }
  static virtualbench::Options Engine(double inertia) {
    virtualbench::Options options;
    options.rollers.inertia = inertia;
    options.vehicle = virtualbench::EngineOnShaft(options.rollers);
    return options;
  }
  // "Ignition OFF", and "Only if Running".
  static void Guard(int key, const char* direction, double level) {
    const QString text = QString("%1,,0,0,0,%2,%3,1,1,0,").arg(key, 0, 16).arg(direction).arg(level);
    Alarms.slot[0] = {.text = text, .isFree = false, .record = *ReadAlarmRecord(text)};
    Alarms.alarm_enabled = 1;
  }
  static void GuardOil(double bar) { Guard(CH_ANA7, "Lower", bar); }
  double Rpm() const { return bench.Now().engineRpm; }
  bool IsIgnitionOn() const { return bench.Relays() >> RELAY_IGNITION & 1; }
  void Crank(double seconds) {
    RequestRelayState(RELAY_IGNITION, true);
    DriveRelay(RELAY_START, true);
    Pass(seconds);
  }
};

TEST(StartingEngine, IsRunInByAScriptWhoseAlarmGuardsTheOilPressure) {
  EngineBench program;
  program.GuardOil(1);
  SequencerSettings.FileName_seq = program.Written("run_in.seq",
                                                   "RELAY (7) = ON\nSTART 0x31 > 700\nTIME = 5\nMODE = S\nREF = 2000\n"
                                                   "THR = 40\nTIME = 20\nREF = 2500\nTIME = 20\nTHR = 0\n");
  StartSequencer(SEQ_SCRIPT);
  for (const double rpm : {2000, 2500}) {
    EXPECT_TRUE(program.Await([&] { return std::abs(program.Rpm() - rpm) < 20; }, 20));
    program.Pass(15);
    EXPECT_NEAR(program.Rpm(), rpm, 20);
  }
  EXPECT_TRUE(program.Await([&] { return !program.Runs(); }, 20));
  program.Pass(5);
  EXPECT_TRUE(program.IsIgnitionOn());
  EXPECT_EQ(program.Window().estado->Text("alarm"), "");
}

// It loses its pressure at every stop.
TEST(StartingEngine, IsStoppedAndStartedByAScriptAsOftenAsThatSays) {
  EngineBench program;
  program.GuardOil(1);
  SequencerSettings.FileName_seq = program.Written("starts.seq",
                                                   "LOOP = 3\nRELAY (7) = ON\nSTART 0x31 > 700\nTIME = 10\n"
                                                   "RELAY (7) = OFF\nTIME = 6\nEND_LOOP\n");
  StartSequencer(SEQ_SCRIPT);
  for (int loop = 0; loop < 3; ++loop) {
    EXPECT_TRUE(program.Await([&] { return program.Rpm() > 800; }, 10)) << loop;
    EXPECT_TRUE(program.Await([&] { return program.Rpm() < 10; }, 20)) << loop;
  }
  EXPECT_EQ(program.Window().estado->Text("alarm"), "");
}

// Also when nobody lets go of the starter, and whatever the clamp tells of its sparks.
TEST(StartingEngine, IsSwitchedOffWhenNoOilPressureComes) {
  for (const auto& [isReleased, missedSparks] : {std::pair(true, 0.0), {false, 0.0}, {true, 0.6}, {true, 1.0}}) {
    SCOPED_TRACE(testing::Message() << "released " << isReleased << ", missed sparks " << missedSparks);
    EngineBench program;
    program.bench.faults.missedSparks = missedSparks;
    program.GuardOil(4.5);  // which it never reaches
    program.Crank(3);
    if (isReleased) DriveRelay(RELAY_START, false);
    EXPECT_FALSE(program.Await([&] { return !program.IsIgnitionOn(); }, 2.5)) << "it has just begun to run";
    EXPECT_TRUE(program.Await([&] { return !program.IsIgnitionOn(); }, 2)) << isReleased;
  }
}

TEST(StartingEngine, IsStartedAgainWhenItHasDied) {
  for (const double ran : {0.5, 15.0}) {
    for (const double rested : {0.5, 4.5, 15.0}) {
      SCOPED_TRACE(testing::Message() << "ran for " << ran << " s, rested for " << rested);
      EngineBench program;
      program.GuardOil(1);
      program.Crank(2);
      DriveRelay(RELAY_START, false);
      program.Pass(ran);
      RequestRelayState(RELAY_IGNITION, false);
      program.Pass(rested);
      program.Crank(3);
      DriveRelay(RELAY_START, false);
      program.Pass(10);
      EXPECT_TRUE(program.IsIgnitionOn());
      EXPECT_NEAR(program.Rpm(), 900, 20);
    }
  }
}

// Heavy rollers take long to turn, and the ratio may still be that of a car.
TEST(StartingEngine, DoesNotRunYetWhileItTurnsSlowly) {
  EngineBench program(24, "3.05");
  program.GuardOil(1);
  program.Crank(3);
  DriveRelay(RELAY_START, false);
  program.Pass(20);
  EXPECT_LT(program.Rpm(), 300);
  EXPECT_TRUE(program.IsIgnitionOn());
}

// What is too high is so from the first turn on.
TEST(StartingEngine, IsGuardedAgainstWhatIsTooHighAtOnce) {
  EngineBench program;
  program.Guard(CH_AIR_SPEED_OUT, "Higher", 70);
  SendUnitParameter(CMD_AIR_SPEED_TEST, 90);
  program.Pass(2);
  program.Crank(0.7);
  EXPECT_FALSE(program.IsIgnitionOn());
}

struct IdlingEngine : EngineBench {
  IdlingEngine() {
    Crank(2);
    DriveRelay(RELAY_START, false);
    Pass(3);
  }
  double Mode() const { return bench.Parameter(CMD_MODE); }
};

// Only the unit's own throttle tells whether somebody gives gas.
TEST(IdlingEngine, IsLetGoAfterTorqueModeWhereTheUnitHasItsThrottle) {
  for (const bool isOfUnit : {true, false}) {
    IdlingEngine program;
    Config.show_throttle = isOfUnit;
    SendUnitParameter(CMD_TQ_DEMAND, 20);
    program.ChooseType(TM_TORQUE);
    program.Pass(3);
    ASSERT_LT(program.Rpm(), 500);
    program.ChooseType(TM_INERTIAL);
    program.Pass(5);
    EXPECT_EQ(program.Mode(), isOfUnit ? TM_INERTIAL : TM_STEADY);
  }
}

TEST(IdlingEngine, IsHeldUntilItsThrottleHasClosed) {
  IdlingEngine program;
  SendByHand(CMD_PID_TARGET, 1500);
  SendByHand(CMD_MODE, TM_STEADY);
  SendByHand(CMD_THR1, 60);
  SendUnitParameter(CMD_THR1_CLR, 1);  // per cent in each of 50 steps a second
  program.Pass(5);
  ASSERT_NEAR(program.Rpm(), 1500, 20);
  HandleEscape(true);
  program.Pass(1);
  EXPECT_EQ(program.Mode(), TM_STEADY);
  program.Pass(5);
  EXPECT_EQ(program.Mode(), TM_INERTIAL);
}

TEST(IdlingEngine, DoesNotRaceWhenItsThrottleStaysOpen) {
  IdlingEngine program;
  SendByHand(CMD_PID_TARGET, 2000);
  SendByHand(CMD_MODE, TM_STEADY);
  SendByHand(CMD_THR1, 70);
  program.Pass(8);
  ASSERT_NEAR(program.Rpm(), 2000, 20);
  program.bench.faults.stubbornKey = CMD_THR1;
  program.ChooseType(TM_INERTIAL);
  for (int second = 0; second < 8; ++second, program.Pass(1)) EXPECT_LT(program.Rpm(), 2300) << second;
}

}  // namespace
