#include "app/runcontrol/stop_keys.h"

#include <QApplication>
#include <QDialog>

#include "app/brakecontrol/brakecontrol.h"
#include "app/corrections/corrections.h"
#include "app/gauges/gauges.h"
#include "app/runcontrol/after_run.h"
#include "app/runcontrol/frm_semaphore.h"
#include "app/runcontrol/hooks.h"
#include "app/runcontrol/recording.h"
#include "app/runcontrol/run_memory.h"
#include "app/runcontrol/run_state.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

namespace app {

using namespace shared;

// --- What the operator has switched on by hand -----------------------------------------------------------------------

// Also at a standstill, where the brake waits for the driver. In direct mode it waits there for the next run.
static bool IsBrakedByHand() {
  const int mode = BrakeMode();
  const bool isOn = mode == TM_BRAKE ? OrderedBrake() > 0 : mode > TM_INERTIAL && !BrakesBetweenRuns();
  return !EndOfTestHold() && (BrakeWorks() || isOn);
}

// Closes the throttle, ends the tests of brake and throttle, and frees the brake once the vehicle is slow. The throttle
// comes first: without a brake the engine would race. False when nothing was on.
static bool EndWhatIsOn() {
  if (RunHasBench()) return false;
  const bool isOpen = UnitParameterOr(CMD_THR1, 0) > 0, isBraked = IsBrakedByHand();
  if (isOpen || isBraked) platform::DropTyping();  // it would be stored, and sent, when its frame goes
  if (isOpen) SendUnitParameter(CMD_THR1, 0);
  const bool wasTested = EndBenchTests();
  if (isBraked) {
    TestSetupWindow* setup = OpenTestSetup();
    if (setup && Config.TestTypeMode == TM_BRAKE) setup->ChooseInertialTest();  // or it would brake again
    FreeBrakeWhenSlow();
  }
  return isOpen || wasTested || isBraked;
}

// --- Esc -------------------------------------------------------------------------------------------------------------

void HandleEscape(bool fromRemote) {
  if (CloseWindow<ConsoleMenuWindow>() || hooks::DropCutTool()) return;
  if (AreLightsOn() && !SequencerState.SequencerRunning) return CallOffRun();
  LetNoTestFollow();
  NoteStopReason("esc_pressed");
  if (SequencerState.SequencerRunning) return hooks::StopSequencer();  // a script would outlast its recording
  if (IsRecording() || EngineRecords()) return StopRun();
  if (StopDriveCycle() || EndWhatIsOn()) return;
  if (!fromRemote && AskBeforeDestroying(LangText(texts::AskToQuit)) && MainWindow.window) MainWindow.window->close();
}

// Before any window hears of the key. False when the window in front gets it, too.
static bool PressEscape(bool isBoxInFront) {
  if (isBoxInFront && !IsRecording() && StopDriveCycle()) return true;
  if (!IsRecording() && !AreLightsOn() && !SequencerState.SequencerRunning) {
    // The window in front gets the key as well, and closes. The main window does not: it would ask whether to end the
    // program.
    return EndWhatIsOn() && QApplication::activeWindow() == MainWindow.window;
  }
  platform::DropTyping();
  CloseWindow<ConsoleMenuWindow>();
  hooks::DropCutTool();
  HandleEscape(true);
  return true;
}

// --- The keyboard ----------------------------------------------------------------------------------------------------

// A message box lacks the keys that windows have: over one, F5 ends all that Esc ends, and F6 to F9 choose the mode of
// the brake.
static bool TakeStopKey(int key, int shift) {
  using namespace platform;
  if (shift != 0 || !EngineControl || ProgramClosing) return false;
  const bool isBoxInFront = qobject_cast<QDialog*>(QApplication::activeWindow());
  if (isBoxInFront && key >= keys::F6 && key <= keys::F9) return hooks::HandleRemoteKey(key, shift), true;
  if (key == keys::F5 && IsRecording() && !hooks::SequencerTakesStart()) return NextRunState(0), true;
  return (key == keys::Escape || (key == keys::F5 && isBoxInFront)) && PressEscape(isBoxInFront);
}

void HearStopKeys() {
  platform::keys::SeeFirst(TakeStopKey);
}

// --- The remote console ----------------------------------------------------------------------------------------------

void PressConsoleEscape() {
  if (Config.left_remote_button || CloseWindow<RatioWindow>()) return;
  Run.isHalted = true;  // no test follows one that is just being saved
  if (SequencerState.SequencerRunning) return HandleEscape(true);
  if (AreLightsOn()) return UnloadSafe(platform::Loaded<frmSemaphore>());  // which calls the run off
  if (!IsRecording() && (StopDriveCycle() || EndWhatIsOn())) return;
  if (IsGaugeFrameOpen()) {
    if (!Config.keep_gauges_open) return CloseGaugeFrame();
    if (IsRecording()) HandleEscape(true);  // the run ends, the gauges stay
  } else if (!CloseWindow<LoadCellWindow>()) {
    HandleEscape(true);
  }
}

}  // namespace app
