#include "app/runcontrol/hooks.h"

#include <QApplication>
#include <QDialog>

#include "app/corrections/corrections.h"
#include "app/gauges/gauges.h"
#include "app/runcontrol/after_run.h"
#include "app/runcontrol/frm_semaphore.h"
#include "app/runcontrol/recording.h"
#include "app/runcontrol/remote_console.h"
#include "app/runcontrol/run_memory.h"
#include "app/runcontrol/run_ratio.h"
#include "app/runcontrol/run_state.h"
#include "shared/rec_ctrl.h"
#include "shared/unit_commands.h"

namespace app {

// The throttle closes on every way out, but after a run only if the set-up says so. ReleaseDynoControls does it at the
// end.
static void CloseThrottle(WayOut way) {
  const bool isOfRun = way == WayOut::RunEnded || way == WayOut::RunCalledOff;
  if (isOfRun ? Config.CloseThrottle != 0 : way != WayOut::ProgramEnds) SendUnitParameter(shared::CMD_THR1, 0);
}

static void EndRunWithoutLink(WayOut way) {
  if (way == WayOut::LinkLost || way == WayOut::ProgramEnds) Run.isHalted = true;
  if (way != WayOut::LinkLost) return;
  if (!IsRecording()) return CallOffRun();
  StopRun("link lost");
  static const QString news = "The link to the unit was lost: the test ends there";
  if (MainWindow.estado) MainWindow.estado->Text("comment", news);
  // Later, for the disconnection that goes on here closes the unit's warnings.
  platform::Timer::singleShot(0, EngineControl, [] {
    if (!TellsOfEmergencyStop()) platform::Get<frmWarning>()->ShowWarning(news);
  });
}

// F5 and Esc end what runs, whatever window or box has the keyboard. A box lacks the other keys that windows have:
// there F5 ends all that Esc ends, and F6 to F9 choose the brake's mode.
static bool TakeStopKey(int key, int shift) {
  using namespace platform;
  if (shift != 0 || !EngineControl || ProgramClosing) return false;
  const bool isBox = qobject_cast<QDialog*>(QApplication::activeWindow());
  if (isBox && key >= keys::F6 && key <= keys::F9) return hooks::HandleRemoteKey(key, shift), true;
  if (key == keys::F5 && IsRecording() && !hooks::SequencerTakesStart()) return NextRunState(0), true;
  if (key != keys::Escape && !(isBox && key == keys::F5)) return false;
  if (isBox && !IsRecording() && StopDriveCycle()) return true;
  if (!IsRecording() && !AreLightsOn() && !SequencerState.SequencerRunning) {
    return EndWhatIsOn() && QApplication::activeWindow() == MainWindow.window;  // else it would ask to end the program
  }
  CloseWindow<ConsoleMenuWindow>();
  hooks::DropCutTool();
  HandleEscape(true);
  return true;
}

static Borrowed borrowedByCycle;

// A drive cycle is recorded to its end, past the end speed of a test.
static bool StartTestOfCycle() {
  if (!StartTest()) return false;
  borrowedByCycle.Item(shared::CTRL_AutomaticStop, 0);
  LetNoTestFollow();
  RunState(shared::WM_RECORD);
  return true;
}

static void RestoreAutomaticStop(WayOut way) {
  if (way == WayOut::RunEnded || way == WayOut::ProgramEnds) borrowedByCycle.GiveBack();
}

// A run that was halted never opens the throttle again. A sequence that outlasts the halt may, once no alarm stands.
static bool MayOpenThrottle() {
  const bool isHaltedRun = Run.isHalted && IsRecording() && !SequencerState.SequencerRunning;
  return !isHaltedRun && !hooks::AlarmClosesThrottle();
}

void ConnectRunControl() {
  Run = {};
  SetRecording(false);
  GaugeFrameMode.clear();
  hooks::NextRunState = NextRunState;
  hooks::HandleEscape = HandleEscape;
  hooks::MayOpenThrottle = MayOpenThrottle;
  platform::keys::SeeFirst(TakeStopKey);
  hooks::StartTest = StartTestOfCycle;
  hooks::EndTest = EndTest;
  hooks::WarnOfHiddenGauges = WarnOfHiddenGauges;
  hooks::CallOffRun = CallOffRun;
  hooks::DropEndOfTestHold = DropEndOfTestHold;
  hooks::TakeBench = TakeBench;
  hooks::HoldsDriver = HoldsDriver;
  hooks::HoldByRatio = HoldByRatio;
  hooks::FreeBrakeWhenSlow = FreeBrakeWhenSlow;
  hooks::KeepBrakeInHand = KeepBrakeInHand;
  hooks::HoldingForce = HoldingForce;
  hooks::FollowDriver = FollowDriver;
  hooks::IsHeldSpeed = IsHeldSpeed;
  hooks::AwaitsSlowVehicle = AwaitsSlowVehicle;
  QObject::connect(EngineControl, &engine::QVView41::OnDataFrame, NoticeRunCalledOff);
  QObject::connect(EngineControl, &engine::QVView41::OnDataFrame, FollowRunRatio);
  QObject::connect(EngineControl, &engine::QVView41::OnDataFrame, MakeRoomForSamples);
  WatchBrake();
  OnWayOut(EngineControl, CloseThrottle);
  OnWayOut(EngineControl, EndRunWithoutLink);
  OnWayOut(EngineControl, RestoreAutomaticStop);
}

}  // namespace app
