// When a command is there, and when it can be used.
#include <QTest>

#include "app/runcontrol/runcontrol.h"
#include "shared/rec_ctrl.h"
#include "tests/app/mainwindow/opened_window.h"

using namespace app;
using namespace shared;

namespace {

class CommandsTest : public OpenedWindow {
 protected:
  // Finds the action by its object name; the same action serves the menu and the tool bar, so its
  // state holds for both.
  QAction* Command(const char* name) const { return window.Find<QAction>(name); }
};

TEST_F(CommandsTest, FollowTestsUnitAndUser) {
  Config.Sequencer = 1;
  EXPECT_FALSE(Command("mnBorrar")->isEnabled());
  AddRun("one");
  EXPECT_TRUE(Command("mnBorrar")->isEnabled());

  // Model and user level vary together: a model above 1 makes the sequencer usable, a user level
  // above 1 makes the load cell commands visible.
  for (const auto& [model, user] : {std::pair{1, 1}, {6, 2}}) {
    EngineControl->RecCtrl(CTRL_last_qvx_device, float(model));
    Config.UserLevel = user;
    window.UpdateButtons();
    EXPECT_EQ(Command("mnSequencer")->isEnabled(), model > 1);
    EXPECT_EQ(Command("mnLoadCell")->isVisible(), user > 1);
    EXPECT_EQ(Command("cell")->isVisible(), user > 1);
  }
}

TEST_F(CommandsTest, OnlyTheRunItselfCanBeCommandedWhileATestRecords) {
  AddRun("one");
  // These two values alone put the program in the state of recording, without a unit. The events
  // that follow let the commands take notice.
  EngineControl->RecCtrl(CTRL_datarec, 1);
  EngineControl->RecCtrl(CTRL_waiting, WM_RECORD);
  platform::RunEvents();
  EXPECT_FALSE(window.Find<QMenu>("mnFile")->menuAction()->isEnabled());
  EXPECT_FALSE(Command("open")->isEnabled());
  EXPECT_TRUE(Command("run")->isEnabled());
  const FileAnswers answers({});
  // The shortcut must be dead as well as the menu entry: no file dialog may be asked for.
  QTest::keyClick(&window, Qt::Key_O, Qt::ControlModifier);
  EXPECT_TRUE(answers.asked.empty());

  platform::SkipAhead(1);
  const MessageAnswers goOn;  // without a unit
  // The key that starts a run also ends it, after which the other commands come back.
  QTest::keyClick(&window, Qt::Key_F5);
  EXPECT_EQ(RunState(), WM_IDLE);
  platform::RunEvents();
  EXPECT_TRUE(Command("open")->isEnabled());
}

// The same end of a recording, this time through the button instead of the key.
TEST_F(CommandsTest, TheStartButtonEndsARecording) {
  AddRun("one");
  EngineControl->RecCtrl(CTRL_datarec, 1);
  EngineControl->RecCtrl(CTRL_waiting, WM_RECORD);
  platform::RunEvents();
  platform::SkipAhead(1);
  const MessageAnswers goOn;
  Press("run");
  EXPECT_EQ(RunState(), WM_IDLE);
}

TEST_F(CommandsTest, TheGaugePanelStandsOnlyBesideTheChart) {
  // Two presses cover both arrangements and lead back to the first.
  for (int i = 0; i < 2; ++i) {
    EXPECT_EQ(Command("mnShowGauges")->isEnabled(), Config.arrange != 0);
    Press("arrange");
  }
}

TEST_F(CommandsTest, ButtonsStayPressedAsLongAsWhatTheyStandForIsOn) {
  const int before = Config.show_peak_dots;
  // Three presses lead back to the starting value. The button is down for whatever is not 0, not
  // just for 1.
  for (int i = 0; i < 3; ++i) {
    Press("dots");
    EXPECT_EQ(Command("dots")->isChecked(), Config.show_peak_dots != 0);
  }
  EXPECT_EQ(Config.show_peak_dots, before);
  EXPECT_EQ(window.grd->Text(0, column::PeakPower), "HP/T");
  Press("hp");
  EXPECT_TRUE(Command("hp")->isChecked());
  EXPECT_EQ(window.grd->Text(0, column::PeakPower), "kW/T");
  constexpr int metricHorsepower = 2;
  // The button is down for kilowatts alone. From this third unit a press leads to kilowatts, just
  // as it does from HP.
  Bench.unit_hp = metricHorsepower;
  window.UpdateButtons();
  EXPECT_FALSE(Command("hp")->isChecked());
  Press("hp");
  EXPECT_EQ(window.grd->Text(0, column::PeakPower), "kW/T");
}

TEST_F(CommandsTest, DialsTakeThePlaceOfTheChannelsDuringARun) {
  AddRun("one");
  window.gauges.ShowGaugesRunning(true);
  EXPECT_TRUE(window.picGauges->isVisible());
  EXPECT_FALSE(window.lstChannels->isVisible());
  EXPECT_EQ(window.gauge[0]->Key(), 48);
  EXPECT_EQ(window.gauge[1]->Key(), 53);
  window.gauges.ShowGaugesRunning(false);
  EXPECT_TRUE(window.lstChannels->isVisible());
  // With this setting the dials do not take the place of the channels, so a run leaves their panel
  // hidden.
  Config.keep_gauges_open = 1;
  window.gauges.ShowGaugesRunning(true);
  EXPECT_FALSE(window.picGauges->isVisible());
}

}  // namespace
