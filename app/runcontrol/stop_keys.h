#pragma once

namespace app {

// What Esc, F5 and the escape button of the remote console end, whatever window or message box has the keyboard. Where
// F5 ends nothing, it is Start (NextRunState).
void HearStopKeys();  // from the start of the program on

// Esc, when it has reached a window. Nothing goes on: the main window asks whether to end the program, unless the key
// came from elsewhere.
void HandleEscape(bool fromRemote);

void PressConsoleEscape();

}  // namespace app
