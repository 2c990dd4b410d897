/*
 * Opens and closes the windows of the brake control for callers elsewhere and passes the start of
 * a run on to them. Whatever acts on a window that may be closed goes through Loaded and does
 * nothing on null. EndBenchTests goes by the held outputs instead of the windows.
 * ConnectBrakeControl installs the hooks through which other areas get here.
 */
#include "app/brakecontrol/brakecontrol.h"

#include "app/brakecontrol/actuators/frm_hub_monitor.h"
#include "app/brakecontrol/actuators/frm_stepper.h"
#include "app/brakecontrol/actuators/frm_throttle.h"
#include "app/brakecontrol/held_output.h"
#include "app/brakecontrol/maps/frm_pid_map.h"
#include "app/brakecontrol/maps/frm_ramp_advanced.h"
#include "app/brakecontrol/monitor/frm_pid_monitor.h"
#include "app/configwindows/configwindows.h"

namespace app {

using platform::Loaded;

int16_t StepListMode = 0;

void ShowPIDMonitor() {
  ShowFormSafe<frmPIDMonitor>();
}

void ShowPidMap(int map_type, bool modal) {
  Quietly([=] {
    auto* window = platform::Get<frmPIDmap>();
    window->SelectMap(map_type == 0 ? frmPIDmap::GainMap : frmPIDmap::BrakeMap);
    ShowForm(window, modal);
  });
}

void ShowRampAdvanced() {
  ShowFormSafe<frmRampAdvanced>();
}

void ShowThrottleSetup() {
  ShowFormSafe<frmThrottle>();
}

void ShowStepperSetup() {
  ShowFormSafe<frmStepper>();
}

void ShowHubMonitor() {
  ShowFormSafe<frmHubMonitor>();
}

void CloseBrakeWindows() {
  CloseQuietly<frmPIDMonitor>();
  CloseQuietly<frmPIDmap>();
  CloseQuietly<frmRampAdvanced>();
  CloseQuietly<frmThrottle>();
  CloseQuietly<frmStepper>();
  CloseQuietly<frmHubMonitor>();
}

bool EndBenchTests() {
  return HeldOutput::EndAll();
}

// Each window stops its own test here, because HeldOutput::EndAll would also release what is held
// by hand.
void YieldToRun() {
  if (auto* monitor = Loaded<frmPIDMonitor>()) monitor->StopPulseTest();
  if (auto* hubs = Loaded<frmHubMonitor>()) hubs->StopTest();
  if (auto* throttle = Loaded<frmThrottle>()) throttle->StopTune();
}

void ShowSteadyTimer(int seconds) {
  if (auto* monitor = Loaded<frmPIDMonitor>()) monitor->ShowSteadyTimer(seconds);
}

// A closed monitor gives true, so false can only come from a monitor that is loaded.
bool CountDownSteadyTimer() {
  auto* monitor = Loaded<frmPIDMonitor>();
  return !monitor || monitor->CountDownSteadyTimer();
}

void ConnectBrakeControl() {
  StepListMode = 0;
  HeldOutput::HearWaysOut();
  WatchLoans();
  hooks::ShowPidMapModal = [] { ShowPidMap(0, true); };
  hooks::ResetControllerFields = [] {
    // The monitor is looked up at each call, since it may be opened or closed after the hook is
    // set.
    if (auto* monitor = Loaded<frmPIDMonitor>()) monitor->ResetControllerFields();
  };
}

}  // namespace app
