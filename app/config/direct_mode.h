#pragma once

#include "app/config/config_values.h"

// Direct mode, "Ratio and Steady Direct Mode" in the configuration: the driver brings the engine to its speed himself,
// and no start lights guide him. The brake waits for him at the speed with which the next run begins, from the moment
// its type is chosen; who changes that speed in the set-up moves a held driver too (SteersHeldDriver). Start records at
// once. The gear ratio is tested when he asks for it, not before each run.
//
// Something else is TestKind::startsDirectly: such a test needs no held speed to begin with, in either mode.
namespace app {

inline bool IsDirectMode() {
  return Config.enable_direct_ratio_mode != 0;
}

// Between runs the brake does what the set-up shows. Else it is free then, and gets its mode with the start.
inline bool BrakesBetweenRuns() {
  return IsDirectMode();
}

// Until the vehicle has come down to its next start speed, or the operator presses Start, which then reads "Unblock".
inline bool LocksSetupAfterRun() {
  return IsDirectMode();
}

}  // namespace app
