#include "app/config/run_windows.h"

#include "app/config/connection.h"
#include "app/config/hooks.h"
#include "app/services/services.h"
#include "shared/rec_ctrl.h"

namespace app {

SequencerFlags SequencerState;

TestSetupWindow* OpenTestSetup() {
  return OpenWindow<TestSetupWindow>();
}

bool RunHasBench() {
  return RunState() > shared::WM_RATIO || RecCtrlInt(shared::CTRL_datarec) != 0 || SequencerState.SequencerRunning ||
         hooks::IsDriveCycleRunning();
}

// Whom a unit holds that is gone, nobody knows.
bool IsBenchTaken() {
  return RunHasBench() || (UnitConnected && hooks::HoldsDriver());
}

bool IsBenchFreeFor(const QString& wish) {
  const bool isTaken = IsBenchTaken();
  if (isTaken && MainWindow.estado) MainWindow.estado->Text("comment", "The bench is in use: not now " + wish);
  return !isTaken;
}

}  // namespace app
