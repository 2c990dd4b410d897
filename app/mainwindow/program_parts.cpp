#include "app/mainwindow/program_parts.h"

#include "app/analysis/analysis.h"
#include "app/brakecontrol/brakecontrol.h"
#include "app/channels/channels.h"
#include "app/configwindows/configwindows.h"
#include "app/corrections/corrections.h"
#include "app/devices/devices.h"
#include "app/mainwindow/file_commands.h"
#include "app/mainwindow/frm_main.h"
#include "app/mainwindow/main_status.h"
#include "app/mainwindow/unit_ports.h"
#include "app/reports/reports.h"
#include "app/runcontrol/runcontrol.h"
#include "app/sequencer/sequencer.h"
#include "app/services/services.h"
#include "app/testfiles/testfiles.h"
#include "app/testsetup/testsetup.h"

namespace app {

void ConnectProgramParts(frmMain* window) {
  ConnectChannels();
  ConnectTestFiles();
  ConnectDevices();
  ConnectCorrections();
  ConnectTestSetup();
  ConnectBrakeControl();
  ConnectRunControl();
  ConnectSequencer();
  hooks::SaveAllSettings = SaveAllSettings;
  hooks::StoreSetting = StoreSetting;
  hooks::TestStored = UpdateTestInDatabase;
  hooks::CloseCommentWindow = CloseWindow<frmComment>;

  hooks::ShowConnection = ShowConnection;
  // One that runs is not put off: its ticks keep the unit alive.
  hooks::StartRunTimer = [window] {
    if (!window->supervisor.tmrRun.isActive()) window->supervisor.tmrRun.start();
  };
  hooks::tmrRun_Timer = [window] { window->supervisor.Tick(); };
  hooks::ChooseLanguage = [] { ShowFormSafe<frmLanguage>(true); };
  hooks::FollowConfiguration = [window] {
    window->chart.ShowStoredView();
    window->ShowRelayPanel(Config.PID_control_visible != 0);
    window->commands.UpdateLossesSetting();
    MainEnumComs();
    UpdatePanels();
    LoadSourceSettings();
  };
  hooks::MainEnumComs = [] { MainEnumComs(); };
  hooks::OpenMainCom = [](int port) { return OpenMainCom(port, true); };
  hooks::UncheckPorts = UncheckPorts;
  hooks::UpdateCOM0caption = UpdateCOM0caption;
  hooks::LoadDefaultColWidths = [window] { window->tests.LoadDefaultColWidths(); };
  hooks::updateMyGaugesStyle = [window] { window->gauges.updateMyGaugesStyle(); };
  hooks::optGroups_Click = [window] { window->channels.optGroups_Click(); };
  hooks::UpdateAll = [window](int option, int test) { window->UpdateAll(option, test); };
  hooks::ShowPicRec = [window](bool show) { window->ShowPicRec(show); };
  hooks::HideGauges = [window] { window->gauges.HideGauges(); };
  hooks::ShowGaugesRunning = [window](bool show) { window->gauges.ShowGaugesRunning(show); };
  hooks::UpdateButtons = [window] { window->UpdateButtons(); };
  hooks::ChangeSelCur = [window](int test) { window->chart.ChangeSelCur(test); };
  hooks::ShowTestResults = [window] { window->tests.ActualizaGrid(false); };
  hooks::showResults = [window] { window->results.showResults(); };
  hooks::PrintReport = PrintReport;
  hooks::DropCutTool = [window] { return window->chart.DropCutTool(); };
}

void frmMain::UpdateSettings(int& key, float& value) {
  ShowUnitParameter(key, value);
}

}  // namespace app
