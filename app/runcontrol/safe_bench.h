#pragma once

namespace app {

// The bench is left safe when a run ends, the link is lost or the program ends.
void EndRunsOnWaysOut();  // from the start of the program on

// At the end of the program: throttle closed, brakes free unless they hold a driver, and whatever else the settings
// say. The commands have left when it returns. Before the port is closed.
void ReleaseDynoControls();

// Not while an alarm that has closed the throttle still stands, nor in a run that a fault has halted.
bool MayOpenThrottle();

}  // namespace app
