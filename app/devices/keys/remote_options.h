#pragma once

namespace app {

// frmRemotePopup: the menu in large letters that the buttons of the remote console walk through.
void ShowRemoteOptions();

}  // namespace app
