// What a run shows is what the vehicle did.
#include "app/channels/channels.h"
#include "app/mainwindow/file_commands.h"
#include "tests/program/safety/safety_bench.h"

using namespace app;
using namespace shared;

namespace {

class FrameGap : public testing::TestWithParam<int> {};

TEST_P(FrameGap, IsCountedAndIsNoAcceleration) {
  SafetyBench program({.model = GetParam()});
  program.Preset("dyno1", "auto_prescaler", "0");
  program.Connect();
  const auto pull = [&](double gap) {
    program.Record();
    program.bench.driver.Pull();
    program.Await([&] { return program.bench.Now().engineRpm > 4000; });
    program.bench.faults.silent = gap > 0;
    program.Pass(gap);
    program.bench.faults.silent = false;
    program.Await([&] { return !program.bench.driver.Accelerates(); });
    NextRunState(0);
    program.bench.driver.Stop();
    program.Await([&] { return program.bench.Now().rollerRpm < 1; });
    return Tests.Number(0, column::PeakPower);
  };
  const double whole = pull(0);
  EXPECT_EQ(TestValue(0, TD_chk_errors), 0);
  EXPECT_NEAR(pull(0.3), whole, whole * 0.02);
  EXPECT_NEAR(TestValue(0, TD_chk_errors), 15, 2);
}
// Without a frame counter, with one, and with one in a block.
INSTANTIATE_TEST_SUITE_P(Models, FrameGap, testing::Values(DEVICE_QV3, DEVICE_QV4, DEVICE_QV6));

TEST(TopSpeed, OfARunStoppedUnderPowerIsTheSameInItsFile) {
  SafetyBench program;
  program.Connect();
  program.RecordPull(4);
  const auto tops = [] {
    RefreshTestResults(false);
    const QStringList cells = {Tests.Text(0, column::MaxSpeed), Tests.Text(0, column::MaxRollerRpm),
                               Tests.Text(0, column::MaxEngineRpm)};
    return cells.join(' ').toStdString();
  };
  const std::string recorded = tops();
  const QString path = Tests.Text(0, column::Path);
  RemoveTestFromList(0);
  OpenTestFiles(path);
  ASSERT_EQ(Tests.Count(), 1);
  EXPECT_EQ(tops(), recorded);
}

TEST(LateFrames, AreNoErrors) {
  SafetyBench program({.model = DEVICE_QV3});
  program.Connect();
  program.Record();
  program.Pass(1);
  platform::SkipAhead(0.4);
  program.Pass(2);
  EXPECT_EQ(TestValue(0, TD_chk_errors), 0);
}

TEST(LostLink, IsToldAsTheEndOfTheRecording) {
  SafetyBench program;
  program.Connect();
  program.Record();
  program.Pass(1);
  program.bench.faults.silent = true;
  program.Pass(2);
  EXPECT_THAT(program.Window().estado->Text("comment").toStdString(), testing::HasSubstr("lost"));
  EXPECT_TRUE(WarningWindowOpen());
  RunState(WM_GREEN);
  EXPECT_EQ(BenchLamp::CurrentState().text, "Disconnected");
}

TEST(MeasuredRatio, IsThatOfTheRunItselfWhileItRecordsAndAfterwards) {
  SafetyBench program;
  program.Connect();
  RecCtrl(CTRL_RatioMode, RM_USE_CLAMP);
  // None is known at the first; at the second, that of another gear.
  for (const int gear : {3, 2}) {
    SCOPED_TRACE(gear);
    const double ratio = program.bench.model.Ratio(gear);
    program.Record();
    program.bench.driver.Pull(gear);
    program.Await([&] { return program.bench.Now().engineRpm > 5000; });
    EXPECT_NEAR(Tests.Number(0, column::Ratio), ratio, ratio * 0.04);
    EXPECT_NEAR(EngineControl->ChValue(CH_CALC_RPM), 5000, 250);
    program.Await([&] { return !program.bench.driver.Accelerates(); });
    NextRunState(0);
    EXPECT_NEAR(Tests.Number(0, column::Ratio), ratio, ratio * 0.04);
    const auto sample = [](int key) { return EngineControl->DataMatrix(0, 90, EngineControl->FindCh(0, key)); };
    EXPECT_NEAR(sample(CH_CALC_RPM), sample(CH_ROLLER_M) * ratio, sample(CH_ROLLER_M) * ratio * 0.04);
    program.bench.driver.Stop();
    program.Await([&] { return program.bench.Now().rollerRpm < 1; });
  }
}

TEST(ChannelList, ShowsNoValueBesideTheRun) {
  SafetyBench program;
  program.Connect();
  program.RecordPull(6);
  frmMain& window = program.Window();
  const int width = window.lstChannels->columnWidth(1);
  EngineControl->curPos(0);
  window.channels.ShowValues();
  EXPECT_EQ(window.lstChannels->findItems("49", Qt::MatchExactly, 2).value(0)->text(1), "N/D RPM");
  program.Pass(0.1);
  EXPECT_EQ(window.lstChannels->columnWidth(1), width);
}

TEST(AfterARun, TheWindowTellsOfTheNewTestAndF5GoesOnFromTheResults) {
  SafetyBench program;
  program.Preset("TestData", "add_results_testname", "1");
  program.Connect();
  struct Follower : platform::Form, FollowingWindow {
    Follower() : Form("follower") { EnsureLoaded(); }
    void TestsChanged() override { seen = Tests.Text(0, column::Name); }
    QString seen;
  } follower;
  program.RecordPull(5);
  EXPECT_EQ(program.Window().estado->Text("name"), Tests.Text(0, column::Name));
  EXPECT_EQ(follower.seen, Tests.Text(0, column::Name));

  program.Pass(0.6);
  auto* results = platform::Loaded<frmPopup>();
  ASSERT_TRUE(results);
  QTest::keyClick(results, Qt::Key_F5);
  EXPECT_EQ(RunState(), WM_GAUGES);
}

TEST(GaugePanel, ShownWhileConnectedIsLiveAndSoAreTheDialsOfTheNextRun) {
  SafetyBench program;
  program.Preset("main", "gauge_box_visible", "0");
  program.Connect();
  frmMain& window = program.Window();
  window.gauge[2]->PeekAddr(0, 0, nullptr);
  program.Choose("mnShowGauges");
  EXPECT_TRUE(window.gauge[2]->PeekAddr(0, 0));
  program.Record();
  program.Pass(0.2);
  EXPECT_TRUE(window.gauge[0]->PeekAddr(0, 0));
  EXPECT_TRUE(window.gauge[0]->enabled());
}

TEST(AfterTheConfiguration, ANewProfileCanBeChosenAndTheChangeOfTypeIsOver) {
  SafetyBench program;
  program.Start();
  platform::Timer::singleShot(100, &program.Window(), [] {
    AddDynoProfile();
    DynoTypeChanged = true;
    platform::LoadedForm("frmConfiguration")->close();
  });
  program.Window().UpdateButtons();
  program.Choose("mnConfiguracion");
  EXPECT_TRUE(program.Window().cmbProfiles->isVisible());
  EXPECT_FALSE(DynoTypeChanged);
}

TEST(Comment, BeingTypedStaysWithItsTestWhenTheConsoleStartsARun) {
  SafetyBench program;
  program.Preset("enables", "enable_4th_tab", "1");
  program.Connect();
  program.RecordPull(1);
  CloseResultsPopup();
  program.Window().optX->setCurrentIndex(3);
  program.Press(Qt::Key_Shift);
  program.Window().txtComments->setFocus();
  QTest::keyClicks(program.Window().txtComments, "new plugs");
  program.Record();
  EXPECT_EQ(Tests.Text(1, column::Comments), "new plugs");
  EXPECT_EQ(Tests.Text(0, column::Comments), "");
}

}  // namespace
