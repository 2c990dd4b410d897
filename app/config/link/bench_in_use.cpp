/*
 * Combines run state, engine recording, sequencer, drive cycle and brake into one answer, worked
 * out afresh at each call; only the recording flag is stored here.
 */
#include "app/config/link/bench_in_use.h"

#include "app/config/hooks.h"
#include "app/config/link/connection.h"
#include "app/config/run_windows.h"
#include "app/services/services.h"
#include "shared/rec_ctrl.h"

namespace app {

static bool isTestRecorded = false;

bool IsRecording() {
  return isTestRecorded;
}

void SetRecording(bool on) {
  isTestRecorded = on;
}

bool EngineRecords() {
  return RecCtrlInt(shared::CTRL_datarec) != 0;
}

bool RunHasBench() {
  return RunState() > shared::WM_RATIO || EngineRecords() || SequencerState.SequencerRunning ||
         hooks::IsDriveCycleRunning();
}

// Without its link nobody knows whether the unit still holds a driver.
bool IsBenchTaken() {
  // A run or sequence keeps the bench taken even while the link is down.
  return RunHasBench() || (UnitConnected && hooks::HoldsDriver());
}

bool IsBenchFreeFor(const QString& wish) {
  // Asked once, so that message and result agree.
  const bool isTaken = IsBenchTaken();
  if (isTaken && MainWindow.estado) MainWindow.estado->Text("comment", "The bench is in use: not now " + wish);
  return !isTaken;
}

}  // namespace app
