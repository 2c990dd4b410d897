#include "app/channels/channels.h"
#include "app/mainwindow/frm_main.h"
#include "app/services/services.h"

namespace app {

void frmMain::Load() {
  if (ProgramClosing) return;
  EngineControl = oGraphs;
  cargando = true;
  ConnectChannels();
  StartConfiguration();
  FillDynoProfileCombo(cmbProfiles);
  LoadDynoProfile();
  cargando = false;
}

void frmMain::Activate() {}

}  // namespace app
