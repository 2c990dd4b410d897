#include "app/mainwindow/program_parts.h"

#include "app/channels/channels.h"
#include "app/mainwindow/frm_main.h"
#include "app/mainwindow/main_status.h"
#include "app/mainwindow/unit_ports.h"
#include "app/runcontrol/runcontrol.h"
#include "app/services/services.h"
#include "app/testfiles/testfiles.h"

namespace app {

void ConnectProgramParts(frmMain* window) {
  Above.LoadChannelSettings = LoadChannelSettings;
  Above.SaveAllSettings = SaveAllSettings;
  Above.NameNextTest = [](const QString& name) { Config.CurrentTestHeader.test_name = name; };

  ConnectChannels();
  ConnectTestFiles();
  ConnectRunControl();

  AboveConfig.UpdateConnectionStatus = UpdateConnectionStatus;
  AboveConfig.StartRunTimer = [window] { window->supervisor.tmrRun.start(); };
  AboveConfig.tmrRun_Timer = [window] { window->supervisor.Tick(); };
  AboveConfig.ChooseLanguage = [] { ShowFormSafe<frmLanguage>(true); };
  AboveConfig.FollowConfiguration = [window] {
    window->commands.ShowStates();
    MainEnumComs();
    UpdatePanels();
  };
}

void frmMain::UpdateSettings(int& key, float& value) {
  ShowUnitParameter(key, value);
}

}  // namespace app
