#include "app/runcontrol/hooks.h"

#include "app/runcontrol/recording.h"
#include "app/runcontrol/remote_console.h"
#include "app/runcontrol/run_memory.h"
#include "app/runcontrol/run_state.h"
#include "shared/unit_commands.h"

namespace app {

QString GaugeFrameMode;
bool ratio_go_next = false;

void hooks::SendAirSpeed(float percent) {
  SendUnitParameter(shared::CMD_AIR_SPEED_TEST, percent);
}

void ConnectRunControl() {
  hooks::NextRunState = NextRunState;
  hooks::RemoteButtonStart = RemoteButtonStart;
  hooks::HandleEscape = HandleEscape;
  hooks::EndTest = EndTest;
  // What came after a gap would look like a jump of the speed.
  hooks::LinkLost = [] {
    if (IsRecording()) StopRun("link lost");
  };
}

}  // namespace app
