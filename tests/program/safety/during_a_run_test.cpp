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
  // With autosave on, an edited test would be written. During the run this has to wait until the
  // data is complete.
  program.Preset("main", "autosave", "1");
  program.Connect();
  program.Record();
  program.bench.driver.Pull();
  program.Pass(2);
  const float endFilter = RecCtrl(CTRL_filter_end_active);
  // The keys go to the window as the operator would press them. The filter at the end, compared
  // below, shows whether one got through.
  QTest::keyClick(&program.Window(), Qt::Key_F5, Qt::ControlModifier);
  QTest::keyClick(&program.Window(), Qt::Key_F, Qt::ControlModifier | Qt::ShiftModifier);
  EXPECT_EQ(RecCtrl(CTRL_filter_end_active), endFilter);
  MarkTestEdited(0);  // as an entry in its row does
  EXPECT_FALSE(Tests.Is(0, TestList::HasFile));
  // A save that was merely put off for a moment would happen in this second; the file may come
  // only with the end of the run.
  program.Pass(1);
  NextRunState(0);
  EXPECT_TRUE(Tests.Is(0, TestList::HasFile));
}

// Whatever the operator clicks: the menus, the list of tests and the status bar open nothing that is locked meanwhile.
// What only tells him something, or changes his view, is there.
TEST(DuringARun, OneTableSaysWhatCanBeUsed) {
  SafetyBench program;
  program.Preset("main", "backup_files", "1");
  program.Connect();
  program.RecordPull(3);
  // The test is saved, changed and saved again, because a backup needs an earlier file. The entry
  // for it could otherwise be locked for lack of a backup and not because of the run.
  ASSERT_TRUE(SaveTest(0));
  Tests.Text(0, column::Customer, "Smith");
  ASSERT_TRUE(SaveTest(0));
  program.Pass(15);
  program.Record();
  const frmMain& window = program.Window();
  // Rows of the grid count from the heading at 0. Row 2 is therefore test 1, the saved one, behind
  // the test being recorded.
  const int stored = 2;
  hands::ClickCell(window.grd, stored, column::Name);
  ASSERT_TRUE(HasBackup(EngineControl->TestSelCUR()));
  for (const QAction* entry : window.findChildren<QAction*>()) {
    if (entry->objectName().isEmpty() || entry->isSeparator() || !entry->isVisible()) continue;
    // The state of each visible entry must agree with CanUseCommand in both directions, so an
    // entry that is locked needlessly fails too.
    EXPECT_EQ(entry->isEnabled(), CanUseCommand(entry->objectName())) << entry->objectName().toStdString();
  }

  // These signals go past the menu and its locked entries, so what answers them has to refuse by
  // itself.
  Q_EMIT window.grd->DoubleClicked();
  Q_EMIT window.estado->PanelClick("connect");
  for (const char* name : {"frmTestProperties", "frmAutoComms"}) EXPECT_FALSE(platform::LoadedForm(name)) << name;

  hands::ClickCell(window.grd, stored, column::OnChart);
  EXPECT_FALSE(TestValue(stored - 1, TD_Visible));
  hands::ClickCell(window.grd, stored, column::OnChart);
  // Row 0 is the heading, where a click works on the whole list: the first hides all tests, the
  // second shows them again.
  for (const bool isShown : {false, true}) {
    hands::ClickCell(window.grd, 0, column::OnChart);
    for (int test = 0; test < Tests.Count(); ++test) EXPECT_EQ(TestValue(test, TD_Visible) != 0, isShown) << test;
  }
  const auto entry = [&program](int key) {
    // The menu is built afresh for each look, as its entries depend on the channel selected at
    // that time.
    const QList<QAction*> entries = program.Window().popup.Build()->findChildren<QAction*>();
    return *std::ranges::find_if(entries, [key](const QAction* one) { return one->data().toInt() == key; });
  };
  for (const bool isShown : {false, true}) {
    // In the first turn power is selected and its entry hides it. In the second torque is selected
    // and the same entry brings power back.
    EngineControl->SelKey(isShown ? CH_TORQUE : CH_POWER);
    entry(CH_POWER)->trigger();
    EXPECT_EQ(EngineControl->GchKey(CH_POWER, ch_visible).toBool(), isShown);
  }
  EXPECT_FALSE(program.Window().popup.Build()->findChild<QAction*>("pmSavePic2")->isEnabled());
  EXPECT_EQ(RunState(), WM_RECORD);
}

TEST(DuringARun, WhatTheOperatorOpensLeavesTheDialsInSightWhereTheScreenHasRoom) {
  SafetyBench program;
  program.Connect();
  program.Record();
  frmMain& window = program.Window();
  window.move(0, 0);
  const auto open = [&](const char* name) {
    // Corrections are opened by a shortcut, the other windows by a click on their panel in the
    // status bar.
    if (name != QString("frmCorrections")) return Q_EMIT window.estado->PanelClick(name);
    QTest::keyClick(&window, Qt::Key_C, Qt::ControlModifier | Qt::ShiftModifier);
  };
  for (const auto& [way, name] : {std::pair{"weather", "frmWeatherStation"},
                                  {"OBDII", "frmOBDII"},
                                  {"KLN", "frmKLN"},
                                  {"CAN", "frmExternalDataSources"},
                                  {"frmCorrections", "frmCorrections"}}) {
    for (int time = 0; time < 2; ++time) {  // the second time it is only brought to the front
      open(way);
      platform::Form* opened = platform::LoadedForm(name);
      ASSERT_TRUE(opened) << name;
      const QRect dials(window.picGauges->mapToGlobal(QPoint()), window.picGauges->size());
      const QRect screen = window.screen()->geometry(), frame = opened->frameGeometry();
      // With dials that end at 1000 and a screen that ends at 1919, a window 800 wide has room and
      // must stay off the dials. One 1000 wide has none and must cover them in part.
      const bool hasRoom = dials.right() + frame.width() < screen.right();
      EXPECT_EQ(frame.intersects(dials), !hasRoom) << name;
      // The right edge with the title buttons must be on the screen, unless the window is wider
      // than the screen itself.
      EXPECT_TRUE(screen.right() >= frame.right() || frame.width() > screen.width()) << name << ": title buttons";
      // Put over the dials, the window has to be placed anew when it is called the second time.
      opened->move(dials.topLeft());
    }
  }
  EXPECT_TRUE(IsRecording());
  program.Pass(0.6);
  // The timer is set before the menu is shown, because Show returns only when the menu has closed.
  // The key is then pressed from within.
  platform::Timer::singleShot(100, &window, [] {
    QWidget* menu = QApplication::activePopupWidget();
    QTest::keyClick(menu, Qt::Key_F5);
    menu->close();
  });
  window.popup.Show();
  EXPECT_FALSE(IsRecording()) << "Start, in the menu of the chart";
}

TEST(DuringARun, AHeldStartKeyDoesNotSkipTheLights) {
  SafetyBench program;
  program.Connect();
  program.ShowLights();
  program.Pass(0.6);
  // The last argument marks the event as a repeat, which is what a key that is held down sends.
  QKeyEvent held(QEvent::KeyPress, Qt::Key_F5, Qt::NoModifier, {}, true);
  QApplication::sendEvent(platform::Loaded<frmSemaphore>(), &held);
  EXPECT_EQ(RunState(), WM_GREEN);
  program.Press(Qt::Key_Shift);  // the main window comes to the front
  // The same repeat is sent to the main window, where F5 arrives as a shortcut and takes another
  // path than in the window of the lights.
  QTest::simulateEvent(&program.Window(), true, Qt::Key_F5, {}, {}, true);
  EXPECT_EQ(RunState(), WM_GREEN) << "as the shortcut of the menu";
}

TEST(DuringARun, TheSteadyKeyWithoutATargetHoldsThePresentSpeed) {
  SafetyBench program;
  // The speed of the engine is calculated from the roller, so the ratio must be that of the gear
  // in use.
  program.Preset("dyno1", "ratio", QString::number(program.bench.model.Ratio(3)));
  program.Preset("menu", "ratio_mode", "2");
  program.Connect();
  const auto pressSteady = [&program] {
    int key = platform::keys::F7;
    HandleRemoteKey(key, 0);
    program.Pass(0.2);
  };
  // Without a target and without a measured speed there is nothing to hold, and the mode must stay
  // as it is.
  SendUnitParameter(CMD_PID_TARGET, 0);
  pressSteady();
  EXPECT_EQ(program.bench.Parameter(CMD_MODE), TM_INERTIAL) << "the speed of a stopped unit is not known";

  program.Record();
  // The target is cleared again after Record, so that the speed below can only come from the
  // measurement.
  SendByProgram(CMD_PID_TARGET, 0);
  program.bench.driver.Pull();
  program.Pass(3);
  const float speed = EngineControl->ChValue(CH_CALC_RPM);
  ASSERT_GT(speed, 1000);
  pressSteady();
  EXPECT_EQ(program.bench.Parameter(CMD_MODE), TM_STEADY);
  // The engine goes on pulling between reading and key, hence the margin: 2400 rpm read allows a
  // target from 2350 to 2450.
  EXPECT_NEAR(program.bench.Parameter(CMD_PID_TARGET), speed, 50);
}

TEST(ARecording, OnAStoppedUnitHasNothingOfTheLastStream) {
  SafetyBench program;
  program.Connect();
  program.RecordPull(3);
  program.Choose("mnOnline");
  program.Pass(1.5);
  // The last speed of the stream is kept as the mark of old data. Closing the window ends the
  // stream while the roller still turns.
  const float speed = EngineControl->ChValue(CH_ROLLER_M);
  platform::LoadedForm("frmRealTime")->close();
  program.bench.driver.Stop();
  ASSERT_TRUE(program.Await([&] { return program.bench.Now().rollerRpm < speed / 2; }, 200));
  ASSERT_FALSE(program.bench.Streams());

  ASSERT_TRUE(StartTest());  // as a script does
  RunState(WM_RECORD);
  program.Pass(1);
  const int roller = EngineControl->FindCh(0, CH_ROLLER_M);
  // The roller has fallen below half the old speed. A sample left from the last stream would stand
  // near the full speed and fail the limit of 0.6.
  EXPECT_LT(EngineControl->DataMatrix(0, 25, roller), speed * 0.6);
}

TEST(ARecording, ListsTheFilterThatItIsCalculatedWith) {
  SafetyBench program;
  program.Connect();
  program.Record();
  program.bench.driver.Pull();
  program.Pass(3);
  // The filter is changed after the recording has begun, so a value noted at its start would be
  // out of date in the list.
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
    // The file is opened again, so what is compared has been through saving and loading and is not
    // just left in memory.
    OpenTestFiles(Tests.Text(0, column::Path));
    EXPECT_EQ(TestValue(0, TD_AWD_mode), stored);
    // The exact drive is kept apart from the coarser mode above, so nothing is lost by storing two
    // hubs as two sets.
    EXPECT_EQ(TestValue(0, TD_transmission), drive);
  }
}

}  // namespace
