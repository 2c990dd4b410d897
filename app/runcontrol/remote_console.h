#pragma once

namespace app {

// The buttons of the remote console. The unit tells Start as the line "###", all others as the value of
// CMD_CONS_BUTTONS; they go to the window in front that takes them, or to the run.
void RemoteButtonStart();
void RemoteButtonPressed(int code);  // at most one in 0.5 s

}  // namespace app
