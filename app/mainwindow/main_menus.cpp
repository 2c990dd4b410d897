#include "app/mainwindow/frm_main.h"

namespace app {

using namespace platform;

void frmMain::BuildMenus() {
  Menus({
      Menu("mnFile", "File", 22, {Entry("mnSalir", "Exit", 30, [this] { close(); })}),
      Menu("mnConnections", "Connections", 403,
           {
               Entry("mnReconnect", "Automatic Reconnection", 473, Checkable),
               Entry("mnRefreshCOM", "Refresh COM Ports", 569),
           }),
  });
}

}  // namespace app
