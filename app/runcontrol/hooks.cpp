#include "app/runcontrol/hooks.h"

#include "app/runcontrol/recording.h"
#include "app/runcontrol/remote_console.h"
#include "app/runcontrol/run_memory.h"
#include "app/runcontrol/run_state.h"
#include "shared/unit_commands.h"

namespace app {

QString GaugeFrameMode;
bool ratio_go_next = false;

// When the program ends ReleaseDynoControls closes it, whatever the settings say.
static void CloseThrottle(WayOut way) {
  if (Config.CloseThrottle && way != WayOut::ProgramEnds) SendUnitParameter(shared::CMD_THR1, 0);
}

static void EndRunWithoutLink(WayOut way) {
  if (way != WayOut::LinkLost) return;
  IsRecording() ? StopRun("link lost") : CallOffRun();
}

void ConnectRunControl() {
  hooks::NextRunState = NextRunState;
  hooks::RemoteButtonStart = RemoteButtonStart;
  hooks::HandleEscape = HandleEscape;
  hooks::EndTest = EndTest;
  QObject::connect(EngineControl, &engine::QVView41::OnDataFrame, NoticeRunCalledOff);
  OnWayOut(EngineControl, CloseThrottle);
  OnWayOut(EngineControl, EndRunWithoutLink);
}

}  // namespace app
