#pragma once

namespace app {

// The buttons of the remote console. The unit tells Start as the line "###", all others as the value of
// CMD_CONS_BUTTONS; they go to the window in front that takes them, or to the run.
void RemoteButtonStart();
void RemoteButtonPressed(int code);  // at most one in 0.5 s

// Leaves the bench safe: throttle closed, brakes free, and whatever else the settings say. The commands have left when
// it returns. Before the port is closed.
void ReleaseDynoControls();

}  // namespace app
