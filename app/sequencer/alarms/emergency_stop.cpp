#include "app/sequencer/alarms/emergency_stop.h"

#include "app/brakecontrol/brakecontrol.h"
#include "app/config/config.h"
#include "app/devices/devices.h"
#include "app/runcontrol/runcontrol.h"
#include "app/sequencer/alarms/alarms.h"
#include "app/sequencer/steps/step_test.h"
#include "shared/unit_commands.h"

namespace app {

void HandleEmergencyStop() {
  QString text = LangText(texts::EmergencyStop);
  EndBenchTests();
  SendUnitParameter(shared::CMD_THR1, 0);  // the red button stops no motor controller or throttle box
  StopRelayMotors();
  if (Alarms.em_stop_relays_off) SwitchAllRelaysOff();
  if (SequencerState.SequencerRunning) {
    hooks::StopSequencer();
    text += "\r\nSequencer Stopped";
  }
  BreakOffStepTest();
  HaltRuns();
  auto* warning = platform::Get<frmWarning>();
  // A change of the relays may have left the window a text of its own to show next.
  warning->timer0.stop();
  warning->show_close_option = false;
  warning->show_warning_code = texts::EmergencyStop;
  warning->ShowWarning(text);
}

}  // namespace app
