// Movements of a hand that lies on the mouse or the keyboard for something else, and what the unit may receive.
#include <QtTest/qtestspontaneevent.h>

#include "app/brakecontrol/brakecontrol.h"
#include "app/runcontrol/results_popup.h"
#include "app/sequencer/sequencer.h"
#include "tests/program/setup/setup_bench.h"

using namespace app;
using namespace shared;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Pair;

namespace {

// Sends five turns to the middle of the control. The default of 120 is one notch of an ordinary
// wheel; with a touchpad's 30 the five add up to 150, so a control that collects small turns would
// also pass a full notch.
void TurnWheel(QWidget& under, QPoint angle = {0, 120}) {
  const QPointF middle = under.rect().center();
  for (int notch = 0; notch < 5; ++notch) {
    QWheelEvent turn(middle, under.mapToGlobal(middle), {}, angle, Qt::NoButton, Qt::NoModifier, Qt::NoScrollPhase,
                     false);
    QSpontaneKeyEvent::setSpontaneous(&turn);  // as from the desktop: what a control leaves goes to its page
    QApplication::sendEvent(&under, &turn);
  }
}

// Clicks the tab itself instead of setting the page, so what a click does to the keyboard focus is
// part of the movement.
void ClickTab(const Hands& hands, int page) {
  QTabBar* tabs = hands.Control<QTabWidget>("stab").tabBar();
  QTest::mouseClick(tabs, Qt::LeftButton, {}, tabs->tabRect(page).center());
}

// To what has the keyboard.
void Press(Qt::Key key, Qt::KeyboardModifiers with = {}) {
  // The focus is looked up at each press: when one key moves it, the next key lands in the new
  // place, as it would for the operator.
  QTest::keyClick(QApplication::focusWidget(), key, with);
}

// A window beside the set-up.
platform::Form& Front(const char* name) {
  // The form has to be loaded already. Activation comes from the window system with a delay, and
  // keys sent before it could still go to the window that was in front.
  platform::Form& window = *platform::LoadedForm(name);
  window.activateWindow();
  EXPECT_TRUE(platform::WaitUntil([&] { return window.isActiveWindow(); }, 5));
  return window;
}

// The callers' presets are joined to its own two in a lambda, because the base class needs the
// full list before this constructor's body runs.
struct SlipsBench : SetupBench {
  explicit SlipsBench(const Presets& presets = {})
      : SetupBench([&] {
          Presets all = {{"main", "keep_gauges_open", "1"}, {"enables", "show_throttle", "1"}};
          all.insert(all.end(), presets.begin(), presets.end());
          return all;
        }()) {
    KeepUnitRunning = true;
  }
};

TEST(Slips, MoveNoBench) {
  platform::ApplyLooks(*qApp);
  SlipsBench program({{"dyno1", "dyno_type", "5"}, {"dyno1", "AWD_MODE", "2"}});
  auto& setup = static_cast<frmTestData&>(*program.window);
  // These helpers return a movement to be made later, when its row is reached. The slider's name
  // and the angle are captured by value, since the helper's parameters are gone by then.
  const auto over = [&](const char* slider, QPoint angle = {0, 120}) {
    return [&program, slider, angle] { TurnWheel(program.Control(slider), angle); };
  };
  const auto pressedWheel = [&](const char* slider) {
    return [&program, slider] { QTest::mouseClick(&program.Control(slider), Qt::MiddleButton); };
  };
  const auto reach = [&](const char* control) { return [&program, control] { program.Reach(control).setFocus(); }; };
  const auto nothing = [] {};
  // Locks and unlocks the set-up as a run does. Qt takes the keyboard from a control that is
  // disabled, so the next key lands wherever the focus went, and that must not be something that
  // moves the bench.
  const auto lockForRun = [&setup] {
    setup.SetEnable(false);
    setup.SetEnable(true);
  };
  // What before does is not counted; what moves sends has to equal sent exactly. Rows without a
  // list are slips and must send nothing. Rows with one are meant by the operator, and show that
  // the protection has not made the controls deaf.
  const struct {
    const char* hand;
    std::function<void()> before, moves;
    SetupBench::Sent sent = {};
  } table[] = {
      {"wheel over the throttle", nothing, over("vThrottle")},
      {"wheel over the brake", nothing, over("vBrake")},
      {"wheel sideways", nothing, over("vBrake", {120, 0})},
      {"two fingers on a touchpad", nothing, over("vBrake", {0, 30})},
      {"wheel over the fan", nothing, over("vAir")},
      {"wheel over the throttle's window", ShowThrottleSetup,
       [] { TurnWheel(hands::Control(Front("frmThrottle"), "vThrottle")); }},
      {"wheel over the valve", ShowStepperSetup, [] { TurnWheel(hands::Control(Front("frmStepper"), "vscr")); }},
      {"pressed wheel on the throttle", nothing, pressedWheel("vThrottle")},
      {"pressed wheel on the brake", nothing, pressedWheel("vBrake")},
      {"typing on, the pointer over a list", reach("txtComentario"),
       [&] {
         // The wheel must neither change the list nor take the keyboard from the comments, or the
         // arrow key would choose another entry.
         TurnWheel(program.Control("cmbAWDmode"));
         Press(Qt::Key_Down);
       }},
      {"arrow key after a click on a tab", reach("vThrottle"),
       [&] {
         ClickTab(program, frmTestData::TestTypeTab);
         Press(Qt::Key_Up);
       }},
      {"arrow key on the slider", reach("vThrottle"), [] { Press(Qt::Key_Up); }, {{CMD_THR1, 1}}},
      {"arrow key after a run, on the slider before it", reach("vThrottle"),
       [&] {
         lockForRun();
         Press(Qt::Key_Up);
       }},
      {"space after a run, on a preset before it", reach("cmdThrottle(2)"),
       [&] {
         lockForRun();
         Press(Qt::Key_Space);
       }},
      {"space after an Alt key has turned the page",
       [&] {
         // The preset gets the keyboard first, so that turning the page is what has to take it
         // away.
         setup.stab->setCurrentIndex(frmTestData::VehicleTab);
         program.Reach("cmdThrottle(2)").setFocus();
       },
       [&] {
         // The key is read from the tab's text, so the row follows the wording: a text "&Road"
         // gives Alt+R.
         Press(QKeySequence::mnemonic(setup.stab->tabText(frmTestData::TestTypeTab))[0].key(), Qt::AltModifier);
         Press(Qt::Key_Space);
       }},
      {"space after the Alt key of the page that is open", reach("cmdThrottle(2)"),
       [&] {
         // The page does not change here, so this row fails if the keyboard leaves the preset only
         // when another page opens.
         Press(QKeySequence::mnemonic(setup.stab->tabText(setup.stab->currentIndex()))[0].key(), Qt::AltModifier);
         Press(Qt::Key_Space);
       }},
      {"space after Enter in the last number", reach("txtMaxTests"),
       [&] {
         Press(Qt::Key_Return);
         // Gives whatever Enter sets off later the time to happen before the next key.
         program.Pass(0.1);
         Press(Qt::Key_Space);
       }},
      {"space after Enter beside the throttle's presets", reach("cmbAWDmode"),
       [&] {
         Press(Qt::Key_Return);
         Press(Qt::Key_Space);
       }},
      {"Enter twice in a number", reach("txtMaxTests"),
       [&] {
         Press(Qt::Key_Return);
         program.Pass(0.1);
         Press(Qt::Key_Return);
       }},
      {"arrow key towards a type that brakes at once",
       [&] {
         // The arrow may reach the next type but must not choose it. The row after this one
         // presses the space bar without preparing anything: it needs the focus that is left here.
         program.ChooseType(TM_ROAD_SIMUL);
         program.Control(platform::At("optTestType", TM_ROAD_SIMUL)).setFocus();
       },
       [] { Press(Qt::Key_Down); }},
      {"space on it", nothing, [] { Press(Qt::Key_Space); }, {{CMD_MODE, TM_BRAKE}}},
      {"speed chosen",
       [&] { program.ChooseType(TM_STEADY); },
       [&] { program.Click("cmdTarget(3)"); },
       {{CMD_PID_TARGET, 3000}, {CMD_MODE, TM_STEADY}}},
      {"Page Down in the comments", reach("txtComentario"), [] { Press(Qt::Key_PageDown); }},
      {"Page Down elsewhere", reach("txtCustomer"), [] { Press(Qt::Key_PageDown); }, {{CMD_PID_TARGET, 3100}}},
      {"space bar after a click on a locked page",
       [&] {
         setup.SetEnable(false);
         program.Reach("txtSteadyRPM").setFocus();
       },
       [&] {
         // Unlocking is part of the movement, so a command held back until the page is free would
         // be counted too.
         ClickTab(program, frmTestData::VehicleTab);
         Press(Qt::Key_Space);
         setup.SetEnable(true);
       }},
      {"double click in a number",
       ShowPIDMonitor,
       [&] {
         // The digit typed has to replace the whole number. With 1.5 in the field, replacing just
         // the part before the point would give 2.5, and the gain sent would not be 2.
         auto& gain = hands::Control<QLineEdit>(Front("frmPIDMonitor"), "txtP");
         gain.setCursorPosition(1);  // before the point
         // The cursor's rectangle tells where the point is drawn, whatever the font; one pixel
         // further puts the click just past the cursor.
         const QPoint at = gain.inputMethodQuery(Qt::ImCursorRectangle).toRect().center() + QPoint(1, 0);
         QTest::mouseClick(&gain, Qt::LeftButton, {}, at);
         QTest::mouseDClick(&gain, Qt::LeftButton, {}, at);
         QTest::keyClicks(&gain, "2");
         // Leaving the field ends the edit.
         Press(Qt::Key_Tab);
       },
       {{CMD_KP, 2}}},
      {"fan key over the results",
       [] { platform::Get<frmPopup>()->show(); },
       [] {
         // The results are in front, not the set-up, and the key still has to reach the fan.
         Front("frmPopup");
         Press(Qt::Key_F12, Qt::ShiftModifier);
       },
       {{CMD_AIR_SPEED_TEST, 50}}},
  };
  // The rows share one program and run in this order, so the focus, page and type of test left by
  // one are what the next starts from.
  for (const auto& row : table) {
    row.before();
    // Lets the commands of the preparation go out, so that SentBy does not count them.
    program.Pass(0.3);
    EXPECT_EQ(program.SentBy(row.moves), row.sent) << row.hand;
    // A slip must not begin a run either; states up to WM_GAUGES count as none.
    EXPECT_LE(RunState(), WM_GAUGES) << row.hand;
  }
}

// The space bar would press Start again, and open the throttle.
TEST(Slips, WhoTypesOnAfterAStartWasCalledOffStartsNothing) {
  SlipsBench program({{"modes", "inertial_auto_start", "1"}, {"modes", "auto_rpm_ini", "2000"}});
  auto& comments = program.Control<QPlainTextEdit>("txtComentario");
  const std::pair<const char*, std::function<void()>> starts[] = {
      {"F5", [] { Press(Qt::Key_F5); }},
      {"button", [&] { QTest::mouseClick(&program.Control("cmdEmpezar"), Qt::LeftButton); }}};
  // Four ways to call off, each after both starts, give eight rounds in one program.
  const std::pair<const char*, std::function<void()>> ways[] = {
      {"Esc", [] { Press(Qt::Key_Escape); }},
      {"lights closed", [] { platform::LoadedForm("frmSemaphore")->close(); }},
      {"alarm", [] { ExecuteAlarmAction(ALARM_THROTTLE_CLOSED, true); }},
      {"link lost",
       [&] {
         program.bench.Unplug();
         // The loss has to be noticed before the plug goes back, or the start would not be called
         // off by it. A failed assertion leaves just this lambda; the check of RunState after it
         // catches a start that is still on.
         ASSERT_TRUE(program.Await([] { return !UnitConnected; }));
         program.bench.Plug();
         ASSERT_TRUE(program.AwaitConnection());
       }},
  };
  for (const auto& [button, start] : starts) {
    for (const auto& [name, callOff] : ways) {
      SCOPED_TRACE(testing::Message() << button << ", " << name);
      // The keyboard is in the comments before the start, and has to be back there once it is
      // called off.
      program.Reach("txtComentario").setFocus();
      comments.setPlainText("cold");
      // With the cursor at the end, the typed text follows "cold".
      comments.moveCursor(QTextCursor::End);
      start();
      ASSERT_TRUE(program.Await([] { return RunState() > WM_GAUGES; }, 3));
      program.Pass(0.6);
      callOff();
      program.Pass(0.6);
      ASSERT_LE(RunState(), WM_GAUGES);
      program.window->activateWindow();
      ASSERT_TRUE(program.Await([&] { return program.window->isActiveWindow(); }, 5));
      // The first character is the space that would press a button. The keys go to whatever has
      // the focus, so "cold engine" comes out only if it is the comments and no character is lost.
      QTest::keyClicks(QApplication::focusWidget(), " engine");
      // Time for a start that the space bar might have set off to show itself.
      program.Pass(1);
      EXPECT_LE(RunState(), WM_GAUGES);
      EXPECT_EQ(program.bench.Parameter(CMD_THR1), 0);
      EXPECT_EQ(comments.toPlainText(), "cold engine");
    }
  }
}

// Where he was when the run ended, Esc would ask whether to end the program.
TEST(Slips, WhoClosesTheResultsDoesNoMore) {
  SlipsBench program;
  AddTestToList("old");
  ShowResultsPopup(0);
  program.Press(Qt::Key_Escape);
  EXPECT_FALSE(PopupWindowOpen());
  EXPECT_THAT(program.messages.shown, IsEmpty());
}

TEST(Slips, WhoClosesTheResultsKeepsWhatHeTypes) {
  SlipsBench program;
  AddTestToList("old");
  auto& name = static_cast<QLineEdit&>(program.Reach("txtTestName"));
  name.setFocus();
  ShowResultsPopup(0);
  const std::string before = program.Text("txtTestName");
  // Moves the cursor to the end without selecting, so the letters are added and replace nothing.
  name.end(false);
  QTest::keyClicks(&name, "yz");
  // The first Esc belongs to the results and must leave the typed letters alone. The second, with
  // the results closed, is the field's own and brings the earlier text back.
  QTest::keyClick(&name, Qt::Key_Escape);
  EXPECT_FALSE(PopupWindowOpen());
  EXPECT_EQ(program.Text("txtTestName"), before + "yz");
  QTest::keyClick(&name, Qt::Key_Escape);
  EXPECT_EQ(program.Text("txtTestName"), before);
}

// He holds the engine above the start speed, with the keyboard on the slider.
TEST(Slips, StartLightsLeaveHimTheSliders) {
  SlipsBench program({{"modes", "inertial_auto_start", "1"}, {"modes", "auto_rpm_ini", "2000"}});
  // Gives the names of the controls that the lights overlap, so a failure tells which ones. Both
  // rectangles are in screen coordinates, and that of the lights includes the window's frame.
  const auto covered = [&program] {
    const QRect lights = platform::LoadedForm("frmSemaphore")->frameGeometry();
    QStringList names;
    for (const char* name : {"vThrottle", "vBrake", "cmdEmpezar"}) {
      const QWidget& control = program.Control(name);
      if (lights.intersects(QRect(control.mapToGlobal(QPoint()), control.size()))) names << name;
    }
    return names.join(' ').toStdString();
  };
  program.Reach("vThrottle").setFocus();
  program.Control<QSlider>("vThrottle").setValue(40);
  // The first round leaves the lights spread over the whole set-up; the second shows that they
  // still open clear of the controls.
  for (int run = 0; run < 2; ++run) {
    Press(Qt::Key_F5);
    ASSERT_TRUE(program.Await([] { return RunState() > WM_GAUGES; }, 3));
    program.Pass(0.6);
    EXPECT_EQ(covered(), "");
    platform::Form& lights = Front("frmSemaphore");
    const float before = program.bench.Parameter(CMD_THR1);
    // The key goes to the lights, yet has to move the throttle by one step: from 40 the single
    // command would be 39.
    EXPECT_THAT(program.SentBy([&] { QTest::keyClick(&lights, Qt::Key_Down); }),
                ElementsAre(Pair(CMD_THR1, qRound(before) - 1)));
    lights.setGeometry(QRect(program.window->mapToGlobal(QPoint()), program.window->size()));  // as it is kept
    lights.close();
    program.Pass(1);
    program.window->activateWindow();
    ASSERT_TRUE(program.Await([&] { return program.window->isActiveWindow(); }, 5));
  }
}

TEST(Slips, WhoTypesOnAfterASteadyRunReachesHisText) {
  SlipsBench program;
  program.ChooseType(TM_STEADY);
  auto& comments = static_cast<QPlainTextEdit&>(program.Reach("txtComentario"));
  comments.setFocus();
  // In gear but without throttle: the run needs no speed here, since the keyboard is what is
  // tested.
  program.bench.driver.Drive({{.gear = 3}});
  Press(Qt::Key_F5);
  ASSERT_TRUE(program.AwaitState(WM_RECORD));
  program.Pass(1);  // a second press at once would be a slip
  Press(Qt::Key_F5);
  ASSERT_TRUE(program.Await([] { return !IsRecording(); }));
  // Brings the set-up to the front without setting a focus, so the text arrives only if the run
  // gave the keyboard back to the comments.
  Front("frmTestData");
  QTest::keyClicks(QApplication::focusWidget(), "cold engine");
  EXPECT_EQ(comments.toPlainText(), "cold engine");
}

// The space bar would turn the automatic start off, and later press Stop.
TEST(Slips, WhoTypesOnInARunNeitherEndsItNorChangesTheNextOne) {
  SlipsBench program({{"modes", "inertial_auto_start", "1"}, {"modes", "auto_rpm_ini", "2000"}});
  // A window may have no control with the focus; the keys then go to the window itself. The text
  // holds three spaces, the first of them at once.
  const auto typeOn = [&](const char* front) {
    QWidget* window = &Front(front);
    QWidget* control = QApplication::focusWidget();
    QTest::keyClicks(control ? control : window, " new plugs in");
    program.Pass(0.5);
  };
  program.Reach("txtComentario").setFocus();
  Press(Qt::Key_F5);
  ASSERT_TRUE(program.Await([] { return RunState() > WM_GAUGES; }, 3));
  program.Pass(0.6);
  typeOn("frmSemaphore");
  // The lights were typed at before the engine reached the start speed, and the automatic start
  // must still be on for the pull below to begin the recording.
  EXPECT_NE(RecCtrl(CTRL_AutomaticStart), 0);
  program.bench.driver.Pull(3);
  ASSERT_TRUE(program.AwaitState(WM_RECORD, 40));
  // Now the same text during the recording, where a space on Stop would end it.
  typeOn("frmTestData");
  EXPECT_EQ(RunState(), WM_RECORD);
}

}  // namespace
