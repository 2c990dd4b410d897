#include "app/runcontrol/fan_run_on.h"

#include "app/devices/devices.h"
#include "app/runcontrol/run_memory.h"

namespace app {

void LetFanRunOn() {
  if (SequencerState.stop_air_speed) Run.fanStop.Set(SequencerState.time_to_stop_airspeed);
}

void CheckFanRunOn() {
  if (!Run.fanStop.Passed()) return;
  Run.fanStop.Clear();
  SetTestAirSpeed(0);
}

}  // namespace app
