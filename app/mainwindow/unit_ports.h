#pragma once

// The links over which the unit can be reached. Each is an entry mnCom(port) of the menu "Connections"; the open one is
// checked.
namespace app {

void MainEnumComs(bool force = false);  // lists them anew when the ports of the computer have changed
void UncheckPorts();                    // no link is open
void UpdateCOM0caption();               // the address of the unit on the network has changed

// Opens the link and keeps its port for the next start; true while it is open, though the unit has yet to answer. What
// goes wrong is shown unless `quiet`.
bool OpenMainCom(int port, bool quiet = false);
void ReconnectUnit();  // where it was, when another port was chosen in vain

}  // namespace app
