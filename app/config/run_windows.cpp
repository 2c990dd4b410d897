#include "app/config/run_windows.h"

#include "app/services/services.h"
#include "shared/rec_ctrl.h"

namespace app {

SequencerFlags SequencerState;

TestSetupWindow* OpenTestSetup() {
  return OpenWindow<TestSetupWindow>();
}

bool RunHasBench() {
  return RunState() > shared::WM_GAUGES || RecCtrlInt(shared::CTRL_datarec) != 0 || SequencerState.SequencerRunning;
}

}  // namespace app
