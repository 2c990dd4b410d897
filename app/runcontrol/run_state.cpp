#include "app/runcontrol/run_state.h"

#include <QApplication>

#include "app/brakecontrol/brakecontrol.h"
#include "app/channels/channels.h"
#include "app/corrections/corrections.h"
#include "app/gauges/gauges.h"
#include "app/runcontrol/after_run.h"
#include "app/runcontrol/frm_semaphore.h"
#include "app/runcontrol/hooks.h"
#include "app/runcontrol/recording.h"
#include "app/runcontrol/results_popup.h"
#include "app/runcontrol/run_memory.h"
#include "app/runcontrol/start_lights.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

namespace app {

using namespace shared;

RunMemory Run;

void RunState(int state) {
  RecCtrl(CTRL_waiting, float(state));
}
void SetRunStateIdle() {
  RunState(WM_IDLE);
}

// --- Start -----------------------------------------------------------------------------------------------------------

static bool CheckTestName() {
  if (!Config.CurrentTestHeader.test_name.isEmpty()) return true;
  if (TestSetupWindow* setup = OpenTestSetup()) setup->AskTestName();
  ShowMessage("Test Name cannot be empty!", MessageIcon::Warning);
  return false;
}

// Without a step nothing would end the run, and its throttle would stay open.
static bool CheckSteps() {
  if (Config.TestTypeMode != TM_STEP_TEST || !SpeedsOfSteps().empty()) return true;
  ShowMessage("The step test has no speeds: enter them in its list first.", MessageIcon::Warning);
  return false;
}

static bool MayStartUnconnected() {
  if (UnitConnected || std::exchange(Run.unconnectedStartAsked, true)) return true;
  return AskYesNo(LangText(texts::AskToGoOnWithoutUnit), MessageIcon::Warning);
}

// Whatever may be asked is asked now: the engine does not wait long for a test that it is to record into.
static bool IsReadyToStart() {
  const HoldOffRuns asking;
  const int before = RunState();
  Run.isHalted = false;
  if (!CheckTestName() || !CheckSteps() || !CheckVrxBeforeStart()) return false;
  MakeRoomForTest();
  if (Run.isHalted) return false;
  return RunState() == before || RunState() == WM_GAUGES;  // else the run was called off meanwhile
}

static bool StartsWithoutLights() {
  return IsDirectMode() || (StartsDirectly() && RecCtrlInt(CTRL_RatioMode) != RM_TEST_RATIO);
}

bool FollowsAtOnce() {
  return StartsWithoutLights() && RecCtrl(CTRL_AutomaticStart) == 0 && !SequencerState.SequencerRunning;
}

static void BeginWithoutLights() {
  if (Config.TestTypeMode != TM_SEQUENCER) return RunState(WM_START);
  const int type = SequencerState.sequencer_type;
  hooks::StartSequencer(type);
  if (type == SEQ_DRIVE_PROFILE && SequencerState.SequencerRunning) RunState(WM_START_PAUSE);
}

// The brake holds the speed of the next run already, unless somebody is still fast after the last one.
static bool AwaitsBrake() {
  return BrakesBetweenRuns() && !StartsDirectly() && Run.following != FollowingTest::AtOnce && IsTooFast();
}

static void LeaveGauges() {
  // The status bar tells what is missing: a message box would lock the remote console out. A sequence says itself
  // whether it needs a ratio.
  if (Config.TestTypeMode != TM_SEQUENCER && AwaitsRatio()) {
    if (MainWindow.estado) MainWindow.estado->Text("comment", QString(NoRatioYet()).simplified());
    return SetRatioEnabled(RatioUpdate::On);
  }
  if (!IsReadyToStart()) return;
  SaveAllSettings();  // what the set-up holds outlives a power cut

  if (AwaitsBrake()) {
    RunState(WM_STEADY);
  } else if (StartsWithoutLights()) {
    BeginWithoutLights();
  } else if (RecCtrlInt(CTRL_RatioMode) == RM_TEST_RATIO) {
    RunState(WM_RATIO);
  } else {
    RunState(WM_STEADY);
  }
}

static void UnlockSetup() {
  TestSetupWindow* setup = OpenTestSetup();
  if (setup && Config.keep_gauges_open) setup->SetEnable(true);
}

static void LeaveRatio() {
  if (!StartsDirectly()) return RunState(WM_STEADY);
  if (Config.TestTypeMode == TM_SEQUENCER) {  // which begins from the gauges, and may never record
    RunState(WM_GAUGES);
    UnlockSetup();
  }
  BeginWithoutLights();
}

void NextRunState(float step) {
  CloseResultsPopup();
  if (!SequencerState.SequencerRunning || step > 3) return GoOnWithRun(step);
  // The sequence has the bench: Start ends it with its recording, and begins nothing under it.
  if (!Run.nextPress.Passed()) return;
  Run.nextPress.Set(pressTime);
  hooks::StopSequencer();
}

void GoOnWithRun(float step) {
  platform::Form* loadCell = OpenForm<LoadCellWindow>();
  const bool isWizardInFront = loadCell && loadCell == QApplication::activeModalWidget();
  if (QuestionOpen() && !IsRecording() && !isWizardInFront) return;
  if (step > 3) return ShowRatioWindow(false);
  if (auto* wizard = OpenWindow<LoadCellWindow>()) return wizard->Press(ConsoleButton::Start);
  if (TestSetupWindow* setup = OpenTestSetup()) {
    setup->PrepareStart();
    if (LocksSetupAfterRun() && IsGaugeFrameOpen() && setup->OffersUnblock()) {
      return setup->SetEnable(true);
    }
  }
  if (!Run.nextPress.Passed()) return;
  Run.nextPress.Set(pressTime);
  // The press ends a drive cycle and does no more: the set-up would end the simulated road under a moving vehicle.
  if (!IsRecording() && StopDriveCycle()) return;
  if (!MayStartUnconnected()) return;

  int state = RunState();
  if (OpenTestSetup()) state = std::max<int>(state, WM_GAUGES);
  switch (state) {
    case WM_IDLE:
      return RunState(WM_GAUGES);
    case WM_GAUGES:
      return LeaveGauges();
    case WM_RATIO:
      return LeaveRatio();
    case WM_RECORD:
    case WM_COASTING:
      return StopRun();
    case WM_START_PAUSE:  // the test is being made
    case WM_END_NOW:      // its last samples come in
      return;
    default:
      return RunState(state + 1);
  }
}

// --- What follows from a state ---------------------------------------------------------------------------------------

static void EnterGaugesState() {
  if (Config.CloseThrottle && Run.following != FollowingTest::AtOnce) SendUnitParameter(CMD_THR1, 0);
  if (MainWindow.estado) MainWindow.estado->Text("comment", LangText(texts::ReadyToStart));
  const int ratioMode = RecCtrlInt(CTRL_RatioMode);
  const bool isMeasured = ratioMode == RM_USE_CLAMP || ratioMode == RM_OBDII_KLN;
  if (isMeasured && RecCtrl(CTRL_enable_ratio) == 0 && Config.CurrentTestHeader.auto_update_ratio_on) {
    SetRatioEnabled(RatioUpdate::On);
  }
  if (!IsGaugeFrameOpen()) {
    GaugeFrameMode.clear();
    OpenGaugeFrame();
  }
  DecideOnLiveData();  // the engine finds the start in what the unit measures

  TestSetupWindow* setup = OpenTestSetup();
  if (Config.keep_gauges_open && LocksSetupAfterRun() && setup && setup->AreTestTypesLocked()) {
    setup->SetEnable(true);
    hooks::UpdateQVxEnables();
  }
}

static void LockSetup() {
  TestSetupWindow* setup = OpenTestSetup();
  if (setup && Config.keep_gauges_open == 1) setup->SetEnable(false);
}

static void ShowLights(LightsMode mode) {
  platform::Get<frmSemaphore>()->ShowMessage(mode);
}

void CallOffRun(int backTo) {
  if (IsRecording() || RunState() <= backTo) return;
  if (EngineRecords()) RecCtrl(CTRL_datarec, 0);  // by an automatic start, before the program does
  if (MainWindow.estado) MainWindow.estado->Text("comment", LangText(texts::TestCancelled));
  RunState(backTo);
  UnloadSafe(platform::Loaded<frmSemaphore>());
  UnlockSetup();
}

void HaltRuns() {
  Run.isHalted = true;
  CallOffDriveCycle();
  CallOffRun();
}

bool AreLightsOn() {
  return RunState() == WM_STEADY || RunState() == WM_RED || RunState() == WM_GREEN;
}

void NoticeRunCalledOff() {
  CheckFollowingTest();
  // The lights have opened the throttle, and a question takes Esc away from them.
  if (AreLightsOn() && QuestionOpen()) CallOffRun();
  if (RunState() > WM_GAUGES || !std::exchange(Run.isLeadingIn, false)) return;
  TellWayOut(WayOut::RunCalledOff);
}

void OnRunStateChanged() {
  if (ProgramClosing || !EngineControl) return;
  if (RunState() > WM_GAUGES && RunState() <= WM_START_PAUSE && !IsRecording()) {
    Run.isLeadingIn = true;
    Run.following = FollowingTest::None;  // the test that was to follow has begun
  }
  if (RunState() == WM_GAUGES || RunState() == WM_RATIO) YieldToRun();
  if (RunState() > WM_RATIO && RunState() <= WM_START_PAUSE) TakeBench();
  NoticeRunCalledOff();
  switch (RunState()) {
    case WM_GAUGES:
      return EnterGaugesState();
    case WM_RATIO:
      LockSetup();
      return ShowRatioWindow(true);
    case WM_STEADY:
      LockSetup();
      return ShowLights(LightsMode::Steady);
    case WM_GREEN:  // held by the brake of the last run, the driver would never reach the start speed
      if (!SequencerState.SequencerRunning) SendModeOfRun();
      [[fallthrough]];
    case WM_RED:
      return ShowLights(LightsMode::Start);
    case WM_START_PAUSE:
      if (QuestionOpen()) return CallOffRun();
      if (BeginRecording()) RunState(WM_RECORD);
      return;
    case WM_COASTING:
      if (Config.CloseThrottle) SendUnitParameter(CMD_THR1, 0);
      return ShowLights(LightsMode::Coasting);
    case WM_END_NOW:
      EndTest();
      GaugeFrameMode = "running";
  }
}

}  // namespace app
