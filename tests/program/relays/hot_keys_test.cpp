/*
 * Presses keys and console buttons in the whole program and checks that each brings about what it
 * should and nothing else. A bench that records gathers the unit's orders and the names of menu
 * entries and windows in one list, which the tests compare as text. Settings, modes and windows
 * carry over from one key to the next, so the rows of a table have to run in their order. The
 * later tests cover the limits of the step keys, the keys that act on the set-up window, and the
 * list of options that is worked from the console.
 */
#include "app/devices/keys/frm_remote_popup.h"
#include "shared/chart_options.h"
#include "tests/app/config/setup_window.h"
#include "tests/program/relays/relay_bench.h"
#include "tests/support/looks.h"

namespace {

using namespace app;
using namespace shared;

constexpr auto plainKey = Qt::NoModifier, withCtrl = Qt::ControlModifier, withShift = Qt::ShiftModifier;
constexpr auto withBoth = withCtrl | withShift;

// Writes down what a key brings about: orders to the unit as "key=value", windows and menu entries by name.
struct KeyBench : RelayBench {
  // The expected texts rest on these numbers: the 40, 30 and 20 come back in the orders of the
  // fixed air speed, throttle and brake, and the 500 is the step of the speed target.
  KeyBench()
      : RelayBench(Pc, {{"pid", "pid_rpm_step", "500"},
                        {"pid", "fixed_air_speed", "40"},
                        {"pid", "fixed_thr_on_Value", "30"},
                        {"pid", "fixed_brake_Value", "20"}}) {
    // The window is the context of the connection, so it ends when the window goes.
    QObject::connect(&bench, &virtualbench::VirtualBench::Received, &Window(),
                     [this](const virtualbench::Command& order) {
                       // The engine sends the rate of a ramp in many steps.
                       if (order.key && order.key != CMD_RAMP_RATE)
                         seen << QString("%1=%2").arg(order.key).arg(qRound(order.value));
                     });
    for (const char* name : {"mnLoadCell", "mnRatio", "mnImprimir", "mnAddCalcChannel"}) {
      auto* entry = Window().Find<QAction>(name);
      // The entry loses its own handler, so that the key leaves only a name and no window opens
      // that would take the next keys.
      QObject::disconnect(entry, &QAction::triggered, nullptr, nullptr);
      QObject::connect(entry, &QAction::triggered, [this, name] { seen << name; });
    }
  }
  // Clears the list first, so it reports this key alone. Windows are noted after the orders, which
  // fixes the sequence of the words in the text. Closing them gives the next key back to the main
  // window.
  std::string Effect(Qt::Key key, Qt::KeyboardModifiers with = {}) {
    seen.clear();
    Type(key, with);
    for (const char* name : {"frmTools", "frmGraphXY"}) {
      if (platform::Form* tool = platform::LoadedForm(name); tool && tool->close()) seen << name;
    }
    return seen.join(' ').toStdString();
  }
  QStringList seen;
};

TEST(HotKeys, EachDoesItsOwnAndNothingElse) {
  KeyBench program;
  frmMain& window = program.Window();
  SendUnitParameter(CMD_RAMP_RATE, 300);
  SendUnitParameter(CMD_PID_TARGET, 3020);
  const TextAnswers type("1");
  const auto view = [&](int mode) { return [&window, mode] { return window.optX->currentIndex() == mode; }; };
  const auto rampRate = [&](int rate) {  // the unit is led to it within half a second
    // Orders for the ramp rate are kept out of the list, so it is read from the unit instead,
    // after a second for the ramp to arrive.
    return [&program, rate] { return program.Pass(1), program.bench.LastValue(CMD_RAMP_RATE) == rate; };
  };
  // `zoom` is filled by the row of Ctrl+F5, and the two rows after it measure against it.
  // `endFilter` is read before the key turns it over.
  float zoom = 0, endFilter = RecCtrl(CTRL_filter_end_active);
  // `holds` is asked after the key has acted, and rows without one pass it. Many rows need the
  // ones before them: the second Shift+F12 takes back the 40 of the first, and F8 starts the ramp
  // that PageDown leads from 300 to 400. F9 then sets the brake to 20 and the next PageDown makes
  // it 25.
  const struct {
    Qt::Key key;
    Qt::KeyboardModifiers with;
    const char* effect;
    std::function<bool()> holds = [] { return true; };
  } table[] = {
      {Qt::Key_F1, withCtrl, "frmTools", [&] { return window.grd->ColWidth(83) == 0; }},
      {Qt::Key_F2, withCtrl, "",
       [] {
         // The check closes the window too; left open, it would receive the next key.
         platform::Form* table = platform::LoadedForm("frmPIDConfiguration");
         return table && table->close();
       }},
      {Qt::Key_F3, withCtrl, "frmGraphXY"},
      {Qt::Key_F4, withCtrl, "", [] { return Tests.Count() == 1; }},
      {Qt::Key_F4, withCtrl, "", [&] { return type.asked.size() == 1; }},
      {Qt::Key_F5, withCtrl, "", [&] { return zoom = window.oGraphs->zoomX(), RunState() < WM_GAUGES; }},
      {Qt::Key_Plus, Qt::KeypadModifier, "", [&] { return window.oGraphs->zoomX() == 2 * zoom; }},
      {Qt::Key_Minus, Qt::KeypadModifier, "", [&] { return window.oGraphs->zoomX() == zoom; }},
      {Qt::Key_M, plainKey, "mnAddCalcChannel"},
      {Qt::Key_F12, plainKey, "mnImprimir"},
      {Qt::Key_C, withBoth, "",
       [] {
         platform::Form* corrections = platform::LoadedForm("frmCorrections");
         return corrections && corrections->close();
       }},
      {Qt::Key_Z, withBoth, "",
       [] {
         platform::Form* wizard = platform::LoadedForm("frmLoadCell");
         return wizard && wizard->close();
       }},
      {Qt::Key_R, withBoth, "",
       [] {
         platform::Form* editor = platform::LoadedForm("frmRampAdvanced");
         return editor && editor->close();
       }},
      {Qt::Key_S, withBoth, "", view(GM_MODE_SPEED)},
      {Qt::Key_P, withBoth, "", view(GM_MODE_RPM)},
      {Qt::Key_T, withBoth, "", view(GM_MODE_TIME)},
      {Qt::Key_Left, withCtrl, "", view(GM_MODE_SPEED)},
      {Qt::Key_Right, withCtrl, "", view(GM_MODE_TIME)},
      {Qt::Key_F, withBoth, "", [&] { return RecCtrl(CTRL_filter_end_active) == 1 - endFilter; }},
      {Qt::Key_F11, withBoth, "", [&] { return window.IsChartOnly(); }},
      {Qt::Key_F11, withBoth, "", [&] { return !window.IsChartOnly(); }},
      {Qt::Key_F2, withBoth, "128=22000"},

      {Qt::Key_F6, withCtrl, "",
       [&] { return platform::Get<frmWarning>()->ShowWarning("!"), window.results.IsShown(); }},
      {Qt::Key_Escape, plainKey, "", [&] { return !WarningWindowOpen() && window.results.IsShown(); }},
      {Qt::Key_Escape, plainKey, "", [&] { return !window.results.IsShown(); }},
      {Qt::Key_F7, withCtrl, "mnRatio"},
      {Qt::Key_F8, withCtrl, "", [] { return platform::Loaded<frmRemotePopup>(); }},
      {Qt::Key_Escape, plainKey, "", [] { return !platform::Loaded<frmRemotePopup>(); }},
      {Qt::Key_F1, withShift, "211=128"},
      {Qt::Key_F3, withShift, "211=160"},
      {Qt::Key_F8, withShift, "211=161"},
      {Qt::Key_F12, withShift, "mnImprimir 235=40"},
      {Qt::Key_F12, withShift, "mnImprimir 235=0"},
      {Qt::Key_F12, withCtrl, "212=30"},
      {Qt::Key_F12, withCtrl, "212=0"},
      {Qt::Key_F7, plainKey, ""},
      {Qt::Key_F8, plainKey, "205=2", [&] { return program.bench.LastValue(CMD_RAMP_RATE) > 0; }},
      {Qt::Key_PageDown, plainKey, "", rampRate(400)},
      {Qt::Key_PageUp, withCtrl, "", rampRate(300)},
      {Qt::Key_PageUp, withShift, ""},
      {Qt::Key_F9, plainKey, "205=4 194=20 229=20"},
      {Qt::Key_PageDown, plainKey, "194=25 229=25"},
      {Qt::Key_F6, Qt::AltModifier, ""},
      {Qt::Key_F6, plainKey, "205=0"},
      {Qt::Key_PageDown, plainKey, ""},
  };
  // Lets the orders sent above reach the unit first, or they would be counted as the effect of the
  // first key.
  program.Pass(0.3);
  for (const auto& row : table) {
    const std::string name = QKeySequence(QKeyCombination(row.with, row.key)).toString().toStdString();
    EXPECT_EQ(program.Effect(row.key, row.with), row.effect) << name;
    EXPECT_TRUE(row.holds()) << name;
  }

  window.txtComments->show();
  window.txtComments->setFocus();
  program.seen.clear();
  // M alone is a hot key, as the table shows. While the comment has the focus it must be plain
  // text.
  QTest::keyClicks(window.txtComments, "m,");
  QTest::keyClick(window.txtComments, Qt::Key_Return);
  EXPECT_TRUE(window.txtComments->toPlainText().contains("m,\n"));
  EXPECT_TRUE(program.seen.isEmpty());
  // Lasts to the end of the test. While the window counts as loading, F9, which set the brake
  // before, must do nothing.
  const platform::Loading loading(&window);
  EXPECT_EQ(program.Effect(Qt::Key_F9), "");
}

TEST(HotKeys, StepKeysStayWithinWhatTheUnitTakes) {
  KeyBench program;
  // Turns the two keys round: here PageUp raises the value, while in the test above PageDown did.
  Config.InvertPgUp = 1;
  // A step goes to the next multiple of its size, so 98 becomes 100 and 25 becomes 30. At the ends
  // the value stays but is sent all the same: from 100 the next multiple of 500 below would be 0,
  // yet 100 is expected.
  const struct {
    int mode, parameter;
    float before;
    Qt::Key key;
    const char* effect;
  } table[] = {{TM_STEADY, CMD_PID_TARGET, 31900, Qt::Key_PageUp, "210=32000"},
               {TM_STEADY, CMD_PID_TARGET, 100, Qt::Key_PageDown, "210=100"},
               {TM_BRAKE, CMD_BRAKE1, 3, Qt::Key_PageDown, "194=0 229=0"},
               {TM_BRAKE, CMD_BRAKE1, 98, Qt::Key_PageUp, "194=100 229=100"},
               {TM_TORQUE, CMD_TQ_DEMAND, 25, Qt::Key_PageUp, "248=30"},
               {TM_TORQUE, CMD_TQ_DEMAND, 0, Qt::Key_PageDown, "248=0"}};
  for (const auto& row : table) {
    SendUnitParameter(CMD_MODE, float(row.mode));
    SendUnitParameter(row.parameter, row.before);
    program.Pass(0.3);
    EXPECT_EQ(program.Effect(row.key), row.effect);
  }

  // A held one repeats, ten times a second at most.
  program.seen.clear();
  // The presses come at 0, 0.055, 0.11 seconds and so on. With a tenth of a second between two
  // steps only those at 0, 0.11 and 0.22 count, which makes three orders out of six.
  for (int repeat = 0; repeat < 6; ++repeat) {
    program.Key(program.Window(), QEvent::KeyPress, Qt::Key_PageUp, {}, true);
    program.Pass(0.055);
  }
  EXPECT_EQ(program.seen.join(' '), "248=10 248=20 248=30");
}

TEST(HotKeys, ModeKeysChooseInTheSetUpWindow) {
  KeyBench program;
  SetupWindow setup;
  const auto press = [&](int key) {
    program.seen.clear();
    // Calls the handler for remote keys directly, so the focus plays no part.
    HandleRemoteKey(key, 0);
    program.Pass(0.3);
    return program.seen.join(' ').toStdString();
  };
  EXPECT_EQ(press(platform::keys::F7), "");
  EXPECT_EQ(Config.TestTypeMode, TM_STEADY);
  // With this mode disabled F6 still sends mode 0 to the unit, but the chosen kind of test must
  // stay as it was.
  Config.DisableInertialMode = 1;
  EXPECT_EQ(press(platform::keys::F6), "205=0");
  EXPECT_EQ(Config.TestTypeMode, TM_STEADY);
  // From 3020 the next multiple of 500 is 3500. The unit is not in steady mode yet, so only the
  // window shows it.
  RecCtrl(CTRL_steady_rpm_set, 3020);
  EXPECT_EQ(press(platform::keys::PageDown), "");
  EXPECT_EQ(setup.steadyTarget, 3500) << "shown before it is sent";

  SendUnitParameter(CMD_MODE, TM_STEADY);
  SendUnitParameter(CMD_PID_TARGET, 2000);
  Config.UseSteadyTimer = 1;
  // Writes into the same list as the orders, so the text also proves that the timer starts before
  // the new target is sent.
  hooks::StartSteadyTimer = [&] { program.seen << "timer"; };
  program.Pass(0.3);
  EXPECT_EQ(press(platform::keys::PageDown), "timer 210=2500");
  EXPECT_EQ(setup.steadyTarget, 2500);
}

TEST(RemoteOptions, TheConsoleWalksThroughThem) {
  RelayBench program;
  constexpr int minus = 0x5530, plus = 0x5510, menu = 0x5520;
  const auto press = [&](std::initializer_list<int> buttons) {
    // The pause after each button lets the program take it before the next one comes.
    for (const int button : buttons) program.bench.PressConsole(button), program.Pass(0.6);
  };
  press({menu, minus, minus, minus, menu});
  EXPECT_EQ(Config.TestTypeMode, TM_RAMP);
  EXPECT_FALSE(platform::Loaded<frmRemotePopup>());

  SendUnitParameter(CMD_AIR_SPEED_TEST, 60);
  // Starting from 60, the chosen option offers 100% next. One more press sets the air to 0, while
  // 100 is kept as the last speed.
  press({menu, plus, plus, plus, menu, menu});
  ASSERT_TRUE(platform::Loaded<frmRemotePopup>());
  EXPECT_EQ(platform::Get<frmRemotePopup>()->lstOptions->currentItem()->text(), "Air Speed >>>100%");
  EXPECT_TRUE(LooksRight(*platform::Get<frmRemotePopup>()));
  press({menu});
  EXPECT_EQ(program.bench.Parameter(CMD_AIR_SPEED_TEST), 0);
  EXPECT_EQ(Config.last_air_speed, 100);
  // Nobody presses a button for ten seconds, and the list closes by itself.
  program.Pass(10);
  EXPECT_FALSE(platform::Loaded<frmRemotePopup>());
}

}  // namespace
