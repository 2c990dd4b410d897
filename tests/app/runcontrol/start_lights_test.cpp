/*
 * Checks the window with the start lights: its lamps and words in each phase, and what its keys,
 * buttons and check box do to the run. Most tests set a state with RunState and look at the window
 * that this opens, without a link. The test of the steady phase connects to the virtual bench,
 * because there the speed of the engine decides when the run goes on.
 */
#include <QTest>

#include "app/gauges/gauges.h"
#include "tests/app/runcontrol/run_bench.h"
#include "tests/support/looks.h"
#include "tests/support/picture.h"

using namespace app;
using platform::Get, platform::Loaded;
using namespace shared;

namespace {

struct Lights : RunBench {
  Lights() {
    platform::ApplyLooks(*qApp);
    // RunBench has filled the texts with numbered ones, so the real ones are loaded after it; the
    // tests compare words such as "GO".
    LanguageSettings.name = "English";
    LoadLanguage();
    UnitConnected = true;
    control.RecCtrl(CTRL_AutomaticStart, 1);
  }
  static frmSemaphore* Window() { return Get<frmSemaphore>(); }
  // Joins the names of the lit lamps and the status text, as in "amber CLUTCH". The names are in
  // the order of imgSemaphore.
  static QString Says() {
    const frmSemaphore* window = Window();
    const char* lamps[] = {"red ", "green ", "amber "};
    QString text;
    for (size_t i = 0; i < 3; ++i) text += window->imgSemaphore[i]->isVisible() ? lamps[i] : "";
    return text + window->lblStatus->text();
  }
};

TEST(StartLights, SayWhatToDo) {
  Lights on;
  const struct {
    int state;
    const char* says;
    const char* speed;
  } cases[] = {{WM_RED, "red SLOW", "2000"}, {WM_GREEN, "green GO", "2000"}, {WM_COASTING, "amber CLUTCH", "2900"}};
  for (const auto& [state, says, speed] : cases) {
    RunState(state);
    EXPECT_EQ(says, Lights::Says().toStdString());
    EXPECT_EQ(speed, Lights::Window()->txtStartRPM->text().toStdString());
    EXPECT_FALSE(Lights::Window()->cmdCancel->isVisible());
    EXPECT_TRUE(LooksRight(*Lights::Window(), says));
  }
  EXPECT_EQ(LightsMode::Coasting, MessageWindowMode);
}

// The brake holds the start speed against full throttle. Once that has lasted, the run goes on and the brake lets go.
TEST(StartLights, CountDownInTheSteadyPhase) {
  // Three seconds are long enough for "WAIT 2" to appear in the countdown, one second is not.
  for (const int seconds : {3, 1}) {
    Lights on;
    ASSERT_TRUE(on.Connect());
    Config.preload_time = int16_t(seconds);
    Config.SteadyTarget = 2000;
    Config.steady_inertia_on = 1;
    on.control.RecCtrl(CTRL_AutomaticStart, 0);
    SendUnitParameter(CMD_RATIO, Bench.GearRatio);
    on.Press();
    on.bench.driver.Hold();
    NextRunState(0);
    EXPECT_EQ(WM_STEADY, RunState());
    QStringList said;
    platform::WaitUntil(
        [&] {
          // Any state other than WM_RECORD keeps the wait going to its limit of 60 s, and the
          // check after it then fails.
          if (RunState() != WM_STEADY) return RunState() == WM_RECORD;
          Lights::Window()->Update();  // time passes faster here than for its timer
          // Each text is kept once, in the order of its first appearance, so the first entry is
          // what the window said at the beginning.
          if (!said.contains(Lights::Says())) said += Lights::Says();
          return false;
        },
        60);
    EXPECT_EQ(WM_RECORD, RunState());
    EXPECT_EQ("amber ACCEL", said.value(0).toStdString());
    EXPECT_EQ(seconds == 3, said.contains("green WAIT 2")) << said.join(", ").toStdString();
    // Taken right after the brake lets go: the engine must then gain more than 1000 rpm within 3
    // s.
    const double before = on.bench.Now().engineRpm;
    on.Pass(3);
    EXPECT_GT(on.bench.Now().engineRpm, before + 1000);
  }
}

TEST(StartLights, TakeTheRunBackWhenTheyAreClosed) {
  for (const auto& [state, after] : {std::pair(WM_STEADY, WM_GAUGES), {WM_RED, WM_GAUGES}, {WM_GREEN, WM_GAUGES}}) {
    Lights on;
    RunState(state);
    QTest::keyClick(Lights::Window(), Qt::Key_Escape);
    platform::RunEvents();
    EXPECT_EQ(after, RunState());
    EXPECT_EQ(LightsMode::None, MessageWindowMode);
  }
  Lights on;
  // From WM_COASTING, Escape leads to WM_IDLE and not back to the gauges, and no recording may be
  // left running.
  RunState(WM_START_PAUSE);
  RunState(WM_COASTING);
  QTest::keyClick(Lights::Window(), Qt::Key_Escape);
  platform::RunEvents();
  EXPECT_EQ(WM_IDLE, RunState());
  EXPECT_FALSE(IsRecording());
}

TEST(StartLights, CanLeaveTheStartToTheOperator) {
  Lights on;
  RunState(WM_RED);
  // The click goes near the left edge, onto the box itself, because the middle of a wide check box
  // may not react.
  QTest::mouseClick(Lights::Window()->chkDisable, Qt::LeftButton, {}, {5, 5});
  EXPECT_EQ(0, on.Item(CTRL_AutomaticStart));
  // Keeps F5 from being ignored as a press that comes too soon.
  platform::SkipAhead(1);
  QTest::keyClick(Lights::Window(), Qt::Key_F5);
  EXPECT_EQ(WM_GREEN, RunState());
}

TEST(StartLights, WarnOfHiddenGaugesWithoutTouchingTheRun) {
  Lights on;
  Config.keep_gauges_open = 1;
  OpenGaugeFrame();
  QWidget* box = platform::LoadedForm("frmGauge")->Find("gauge", 0);
  // Far outside the frame, so the button has something to bring back.
  box->move(5000, 0);
  Config.show_hidden_controls_message = 1;
  RunState(WM_START_PAUSE);
  Lights::Window()->ShowMessage(LightsMode::HiddenGauges);
  SavePicture(*Lights::Window(), "hidden");
  QTest::mouseClick(Lights::Window()->cmdFixControls, Qt::LeftButton);
  EXPECT_TRUE(box->parentWidget()->rect().contains(box->geometry()));
  // In this mode the same check box switches the warning off and closes the window, and the run
  // goes on to WM_RECORD instead of being taken back.
  QTest::mouseClick(Lights::Window()->chkDisable, Qt::LeftButton, {}, {5, 5});
  platform::RunEvents();
  EXPECT_FALSE(Loaded<frmSemaphore>());
  EXPECT_EQ(0, Config.show_hidden_controls_message);
  EXPECT_EQ(WM_RECORD, RunState());
}

}  // namespace
