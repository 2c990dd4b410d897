// What a hand on a control sends to the unit, and what stays of it.
#include "app/brakecontrol/brakecontrol.h"
#include "tests/program/sequencer/sequencer_bench.h"

using namespace app;
using namespace shared;

namespace {

struct HandBench : SequencerBench {
  explicit HandBench(bool hasHubs = false)
      : SequencerBench({{"main", "keep_gauges_open", "1"}, {"dyno1", "dyno_type", hasHubs ? "8" : "3"}},
                       Unit(hasHubs)) {}
  static virtualbench::Options Unit(bool hasHubs) {
    virtualbench::Options unit{.fourHubs = hasHubs};
    if (hasHubs) unit.rollers.brakeTorque = 60;  // the wheels turn on against one of them
    return unit;
  }

  void GiveGas(double throttle = 1) { bench.driver.Drive({{.seconds = 1e9, .throttle = throttle, .gear = 3}}); }
  // Recorded for some seconds.
  void Run(int type) {
    ChooseType(type);
    if (type == TM_STEADY) Type("txtSteadyRPM", "3000");
    GiveGas();
    Click("cmdEmpezar");
    ASSERT_TRUE(AwaitState(WM_RECORD, 40));
    Pass(8);
  }
  // The rollers still turn fast.
  void EndRun(bool givesGas) {
    GiveGas(givesGas);
    HandleEscape(true);
    Pass(1);
  }
  void TypeSteady3400() {
    ChooseType(TM_STEADY);
    Type("txtSteadyRPM", "3400");
  }

  // An alarm whose value stands beyond its level.
  void RaiseAlarm(int action) {
    KeepUnitRunning = true;
    const QString text = QString("%1,Fan,0,0,0,Higher,70,%2,,0,").arg(CH_AIR_SPEED_OUT, 0, 16).arg(action);
    Alarms.slot[0] = {.text = text, .isFree = false, .record = *ReadAlarmRecord(text)};
    Alarms.alarm_enabled = 1;
    SendUnitParameter(CMD_AIR_SPEED_TEST, 90);
    Pass(1.5);
  }
  void ClickEnableAlarms() {
    ShowAlarmEditor();
    Hands{platform::LoadedForm("frmAlarms")}.Click("chkAlarmEnabled");
    Pass(1);
  }

  void TurnHubsAndTest(const char* button) {
    GiveGas(0.5);
    Pass(8);
    ShowHubMonitor();
    Test(button);
    EXPECT_GT(bench.model.RollerRpm(), 50);
  }
  void Test(const char* button) {
    Hands{platform::LoadedForm("frmHubMonitor")}.Click(button);
    Pass(0.6);
  }

  void MoveBrake(int percent) { static_cast<QSlider&>(Reach("vBrake")).setValue(percent); }
  void StepBrakeUp() { QTest::keyClick(&Reach("vBrake"), Qt::Key_Up); }
  // His foot stays down, and the brake has only begun to slow him down.
  void BrakeDriverAndPressEscape() {
    GiveGas();
    Pass(8);
    MoveBrake(60);
    Pass(0.5);
    HandleEscape(true);
    Pass(0.5);
  }
  void WithoutLink(const std::function<void()>& move) {
    GiveGas();
    Pass(8);
    bench.Unplug();
    ASSERT_TRUE(Await([] { return !UnitConnected; }));
    move();
    bench.Plug();
    ASSERT_TRUE(AwaitConnection());
    Pass(1);
  }

  // Typed into the table of an empty script, which is then saved and run.
  void RunTyped(const char* command, const char* value) {
    const Hands window = Sequencer(SEQ_SCRIPT, Written("typed.seq", "\r\n"));
    auto& table = window.Control<platform::FlexGrid>("grd");
    for (const auto& [col, text] : {std::pair(1, command), {2, value}}) {
      hands::ClickCell(&table, 1, col);
      QTest::keyClicks(QApplication::focusWidget(), text);
      QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
    }
    window.Click("cmdSaveSEQ");
    Tool("run");
    Pass(1);
  }

  std::string Orders(const std::function<void()>& move) {
    QStringList orders;
    for (const auto& [key, value] : SentBy(move)) orders << QString("%1=%2").arg(key).arg(value);
    return orders.join(' ').toStdString();
  }
};

TEST(HandMovement, SendsWhatItSaysAndNothingElse) {
  using Bench = HandBench&;
  const struct {
    const char* name;
    std::function<void(Bench)> before, move;
    const char* orders;
    bool hasHubs = false;
  } cases[] = {
      {"Go, in a steady run", [](Bench p) { p.Run(TM_STEADY), p.Type("txtSteadyRPM", "3400"); },
       [](Bench p) { p.Click("cmdGo"); }, "190=0 210=3400 205=1"},
      {"Go, while the brake holds a driver", [](Bench p) { p.Run(TM_STEADY), p.EndRun(true), p.TypeSteady3400(); },
       [](Bench p) { p.Click("cmdGo"); }, "190=0 210=3400 205=1"},
      {"Set Mode Now for idle, while it holds him",
       [](Bench p) { p.Run(TM_STEADY), p.EndRun(true), p.ChooseType(TM_INERTIAL); },
       [](Bench p) { p.Click("cmdSetMode"); }, ""},
      {"Set Mode Now for a torque, while it holds him",
       [](Bench p) { p.Run(TM_STEADY), p.EndRun(true), p.ChooseType(TM_TORQUE); },
       [](Bench p) { p.Click("cmdSetMode"); }, ""},
      {"Go, while a script has the bench",
       [](Bench p) {
         p.TypeSteady3400();
         SequencerSettings.FileName_seq = p.Written("holds.seq", "MODE = S\nREF = 3000\nTHR = 60\nTIME = 99\n");
         StartSequencer(SEQ_SCRIPT);
         p.Pass(1);
       },
       [](Bench p) { p.Click("cmdGo"); }, ""},
      {"the number of a relay in the first column", [](Bench) {}, [](Bench p) { p.RunTyped("RELAY (7)", "ON"); },
       "211=128 212=0"},
      {"no number", [](Bench) {}, [](Bench p) { p.RunTyped("RELAY", "ON"); }, ""},
      {"a hub's brake after another one", [](Bench p) { p.TurnHubsAndTest("cmdTestBrake(0)"); },
       [](Bench p) { p.Test("cmdTestBrake(1)"); }, "205=0 237=3 205=4 194=0 229=100 237=5", true},
      {"a hub's brake, after all were put on by key",
       [](Bench p) { p.TurnHubsAndTest("cmdTestBrake(0)"), p.Press(Qt::Key_F9), p.Pass(1); },
       [](Bench p) { p.Test("cmdTestBrake(1)"); }, "", true},
      {"alarms off", [](Bench p) { p.RaiseAlarm(ALARM_FIRST_RELAY); }, [](Bench p) { p.ClickEnableAlarms(); }, "211=0"},
      {"alarms on again",
       [](Bench p) { p.RaiseAlarm(ALARM_THROTTLE_CLOSED), p.ClickEnableAlarms(), SendByHand(CMD_THR1, 40); },
       [](Bench p) { p.ClickEnableAlarms(); }, "212=0"},
      {"the brake a step up, after Esc with a foot down", [](Bench p) { p.BrakeDriverAndPressEscape(); },
       [](Bench p) { p.StepBrakeUp(); }, "194=61 229=61"},
      {"the brake a step up, after it was moved without a link",
       [](Bench p) { p.WithoutLink([&] { p.MoveBrake(20); }); }, [](Bench p) { p.StepBrakeUp(); },
       "205=4 194=1 229=1 205=4"},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.name);
    HandBench program(one.hasHubs);
    one.before(program);
    EXPECT_EQ(program.Orders([&] { one.move(program); }), one.orders);
  }
}

// The rollers still turn when he orders the next speed.
TEST(HandMovement, OrdersASpeedForTheNextPullToo) {
  const std::pair<const char*, int> buttons[] = {{"cmdGo", 3400}, {"cmdSetMode", 3400}, {"cmdTarget(4)", 3500}};
  for (const int run : {TM_INERTIAL, TM_STEADY}) {
    for (const auto& [button, rpm] : buttons) {
      SCOPED_TRACE(testing::Message() << button << " after a run of type " << run);
      HandBench program;
      program.Run(run);
      program.EndRun(false);
      program.TypeSteady3400();
      program.Click(button);
      program.bench.driver.Stop();
      ASSERT_TRUE(program.Await([&] { return program.bench.model.Stands(); }, 60));
      program.Pass(3);
      program.GiveGas();
      program.Pass(20);
      EXPECT_NEAR(program.bench.Now().engineRpm, rpm, 60);
    }
  }
}

}  // namespace
