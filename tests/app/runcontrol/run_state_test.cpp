/*
 * Checks the order of states in a run: where NextRunState goes from a given state, when it stays,
 * and how a run ends or starts again. Most tests use Unlinked, where a unit counts as connected
 * but no bench answers, so a state changes only through the calls made here. Time is moved with
 * platform::SkipAhead, because presses that follow too closely are ignored. MessageAnswers gives
 * the replies to questions and keeps what was shown.
 */
#include "engine/engine.h"
#include "engine/link/daq_link.h"
#include "tests/app/runcontrol/run_bench.h"

using namespace app;
using namespace shared;

namespace {

// Without a bench: the engine moves nothing by itself.
struct Unlinked : RunBench {
  // Without this, NextRunState would first ask whether to go on without a unit.
  Unlinked() { UnitConnected = true; }
  // As the engine sets a state on its own way, without the event.
  void Enter(int state) { control.Core().link->Item(CTRL_waiting) = float(state); }
  void PressLater() {
    platform::SkipAhead(1);
    NextRunState(0);
  }
};

TEST(NextRunState, GoesOnByOneState) {
  // These are bits that can be joined: RatioFirst | AfterSteadyPhase is 3, and from WM_RATIO it
  // leads to WM_STEADY instead of WM_START. WM_START_PAUSE and WM_END_NOW are left by other means,
  // so a press there changes nothing.
  enum { Direct = 0, AfterSteadyPhase = 1, RatioFirst = 2, SetupOpen = 4 };
  const struct {
    int from, how, to;
  } cases[] = {
      {WM_IDLE, Direct, WM_GAUGES},
      {WM_MONITOR, Direct, WM_GAUGES},
      {WM_IDLE, SetupOpen, WM_START},
      {WM_GAUGES, Direct, WM_START},
      {WM_GAUGES, AfterSteadyPhase, WM_STEADY},
      {WM_GAUGES, RatioFirst, WM_RATIO},
      {WM_RATIO, RatioFirst, WM_START},
      {WM_RATIO, RatioFirst | AfterSteadyPhase, WM_STEADY},
      {WM_STEADY, AfterSteadyPhase, WM_START},
      {WM_RED, Direct, WM_GREEN},
      {WM_GREEN, Direct, WM_RECORD},
      {WM_START_PAUSE, Direct, WM_START_PAUSE},
      {WM_RECORD, Direct, WM_IDLE},
      {WM_COASTING, Direct, WM_IDLE},
      {WM_END_NOW, Direct, WM_END_NOW},
  };
  for (const auto& [from, how, to] : cases) {
    SCOPED_TRACE(QString("from %1 in way %2").arg(from).arg(how).toStdString());
    Unlinked on;
    // An open setup window lets the first press go from WM_IDLE straight to WM_START, without the
    // stop at WM_GAUGES.
    std::unique_ptr<SetupWindow> setup(how & SetupOpen ? new SetupWindow : nullptr);
    Config.SteadyTarget = 3000;
    // The target speed is the same in each case, so this flag alone decides about the steady
    // phase.
    Config.steady_inertia_on = how & AfterSteadyPhase;
    on.control.RecCtrl(CTRL_RatioMode, how & RatioFirst ? RM_TEST_RATIO : RM_USE_CLAMP);
    on.Enter(from);
    NextRunState(0);
    EXPECT_EQ(to, RunState());
  }
}

TEST(NextRunState, CountsOnceInHalfASecond) {
  Unlinked on;
  NextRunState(0);
  platform::SkipAhead(0.3);
  NextRunState(0);
  EXPECT_EQ(WM_GAUGES, RunState());
  // This press comes 0.6 s after the first but only 0.3 s after the ignored one. It counts, so an
  // ignored press does not start the half second anew.
  platform::SkipAhead(0.3);
  NextRunState(0);
  EXPECT_EQ(WM_START, RunState());
}

TEST(NextRunState, AsksOnceWhetherToGoOnWithoutAUnit) {
  RunBench on;
  UnitConnected = false;
  {
    const MessageAnswers no(Answer::No);
    NextRunState(0);
    EXPECT_EQ(1U, no.shown.size());
    EXPECT_EQ(WM_IDLE, RunState());
  }
  // Gets past the half second. The second press then goes on without a question, although the
  // first answer was No.
  platform::SkipAhead(1);
  NextRunState(0);
  EXPECT_EQ(WM_GAUGES, RunState());
  EXPECT_TRUE(on.messages.shown.empty());
}

TEST(NextRunState, WantsAName) {
  Unlinked on;
  SetupWindow setup;
  Config.CurrentTestHeader.test_name.clear();
  NextRunState(0);
  EXPECT_EQ(WM_IDLE, RunState());
  EXPECT_EQ(1, setup.askedForName);
  EXPECT_EQ("Test Name cannot be empty!", on.messages.shown.at(0).text);
}

TEST(NextRunState, WaitsForTheAnswerToAQuestion) {
  Unlinked on;
  struct Impatient : SetupWindow {
    void AskTestName() override {
      Config.CurrentTestHeader.test_name = "TEST";
      // The name is now filled in and a second has passed, so neither of these can be what holds
      // the nested press back. It has no effect because the outer call is still waiting for its
      // answer.
      platform::SkipAhead(1);
      NextRunState(0);
    }
  } setup;
  Config.CurrentTestHeader.test_name.clear();
  NextRunState(0);
  EXPECT_EQ(WM_IDLE, RunState());
}

TEST(ContinuousTests, GoOnUnlessStopped) {
  const std::pair<std::function<void()>, int> ends[] = {
      {[] { RunState(WM_END_NOW); }, WM_START},  // by itself
      {[] { NextRunState(0); }, WM_GAUGES},
      {[] { HandleEscape(true); }, WM_GAUGES},
      {[] { TellWayOut(WayOut::LinkLost); }, WM_GAUGES},
  };
  for (const auto& [end, state] : ends) {
    Unlinked on;
    // With the gauges kept open, a stopped run falls back to WM_GAUGES, while one that ends by
    // itself goes on to WM_START.
    Config.continuous_tests = Config.keep_gauges_open = 1;
    RunState(WM_START_PAUSE);
    platform::SkipAhead(1);
    end();
    EXPECT_EQ(state, RunState());
  }
}

TEST(NextRunState, StartsTheSequencer) {
  // Types 0 and 1 leave the run at WM_GAUGES once the sequence has started; type 2 goes on to
  // WM_RECORD at once.
  for (const auto& [type, state] : {std::pair(0, WM_GAUGES), {1, WM_GAUGES}, {2, WM_RECORD}}) {
    Unlinked on;
    int started = -1;
    hooks::StartSequencer = [&](int sequence) {
      started = sequence;
      SequencerState.SequencerRunning = true;
    };
    SequencerState.sequencer_type = int16_t(type);
    Config.TestTypeMode = Config.ActiveTestType = TM_SEQUENCER;
    RunState(WM_GAUGES);
    NextRunState(0);
    EXPECT_EQ(type, started);
    EXPECT_EQ(state, RunState());
  }
}

TEST(NextRunState, MakesRoomForTheTestFirst) {
  Unlinked on;
  // Three tests are listed and three is the limit, so one has to go before the next is recorded.
  Config.max_tests = 3;
  for (const char* name : {"oldest", "old", "new"}) {
    AddTestToList(name);
    on.control.AddCh(0, CH_ROLLER_M, 100);
  }
  // The newest test is in row 0, so row 1 is "old". Without its edited mark it can be dropped with
  // no question.
  ClearEditedMark(1);
  // The oldest may not be saved: it stays, and the next one that is in its file goes.
  ASSERT_TRUE(platform::WriteFile(on.folder.filePath("oldest.qvx"), "another test"));
  const MessageAnswers no(Answer::No);
  RunState(WM_GAUGES);
  NextRunState(0);
  EXPECT_EQ(1U, no.shown.size());
  ASSERT_EQ(2, Tests.Count());
  EXPECT_EQ("new", Tests.Text(0, column::Name));
  EXPECT_EQ("oldest", Tests.Text(1, column::Name));
  EXPECT_EQ("another test", platform::ReadFile(on.folder.filePath("oldest.qvx")));
}

TEST(Escape, EndsWhatGoesOn) {
  Unlinked on;
  int stopped = 0;
  hooks::StopSequencer = [&] { ++stopped; };
  ConsoleForm<ConsoleMenuWindow> menu;
  HandleEscape(true);
  EXPECT_FALSE(menu.IsLoaded());

  SequencerState.SequencerRunning = true;
  HandleEscape(true);
  EXPECT_EQ(1, stopped);
  // The hook above only counts, so the flag has to be cleared by hand before the next step.
  SequencerState.SequencerRunning = false;

  platform::Form window("frmMain");
  window.EnsureLoaded();
  MainWindow.window = &window;
  HandleEscape(true);
  EXPECT_TRUE(window.IsLoaded() && on.messages.shown.empty());
  HandleEscape(false);
  EXPECT_FALSE(window.IsLoaded());
  EXPECT_EQ("text 146", on.messages.shown.at(0).text);
  // The window is a local object, so the global pointer must not outlive it.
  MainWindow.window = nullptr;
}

}  // namespace
