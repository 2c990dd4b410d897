#include "app/runcontrol/above_run_control.h"

#include "platform/forms/form.h"
#include "shared/unit_commands.h"

namespace app {

SequencerFlags SequencerState;
RunControlNeed AboveRunControl;

TestSetupWindow* OpenTestSetup() {
  return dynamic_cast<TestSetupWindow*>(platform::LoadedForm("frmTestData"));
}

void RunControlNeed::SendAirSpeed(float percent) {
  SendUnitParameter(shared::CMD_AIR_SPEED_TEST, percent);
}

void ConnectRunControl() {
  AboveConfig.SequenceRunning = [] { return SequencerState.SequencerRunning; };
}

}  // namespace app
