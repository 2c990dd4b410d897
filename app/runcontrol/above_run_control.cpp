#include "app/runcontrol/above_run_control.h"

#include "app/runcontrol/recording.h"
#include "app/runcontrol/run_memory.h"
#include "platform/forms/form.h"
#include "shared/unit_commands.h"

namespace app {

SequencerFlags SequencerState;
RunControlNeed AboveRunControl;
QString GaugeFrameMode;
bool ratio_go_next = false;

TestSetupWindow* OpenTestSetup() {
  return dynamic_cast<TestSetupWindow*>(platform::LoadedForm("frmTestData"));
}

void RunControlNeed::SendAirSpeed(float percent) {
  SendUnitParameter(shared::CMD_AIR_SPEED_TEST, percent);
}

void ConnectRunControl() {
  AboveConfig.SequenceRunning = [] { return SequencerState.SequencerRunning; };
  // What came after a gap would look like a jump of the speed.
  AboveConfig.LinkLost = [] {
    if (IsRecording()) StopRun("link lost");
  };
}

}  // namespace app
