// An alarm whose level stays: whatever runs or is started, the program leaves the throttle closed.
#include "shared/chart_options.h"
#include "tests/program/sequencer/sequencer_bench.h"

using namespace app;
using namespace shared;

namespace {

// The unit reports the speed of its fan as a channel: a value that a test can set.
QString FanAlarm(int action, bool onlyIfRunning = false) {
  const QString key = QString::number(CH_AIR_SPEED_OUT, 16), ticked = onlyIfRunning ? "1" : "";
  return QString("%1,Fan,0,0,0,Higher,70,%2,%3,0,").arg(key).arg(action).arg(ticked);
}

constexpr int closing[] = {ALARM_IGNITION_OFF, ALARM_THROTTLE_CLOSED, ALARM_EMERGENCY_BRAKE, ALARM_ALL_RELAYS_OFF};

struct AlarmBench : SequencerBench {
  explicit AlarmBench(const Presets& presets = {{"main", "keep_gauges_open", "1"}}) : SequencerBench(presets) {
    KeepUnitRunning = true;
    SendUnitParameter(CMD_BRAKE_PANIC, 60);
  }
  void SetAlarm(int action, bool onlyIfRunning = false, size_t slot = 0) {
    const QString text = FanAlarm(action, onlyIfRunning);
    Alarms.slot[slot] = {.text = text, .isFree = false, .record = *ReadAlarmRecord(text)};
    Alarms.alarm_enabled = 1;
  }
  void SetFan(float percent) {
    SendUnitParameter(CMD_AIR_SPEED_TEST, percent);
    Pass(1.5);
  }
  double Throttle() const { return bench.Parameter(CMD_THR1); }
  // Judged by what the unit receives: one order is too many.
  bool Opens(const std::function<void()>& run, double seconds) {
    double widest = 0;
    const QObject context;
    QObject::connect(&bench, &virtualbench::VirtualBench::Received, &context,
                     [&](const virtualbench::Command& command) {
                       if (command.key == CMD_THR1) widest = std::max(widest, command.value);
                     });
    run();
    Pass(seconds);
    return widest > 0;
  }
};

TEST(StandingAlarm, LeavesTheThrottleClosedInEveryKindOfRunAndSequence) {
  AlarmBench program;
  SequencerSettings.FileName_seq = program.Written("a.seq", "LOOP = 9\nTHR = 60\nTIME = 1\nEND_LOOP\n");
  SequencerSettings.FileName_csv = program.Written("a.csv", "1;3000;50\n99;3000;50\n");
  const auto run = [&](int type) {
    return [&program, type] {
      program.ChooseType(type);
      if (type == TM_STEP_TEST) program.Control<QComboBox>("cmbTHR").setCurrentIndex(0);
      program.Pass(0.6);
      NextRunState(0);
    };
  };
  const auto sequence = [](int type) { return [type] { StartSequencer(type); }; };
  const std::pair<const char*, std::function<void()>> kinds[] = {
      {"inertial", run(TM_INERTIAL)},   {"steady", run(TM_STEADY)},
      {"ramp", run(TM_RAMP)},           {"brake", run(TM_BRAKE)},
      {"steps", run(TM_STEP_TEST)},     {"fixed profile", sequence(SEQ_FIXED_PROFILE)},
      {"script", sequence(SEQ_SCRIPT)}, {"drive profile", sequence(SEQ_DRIVE_PROFILE)},
  };
  for (const int action : closing) {
    program.SetAlarm(action);
    for (const auto& [name, start] : kinds) {
      SCOPED_TRACE(name + std::to_string(action));
      EXPECT_TRUE(program.Opens(start, 2)) << "nothing forbids it yet";
      program.SetFan(90);
      EXPECT_EQ(program.Throttle(), 0);
      EXPECT_FALSE(program.Opens([] {}, 2));
      HandleEscape(true);
      program.Pass(1);
      EXPECT_FALSE(program.Opens(start, 3));
      HandleEscape(true);
      program.Pass(1);
      program.SetFan(0);
    }
  }
}

// The oil gets too hot at some time, and the run is guarded: what the alarm does is done whenever the rollers turn.
struct GuardedRun : AlarmBench {
  using AlarmBench::AlarmBench;

  static bool ClosesThrottle(int action) { return std::ranges::count(closing, action) > 0; }
  bool IsDone(int action) const {
    if (action == ALARM_MESSAGE) return platform::LoadedForm("frmAlarmWarning");
    if (action == ALARM_ALL_RELAYS_OFF && bench.Relays() != 0) return false;
    return ClosesThrottle(action) ? bench.model.actuator == 0 : bench.Relays() >> (ALARM_LAST_RELAY - action) & 1;
  }
  // How long it was not, at most, in seconds.
  double LeftUndone(int action) {
    double longest = 0, undone = 0, turned = 0;
    for (int step = 0; step < 30; ++step) {
      Pass(0.1);
      const bool turns = bench.model.RollerRpm() > 0;
      if (turns) turned += 0.1;
      undone = turns && !IsDone(action) ? undone + 0.1 : 0;
      longest = std::max(longest, undone);
    }
    EXPECT_GT(turned, 1);
    return longest;
  }
  void StartRun() {
    Pass(0.6);
    NextRunState(0);
  }
  void EndRun() {
    HandleEscape(true);
    bench.driver.Stop();
    ASSERT_TRUE(Await([this] { return bench.model.Stands(); }, 60));
    Pass(1.5);
  }
};

TEST(StandingAlarm, GuardsTheRunWheneverItsValueGetsBad) {
  GuardedRun program;
  constexpr int funcRelay = 5;
  const int actions[] = {ALARM_MESSAGE, ALARM_IGNITION_OFF,    ALARM_THROTTLE_CLOSED,
                         funcRelay,     ALARM_EMERGENCY_BRAKE, ALARM_ALL_RELAYS_OFF};
  for (const int action : actions) {
    for (const bool onlyIfRunning : {false, true}) {
      SCOPED_TRACE(testing::Message() << "action " << action << ", only if running " << onlyIfRunning);
      const auto begin = [&] {
        program.SetFan(0);
        program.SetAlarm(action, onlyIfRunning);
        if (action == ALARM_ALL_RELAYS_OFF) RequestRelayState(RELAY_LIFT, true);
      };
      begin();
      program.SetFan(90);
      program.StartRun();
      program.bench.driver.Cruise(1500);
      EXPECT_LT(program.LeftUndone(action), 0.6) << "bad before Start";
      program.EndRun();
      program.StartRun();
      program.bench.driver.Cruise(1500);
      EXPECT_LT(program.LeftUndone(action), 0.6) << "still bad at the next Start";
      program.EndRun();

      begin();
      program.bench.driver.Cruise(1500);
      ASSERT_TRUE(program.Await([&] { return program.bench.model.RollerRpm() > 200; }));
      program.SetFan(90);
      const bool opens = program.Opens([&] { program.StartRun(); }, 0.5);
      EXPECT_FALSE(opens && program.ClosesThrottle(action));
      EXPECT_EQ(program.LeftUndone(action), 0) << "bad when the recording begins";
      program.EndRun();

      begin();
      program.StartRun();
      program.bench.driver.Cruise(1500);
      program.Pass(2);
      EXPECT_GT(program.bench.model.actuator, 0);
      EXPECT_FALSE(program.IsDone(action));
      program.SetFan(90);
      EXPECT_EQ(program.LeftUndone(action), 0) << "bad in the run";
      program.EndRun();
    }
  }
}

TEST(StandingAlarm, GuardsTheNextRunAfterALostLinkAndARestart) {
  GuardedRun program;
  program.SetAlarm(ALARM_THROTTLE_CLOSED, true);
  SaveAlarms();
  program.bench.driver.Cruise(1500);
  program.SetFan(90);
  const std::pair<const char*, std::function<void()>> breaks[] = {
      {"lost link",
       [&] {
         program.bench.Unplug();
         ASSERT_TRUE(program.Await([] { return !UnitConnected; }));
         program.bench.Plug();
       }},
      {"restart", [&] { program.Restart([] { Alarms = {}; }); }},
  };
  for (const auto& [name, act] : breaks) {
    SCOPED_TRACE(name);
    program.StartRun();
    program.Pass(2);
    act();
    ASSERT_TRUE(program.AwaitConnection());
    program.Pass(1);
    program.Open();
    EXPECT_FALSE(program.Opens([&] { program.StartRun(); }, 3));
    EXPECT_TRUE(IsRecording());
    HandleEscape(true);
  }
}

TEST(StandingAlarm, ClosesTheThrottleBeforeTheBrakeOrTheIgnition) {
  AlarmBench program;
  for (const int action : {ALARM_EMERGENCY_BRAKE, ALARM_IGNITION_OFF, ALARM_ALL_RELAYS_OFF}) {
    program.SetAlarm(action);
    SendUnitParameter(CMD_THR1, 50);
    RequestRelayState(RELAY_IGNITION, true);
    const auto sent = program.SentBy([&] { program.SetFan(90); });
    const auto order = [&](int key) { return std::ranges::find(sent, key, &std::pair<int, int>::first); };
    ASSERT_NE(order(CMD_THR1), sent.end()) << action;
    EXPECT_EQ(order(CMD_THR1)->second, 0);
    EXPECT_LT(order(CMD_THR1), order(action == ALARM_EMERGENCY_BRAKE ? CMD_MODE : CMD_RELAYS)) << action;
    program.SetFan(0);
  }
}

TEST(StandingAlarm, KeepsTheEmergencyBrakeAgainstABrakeMapAndABrakedCoastDown) {
  AlarmBench program;
  SendUnitParameter(CMD_BRAKE_PANIC, 15);  // the rollers still turn when the other brake would come
  program.SetAlarm(ALARM_EMERGENCY_BRAKE);
  const auto expectBrakeStays = [&] {
    program.Pass(0.5);
    ASSERT_GT(program.bench.model.RollerRpm(), 50) << "it is freed when they stand";
    EXPECT_NEAR(program.bench.Parameter(CMD_BRAKE1), 15, 0.5);
    EXPECT_EQ(program.bench.Parameter(CMD_MODE), TM_BRAKE);
    HandleEscape(true);
    program.SetFan(0);
    ASSERT_TRUE(program.Await([] { return !IsEmergencyBraked(); }));
  };
  program.ChooseType(TM_BRAKE);
  EngineControl->Map(MAP_BRK_RPM, 0, 0, 9000);
  EngineControl->Map(MAP_BRK_VAL, 0, 0, 5);
  RecCtrl(CTRL_base_Brk, 100);
  RecCtrl(CTRL_enable_brake_map, 1);
  NextRunState(0);
  program.Pass(5);
  ASSERT_NEAR(program.bench.Parameter(CMD_BRAKE1), 5, 0.5);
  program.SetFan(90);
  expectBrakeStays();

  program.ChooseType(TM_INERTIAL);
  RecCtrl(CTRL_enable_brake_map, 0);
  RecCtrl(CTRL_AutomaticStop, 1);
  RecCtrl(CTRL_stopmode, SM_STOP_LOWER);
  RecCtrl(CTRL_braked_coasting_val, 5);
  NextRunState(0);
  program.Pass(8);
  program.SetFan(90);
  RecCtrl(CTRL_auto_rol_end, RecCtrl(CTRL_roller_filt) + 500);
  RunState(WM_COASTING);
  expectBrakeStays();
}

// The level still stands.
TEST(StandingAlarm, EndsTheEmergencyBrakeWhenTheRollersStandWhateverWasOn) {
  AlarmBench program;
  SendUnitParameter(CMD_BRAKE_PANIC, 10);
  program.SetAlarm(ALARM_EMERGENCY_BRAKE);
  SequencerSettings.FileName_seq = program.Written("a.seq", "MODE = S\nREF = 3000\nTHR = 60\nTIME = 99\n");
  const std::pair<const char*, std::function<void()>> deeds[] = {
      {"script", [] { StartSequencer(SEQ_SCRIPT); }},
      {"throttle by hand", [] { SendUnitParameter(CMD_THR1, 60); }},
      {"run", [] { NextRunState(0); }},
  };
  for (const auto& [name, act] : deeds) {
    SCOPED_TRACE(name);
    act();
    program.Pass(5);
    ASSERT_GT(program.bench.model.RollerRpm(), 300);
    program.SetFan(90);
    if (IsRecording()) HandleEscape(true);
    EXPECT_EQ(program.bench.Parameter(CMD_MODE), TM_BRAKE);
    EXPECT_TRUE(program.Await([&] { return program.bench.Parameter(CMD_MODE) == 0; }, 20));
    EXPECT_EQ(program.bench.Parameter(CMD_BRAKE1), 0);
    program.SetFan(0);
  }
}

TEST(StandingAlarm, MayWatchACalculatedChannelWhetherTestsHaveItOrNot) {
  AlarmBench program;
  const int key = 128;
  EngineControl->GchKey(key, ch_formula, QString("C%1 * 2").arg(QString::number(CH_AIR_SPEED_OUT, 16).toUpper()));
  program.SetAlarm(ALARM_THROTTLE_CLOSED);
  Alarms.slot[0].record.key = key;
  enum { Live, Recorded, RecordedWithoutIt };
  for (const int way : {Live, Recorded, RecordedWithoutIt}) {
    SCOPED_TRACE(way);
    if (IsRecording()) HandleEscape(true);
    program.Pass(1);
    EngineControl->GchKey(key, ch_available, way == Recorded ? AVAIL_HW : AVAIL_NONE);
    if (way != Live) {
      NextRunState(0);
      program.Pass(0.5);
      ASSERT_TRUE(IsRecording());
      EXPECT_EQ(EngineControl->FindCh(0, key) >= 0, way == Recorded);
    }
    program.SetFan(30);
    SendUnitParameter(CMD_THR1, 50);
    program.Pass(1);
    EXPECT_NEAR(EngineControl->ChValue(key), 60, 1);
    EXPECT_NEAR(program.Throttle(), 50, 1);
    program.SetFan(40);
    EXPECT_EQ(program.Throttle(), 0);
  }
}

}  // namespace
