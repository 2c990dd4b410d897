#include "app/runcontrol/remote_console.h"

#include "app/corrections/corrections.h"
#include "app/gauges/gauges.h"
#include "app/runcontrol/after_run.h"
#include "app/runcontrol/frm_semaphore.h"
#include "app/runcontrol/hooks.h"
#include "app/runcontrol/recording.h"
#include "app/runcontrol/run_memory.h"
#include "app/runcontrol/run_state.h"
#include "platform/wait.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

namespace app {

using namespace shared;

// --- Buttons ---------------------------------------------------------------------------------------------------------

// Hands the press to the window. False when that is not open.
template <class Window>
static bool Press(ConsoleButton button) {
  auto* window = OpenWindow<Window>();
  if (window) window->Press(button);
  return window;
}

void RemoteButtonStart() {
  if (Press<ConsoleMenuWindow>(ConsoleButton::Start)) return;
  if (Press<RatioWindow>(ConsoleButton::Start)) return platform::RunEvents();
  if (!ModalWindowOpen() || IsRecording() || SequencerState.SequencerRunning) NextRunState(0);
}

static void StepTarget(int direction) {
  // Most targets travel without a sign: one below 0 would arrive as a higher one.
  const auto step = [direction](int key, float size, float lowest = 0) {
    SendByHand(key, std::clamp(UnitParameterOr(key, 0) + float(direction) * size, lowest, 1e9F));
  };
  switch (int(GetUnitParameter(CMD_MODE))) {
    case TM_STEADY:
      if (Config.PidRpmStep == 0) Config.PidRpmStep = 500;
      return step(CMD_PID_TARGET, Config.PidRpmStep);
    case TM_RAMP:
    case TM_BRAKE:
      return StepSteadyTarget(float(direction));
    case TM_TORQUE:
      return step(CMD_TQ_DEMAND, 10);
  }
}

static void PressEscape() {
  if (Config.left_remote_button || CloseWindow<RatioWindow>()) return;
  Run.isHalted = true;  // no test follows one that is just being saved
  if (SequencerState.SequencerRunning) {
    HandleEscape(true);
  } else if (AreLightsOn()) {
    UnloadSafe(platform::Loaded<frmSemaphore>());
  } else if (!IsRecording() && (StopDriveCycle() || EndWhatIsOn())) {
    return;
  } else if (IsGaugeFrameOpen()) {
    if (!Config.keep_gauges_open) return CloseGaugeFrame();
    if (IsRecording()) HandleEscape(true);  // the run ends, the gauges stay
  } else if (!CloseWindow<LoadCellWindow>()) {
    HandleEscape(true);
  }
}

void RemoteButtonPressed(int code) {
  static platform::Deadline next(0);
  if (!next.Passed()) return;
  next.Set(pressTime);
  constexpr int minus = 0x5530, plus = 0x5510, menu = 0x5520, escape = 0x5503, menuOrMinus = 0x550C;
  if (code == menuOrMinus) code = OpenWindow<ConsoleMenuWindow>() ? minus : menu;
  switch (code) {
    case minus:
      if (!Press<LoadCellWindow>(ConsoleButton::Minus) && !Press<ConsoleMenuWindow>(ConsoleButton::Minus))
        StepTarget(-1);
      return;
    case plus:
      if (!Press<ConsoleMenuWindow>(ConsoleButton::Plus)) StepTarget(1);
      return;
    case menu:
      if (!Press<LoadCellWindow>(ConsoleButton::Menu) && !Press<ConsoleMenuWindow>(ConsoleButton::Menu)) {
        ShowRemoteOptions();
      }
      return;
    case escape:
      return PressEscape();
  }
}

// --- The bench left safe ---------------------------------------------------------------------------------------------

void ReleaseDynoControls() {
  if (!EngineControl) return;
  const SafetyOrders goOut;
  const auto pause = [] { platform::Pause(0.05); };
  const UnitSender send = [](int key, float value) {
    SendByProgram(key, value);
    platform::Pause(0.05);
  };
  if (SequencerState.stop_engine) {
    RequestRelayState(RELAY_IGNITION, false);
    pause();
  }
  send(CMD_THR1, 0);
  TellWayOut(WayOut::ProgramEnds);
  if (SequencerState.stop_air_speed) SendUnitParameter(CMD_AIR_SPEED_TEST, 0);
  pause();
  LeaveBrake(send);
}

}  // namespace app
