/*
 * Runs step tests and steady tests on a simulated bench and compares what the program writes,
 * shows and sends with what the simulated engine did. A test presets settings, starts a run
 * through StartsSteps or a click, and lets the program work on inside Pass and Await. ExpectResult
 * is called in the order of the targets: it waits for the line of each one and leaves behind the
 * torque that later checks of the curve use. A run that has reached WM_COASTING still records
 * until the driver of the bench coasts, so its stored curve, test 0, is read after that.
 */
#include <QRegularExpression>
#include <numbers>

#include "app/sequencer/steps/step_settings.h"
#include "platform/forms/colours.h"
#include "shared/chart_options.h"
#include "tests/program/sequencer/sequencer_bench.h"

using namespace app;
using namespace shared;

namespace {

// Knows the true torque at the wheels, by engine speed, of the moment at which each result was written.
struct StepBench : SequencerBench {
  using SequencerBench::SequencerBench;
  // A running mean that carries over from target to target, so after the last ExpectResult it
  // belongs to the last step.
  double torque = 0;

  // Polls the comments of test 0 for the line of this target and follows the true torque while it
  // waits. The mean stops moving as soon as the line is there, which ties it to the moment of
  // writing. Since ASSERT_TRUE leaves just this method, a missing line does not stop the calling
  // test.
  void ExpectResult(int target) {
    // Captures the actual speed, the power and the torque, in this order. The units after the
    // numbers are matched but not captured, as they depend on the settings.
    const QRegularExpression line(
        QString("Target: %1 RPM\t\tActual: (\\d+) RPM\t\t(\\S+) \\S+ \t\t(\\S+) ").arg(target));
    const auto comments = [] { return Tests.Text(0, column::Comments); };
    ASSERT_TRUE(Await(
        [&] {
          if (comments().contains(line)) return true;
          // Power divided by angular speed is torque: 62832 W at 3000 RPM, or 314.16 rad/s, is 200
          // Nm. Each poll closes a twentieth of the gap, so from 180 the mean goes to 181, which
          // smooths the ripple much as a measured average does.
          torque += (bench.Now().wheelPower / (bench.Now().engineRpm * std::numbers::pi / 30) - torque) / 20;
          return false;
        },
        30))
        << comments().toStdString();
    const auto told = [&](int group) { return line.match(comments()).captured(group).toDouble(); };
    EXPECT_NEAR(told(1), target, 25);
    // At 200 the torque may be off by 0.25 + 1 = 1.25; the fixed part leaves room for rounding
    // when the torque is small.
    EXPECT_NEAR(told(3), torque, 0.25 + torque * 0.005) << target;
    // The printed power and torque have to agree with each other as well. Both are brought back to
    // base units by their factors first, so the check holds for whichever units are set.
    const double ofPower = told(2) * MeasurementUnits.powerFactor / (told(1) * std::numbers::pi / 30);
    EXPECT_NEAR(told(3) * MeasurementUnits.torqueFactor, ofPower, 0.2) << target;
  }
  // Reads one sample of test 0. The channel is looked up by its key on each call because its index
  // can differ between tests.
  static double Value(int key, int at) { return EngineControl->DataMatrix(0, at, EngineControl->FindCh(0, key)); }
  // Needs a sample where the speed is not zero, as it divides by it.
  static double WheelTorque(int at) { return Value(CH_POWER, at) / (Value(CH_CALC_RPM, at) * std::numbers::pi / 30); }
};

// Closing the status window also ends the run, so storedPlace can be asked once per run and the
// steps are started anew before the second look.
TEST(StepTest, ItsStatusLeavesStopAndTheSlidersOfAnOpenSetUpInSight) {
  // A former version has stored where its window opened by itself.
  StepBench program(
      {{"main", "keep_gauges_open", "1"}, {"forms", "frmSequencerStatus_window", "9000,6000,7800,3600,0"}});
  // As on a low screen, where both end in one corner.
  MainWindow.window->setGeometry(QRect(program.window->mapToGlobal(QPoint()), program.window->size()));
  ASSERT_TRUE(program.StartsSteps(1));
  const QRect status = program.Status()->frameGeometry();
  // Compared in global coordinates, since the controls and the status belong to different windows.
  for (const char* name : {"cmdEmpezar", "vThrottle", "vBrake"}) {
    const QWidget& control = program.Control(name);
    EXPECT_FALSE(status.intersects(QRect(control.mapToGlobal(QPoint()), control.size()))) << name;
  }
  const auto storedPlace = [&program] {
    program.Status()->close();
    return platform::Settings().Get(settingsOwner, "forms", "frmSequencerStatus_chosen_window");
  };
  program.Pass(2);
  // The window was never moved in this run, so the place that the program picked for it must not
  // be kept as the operator's choice.
  EXPECT_EQ(storedPlace(), "");  // the next run may leave other controls in sight
  ASSERT_TRUE(program.StartsSteps(1));
  program.Pass(2);
  program.Status()->move(20, 10);
  // Places are stored in fifteenths of a pixel: 20 * 15 = 300 and 10 * 15 = 150.
  EXPECT_TRUE(storedPlace().startsWith("300,150,"));
}

TEST(StepTest, ItsStatusStandsAboveTheStatusBarWhereTheSetUpIsClosed) {
  StepBench program({{"main", "keep_gauges_open", "0"}});
  ASSERT_TRUE(program.StartsSteps(1));
  const auto* setup = platform::Loaded<frmTestData>();
  ASSERT_FALSE(setup && setup->isVisible());
  const QWidget& bar = *MainWindow.estado;
  // geometry() leaves out the frame, so the shift of 30 pixels asks for the room of a title bar
  // too. With the status bar at 700, the contents have to end above 670.
  const QRect belowItsTitle = program.Status()->geometry().translated(0, 30);
  EXPECT_LT(belowItsTitle.bottom(), bar.mapToGlobal(QPoint()).y());
}

TEST(StepTest, ItsStatusShowsTheThrottleOfTheRunWhereTheStepsHaveNone) {
  StepBench program({{"step_test", "step_list_THR", ""}});
  for (const int type : {TM_STEADY, TM_STEP_TEST}) {
    program.ChooseType(type);
    program.Click("cmdEmpezar");
    ASSERT_TRUE(program.AwaitState(WM_RECORD, 40));
    program.Pass(1);
    // The unit and the progress bar are checked separately, because the bar could show a value
    // that was never sent.
    EXPECT_EQ(program.bench.Parameter(CMD_THR1), 100);
    EXPECT_EQ(program.Status()->Find<QProgressBar>("pgbTHR")->value(), 100) << type;
    HandleEscape(true);
    // The set-up is opened again for the type that follows.
    program.Open();
  }
}

struct StepsAtThrottle : testing::TestWithParam<int> {};
INSTANTIATE_TEST_SUITE_P(Throttles, StepsAtThrottle, testing::Values(0, 1));

// The parameter is the index of the throttle as well as the choice of ramp: 0 runs at 60 % with a
// ramp of 0, 1 at 100 % with a ramp of 500.
TEST_P(StepsAtThrottle, GiveTheTrueTorque) {
  const bool isFull = GetParam() == 1;
  // Heavy rollers push on their load cell for as long as the brake still slows them down.
  StepBench program({{"step_test", "ramp", isFull ? "500" : "0"}}, {.rollers = {.inertia = 12}});
  RecCtrl(CTRL_Max_Test_Length, 100);  // of a run that nobody ends
  ASSERT_TRUE(program.StartsSteps(GetParam()));
  for (const int target : {2500, 3500, 4500}) program.ExpectResult(target);
  EXPECT_EQ(program.bench.Parameter(CMD_THR1), isFull ? 100 : 60);
  EXPECT_EQ(RunState(), WM_COASTING);
  EXPECT_EQ(program.Status()->lblSequencer->text(), "DONE. PRESS CLUTCH");
  EXPECT_TRUE(LooksRight(*program.Status()));
  program.bench.driver.Coast();
  ASSERT_TRUE(program.Await([] { return !IsRecording(); }));
  EXPECT_FALSE(program.Status());
  // The curve goes on to the last step, however far the brake overshot on its way there.
  const int peak = EngineControl->Info(0, EngineControl->FindCh(0, CH_ENGINE_HP), ch_maxAT).toInt();
  EXPECT_NEAR(program.Value(CH_CALC_RPM, peak), 4500, 25);
  EXPECT_NEAR(program.WheelTorque(peak), program.torque, program.torque * 0.015);
  // The rollers coasted down: what they lose is the engine's too.
  EXPECT_GT(program.Value(CH_ENGINE_HP, peak), program.Value(CH_POWER, peak) * 1.05);
  EXPECT_TRUE(platform::ReadFile(Tests.Text(0, column::Path)).contains("Target: 4500 RPM"));
}

TEST(StepTest, HasAWholeCurveDownwardsAndAfterADriveProfile) {
  StepBench program({{"step_test", "step_list_RPM", "4000|3500|"}});
  program.Sequencer(SEQ_DRIVE_PROFILE, program.Sample("sample.csv")).window->close();  // its track joins new tests
  ASSERT_TRUE(program.StartsSteps(1));
  for (const int target : {4000, 3500}) program.ExpectResult(target);
  program.bench.driver.Coast();
  ASSERT_TRUE(program.Await([] { return !IsRecording(); }));
  // The sample at which the curve ends. Positions near its end are counted back from here, as the
  // length of a run varies.
  const int end = ToLong(TestValue(0, TD_pos_negative));
  // One sample near each end of the curve, to show that the slower second step was not cut off.
  // The torque of the last step serves for both, hence the wider 4 %.
  for (const int at : {55, end - 100})
    EXPECT_NEAR(program.WheelTorque(at), program.torque, program.torque * 0.04) << at;
  EXPECT_GT(program.Value(CH_ENGINE_HP, end - 100), 0);
  EXPECT_EQ(TestValue(0, TD_pos_view), -1);
}

// The fastest step lies in the middle, so a curve cut at its highest speed would lose the step at
// 3500.
TEST(StepTest, KeepsTheStepsAfterItsFastestWhenReopenedAndRecalculated) {
  StepBench program({{"step_test", "step_list_RPM", "3000|4000|3500|"}});
  ASSERT_TRUE(program.StartsSteps(1));
  ASSERT_TRUE(program.Await([] { return Tests.Text(0, column::Comments).contains("Target: 3500"); }));
  program.bench.driver.Coast();
  ASSERT_TRUE(program.Await([] { return !IsRecording(); }));
  const int turn = ToLong(TestValue(0, TD_pos_negative));
  // Keeps the position found before the file is reloaded. The two readings are comparable just
  // because the turn is required to be the same afterwards.
  const auto lastStep = [&] { return program.Value(CH_ENGINE_HP, turn - 100); };
  const double power = lastStep();
  ASSERT_GT(power, 0);
  const QString path = Tests.Text(0, column::Path);
  // Without this the test in memory could answer for the one in the file.
  RemoveAllTests();
  ASSERT_TRUE(LoadTestFile(path));
  RecalculateTests(HPC_ALL, 0);
  EXPECT_EQ(TestValue(0, TD_pos_negative), turn);
  EXPECT_NEAR(lastStep(), power, power * 0.01);
}

TEST(StepTest, ItsLiveChartGoesStraightFromSpeedToSpeed) {
  StepBench program;
  ASSERT_TRUE(program.StartsSteps(1));
  EngineControl->Mode(GM_MODE_RPM);
  EngineControl->SetViewOptions(VI_MAIN, VO_LINE_THICKNESS, 3);  // else it blends with the background
  // The lower edge of a channel's curve, between the scales.
  const auto edge = [](int key) {
    constexpr int colour = 0x12CD34;
    HideAllChannels();
    EngineControl->GchKey(key, ch_visible, 1);
    EngineControl->GchKey(key, ch_color, colour);
    EngineControl->Refresh();
    const QImage chart = EngineControl->grab().toImage();
    SavePicture(*EngineControl, QString("steps %1 %2").arg(RecCtrl(CTRL_rec_pause)).arg(key));
    std::vector<QPoint> found;
    // Leaves out the scales at the sides: of a chart 1000 pixels wide, columns 250 to 899 are
    // searched.
    for (int x = chart.width() / 4; x < chart.width() * 9 / 10; ++x) {
      int y = chart.height() - 1;
      while (y >= 0 && platform::ColourNumber(chart.pixelColor(x, y)) != colour) --y;
      if (y >= 0) found.emplace_back(x, y);
    }
    return found;
  };
  // Compares each point with the straight line from the first to the last. From (250, 600) to
  // (850, 300), the point at x = 550 is expected at 600 - 300 * 300 / 600 = 450, give or take 30.
  // Having over 100 points, each in its own column, also keeps way.x() from being zero.
  const auto expectStraight = [&] {
    for (const int key : {CH_POWER, CH_CALC_RPM}) {
      const std::vector<QPoint> points = edge(key);
      ASSERT_GT(points.size(), 100u) << key;
      const QPointF from = points.front(), way = points.back() - from;
      for (const QPoint& point : points)
        ASSERT_NEAR(point.y(), from.y() + way.y() * (point.x() - from.x()) / way.x(), 30) << key << " at " << point.x();
    }
  };
  ASSERT_TRUE(program.Await([] { return StepTarget() == 4500; }));
  program.Pass(1);
  expectStraight();
  // Looks twice on purpose: on the way to the last speed, and again once recording is no longer
  // paused, when new samples join the curve.
  ASSERT_TRUE(program.Await([] { return RecCtrl(CTRL_rec_pause) == 0; }));
  program.Pass(0.6);
  expectStraight();

  // The curve ends with its fall at the last speed, and does not follow the rollers back along the axis.
  ASSERT_TRUE(program.Await([] { return RunState() == WM_COASTING; }, 30));
  program.bench.driver.Coast();
  ASSERT_TRUE(program.Await([] { return EngineControl->ChValue(CH_CALC_RPM) < 3500; }, 30));
  // The chart has to be judged while the run is still live, before the end of recording can redraw
  // it.
  ASSERT_TRUE(IsRecording());
  const std::vector<QPoint> points = edge(CH_POWER);
  ASSERT_GT(points.size(), 100u);
  // y grows downwards, so the largest y is the lowest point on the screen.
  const int lowest = std::ranges::max(points, {}, &QPoint::y).y();
  // A curve that followed the rollers along the axis would lie at this height over many columns; a
  // mere fall touches it in a few.
  EXPECT_LT(std::ranges::count(points, lowest, &QPoint::y), 20);
}

TEST(StepTest, EndsAtItsLastStepWithoutCoasting) {
  StepBench program({{"step_test", "step_list_RPM", "3000|4000|"}});
  RecCtrl(CTRL_stopmode, SM_STOP_HIGHER);
  ASSERT_TRUE(program.StartsSteps(1));
  for (const int target : {3000, 4000}) program.ExpectResult(target);
  // Nobody lets the driver coast here, so the stop mode alone has to end the run.
  EXPECT_TRUE(program.Await([] { return !IsRecording(); }, 3));
  const int peak = EngineControl->Info(0, EngineControl->FindCh(0, CH_POWER), ch_maxAT).toInt();
  EXPECT_NEAR(program.Value(CH_CALC_RPM, peak), 4000, 25);
}

TEST(StepTest, HasItsRatioByDiagnosticsAlone) {
  // With no sparks the bench gives no ignition signal, and the engine speed has to come from the
  // channel added below.
  StepBench program({{"step_test", "step_list_RPM", "2500|4500|"}}, {.sparks = 0});
  EngineControl->AddCh(TEST_GRD, CH_OBD_ENGINE, 0);
  EngineControl->GchKey(CH_OBD_ENGINE, ch_available, int(AVAIL_HW));
  OfferAvailableChannels();
  // Plays the diagnostic adapter by feeding the true engine speed of the bench into the channel.
  // It has to be running before the run starts, as the ratio is found from these values.
  platform::Timer adapter{100,
                          [&program] { EngineControl->ChValue(CH_OBD_ENGINE, float(program.bench.Now().engineRpm)); }};
  adapter.start();
  program.Click(platform::At("optRatioMode", RM_OBDII_KLN));
  ASSERT_TRUE(program.StartsSteps(1));
  ASSERT_TRUE(program.AwaitState(WM_COASTING));
  program.bench.driver.Coast();
  ASSERT_TRUE(program.Await([] { return !IsRecording(); }));
  const double ratio = program.bench.model.Ratio(3);
  EXPECT_NEAR(Tests.Number(0, column::Ratio), ratio, ratio * 0.01);
}

TEST(StepTest, WithoutStepsDoesNotBegin) {
  SequencerBench program;
  const MessageAnswers messages;
  program.ChooseType(TM_STEP_TEST);
  // Emptied after the type is chosen, so that it is the click on start that meets the empty list.
  SaveStepList({});
  program.Click("cmdEmpezar");
  program.Pass(1);
  // Exactly one message, and neither the state nor the throttle may have moved.
  EXPECT_EQ(messages.shown.size(), 1u);
  EXPECT_EQ(RunState(), WM_GAUGES);
  EXPECT_EQ(program.bench.Parameter(CMD_THR1), 0);
}

TEST(StepTest, KeepsItsOwnRampUnderThatOfTheRampTest) {
  SequencerBench program({{"step_test", "ramp", "250"}, {"modes", "ramp_advanced_enable", "1"}});
  // The map of the ramp test has to exist before the start, or there would be nothing for the step
  // test to set aside.
  BuildRampMap();
  ASSERT_TRUE(program.StartsSteps(1));
  EXPECT_TRUE(program.Await([] { return StepTarget() == 4500; }, 60));
  program.Pass(2);
  EXPECT_EQ(program.bench.Parameter(CMD_RAMP_RATE), 250);
  HandleEscape(true);
  program.Pass(1);
  // The map was set aside just for the run and is in force again once it has ended.
  EXPECT_EQ(RecCtrl(CTRL_ramp_map_enabled), 1);
}

TEST(StepTest, RampsDownAsWellAsUp) {
  StepBench program({{"step_test", "ramp", "500"}, {"step_test", "step_list_RPM", "4000|3000|3500|2500|"}});
  ASSERT_TRUE(program.StartsSteps(1));
  for (const int target : {4000, 3000, 3500}) program.ExpectResult(target);
  // Between 3500 and 2500 the brake is still on its way down, so the rate is read in mid-ramp.
  ASSERT_TRUE(program.Await([&] { return program.bench.Now().engineRpm < 3200; }, 10));
  EXPECT_NEAR(program.bench.Parameter(CMD_RAMP_RATE), -500, 1);
  HandleEscape(true);
  program.Pass(1);
  // The sign turned for the way down must not stay behind, or the next ramp would begin with a
  // negative rate.
  EXPECT_EQ(GetUnitParameter(CMD_RAMP_RATE), 500);
}

TEST(StepTest, WithoutThrottlesOfItsOwnHasThatOfEveryRun) {
  SequencerBench program({{"step_test", "step_list_THR", ""}});
  program.ChooseType(TM_STEP_TEST);
  program.Click("cmdEmpezar");
  ASSERT_TRUE(program.AwaitState(WM_RECORD, 40));
  program.Pass(1);
  EXPECT_EQ(program.bench.Parameter(CMD_THR1), 100);
}

TEST(SteadyTest, WritesALineForEachTarget) {
  StepBench program({{"menu", "avtimeini", "2"}});
  program.ChooseType(TM_STEADY);
  SendUnitParameter(CMD_PID_TARGET, 2900);  // as the brake monitor does
  EXPECT_EQ(EngineControl->avTimeIni(), 2) << "the operator's own range, without a run";
  program.Type("txtSteadyRPM", "3000");
  program.bench.driver.Hold();
  program.Click("cmdEmpezar");
  ASSERT_TRUE(program.AwaitState(WM_RECORD, 40));
  program.ExpectResult(3000);
  EXPECT_EQ(program.Status()->lblSequencer->text(), "RPM: 3000 DONE!");
  EXPECT_EQ(program.Status()->Find<QProgressBar>("pgbTHR")->value(), 100);
  QTest::keyClick(program.Status(), Qt::Key_PageDown);
  // The key has changed the target by now, and the new one is read here, so the test needs no
  // knowledge of the size of a step.
  program.ExpectResult(StepTarget());
  EXPECT_NE(StepTarget(), 3000);
  QTest::keyClick(program.Status(), Qt::Key_Escape);
  // Not awaited: Escape has to end the recording before the key press returns.
  EXPECT_FALSE(IsRecording());
  EXPECT_TRUE(Tests.Text(0, column::Comments).startsWith("Manual Step Test|"));
}

TEST(SteadyTest, WritesItsResultsBelowTheCommentOfTheCustomer) {
  StepBench program({{"TestData", "comment", "Warm engine"}});
  program.ChooseType(TM_STEADY);
  program.Type("txtSteadyRPM", "3000");
  program.bench.driver.Hold();
  program.Click("cmdEmpezar");
  ASSERT_TRUE(program.AwaitState(WM_RECORD, 40));
  program.ExpectResult(3000);
  const QString comments = Tests.Text(0, column::Comments);
  // The bar separates lines within a comment. Where the customer has written one, it stands in
  // place of the heading "Manual Step Test".
  EXPECT_TRUE(comments.startsWith("Warm engine|\tTarget: 3000 RPM")) << comments.toStdString();
  // Stripping the results has to give back the customer's words unchanged, without the separator.
  EXPECT_EQ(WithoutStepResults(comments), "Warm engine");
}

struct BrokenSteps : testing::TestWithParam<std::string> {};
INSTANTIATE_TEST_SUITE_P(Ways, BrokenSteps, testing::Values("Start", "Esc", "alarm", "panic", "link", "closing"));

// Whatever breaks off the run, the throttle has to end at 0 and the status window has to be gone.
TEST_P(BrokenSteps, CloseTheThrottle) {
  // Long enough that the first step is still being recorded when the run is broken off, so it
  // cannot have ended by itself.
  SequencerBench program({{"step_test", "rec_time", "60"}});
  ASSERT_TRUE(program.StartsSteps(0));
  program.Pass(1);
  const std::string way = GetParam();
  if (way == "Start") program.Press(Qt::Key_F5);
  if (way == "Esc") program.Press(Qt::Key_Escape);
  if (way == "alarm") ExecuteAlarmAction(ALARM_IGNITION_OFF, true);
  if (way == "panic") program.bench.SendLine("%PANIC");
  if (way == "closing") program.Status()->close();
  // Silences the unit for "link" and leaves it answering for the other ways.
  program.bench.faults.silent = way == "link";
  EXPECT_TRUE(program.Await([] { return !IsRecording(); }, 15));
  // The unit has to answer again before its throttle can be checked, as a command sent during the
  // silence may not have arrived.
  program.bench.faults.silent = false;
  ASSERT_TRUE(program.AwaitConnection());
  program.Pass(1);
  EXPECT_FALSE(program.Status());
  EXPECT_EQ(program.bench.Parameter(CMD_THR1), 0);
}

TEST(StepList, ComesFromTheTimerMapAndIsWalkedByKeys) {
  SequencerBench program;
  program.Preset("step_test", "enable_rec_time_map", "1");
  program.Preset("step_test", "timer_map_filename", "missing.txt");
  LoadStepTestSettings();
  EXPECT_TRUE(program.messages.shown.empty());  // the settings may be those of a file that is being imported
  // The message is put off until the program handles its events, so it appears here and not inside
  // LoadStepTestSettings.
  program.Pass(0.1);
  EXPECT_EQ(program.messages.shown.at(0).title, "Step Timer Map");
  std::vector<int> walked;
  // Starts at the first of 2500, 3500 and 4500. A step beyond either end stays where it is, which
  // is why 4500 and 2500 come twice.
  for (const int delta : {1, 1, 1, -1, -1, -1}) walked.push_back(MoveStepIndex(delta));
  EXPECT_EQ(walked, (std::vector{3500, 4500, 4500, 3500, 2500, 2500}));

  program.Preset("step_test", "timer_map_filename",
                 program.Written("map.txt", "10,5%\t50%\r\n3000\t4\t6\r\n4000\t0.2\t8\r\n"));
  LoadStepTestSettings();
  EXPECT_EQ(StepTestSettings.step_list_THR + StepTestSettings.step_list_RPM, "10.5%|50.0%|3000|4000|");
  // Speeds count from 1, as row 0 of the map holds the throttles, while throttles count from 0.
  // The 0.2 at 4000 RPM is raised to 1, the shortest time.
  EXPECT_EQ((std::array{StepRecTime(1, 0), StepRecTime(2, 0), StepRecTime(2, 1)}), (std::array{4.F, 1.F, 8.F}));
}

TEST(StepList, ComesFromTheFileThatIsChosenInItsWindow) {
  SequencerBench program;
  constexpr int stepPage = 3;
  const Hands window = program.Sequencer(stepPage);
  const FileAnswers chosen({program.Written("map.txt", "60%\r\n3000\t4\r\n4000\t5\r\n")});
  window.Click("cmdTimerMap");
  // Choosing the file is not enough: the time from the map, 5 for the second speed, applies once
  // the box is ticked.
  EXPECT_EQ(StepRecTime(2, 0), 1);
  window.Click("chkRecTimeMap");
  EXPECT_EQ(StepRecTime(2, 0), 5);
  EXPECT_EQ(window.Control<QPlainTextEdit>("txtStepList").toPlainText(), "3000\n4000\n");
  EXPECT_EQ(window.Control<QPlainTextEdit>("txtTHRList").toPlainText(), "60%\n");
}

}  // namespace
