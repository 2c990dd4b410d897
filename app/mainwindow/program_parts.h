#pragma once

namespace app {

class frmMain;

// Puts the program together: what each area needs of those above it. Once, before anything is loaded.
void ConnectProgramParts(frmMain* window);

}  // namespace app
