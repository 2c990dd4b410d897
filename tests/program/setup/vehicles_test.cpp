// Where the engine speed is measured, every run goes by the ratio of the vehicle that stands on the rollers.
#include "app/channels/channels.h"
#include "app/gauges/frm_gauge.h"
#include "app/sequencer/sequencer.h"
#include "engine/data/dyno_test.h"
#include "platform/files.h"
#include "tests/program/numbers/numbers_bench.h"
#include "tests/program/setup/setup_bench.h"

using namespace app;
using namespace shared;
using platform::Loaded;

namespace {

// As the program is delivered: with the clamp, and without any gear ratio.
struct DeliveredProgram : WholeProgram, Hands {
  // The hands get their window from Open, the last call of this body, so nothing can be clicked or
  // typed before the link stands and the form is there. An ASSERT cannot be used in a constructor,
  // so a failed connection is noted and the body runs on.
  explicit DeliveredProgram(const virtualbench::Options& options = {}) : WholeProgram(options, Fresh) {
    Start();
    EXPECT_TRUE(AwaitConnection());
    Open();
  }
  // F5 opens the form when it is not loaded, and starts or ends a run when it is, so the press
  // depends on the check. The window is looked up anew on each call, because the form may have
  // been closed and loaded again since the last one.
  void Open() {
    Pass(1.6);
    if (!Loaded<frmTestData>()) Press(Qt::Key_F5);
    window = Loaded<frmTestData>();
    Pass(1);
  }
  // Up to the gear of his run; he waits there for the lights.
  void Drive(int gear) {
    bench.driver.GetReady(gear);
    Pass(5);
  }
  // A run between two presses of Start, as the vehicle before him had one.
  void RunInGear(int gear) {
    // Needs the form open and no run going on, as the first F5 starts a run and the second ends
    // it. Rest and Open then leave the rollers at a standstill and the form at hand, so the caller
    // can press and click at once.
    Press(Qt::Key_F5);
    EXPECT_TRUE(AwaitState(WM_RECORD, 5));
    bench.driver.Pull(gear);
    Await([this] { return bench.driver.Stops(); });
    Press(Qt::Key_F5);
    Rest();
    Open();
  }
  // The first two clicks toggle check boxes, so a second call in the same program would switch the
  // automatic start and stop off again. With the limits as delivered, the tests expect a run from
  // 2000 to 5000 rpm.
  void StartAndStopByEngineSpeed() {
    Click("chkAutomaticStart");
    Click("chkAutomaticStop");
    Click(platform::At("optStopMode", SM_STOP_HIGHER));
  }
  // Waits for two things, the standstill and the end of the recording. It does not press F5
  // itself, so a run without an automatic stop has to be ended by the caller first.
  void Rest() {
    CloseResultsPopup();
    bench.driver.Stop();
    EXPECT_TRUE(Await([this] { return bench.model.Stands() && !IsRecording(); }));
  }
  // The engine speed that belongs to the rollers with the clutch closed, not the one the engine
  // has: rollers at 1000 rpm and a ratio of 2.5 give 2500. A comparison with engineRpm therefore
  // shows whether the clutch slips.
  double Rpm(int gear) const { return bench.Now().rollerRpm * bench.model.Ratio(gear); }
  // Of the dashboard's torque, for each newton metre at the rollers.
  static double TorqueScale() {
    // The result is 0 if no torque box is shown. The caller divides by it and gets infinity or no
    // number at all, so its EXPECT_NEAR fails instead of passing by chance.
    for (const auto* box : Loaded<frmGauge>()->ShownBoxes()) {
      if (box->Key() == CH_TORQUE) return box->ControlScale();
    }
    return 0;
  }

  // As a member it is in place before the constructor's body starts the program, so it is there
  // for messages at the start too, and it keeps them for the tests to read.
  MessageAnswers messages;
};

TEST(VehicleOnTheRollers, BeginsAndEndsItsRunAtTheSpeedsOfTheSetup) {
  DeliveredProgram program;
  // TorqueScale looks among the boxes that are shown, so the gauges have to stay up beside the
  // form during the runs.
  Loaded<frmGauge>()->chkKeepVisible->setChecked(true);
  program.StartAndStopByEngineSpeed();
  for (const int gear : {3, 4, 3}) {  // the next vehicle has a lower ratio, the last one a higher one again
    SCOPED_TRACE(gear);
    program.Open();
    program.Drive(gear);
    program.Press(Qt::Key_F5);
    // With the automatic start F5 does not record yet. The program waits in WM_GREEN until the
    // engine speed, worked out by the ratio, reaches the start limit. A ratio left over from the
    // vehicle before would make the recording begin at a wrong speed.
    ASSERT_TRUE(program.AwaitState(WM_GREEN, 2));
    program.bench.driver.Pull(gear);
    ASSERT_TRUE(program.AwaitState(WM_RECORD, 20));
    EXPECT_NEAR(program.Rpm(gear), 2000, 150);
    // The unit's factor is divided out first, which leaves the scale for torque at the rollers.
    // The engine's torque is smaller by the ratio, so the quotient of the two scales is the ratio
    // itself: 1 at the rollers and 0.4 on the dashboard give 2.5.
    const double ofRollers = TestValue(TEST_GRD, TD_WSCorrFactor) / MeasurementUnits.torqueFactor;
    EXPECT_NEAR(ofRollers / program.TorqueScale(), program.bench.model.Ratio(gear), 0.03);
    ASSERT_TRUE(program.Await([] { return !IsRecording(); }, 20));
    EXPECT_NEAR(program.Rpm(gear), 5000, 250);
    // Row 0 is read after each of the three runs and compared with the gear just driven, so the
    // newest run has to stand first in the list.
    EXPECT_NEAR(Tests.Number(0, column::Ratio), program.bench.model.Ratio(gear), 0.03);
    program.Rest();
  }
}

// He has pressed Start before he drives up through the gears, or when he was already on his way.
TEST(VehicleOnTheRollers, HasTheFiguresOfTheGearOfItsPull) {
  // The first row has a known ratio from gear 2 that no longer fits, and an automatic start at
  // 2000 rpm. The other two are started by hand and expect the run to begin at 1600 rpm, once with
  // a wrong ratio from before and once with none.
  constexpr struct {
    int former, gear;  // 0: none before
    bool isAutomatic;
    double begins;  // rpm
  } runs[] = {{2, 4, true, 2000}, {3, 4, false, 1600}, {0, 5, false, 1600}};
  for (const auto& run : runs) {
    SCOPED_TRACE(testing::Message() << run.former << " " << run.gear);
    // A fresh program for each row, so that the ratio found in one row cannot help the next.
    DeliveredProgram program;
    if (run.former > 0) program.RunInGear(run.former);
    if (run.isAutomatic) program.StartAndStopByEngineSpeed();
    program.Pass(0.6);
    program.Press(Qt::Key_F5);
    program.bench.driver.Pull(run.gear);
    double torque = 0;
    // The condition also does the collecting: whenever it is asked at full throttle it keeps the
    // highest torque so far. Torque is power divided by angular speed: 100000 W at 5000 rpm, which
    // is 523.6 rad/s, make 191 Nm.
    program.Await([&] {
      const virtualbench::Truth now = program.bench.Now();
      if (program.bench.model.throttle == 1) torque = std::max(torque, now.wheelPower / (now.engineRpm * M_PI / 30));
      return program.bench.driver.Coasts();
    });
    // An automatic run may have ended by itself, and F5 would then start another one.
    if (IsRecording()) program.Press(Qt::Key_F5);
    program.Rest();
    EXPECT_NEAR(NumbersBench::Listed().torque, torque, torque * 0.1);
    EngineControl->Core().Test(0)->Cut(40, EngineControl->testsize(0));  // the run begins where it did
    // TD_PreCount is read after the cut, since it has to fit the samples that are left. With 12
    // samples before the run, its first one is number 13. The roller speed there times the ratio
    // of the gear gives the engine speed at which the run began.
    const int first = ToLong(TestValue(0, TD_PreCount)) + 1, roller = EngineControl->FindCh(0, CH_ROLLER_M);
    EXPECT_NEAR(EngineControl->DataMatrix(0, first, roller) * program.bench.model.Ratio(run.gear), run.begins, 100);
  }
}

// While the clutch closes, the flywheel gives its own torque to the rollers.
TEST(VehicleOnTheRollers, HasTheTorqueOfItsEngineAfterAGearChangeInItsRun) {
  DeliveredProgram program;
  program.Drive(3);
  program.Press(Qt::Key_F5);
  ASSERT_TRUE(program.AwaitState(WM_RECORD, 5));
  // One second of full throttle in third, 0.3 s with the clutch pressed, then fourth without an
  // end: 1e9 seconds outlast the test. The recording goes on through all three steps, so the run
  // holds two ratios and the slipping between them.
  program.bench.driver.Drive({{.seconds = 1, .throttle = 1, .gear = 3},
                              {.seconds = 0.3, .gear = 3, .clutchPressed = true},
                              {.seconds = 1e9, .throttle = 1, .gear = 4}});
  double torque = 0;
  program.Await([&] {
    const virtualbench::Truth now = program.bench.Now();
    // The clutch counts as closed when the engine turns less than 0.1 % faster than the rollers
    // ask for, below 4004 rpm where they ask for 4000. Without this the reference torque would
    // include what the flywheel gives, and be too high.
    const bool isClosed = program.bench.model.gear == 4 && now.engineRpm < program.Rpm(4) * 1.001;
    if (isClosed) torque = std::max(torque, now.wheelPower / (now.engineRpm * M_PI / 30));
    return now.engineRpm > 5000;
  });
  program.Press(Qt::Key_F5);
  program.Rest();
  EXPECT_NEAR(NumbersBench::Listed().torque, torque, torque * 0.05);
}

TEST(VehicleOnTheRollers, HasItsRatioMeasuredWhileItSlowsDown) {
  DeliveredProgram program;
  program.RunInGear(4);
  program.StartAndStopByEngineSpeed();
  // The program still has the ratio of gear 4 from the run before. The wait of 6 s matches the
  // first step, so Start is pressed just as the throttle closes, and the slowing down in gear 2 is
  // what can correct the ratio before the next pull.
  program.bench.driver.Drive({{.seconds = 6, .throttle = 1, .gear = 2}, {.seconds = 1e9, .gear = 2}});
  program.Pass(6);
  program.Press(Qt::Key_F5);
  ASSERT_TRUE(program.AwaitState(WM_GREEN, 60));
  program.bench.driver.Drive({{.seconds = 1e9, .throttle = 1, .gear = 2}});
  ASSERT_TRUE(program.AwaitState(WM_RECORD, 20));
  // By the ratio of gear 4 the start limit would be met at another engine speed, so 2000 rpm here
  // shows that the ratio of gear 2 was found before the recording began.
  EXPECT_NEAR(program.Rpm(2), 2000, 150);
}

// With the clutch pressed, engine and rollers may slow down as if they were in a gear.
TEST(VehicleOnTheRollers, KeepsItsRatioWhileItRollsOut) {
  DeliveredProgram program;
  // Five speeds with four brake forces make twenty roll-outs in one program, so a ratio spoilt in
  // one of them is carried into the next. The foot brake changes how fast the rollers slow down,
  // and so how closely they may keep pace with the free engine.
  for (const auto& [gear, rpm] : {std::pair(2, 5600), {3, 3500}, {2, 4500}, {2, 3500}, {3, 5600}}) {
    for (const double footBrake : {0.0, 0.1, 0.2, 0.4}) {
      SCOPED_TRACE(testing::Message() << gear << " " << rpm << " " << footBrake);
      const double highest = rpm;
      program.bench.driver.Drive({{.seconds = 1e9, .throttle = 0.7, .gear = gear}});
      ASSERT_TRUE(program.Await([&] { return program.bench.Now().engineRpm > highest; }, 30));
      program.bench.driver.Drive({{.seconds = 1e9, .clutchPressed = true, .footBrake = footBrake}});
      ASSERT_TRUE(program.Await([&] { return program.bench.model.Stands(); }, 60));
      // Both gears are driven in this test, so the ratio of either passes. Any other value would
      // have been taken from an engine and rollers that were not coupled.
      const bool isDriven = std::ranges::any_of(std::array{2, 3}, [&](int driven) {
        return std::abs(Bench.GearRatio - program.bench.model.Ratio(driven)) < 0.03;
      });
      EXPECT_TRUE(isDriven) << Bench.GearRatio;
    }
  }
}

TEST(VehicleOnTheRollers, KeepsItsRatioWhileItsClutchSlipsAgainstTheBrake) {
  DeliveredProgram program;
  program.Drive(3);
  program.Click(platform::At("optTestType", TM_BRAKE));
  program.Control<QSlider>("vBrake").setValue(50);
  program.bench.driver.Drive({{.seconds = 1e9, .throttle = 1, .gear = 3}});
  program.Pass(5);
  // Makes sure that the clutch does slip, or the next check would prove nothing. With a ratio of
  // 2, engine and rollers are then more than 6 to 1 apart, and that quotient must not be taken for
  // the ratio.
  ASSERT_GT(program.bench.Now().engineRpm, program.Rpm(3) * 3);
  EXPECT_NEAR(Bench.GearRatio, program.bench.model.Ratio(3), 0.03);
}

TEST(VehicleOnTheRollers, MustHaveBeenDrivenBeforeItsEngineSpeedStartsOrHoldsARun) {
  DeliveredProgram program;
  const QString script = platform::HomeFolder() + "hold.seq";
  platform::WriteFile(script, "MODE = S\nREF = 3000\nTHR = 100\n");
  SequencerSettings.FileName_seq = script;
  StartSequencer(SEQ_SCRIPT);
  EXPECT_FALSE(SequencerState.SequencerRunning);
  // An ASSERT, because the next line reads the first message and there has to be one.
  ASSERT_EQ(program.messages.shown.size(), 1U);
  EXPECT_TRUE(program.messages.shown[0].text.contains("No ratio yet"));

  program.Click("chkAutomaticStart");
  program.Press(Qt::Key_F5);
  program.Pass(1);
  EXPECT_EQ(RunState(), WM_GAUGES);
  EXPECT_TRUE(program.Control("lblNoRatio").isVisible());
  EXPECT_EQ(program.bench.LastValue(CMD_RATIO), -1) << "none is sent";
  program.Click("chkSimulate");  // nothing measures it then, however he drives
  program.Pass(1);
  EXPECT_THAT(program.Text("lblNoRatio"), testing::HasSubstr("Simulate RPM"));
  // The simulation has to be off again before he drives, as no ratio is measured while it is on.
  // The five seconds in gear 3 are then enough to take the label away and to let Start through.
  program.Click("chkSimulate");
  program.Drive(3);
  EXPECT_FALSE(program.Control("lblNoRatio").isVisible());
  program.Press(Qt::Key_F5);
  EXPECT_TRUE(program.AwaitState(WM_GREEN, 2));
}

// No ratio test goes before its runs: by a ratio that nobody knows, the brake would let the engine race.
TEST(VehicleOnTheRollers, MustHaveItsRatioTestedBeforeARunInDirectMode) {
  DeliveredProgram program;
  Config.enable_direct_ratio_mode = 1;
  RecCtrl(CTRL_RatioMode, RM_TEST_RATIO);
  program.Click(platform::At("optTestType", TM_RAMP));
  program.Press(Qt::Key_F5);
  program.Pass(1);
  EXPECT_EQ(RunState(), WM_GAUGES);
  EXPECT_THAT(program.Text("lblNoRatio"), testing::HasSubstr("Test Ratio Now"));
}

TEST(VehicleOnTheRollers, HasNoRatioAfterATestThatWasCalledOff) {
  DeliveredProgram program;
  program.Click("chkAutomaticStart");
  program.Click("cmdTestNow");
  // The Escape has to go to the ratio window itself, since Press goes to the test form. The ASSERT
  // stands before it because keyClick needs a widget.
  platform::Form* ratio = platform::LoadedForm("frmRatio");
  ASSERT_TRUE(ratio);
  QTest::keyClick(ratio, Qt::Key_Escape);
  program.Pass(1);
  ASSERT_FALSE(platform::LoadedForm("frmRatio"));
  // A limit and not one fixed value: a ratio at or below unknownRatio counts as not known.
  EXPECT_LE(Bench.GearRatio, unknownRatio);
  EXPECT_EQ(program.bench.LastValue(CMD_RATIO), -1) << "none was sent";
  program.Press(Qt::Key_F5);
  program.Pass(1);
  EXPECT_EQ(RunState(), WM_GAUGES);
}

TEST(VehicleOnTheRollers, MayHaveLimitsInKilometresPerHourBeforeItIsDriven) {
  DeliveredProgram program;
  program.Click("chkAutomaticStart");
  // A limit in km/h can be compared with the rollers directly, so the entry has to be kept
  // although no ratio is known and the automatic start is on.
  program.Type("txtRampSpeed_ini", "25");
  EXPECT_EQ(program.Text("txtRampSpeed_ini"), "25");
}

TEST(VehicleOnTheRollers, IsRememberedUntilAnotherOneIsDriven) {
  DeliveredProgram program;
  program.Drive(3);
  program.bench.driver.Pull(3);  // the clutch opens at the limiter
  program.Await([&] { return program.bench.driver.Stops(); });
  program.Rest();
  const double ratio = program.bench.model.Ratio(3);
  // The first restart shows that the ratio was saved. The second shows that a session in which
  // nothing was measured does not wipe it out. The ratio is checked both in the program and in
  // what the unit was sent.
  for (int day = 0; day < 2; ++day) {  // nobody drives on the second one
    program.Restart();
    ASSERT_TRUE(program.AwaitConnection());
    program.Pass(2);
    EXPECT_NEAR(Bench.GearRatio, ratio, 0.03);
    EXPECT_NEAR(program.bench.Parameter(CMD_RATIO), ratio, 0.03);
  }
}

TEST(VehicleOnTheRollers, KeepsItsRatioWhenTheClampLosesSparks) {
  DeliveredProgram program;
  program.Drive(3);
  program.bench.driver.Pull(3);
  program.Pass(1);
  // With half of the sparks missing the clamp tells about half the engine speed. Taken at its
  // word, that would turn a ratio of 2.5 into 1.25.
  program.bench.faults.missedSparks = 0.5;
  program.Pass(0.8);
  program.bench.faults.missedSparks = 0;
  program.Pass(0.7);
  EXPECT_NEAR(Bench.GearRatio, program.bench.model.Ratio(3), 0.03);
}

TEST(VehicleOnTheRollers, IsHeldInTheGearOfItsRunWhenStartWasPressedInALowerOne) {
  DeliveredProgram program;
  program.Click(platform::At("optTestType", TM_STEADY));
  program.Type("txtSteadyRPM", "4000");
  program.Drive(1);
  program.Press(Qt::Key_F5);
  program.Pass(1);
  // Were the ratios 6 in first and 2 in third, a brake going by the first would hold the rollers
  // at 4000 / 6 = 667 rpm, and the engine at 1333 instead of 4000. So the ratio has to be renewed
  // while the run is already on.
  program.bench.driver.Drive({{.seconds = 1e9, .throttle = 1, .gear = 3}});
  program.Pass(15);
  EXPECT_NEAR(program.bench.Now().engineRpm, 4000, 120);
}

// Its brake first holds it by the ratio of the gear before.
TEST(VehicleOnTheRollers, IsSlowedDownGentlyWhenItsRatioIsFound) {
  DeliveredProgram program;
  program.RunInGear(4);
  program.Click(platform::At("optTestType", TM_STEADY));
  program.Type("txtSteadyRPM", "2500");
  program.Pass(0.6);
  program.Press(Qt::Key_F5);
  program.bench.driver.Hold(2);
  double fullyBraked = 0;
  // 300 steps of 0.05 s watch the brake for 15 s. Each step that finds it above 95 % adds its 0.05
  // s, so the limit of 0.3 s amounts to six steps of full braking.
  for (int i = 0; i < 300; ++i) {
    program.Pass(0.05);
    if (program.bench.model.brake[0] > 0.95) fullyBraked += 0.05;
  }
  EXPECT_LT(fullyBraked, 0.3);
  EXPECT_NEAR(program.bench.Now().engineRpm, 2500, 75);
}

TEST(VehicleOnTheRollers, HasItsRatioMeasuredUnderAFixedBrake) {
  DeliveredProgram program;
  program.Drive(3);
  program.Click(platform::At("optTestType", TM_BRAKE));
  program.Control<QSlider>("vBrake").setValue(15);
  program.Drive(2);
  // Proves that the brake is on, 15 % being 0.15, before the ratio under it is judged. Gear 3 was
  // driven without it, so only a measurement against the brake can give the ratio of gear 2.
  ASSERT_GT(program.bench.model.brake[0], 0.1);
  program.Press(Qt::Key_F5);
  program.Pass(0.5);
  EXPECT_NEAR(Bench.GearRatio, program.bench.model.Ratio(2), 0.05);
}

TEST(VehicleOnTheRollers, MayComeBackAfterOneWithAnotherRpmFactor) {
  DeliveredProgram program;
  program.RunInGear(3);
  // setCurrentIndex alone does not emit activated, which Qt keeps for a choice by the user, so the
  // signal is sent by hand. The drive afterwards lets the ratio be measured with the new factor.
  const auto chooseFactor = [&](int index) {
    auto& list = program.Control<QComboBox>("cmbRpmDivide");
    list.setCurrentIndex(index);
    Q_EMIT list.activated(index);
    program.Drive(3);
  };
  chooseFactor(2);  // "/2"
  EXPECT_FALSE(program.Control("lblNoRatio").isVisible()) << "nothing was imported";
  // The run was made before the factor was changed, so its setup brings back a ratio that does not
  // fit the present one. Driving again does not clear the label; choosing the factor of that run
  // does.
  ImportTestSetup(0);
  program.Rest();
  program.Drive(3);
  EXPECT_TRUE(program.Control("lblNoRatio").isVisible());
  EXPECT_THAT(program.Text("lblNoRatio"), testing::HasSubstr("RPM factor"));
  program.Rest();
  chooseFactor(3);  // "x1"
  EXPECT_FALSE(program.Control("lblNoRatio").isVisible());
}

TEST(VehicleOnTheRollers, IsKnownAfterATestUnderAFixedBrake) {
  DeliveredProgram program;
  program.Click(platform::At("optTestType", TM_BRAKE));
  program.Control<QSlider>("vBrake").setValue(10);
  program.RunInGear(3);
  ASSERT_EQ(Tests.Count(), 1);
  EXPECT_NEAR(Bench.GearRatio, program.bench.model.Ratio(3), 0.05);
}

// Only the main window is open: two frames come in a second.
TEST(VehicleOnTheRollers, HasItsRatioMeasuredInAWarmUp) {
  // Not a DeliveredProgram, because that one opens the test form. The second gear shows that a
  // ratio already known is replaced as well.
  WholeProgram program({}, WholeProgram::Fresh);
  program.Start();
  ASSERT_TRUE(program.AwaitConnection());
  for (const int gear : {3, 4}) {
    program.bench.driver.Pull(gear);
    ASSERT_TRUE(program.Await([&] { return program.bench.driver.Stops(); }, 120));
    EXPECT_NEAR(Bench.GearRatio, program.bench.model.Ratio(gear), 0.05);
  }
}

// Its engine speed comes ten times a second from the diagnostics, which stand in for a missing clamp, too. He presses
// the clutch before he closes the throttle.
TEST(VehicleOnTheRollers, HasItsRatioHoweverLateItsDiagnosticsAre) {
  for (const int source : {RM_OBDII_KLN, RM_USE_CLAMP}) {
    for (const size_t late : {2, 22}) {
      SCOPED_TRACE(testing::Message() << source << " " << late * 0.02 << " s");
      DeliveredProgram program;
      program.bench.faults.missedSparks = 1;
      EngineControl->GchKey(CH_OBD_ENGINE, ch_available, int(AVAIL_HW));
      // A delay line: it starts with as many zeros as the delay has ticks, and each tick of 20 ms
      // adds one value at the back and drops one in front. With 2 the front is 0.04 s old, with 22
      // it is 0.44 s. Every fifth tick passes it on, so ten times a second.
      std::deque<float> speeds(late);
      platform::Timer adapter{20, [&, frame = 0]() mutable {
                                speeds.push_back(float(program.bench.Now().engineRpm));
                                if (++frame % 5 == 0) EngineControl->ChValue(CH_OBD_ENGINE, speeds.front());
                                speeds.pop_front();
                              }};
      adapter.start();
      program.Click(platform::At("optRatioMode", source));
      program.Drive(3);
      program.Press(Qt::Key_F5);
      ASSERT_TRUE(program.AwaitState(WM_RECORD, 2));
      program.bench.driver.Drive({{.seconds = 1e9, .throttle = 1, .gear = 3}});
      ASSERT_TRUE(program.Await([&] { return program.bench.Now().engineRpm > 5200; }, 60));
      // For one second the clutch is open and the throttle too, so the engine races away from the
      // rollers while the late values still show it coupled. The recording runs through this, and
      // the ratio of the run must not be drawn off by it.
      program.bench.driver.Drive(
          {{.seconds = 1, .throttle = 1, .gear = 3, .clutchPressed = true}, {.seconds = 1e9, .clutchPressed = true}});
      program.Pass(4);
      program.Press(Qt::Key_F5);
      program.Rest();
      const double ratio = program.bench.model.Ratio(3);
      EXPECT_NEAR(Tests.Number(0, column::Ratio), ratio, ratio * 0.01);
      EXPECT_NEAR(Bench.GearRatio, ratio, ratio * 0.03);
    }
  }
}

// There its diagnostics tell the same speed again and again, and soon after he has pressed the clutch another one.
TEST(VehicleOnTheRollers, HasItsRatioByDiagnosticsAlsoAfterAStayAtTheLimiter) {
  DeliveredProgram program({.vehicle = {.roughness = 0}});
  program.bench.faults.missedSparks = 1;
  Config.OpenThrottle = 0;  // the driver has it
  EngineControl->AddCh(TEST_GRD, CH_OBD_ENGINE, 0);
  EngineControl->GchKey(CH_OBD_ENGINE, ch_available, int(AVAIL_HW));
  OfferAvailableChannels();
  const auto tell = [&] { EngineControl->ChValue(CH_OBD_ENGINE, float(std::round(program.bench.Now().engineRpm))); };
  platform::Timer adapter{100, tell};
  adapter.start();
  program.Click(platform::At("optRatioMode", RM_OBDII_KLN));
  program.Drive(3);
  program.Press(Qt::Key_F5);
  ASSERT_TRUE(program.AwaitState(WM_RECORD, 2));
  program.bench.driver.Drive({{.seconds = 1e9, .throttle = 1, .gear = 3}});
  ASSERT_TRUE(program.Await([&] { return program.bench.Now().engineRpm > 6200; }, 60));
  program.Pass(3);
  adapter.stop();
  // The timer has stopped, so the first speed after the clutch opens comes 0.2 s later and already
  // differs from the long row of equal ones. It must not be paired with the rollers as if the two
  // were still coupled.
  program.bench.driver.Drive({{.seconds = 1e9, .clutchPressed = true}});
  for (int i = 0; i < 20; ++i) program.Pass(0.2), tell();
  program.Press(Qt::Key_F5);
  program.Pass(0.5);
  const double ratio = program.bench.model.Ratio(3);
  EXPECT_NEAR(Tests.Number(0, column::Ratio), ratio, ratio * 0.01);
}

// He has forgotten the clamp.
TEST(VehicleOnTheRollers, GoesByTheRatioOfTheLastRunWhileItsEngineSpeedIsMissing) {
  DeliveredProgram program;
  program.RunInGear(3);
  EXPECT_FALSE(program.Control("lblNoRatio").isVisible());
  program.bench.faults.missedSparks = 1;
  program.Pass(4);
  EXPECT_FALSE(program.Control("lblNoRatio").isVisible()) << "the engine may be off";
  // At a standstill a missing speed is no fault, as the engine may be off. Once the rollers turn
  // for some seconds without one, the label has to say so.
  program.bench.driver.Cruise(2500);
  program.Pass(8);
  EXPECT_TRUE(program.Control("lblNoRatio").isVisible());
  EXPECT_THAT(program.Text("lblNoRatio"), testing::HasSubstr("No engine speed"));
  EXPECT_TRUE(LooksRight(*program.window, "frmTestData_no_engine_speed"));
  program.Press(Qt::Key_F5);
  ASSERT_TRUE(program.AwaitState(WM_RECORD, 5));
  program.bench.driver.Pull(4);
  program.Await([&] { return program.bench.driver.Stops(); });
  program.Press(Qt::Key_F5);
  program.Pass(0.5);
  EXPECT_THAT(MainWindow.estado->Text("comment").toStdString(), testing::HasSubstr("No engine speed"));
  // The pull was in gear 4, but without an engine speed nothing could measure it, so the run
  // carries the ratio of gear 3.
  EXPECT_NEAR(Tests.Number(0, column::Ratio), program.bench.model.Ratio(3), 0.05);
}

// Nor has any vehicle told a ratio before: the list has no torque.
TEST(VehicleOnTheRollers, TellsAfterItsRunThatNobodyKnowsItsRatio) {
  DeliveredProgram program;
  program.bench.faults.missedSparks = 1;
  // Without the automatic start a run may be recorded although no ratio is known. The program
  // tells it afterwards.
  program.Press(Qt::Key_F5);
  ASSERT_TRUE(program.AwaitState(WM_RECORD, 5));
  program.bench.driver.Pull(3);
  program.Await([&] { return program.bench.driver.Stops(); });
  program.Press(Qt::Key_F5);
  program.Pass(0.5);
  EXPECT_THAT(MainWindow.estado->Text("comment").toStdString(), testing::HasSubstr("No ratio yet"));
}

TEST(VehicleOnTheRollers, KeepsItsRatioWhileItsEngineSpeedIsSimulated) {
  DeliveredProgram program;
  program.Drive(3);
  const float ratio = Bench.GearRatio;
  program.Click("chkSimulate");
  // The rollers change speed while the simulated engine speed does not come from them, so a
  // quotient of the two would wander. The comparison below is exact because nothing at all may
  // have touched the ratio.
  for (const double rpm : {4500, 2000, 4500}) program.bench.driver.Cruise(rpm), program.Pass(8);
  EXPECT_EQ(Bench.GearRatio, ratio);
  program.Type("txtRatio", "2.5");  // nothing measures it now
  program.Pass(0.2);
  EXPECT_EQ(program.bench.Parameter(CMD_RATIO), 2.5);
}

}  // namespace
