// After a way out nobody touches anything, and nothing sets the bench going again.
#include "app/corrections/corrections.h"
#include "app/corrections/road/frm_road_simul.h"
#include "app/gauges/gauges.h"
#include "tests/program/sequencer/sequencer_bench.h"

using namespace app;
using namespace shared;

namespace {

// Sent to the unit as CMD_BRAKE_PANIC before each test begins, and the floor against which
// CMD_BRAKE1 is checked later: with 77 sent, anything above 76 counts as braked.
constexpr int panicBrake = 77;

// Each test sets something going, takes one way out with Take, and then mostly lets ExpectRest
// watch that the throttle stays shut and the list of tests does not grow.
struct LeftAloneBench : SequencerBench {
  enum Way { Panic, ConsoleEsc, Esc, ThrottleAlarm, BrakeAlarm, GaugesClosed, LinkLost };

  explicit LeftAloneBench(const Presets& presets = {}) : SequencerBench(presets) {
    SendUnitParameter(CMD_BRAKE_PANIC, panicBrake);
  }

  // Esc goes to the window named.
  void Take(Way way, const char* windowName = "") {
    constexpr int consoleEscape = 0x5503;
    if (way == Panic) HandleEmergencyStop();
    if (way == ConsoleEsc) RemoteButtonPressed(consoleEscape);
    if (way == ThrottleAlarm) ExecuteAlarmAction(ALARM_THROTTLE_CLOSED, true);
    if (way == BrakeAlarm) ExecuteAlarmAction(ALARM_EMERGENCY_BRAKE, true);
    if (way == GaugesClosed) CloseGaugeFrame();
    if (way == Esc) {
      // A failed ASSERT leaves only Take, which is a void function of its own: no key is sent to a
      // null window, but the calling test goes on.
      ASSERT_TRUE(platform::LoadedForm(windowName));
      QTest::keyClick(platform::LoadedForm(windowName), Qt::Key_Escape);
    }
    if (way == LinkLost) {
      // The silence lasts until the program itself has noticed it, and the link is back before
      // Take returns, so the checks that follow read a unit that can answer again.
      bench.faults.silent = true;
      EXPECT_TRUE(Await([] { return !UnitConnected; }));
      bench.faults.silent = false;
      EXPECT_TRUE(AwaitConnection());
    }
  }

  void ExpectRest(double seconds) {
    Pass(0.1);
    const int tests = Tests.Count();
    // Await returns true as soon as its condition holds, so expecting false means that the
    // throttle stayed at 0 and the list kept its length for the whole time. The count is taken
    // after 0.1 s, so a test that arrives within that time is not mistaken for a new start.
    EXPECT_FALSE(Await([&] { return bench.Parameter(CMD_THR1) > 0 || Tests.Count() != tests; }, seconds));
    EXPECT_FALSE(Runs() || IsRecording());
  }
};
using enum LeftAloneBench::Way;

TEST(LeftAlone, NoContinuousTestFollowsWhatCameWhileTheLastWasSaved) {
  LeftAloneBench program({{"main", "keep_gauges_open", "1"}});
  Config.continuous_tests = 1;
  RecCtrl(CTRL_Max_Test_Length, 100);
  for (const auto way : {Panic, ConsoleEsc, ThrottleAlarm, LinkLost}) {
    SCOPED_TRACE(way);
    NextRunState(0);
    ASSERT_TRUE(program.AwaitState(WM_RECORD, 2));
    bool isTaken = false;
    const QObject context;
    // The handler runs within the signal, while the test is still being dealt with. std::exchange
    // lets only the first change after the recording call Take, however many follow. The
    // connection goes with context at the end of the pass, before the next way gets a handler of
    // its own.
    QObject::connect(&Tests, &TestList::Changed, &context, [&] {
      if (!IsRecording() && !std::exchange(isTaken, true)) program.Take(way);  // as under a message about the file
    });
    ASSERT_TRUE(program.Await([&] { return isTaken; }));
    program.ExpectRest(1);
    EXPECT_EQ(RecCtrl(CTRL_datarec), 0);  // or printing and the set-up would stay locked
    EXPECT_EQ(RunState(), WM_GAUGES);
  }
}

TEST(LeftAlone, ContinuousTestsEndWithTheGaugesOrByEscInTheResults) {
  LeftAloneBench program({{"main", "keep_gauges_open", "1"}});
  Config.continuous_tests = 1;
  RecCtrl(CTRL_Max_Test_Length, 100);
  for (const auto way : {Esc, GaugesClosed}) {
    SCOPED_TRACE(way);
    // A test counts from the start of its recording. With an empty list the wait is for 2 tests
    // and a running recording, so a second test has followed the first by itself. The way out ends
    // that one and the count must stay at 2; the next pass waits for 4.
    const int second = Tests.Count() + 2;
    NextRunState(0);
    ASSERT_TRUE(program.Await([&] { return Tests.Count() == second && RunState() == WM_RECORD; }, 10));
    program.Take(way, "frmPopup");
    ASSERT_TRUE(program.Await([] { return !IsRecording(); }));
    program.ExpectRest(1);
    EXPECT_EQ(Tests.Count(), second);
  }
}

TEST(LeftAlone, TheThrottleStaysClosedAfterWhatCameWhileTheTestWasMade) {
  LeftAloneBench program({{"main", "keep_gauges_open", "1"}});
  for (const auto way : {Panic, ThrottleAlarm, BrakeAlarm}) {
    const QObject context;
    // Queued, so that Take runs from the event loop once the insertion is over and not in the
    // middle of it. The start still goes on to WM_RECORD, and must not open the throttle on its
    // way there.
    QObject::connect(
        &Tests, &TestList::Inserted, &context, [&] { program.Take(way); }, Qt::QueuedConnection);
    NextRunState(0);
    ASSERT_TRUE(program.AwaitState(WM_RECORD, 2));
    program.Pass(0.6);
    EXPECT_EQ(program.bench.Parameter(CMD_THR1), 0) << way;
    HandleEscape(true);
    program.Pass(0.6);
  }
  // No handler is left now, so a plain start has to open the throttle fully: what kept it closed
  // ends with its own run.
  NextRunState(0);
  program.Pass(0.6);
  EXPECT_EQ(program.bench.Parameter(CMD_THR1), 100);
}

TEST(LeftAlone, ASequenceDoesNotGoOn) {
  // Take comes 1.2 s after the start, before the line that would show a sequence going on. THR =
  // 60 is due at 2 s in the first rows, and at 0.3 + 1 = 1.3 s in the one that records; the watch
  // lasts until about 2.5 s, late enough to catch it.
  const struct {
    const char *file, *text;
    LeftAloneBench::Way way;
    const char* window = "";
  } rows[] = {
      {"a.seq", "THR = 50\nTIME = 2\nTHR = 60\nTIME = 9\n", ConsoleEsc},
      {"a.seq", "THR = 50\nTIME = 2\nTHR = 60\nTIME = 9\n", Esc, "frmTestData"},
      {"a.seq", "THR = 50\nTIME = 2\nTHR = 60\nTIME = 9\n", Esc, "frmGauge"},
      {"a.seq", "RECORD = ON\nTIME = 0.3\nRECORD = OFF\nTIME = 1\nTHR = 60\nTIME = 9\n", Esc, "frmPopup"},
      {"a.seq", "MIN_RPM = 5000\nAUTO_START = ON\nRECORD = WAIT\nTIME = 9\n", Esc, "frmSemaphore"},
      {"a.csv", "1;3000;50\n9;3000;50\n", ThrottleAlarm},
      {"a.csv", "1;3000;50\n9;3000;50\n", BrakeAlarm},
      {"a.seq", "THR = 50\nTIME = 2\nMODE = S\nTIME = 9\n", BrakeAlarm},
  };
  LeftAloneBench program;
  for (const auto& row : rows) {
    SCOPED_TRACE(&row - rows);
    const bool isScript = QString(row.file).endsWith(".seq");
    (isScript ? SequencerSettings.FileName_seq : SequencerSettings.FileName_csv) = program.Written(row.file, row.text);
    StartSequencer(isScript ? SEQ_SCRIPT : SEQ_DRIVE_PROFILE);
    program.Pass(1.2);
    ASSERT_TRUE(program.Runs());
    program.Take(row.way, row.window);
    program.Pass(0.2);
    // Compares two truths: the brake alarm must put the unit in TM_BRAKE, and the other ways must
    // not.
    EXPECT_EQ(program.bench.Parameter(CMD_MODE) == double(TM_BRAKE), row.way == BrakeAlarm);
    program.ExpectRest(1);
  }
}

TEST(LeftAlone, AScriptThatIsBrokenOffEndsLikeARun) {
  LeftAloneBench program;
  const auto start = [&](const char* text) {
    SequencerSettings.FileName_seq = program.Written("a.seq", text);
    StartSequencer(SEQ_SCRIPT);
  };
  const auto isFree = [&] {
    return program.bench.Parameter(CMD_MODE) == 0 && program.bench.Parameter(CMD_BRAKE1) == 0;
  };
  program.bench.driver.Hold();
  start("MODE = B\nBRAKE = 20\nTIME = 99\n");
  EXPECT_TRUE(program.Await([&] { return program.bench.model.BrakeTorque(0) > 100; }, 5));
  EXPECT_NEAR(program.bench.Parameter(CMD_BRAKE2), 20, 0.1);
  program.bench.driver.Stop();
  program.Take(ConsoleEsc);
  EXPECT_TRUE(program.Await(isFree, 10));

  program.bench.driver.Hold();
  start("REF = 3000\nMODE = S\nWAIT_CH 35 > 2900\nMAX_RPM = 6000\nRAMP = 300\nMODE = R\nTIME = 99\n");
  // The ramp was bound for 6000 rpm. A speed within 200 of 3500 three seconds after Esc means that
  // the brake still holds the engine where the script was broken off; mode and brake fall to 0
  // once the driver has let go.
  ASSERT_TRUE(program.Await([&] { return program.bench.Now().engineRpm > 3500; }, 30));
  program.Take(ConsoleEsc);
  program.Pass(3);
  EXPECT_NEAR(program.bench.Now().engineRpm, 3500, 200);  // his foot is still down
  program.bench.driver.Stop();
  EXPECT_TRUE(program.Await(isFree, 20));
}

TEST(LeftAlone, TheEmergencyBrakeOutlastsTheRunUntilTheRollersStand) {
  LeftAloneBench program;
  Config.Brake_end_of_test = 1;
  NextRunState(0);
  program.Pass(4);
  program.Take(BrakeAlarm);
  HandleEscape(true);
  const auto isBraked = [&] {
    return program.bench.Parameter(CMD_MODE) == double(TM_BRAKE) &&
           program.bench.Parameter(CMD_BRAKE1) > panicBrake - 1;
  };
  ASSERT_TRUE(program.Await(isBraked, 1));
  // Above 300 while the brake is on and below 20 when it lets go: the release waits for the
  // rollers, not for the end of the run, which Escape brought before.
  EXPECT_GT(program.bench.model.RollerRpm(), 300);
  EXPECT_TRUE(program.Await([&] { return !isBraked(); }, 20));
  EXPECT_LT(program.bench.model.RollerRpm(), 20);
}

TEST(LeftAlone, WhatIsStartedBeforeTheRollersStandTakesOverFromTheEmergencyBrake) {
  LeftAloneBench program({{"main", "keep_gauges_open", "1"}});
  // Replaces the 77 of the constructor with a weak brake, so that the rollers still turn when the
  // next run or script begins.
  SendUnitParameter(CMD_BRAKE_PANIC, 5);
  SequencerSettings.FileName_seq = program.Written("a.seq", "REF = 2500\nMODE = S\nTHR = 50\nTIME = 9\n");
  for (const int mode : {TM_INERTIAL, TM_STEADY}) {
    SCOPED_TRACE(mode);
    NextRunState(0);
    program.Pass(1);
    program.Take(BrakeAlarm);
    HandleEscape(true);
    program.Pass(0.6);
    ASSERT_TRUE(EndOfTestHold() && IsEmergencyBraked());
    RecCtrl(CTRL_auto_rpm_ini, 9000);  // only the emergency brake keeps the hold now
    // The run works in TM_INERTIAL and the script in its own MODE = S, which is TM_STEADY; either
    // has to take the place of TM_BRAKE within a second.
    mode == TM_INERTIAL ? NextRunState(0) : StartSequencer(SEQ_SCRIPT);
    program.Pass(1);
    EXPECT_EQ(program.bench.Parameter(CMD_MODE), mode);
    HandleEscape(true);
    program.Pass(0.6);
  }
}

TEST(LeftAlone, TheRecordButtonIsANewStart) {
  LeftAloneBench program({{"main", "keep_gauges_open", "1"}});
  program.Take(ConsoleEsc);
  program.Sequencer(SEQ_FIXED_PROFILE);
  program.Tool("record");
  program.Pass(0.6);
  EXPECT_EQ(program.bench.Parameter(CMD_THR1), 100);
}

TEST(LeftAlone, ADriveCycleDoesNotBeginButTheNextOutlastsTheSetup) {
  const QByteArray file = platform::FindFile("sample_cycle.csv").toUtf8();
  LeftAloneBench program({{"roadsimul", "enable_WLTP_cycle", "1"}, {"roadsimul", "WLTP_file", file.constData()}});
  program.Choose("mnRoadSimul");
  auto* road = platform::Loaded<frmRoadSimul>();
  road->Find<QAbstractButton>("chkRecTest")->setChecked(true);
  for (const auto way : {Panic, ConsoleEsc, BrakeAlarm}) {
    SCOPED_TRACE(way);
    QTest::keyClick(road, Qt::Key_F5);
    ASSERT_TRUE(road->IsDriving());
    program.Take(way);
    program.ExpectRest(1.5);
  }
  // The counterpart to the loop: with no way out taken, the same F5 has to lead to a road run that
  // records, although the set-up was opened before it.
  ASSERT_TRUE(OpenTestSetup());
  QTest::keyClick(road, Qt::Key_F5);
  program.Pass(2.5);
  EXPECT_TRUE(road->RoadRunActive() && IsRecording());
  StopDriveCycle();
  CloseRoadSimulation();
}

}  // namespace
