// Throttle actuator, stepper valve and hubs on the virtual bench.
#include "app/sequencer/sequencer.h"
#include "tests/program/brakes/brake_bench.h"

namespace {

using namespace app;
using namespace shared;

// Opens the throttle setup and starts the tune on the given input. The list of inputs begins with
// CH_ANA1, so the entry is the distance from it. The virtual actuator's movement shows on CH_ANA5;
// on CH_ANA6 the tune sees none.
void StartSelfTune(BrakeBench& program, int input = CH_ANA5) {
  program.Open("frmThrottle", ShowThrottleSetup);
  QTest::keyClick(program.window, Qt::Key_F1, Qt::ControlModifier);
  program.Control<QComboBox>("cmbInputChannel").setCurrentIndex(input - CH_ANA1);
  program.Click("CmdSelfTune");
}

bool AwaitTuneEnd(BrakeBench& program) {
  const bool ended = program.Await([&] { return program.Shown("CmdSelfTune") != "Stop"; }, 30);
  program.Pass(0.2);
  return ended;
}

TEST(ThrottleSetup, TheSelfTuneFindsTheStops) {
  BrakeBench program({.throttle = {15, 70}});
  program.Connect();
  StartSelfTune(program);
  EXPECT_TRUE(AwaitTuneEnd(program));
  // Eleven steps beyond them, and what the smoothing adds.
  EXPECT_NEAR(program.bench.Parameter(CMD_THR1_MIN), 12.3, 1.2);
  EXPECT_NEAR(program.bench.Parameter(CMD_THR1_MAX), 72.7, 1.2);
  EXPECT_EQ(program.Throttle(), 0);
  EXPECT_TRUE(LooksRight(*program.window));
  program.window->close();
  program.Pass(0.1);
  EXPECT_FALSE(program.bench.Streams());
}

TEST(ThrottleSetup, ATuneThatSeesNoMovementKeepsTheLimits) {
  BrakeBench program;
  program.Connect();
  program.Open("frmThrottle", ShowThrottleSetup);
  program.Enter("txtTHR1min", "20");
  program.Enter("txtTHR1max", "79.6");
  program.Control("txtTHR1max").setFocus();
  QTest::keyClick(&program.Control("txtTHR1max"), Qt::Key_Up);
  StartSelfTune(program, CH_ANA6);
  EXPECT_TRUE(AwaitTuneEnd(program));
  EXPECT_NEAR(program.bench.Parameter(CMD_THR1_MIN), 20, 0.01);
  EXPECT_NEAR(program.bench.Parameter(CMD_THR1_MAX), 80, 0.01);
  EXPECT_THAT(program.Shown("lblTuneResult"), testing::HasSubstr("No movement"));
  EXPECT_EQ(program.Throttle(), 0);
}

TEST(ThrottleSetup, PageKeysMoveItsSliderAndNotTheTargetAsWell) {
  BrakeBench program;
  program.Connect();
  // With a target of 3000 in steady mode there is something else for a page key to move; the
  // single message expected shows that only the throttle got it.
  SendUnitParameter(CMD_PID_TARGET, 3000);
  SendUnitParameter(CMD_MODE, TM_STEADY);
  program.Open("frmThrottle", ShowThrottleSetup);
  program.Control<QSlider>("vThrottle").setFocus();
  // Sent returns what went out since the last call, so a bare call discards what came before.
  program.Sent();
  QTest::keyClick(&program.Control<QSlider>("vThrottle"), Qt::Key_PageUp);
  EXPECT_EQ(program.Sent(), "212=9.8");
}

TEST(ThrottleSetup, TheThrottleClosesOnEveryWayOut) {
  BrakeBench program({.throttle = {25, 95}});
  program.Preset("modes", "CloseThrottle", "0");
  program.Connect();
  const std::pair<const char*, std::function<void()>> ways[] = {
      {"pressed twice", [&] { program.Click("CmdSelfTune"); }},
      {"closed", [&] { QTest::keyClick(program.window, Qt::Key_Escape); }},
      {"alarm", [] { ExecuteAlarmAction(ALARM_THROTTLE_CLOSED, true); }},
      {"link lost", [&] { program.LoseLinkAndReturn(); }}};
  const auto limits = [&] {
    return std::pair(program.bench.Parameter(CMD_THR1_MIN), program.bench.Parameter(CMD_THR1_MAX));
  };
  for (const auto& [name, way] : ways) {
    const auto before = limits();
    StartSelfTune(program);
    // The way out is taken only with the throttle fully open, or its closing would prove nothing.
    ASSERT_TRUE(program.Await([&] { return program.Throttle() > 99; }, 10)) << name;
    way();
    program.Pass(0.2);
    EXPECT_EQ(program.Throttle(), 0) << name;
    // The names are compared as pointers, which works because both come from the same table. The
    // limits may differ from before only for the first way, the second press of the button.
    EXPECT_EQ(limits() == before, name != ways[0].first) << name << ": only he who stops it keeps what it has found";
    program.Sent();
    program.Pass(0.3);
    EXPECT_EQ(program.Sent(), "") << name;
  }
  program.Click("optThrottle(2)");
  EXPECT_EQ(program.Sent(), "212=100");
  program.Click("optThrottle(0)");
  EXPECT_EQ(program.Sent(), "");
  program.Click("cmdAceptar");
  EXPECT_EQ(program.Sent(), "212=0");
}

TEST(StepperSetup, TheValveMovesAndHomes) {
  BrakeBench program({.stepperValve = true});
  program.Preset("stepper", "fb_type", "7");
  program.Preset("stepper", "fb_channel", "C8");
  program.Connect();
  program.Open("frmStepper", ShowStepperSetup);
  EXPECT_EQ(RecCtrl(CTRL_STP_homing_type), HT_POTENTIOMETER);
  EXPECT_EQ(RecCtrl(CTRL_STP_homing_channel), CH_ANA1);
  program.Sent();
  program.Enter("txtSTPmax", "87.5");
  auto& slider = program.Control<QAbstractSlider>("vscr");
  // The limit goes out in tenths, 87.5 as 875, and the slider's 400 as 40.
  slider.setValue(400);
  EXPECT_EQ(program.Sent(), "185=875 205=4 194=40");
  program.Pass(1.5);
  EXPECT_EQ(program.Shown("lblCurrent"), "409");
  EXPECT_TRUE(LooksRight(*program.window));

  program.Control<QComboBox>("cmbInputChannel").setCurrentIndex(CH_ANA4 - CH_ANA1);
  program.Click("cmdHome");
  program.Pass(0.3);
  EXPECT_NE(RecCtrl(CTRL_STP_do_homing), 0);
  program.Pass(1.5);
  EXPECT_EQ(RecCtrl(CTRL_STP_do_homing), 0);
  EXPECT_TRUE(StepperHomed);

  // A quarter of the old range has to stay a quarter of the new one: 25 of 100. Sent is emptied in
  // between, so that only the change of range is judged.
  slider.setValue(slider.maximum() / 4);
  program.Sent();
  program.Enter("txtRange", "50");
  EXPECT_EQ(slider.maximum(), 100);
  EXPECT_EQ(slider.value(), 25);
  EXPECT_EQ(program.Sent(), "") << "the valve has not moved";
  slider.setValue(100);
  program.window->close();
  program.Pass(0.1);
  EXPECT_EQ(program.bench.Parameter(CMD_BRAKE1), 0);
}

TEST(HubMonitor, BrakesEachHubSinglyAndLetsGoOnEveryWayOut) {
  BrakeBench program({.fourHubs = true});
  program.Connect();
  program.Open("frmHubMonitor", ShowHubMonitor);
  program.Sent();
  program.Click("cmdTestBrake(2)");
  program.Click("cmdTestBrake(0)");
  program.Pass(0.6);
  EXPECT_EQ(program.Sent(), "205=0 237=4 205=4 194=100 229=0 237=5");
  EXPECT_NEAR(program.Control<gauge::Dialix41>("gCurrent(1)").Value(0), 12, 0.1);
  EXPECT_TRUE(LooksRight(*program.window));

  // The hub's number picks the way, so the table needs one for each of the four. The last presses
  // another hub's button and closes the window at once, with no time passing in between.
  const std::function<void()> ways[] = {[&] { program.Click("cmdBrakesOFF"); }, [&] { program.window->close(); },
                                        [&] { program.LoseLinkAndReturn(); },
                                        [&] { program.Click("cmdTestBrake(0)"), program.window->close(); }};
  // Sets the configuration and the unit together, to a mode that has to be back after each way
  // out.
  SendUnitParameter(CMD_DRIVE_MODE, Config.DriveMode = WD_HUB2_FRONT);
  for (int hub = 0; hub < 4; ++hub) {
    program.Open("frmHubMonitor", ShowHubMonitor);
    program.Click(platform::At("cmdTestBrake", hub));
    program.Pass(0.5);
    // Hubs and sets are numbered differently: the middle two change places, so hub 1 is expected
    // at set 2 and hub 2 at set 1.
    constexpr std::array sets = {0, 2, 1, 3};  // front left and right, rear left and right
    std::array<double, 4> expected{};
    expected[sets[hub]] = 1;
    EXPECT_EQ(program.bench.model.brake, expected);
    const auto place = [&](const char* name, int i) {
      const QWidget& control = program.Control<QWidget>(platform::At(name, i));
      return control.mapTo(program.window, control.rect().center()).x();
    };
    EXPECT_NEAR(place("cmdTestBrake", hub), place("gBrake", sets[hub]), 40) << hub;
    ways[hub]();
    program.Pass(0.5);
    EXPECT_THAT(program.bench.model.brake, testing::Each(0)) << hub;
    EXPECT_EQ(program.bench.Parameter(CMD_DRIVE_MODE), WD_HUB2_FRONT) << hub;
  }
}

TEST(HubMonitor, ItsClosingLeavesAControllerAloneThatHasTakenOver) {
  BrakeBench program({.fourHubs = true});
  program.Connect();
  program.Open("frmHubMonitor", ShowHubMonitor);
  program.Click("cmdTestBrake(0)");
  program.Pass(0.5);
  // From here on the mode belongs to the steady controller. Closing has to release the brake but
  // must not reset that mode.
  SendUnitParameter(CMD_MODE, float(TM_STEADY));
  program.window->close();
  program.Pass(0.2);
  EXPECT_EQ(program.bench.Parameter(CMD_MODE), TM_STEADY);
  EXPECT_EQ(program.bench.Parameter(CMD_BRAKE1), 0);
}

TEST(BenchTests, EndWhenARunBegins) {
  BrakeBench program({.throttle = {25, 95}});
  program.Preset("modes", "CloseThrottle", "0");
  program.Preset("modes", "OpenThrottle", "0");
  program.Connect();
  StartSelfTune(program);
  ASSERT_TRUE(program.Await([&] { return program.Throttle() > 99; }, 10));
  program.OpenMonitor();
  // Two bench tests are under way when the recording starts, the tune and the one of the monitor,
  // and both have to end.
  program.Click("cmd100CurrentTest");
  program.Pass(0.2);
  program.Record();
  program.Pass(0.2);
  EXPECT_EQ(program.Throttle(), 0);
  EXPECT_EQ(program.bench.Parameter(CMD_BRAKE1), 0);
  EXPECT_THAT(program.Control<QPlainTextEdit>("txtVRXresults").toPlainText().toStdString(),
              testing::HasSubstr("interrupted"));
}

TEST(BenchTests, AreRefusedDuringARunOrASequence) {
  BrakeBench program({.fourHubs = true});
  program.Connect();
  // Opening a window may itself send something, so Sent is emptied after it and only the click is
  // judged. For the tune, the caption shows whether it started.
  const auto tryAll = [&] {
    program.OpenMonitor();
    program.Sent();
    program.Click("cmd100CurrentTest");
    program.Pass(0.2);
    EXPECT_EQ(program.Sent(), "");
    program.Open("frmHubMonitor", ShowHubMonitor);
    program.Sent();
    program.Click("cmdTestBrake(0)");
    EXPECT_EQ(program.Sent(), "");
    StartSelfTune(program);
    EXPECT_NE(program.Shown("CmdSelfTune"), "Stop");
  };
  SequencerState.SequencerRunning = true;
  tryAll();
  // Cleared, so that the next round is refused because of the lights alone.
  SequencerState.SequencerRunning = false;
  program.ShowLights();
  tryAll();
  NextRunState(0);
  tryAll();
  // Proves that the last round took place during a run, which the refused tests did not stop.
  EXPECT_TRUE(IsRecording());
}

}  // namespace
