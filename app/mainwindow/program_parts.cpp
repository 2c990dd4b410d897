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
  ConnectChannels();
  ConnectTestFiles();
  ConnectRunControl();
  Above.SaveAllSettings = SaveAllSettings;

  AboveConfig.UpdateConnectionStatus = UpdateConnectionStatus;
  AboveConfig.StartRunTimer = [window] { window->supervisor.tmrRun.start(); };
  AboveConfig.tmrRun_Timer = [window] { window->supervisor.Tick(); };
  AboveConfig.ChooseLanguage = [] { ShowFormSafe<frmLanguage>(true); };
  AboveConfig.FollowConfiguration = [window] {
    window->commands.ShowStates();
    MainEnumComs();
    UpdatePanels();
  };
  AboveConfig.grd = window->grd;
  AboveConfig.gauge.assign(window->gauge.begin(), window->gauge.end());
  AboveConfig.LoadDefaultColWidths = [window] { window->tests.LoadDefaultColWidths(); };
  AboveConfig.updateMyGaugesStyle = [window] { window->gauges.updateMyGaugesStyle(); };
  AboveChannels.optGroups = window->optGroups;
  AboveChannels.optGroups_Click = [window] { window->channels.optGroups_Click(); };
  AboveTestFiles.UpdateAll = [window](int option, int test) { window->UpdateAll(option, test); };
  AboveRunControl.ShowPicRec = [window](bool show) { window->ShowPicRec(show); };
  AboveRunControl.HideGauges = [window] { window->gauges.HideGauges(); };
  AboveRunControl.ShowGaugesRunning = [window](bool show) { window->gauges.ShowGaugesRunning(show); };
  AboveRunControl.UpdateButtons = [window] { window->UpdateButtons(); };
  AboveRunControl.ChangeSelCur = [window](int test) { window->chart.ChangeSelCur(test); };
  AboveRunControl.DropCutTool = [window] { return window->chart.DropCutTool(); };
}

void frmMain::UpdateSettings(int& key, float& value) {
  ShowUnitParameter(key, value);
}

}  // namespace app
