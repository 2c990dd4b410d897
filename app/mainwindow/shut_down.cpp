#include "app/mainwindow/frm_main.h"

namespace app {

bool frmMain::QueryUnload() {
  return true;
}

void frmMain::Unload() {}

}  // namespace app
