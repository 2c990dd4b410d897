// What must not disturb a run, and what a run must begin with.
#include "app/devices/devices.h"
#include "app/mainwindow/file_commands.h"
#include "shared/bench.h"
#include "tests/app/mainwindow/hands.h"
#include "tests/program/safety/safety_bench.h"

using namespace app;
using namespace shared;

namespace {

TEST(DuringARun, TheTestIsNeitherCalculatedAnewNorSaved) {
  SafetyBench program;
  program.Preset("main", "autosave", "1");
  program.Connect();
  program.Record();
  program.bench.driver.Pull();
  program.Pass(2);
  const float endFilter = RecCtrl(CTRL_filter_end_active);
  QTest::keyClick(&program.Window(), Qt::Key_F5, Qt::ControlModifier);
  QTest::keyClick(&program.Window(), Qt::Key_F, Qt::ControlModifier | Qt::ShiftModifier);
  EXPECT_EQ(RecCtrl(CTRL_filter_end_active), endFilter);
  MarkTestEdited(0);  // as an entry in its row does
  EXPECT_FALSE(Tests.Is(0, TestList::HasFile));
  program.Pass(1);
  NextRunState(0);
  EXPECT_TRUE(Tests.Is(0, TestList::HasFile));
}

// Whatever the operator clicks: the menus, the list of tests and the status bar open nothing that is locked meanwhile.
TEST(DuringARun, OneTableSaysWhatCanBeUsed) {
  SafetyBench program;
  program.Preset("main", "backup_files", "1");
  program.Connect();
  program.RecordPull(3);
  ASSERT_TRUE(SaveTest(0));
  Tests.Text(0, column::Customer, "Smith");
  ASSERT_TRUE(SaveTest(0));
  program.Pass(15);
  program.Record();
  const frmMain& window = program.Window();
  const int stored = 2;
  hands::ClickCell(window.grd, stored, column::Name);
  ASSERT_TRUE(HasBackup(EngineControl->TestSelCUR()));
  for (const QAction* entry : window.findChildren<QAction*>()) {
    if (entry->objectName().isEmpty() || entry->isSeparator() || !entry->isVisible()) continue;
    EXPECT_EQ(entry->isEnabled(), CanUseCommand(entry->objectName())) << entry->objectName().toStdString();
  }

  Q_EMIT window.grd->DoubleClicked();
  hands::ClickCell(window.grd, stored, column::OnChart);
  hands::ClickCell(window.grd, 0, column::OnChart);
  for (const char* panel : {"weather", "OBDII", "KLN", "CAN", "connect"}) Q_EMIT window.estado->PanelClick(panel);
  for (const char* name :
       {"frmTestProperties", "frmWeatherStation", "frmOBDII", "frmKLN", "frmExternalDataSources", "frmAutoComms"})
    EXPECT_FALSE(platform::LoadedForm(name)) << name;
  for (int test = 0; test < Tests.Count(); ++test) EXPECT_TRUE(TestValue(test, TD_Visible)) << test;
  EXPECT_EQ(RunState(), WM_RECORD);
}

TEST(DuringARun, AHeldStartKeyDoesNotSkipTheLights) {
  SafetyBench program;
  program.Connect();
  program.ShowLights();
  program.Pass(0.6);
  QKeyEvent held(QEvent::KeyPress, Qt::Key_F5, Qt::NoModifier, {}, true);
  QApplication::sendEvent(platform::Loaded<frmSemaphore>(), &held);
  EXPECT_EQ(RunState(), WM_GREEN);
  program.Press(Qt::Key_Shift);  // the main window comes to the front
  QTest::simulateEvent(&program.Window(), true, Qt::Key_F5, {}, {}, true);
  EXPECT_EQ(RunState(), WM_GREEN) << "as the shortcut of the menu";
}

TEST(DuringARun, TheSteadyKeyWithoutATargetHoldsThePresentSpeed) {
  SafetyBench program;
  program.Preset("dyno1", "ratio", QString::number(program.bench.model.Ratio(3)));
  program.Preset("menu", "ratio_mode", "2");
  program.Connect();
  const auto pressSteady = [&program] {
    int key = platform::keys::F7;
    HandleRemoteKey(key, 0);
    program.Pass(0.2);
  };
  SendUnitParameter(CMD_PID_TARGET, 0);
  pressSteady();
  EXPECT_EQ(program.bench.Parameter(CMD_MODE), TM_INERTIAL) << "the speed of a stopped unit is not known";

  program.Record();
  SendByProgram(CMD_PID_TARGET, 0);
  program.bench.driver.Pull();
  program.Pass(3);
  const float speed = EngineControl->ChValue(CH_CALC_RPM);
  ASSERT_GT(speed, 1000);
  pressSteady();
  EXPECT_EQ(program.bench.Parameter(CMD_MODE), TM_STEADY);
  EXPECT_NEAR(program.bench.Parameter(CMD_PID_TARGET), speed, 50);
}

TEST(ARecording, OnAStoppedUnitHasNothingOfTheLastStream) {
  SafetyBench program;
  program.Connect();
  program.RecordPull(3);
  program.Choose("mnOnline");
  program.Pass(1.5);
  const float speed = EngineControl->ChValue(CH_ROLLER_M);
  platform::LoadedForm("frmRealTime")->close();
  program.bench.driver.Stop();
  ASSERT_TRUE(program.Await([&] { return program.bench.Now().rollerRpm < speed / 2; }, 200));
  ASSERT_FALSE(program.bench.Streams());

  ASSERT_TRUE(StartTest());  // as a script does
  RunState(WM_RECORD);
  program.Pass(1);
  const int roller = EngineControl->FindCh(0, CH_ROLLER_M);
  EXPECT_LT(EngineControl->DataMatrix(0, 25, roller), speed * 0.6);
}

TEST(ARecording, ListsTheFilterThatItIsCalculatedWith) {
  SafetyBench program;
  program.Connect();
  program.Record();
  program.bench.driver.Pull();
  program.Pass(3);
  EngineControl->LPfilter(9);  // in the filter window, which was open
  NextRunState(0);
  program.Pass(1);
  EXPECT_EQ(TestValue(0, TD_LPfilter), 9);
  EXPECT_EQ(Tests.Number(0, column::LowPassFilter), 9);
}

TEST(ARecording, OfTwoHubsIsStoredAsOneOfTwoSets) {
  SafetyBench program({.fourHubs = true});
  program.Connect();
  for (const auto& [drive, stored] : {std::pair{WD_HUB2_REAR, AWD_2_AWD}, {WD_HUB4_AWD, AWD_4_HUB}}) {
    SendUnitParameter(CMD_DRIVE_MODE, float(drive));
    ASSERT_TRUE(StartTest());
    RunState(WM_RECORD);
    program.Pass(1);
    StopRun();
    OpenTestFiles(Tests.Text(0, column::Path));
    EXPECT_EQ(TestValue(0, TD_AWD_mode), stored);
    EXPECT_EQ(TestValue(0, TD_transmission), drive);
  }
}

}  // namespace
