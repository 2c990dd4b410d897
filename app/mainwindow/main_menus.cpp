// The menu bar of the main window, and what its larger commands do.
#include "app/brakecontrol/brakecontrol.h"
#include "app/channels/channels.h"
#include "app/configwindows/configwindows.h"
#include "app/corrections/corrections.h"
#include "app/devices/devices.h"
#include "app/mainwindow/busy.h"
#include "app/mainwindow/commands.h"
#include "app/mainwindow/file_commands.h"
#include "app/mainwindow/frm_main.h"
#include "app/mainwindow/main_status.h"
#include "app/mainwindow/test_removal.h"
#include "app/mainwindow/test_tools.h"
#include "app/mainwindow/unit_ports.h"
#include "app/reports/reports.h"
#include "app/runcontrol/runcontrol.h"
#include "app/sequencer/sequencer.h"
#include "app/services/services.h"
#include "app/testfiles/testfiles.h"
#include "app/testsetup/testsetup.h"
#include "shared/channel_fields.h"
#include "shared/test_fields.h"

namespace app {

using namespace platform;
using namespace shared;

static Shortcut Keys(const char* keys) {
  return {keys};
}

void Commands::BuildMenus() {
  frmMain* main = &window;
  const auto chosen = [] { return EngineControl->TestSelCUR(); };

  // clang-format off
  QMenu* file = Menu("mnFile", "File", 22, {
      Entry("mnRemoveAll", "Remove All", 23, Keys("Ctrl+N"), [main] { RemoveAllTests(*main); }),
      Entry("mnDir", "Change Folder", 25, [] { ChangeFolder(); }),
      Entry("mnAbrir", "Open", 24, Keys("Ctrl+O"), [] { OpenTests(); }),
      Menu("mnRecent", "Recent Files", 571, {}),
      Entry("mnGuardar", "Save", 235, Keys("Ctrl+W"), [chosen] { SaveCurrentTest(chosen()); }),
      Entry("mnGuardarComo", "Save As", 149, [chosen] { SaveCurrentTestAs(chosen()); }),
      Entry("mnSavePic", "Save Image", 243, Keys("Ctrl+I"), [] { SaveChartPicture(); }),
      Entry("mnExportRawData", "Export Raw Data", 26, [] { ExportRawData(); }),
      Entry("mnExportHPsummary", "Export HP", 27, [chosen] { ExportHP(chosen()); }),
      Separator,
      Entry("mnDatabase", "Database Tool", 690, [] { ShowDatabase(); }),
      Separator,
      Entry("mnPreview", "Preview", 28, Keys("F11"), [] { PrintReport(true); }),
      Entry("mnImprimir", "Print", 29, [] { PrintReport(false); }),
      Entry("mnPrinterConfig", "Printer Config", 826, [] { ShowPrinterConfig(); }),
      Separator,
      Entry("mnSalir", "Exit", 30, [main] { main->close(); }),
  });
  QMenu* test = Menu("mnTest", "Test", 31, {
      Entry("mnRun", "Start", 34, Keys("F5"), [] { NextRunState(0); }),
      Entry("mnRatio", "Ratio Calibration", 35, [] { ShowRatioWindow(false); }),
      Entry("mnTQpeak", "Torque Peak Detection", 814, [] { ShowTQpeak(); }),
      Entry("mnSpeedCal", "Speed Calibration", 797, [] { ShowSpeedCalibration(); }),
      Separator,
      Entry("mnHideNegative", "Hide Negative Part", 383, Keys("Ctrl+H"), Checkable, [main] { main->chart.ToggleHideNegative(); }),
      Entry("mnLosses", "Calculate Power Curve With Losses", 384, Keys("Ctrl+J"), Checkable, [this] { ToggleLosses(); }),
      Separator,
      Entry("mnHistograma", "Histogram", 37, [] { ShowHistogram(); }),
      Separator,
      Entry("mnAverage", "Make Average", 248, Keys("Ctrl+A"), [] { ShowAverageTests(); }),
      Entry("mnSlip", "Calculate Slip %", 274, [main] { CalculateSlip(*main); }),
      Entry("mnCalcLambda", "Calculate Lambda Correction %", 356, Keys("Ctrl+L"), [main] { CalculateLambdaCorrection(*main); }),
      Entry("mnFiltrar", "Filter Engine RPM channel", 39, [main] { FilterRpmGlitches(); main->tests.ActualizaGrid(false); }),
      Entry("mnFiltrarAnalog", "Filter Analog Channel", 572, Keys("Ctrl+F"), [main, chosen] { FilterAnalogChannel(*main, chosen()); }),
      Entry("mnRecalculateRPM", "Recalculate RPM channel", 40, [main] { RecalculateRpm(*main); }),
      Entry("mnAddCalcChannel", "Add / Modify Channels", 393, Keys("Ctrl+M"), [] { ShowAddChannel(); }),
      Entry("mnRemoveCh", "Remove Channel", 394, [main] { main->channels.RemoveCh(); }),
      Entry("mnInvertLoadCells", "Invert Load Cells", 823, [chosen] { InvertLoadCellData(chosen()); }),
      Entry("mnImportTestSetup", "Import Test Setup", 824, [] { ImportSetupOfTest(); }),
      Entry("mnCompareChTests", "Compare Channels between Tests", 825, [] { ShowCompareChTests(); }),
      Separator,
      Entry("mnRemoveTest", "&Remove", 85, [main] { RemoveSelectedTest(*main); }),
      Entry("mnRemoveHiddenTests", "Remove &Hidden Tests", 813, [main] { RemoveHiddenTests(*main); }),
      Entry("mnBorrar", "Delete Test File", 41, [main] { DeleteTestFile(*main); }),
      Entry("mnProperties", "Properties", 82, [] { ShowTestProperties(); }),
      Entry("mnCorrections", "Corrections", 65, [] { ShowCorrections(HasTests() ? EngineControl->TestSelCUR() : -1); }),
      Separator,
      Entry("mnShowHideAll", "Show / Hide all Tests", 632, [main] { main->tests.ShowHideAll(); }),
      Entry("mnRestoreBackup", "Restore Test Backup", 794, Keys("Ctrl+Z"), [chosen] { RestoreTestBackup(chosen()); }),
      Separator,
      Menu("mnDiagnosis", "Diagnosis", {}, {
          Entry("mnShowCalcRPM", "HALL: Show Calc RPM channel", [main] { main->chart.ShowCalcRPM(); }),
          Entry("mnShowRollerDif", "AWD: Show Roller DIF channel", [main] { main->chart.ShowRollerDif(); }),
          Entry("mnShowPID_", "PID: Show PID channels", [main] { main->chart.ShowPidChannels(); }),
          Entry("mnSendTestFile", "TEST: Send Test File by email to Mirelco", [] { SendTestFile(); }),
      }),
  });
  QMenu* options = Menu("mnOpciones", "Options", 42, {
      Entry("mnConfiguracion", "Configuration", 47, Keys("Ctrl+T"), [this] { Configure(); }),
      Entry("mnThrottleConfig", "Throttle Configuration", 470, ShowThrottleSetup),
      Entry("mnStepper", "Stepper Configuration", ShowStepperSetup),
      Entry("mnShowGauges", "Show Gauges", 570, Checkable, [main] { main->gauges.ShowPanel(!Config.gauge_box_visible); }),
      Entry("mnRelays", "Show Relays", 471, Checkable, [main] { main->ShowRelayPanel(!Config.PID_control_visible); }),
      Entry("mnPIDmonitor", "PID Monitor", 272, Keys("Ctrl+P"), [] {
        if (Config.UserLevel != 0 || AskConfigurationPassword() > 0) ShowPIDMonitor();
      }),
      Entry("mnHUBmonitor", "HUB monitor", ShowHubMonitor),
      Entry("mnSequencer", "Sequencer", 273, Keys("Ctrl+Q"), [] { ShowSequencer(); }),
      Entry("mnRoadSimul", "Road Simulation", 357, Keys("Ctrl+R"), [] { ShowRoadSimulation(); }),
      Entry("mnLoadCell", "Load Cell Wizard", 270, [] { ShowLoadCellWizard(); }),
      Entry("mnLossesConfig", "Add Static Brake Losses", 472, Keys("Ctrl+B"), [] { ShowCorrections(-1, true); }),
      Entry("mnOpenRemote", "Remote Options", 856, Keys("Shift+F9"), [] { ShowRemoteOptions(); }),
  });
  QMenu* connections = Menu("mnConnections", "Connections", 403, {
      Entry("mnAuto", "Automatic COM Port Detection", 372, [] { SearchUnit(); }),
      Entry("mnReconnect", "Automatic Reconnection", 473, Checkable, [this] {
        Config.reconnect = !Config.reconnect;
        ShowStates();
      }),
      Entry("mnRefreshCOM", "Refresh COM Ports", 569, [] { MainEnumComs(true); }),
      Separator,
      Entry("mnWeatherConnect", "Weather Station", 303, [] { ShowWeatherStation(); }),
      Separator,
      Entry("mnOBDII", "OBDII", [] { ShowObdii(); }),
      Entry("mnKLN", "KLN", [] { ShowKln(); }),
      Separator,
      Entry("mnDataSources", "External Data Sources", 568, Keys("Ctrl+E"), [] { ShowExternalDataSources(); }),
      Entry("mnEthernetConfig", "QVx Ethernet Configuration", 500, [] { ShowEthernetConfig(); }),
  });
  QMenu* channels = Menu("mnChannels", "Channels", 48, {
      Entry("mnConfigurarCanales", "Channel Configuration", 52, Keys("Ctrl+K"), [this] { ConfigureChannels(); }),
      Entry("mnOnline", "Real Time Data", 358, [] { ShowRealTime(); }),
      Entry("mnAlarms", "Alarms", 359, [] { ShowAlarmEditor(); }),
  });
  QMenu* help = Menu("mnHelp", "Help", 54, {
      Entry("mnAcerca", "About", 55, [] { ShowFormSafe<frmAbout>(true); }),
  });
  window.mnShowChannels = Menu("mnShowChannels", "Show Channels", 577, {
      Entry("mnShowAll", "Show All", 578, [main] { main->channels.ShowAll(); }),
      Entry("mnShowHPTQ", "Show Power and TQ", 579, [main] { main->channels.ShowHPTQ(); }),
      Entry("mnShowPID", "Show PID channels", 580, [main] { main->channels.ShowPID(); }),
      Entry("mnHideAll", "Hide All", 581, [main] { main->channels.HideAll(); }),
      Separator,
      Entry("mnInternal", "Show Internal Channels", 449, Checkable, [main] { main->channels.ToggleInternal(); }),
  });
  // clang-format on
  window.Menus({file, test, options, connections, channels, help});
  window.Find<QAction>("mnRun")->setAutoRepeat(false);  // held down, F5 would end one run and begin the next
  window.mnShowChannels->setParent(&window, window.mnShowChannels->windowFlags());
  QObject::connect(options, &QMenu::aboutToShow, [main] {
    if (main->cargando || Config.MainPort != 0 || UnitConnected) return;
    for (QAction* port : main->Find<QMenu>("mnConnections")->actions()) {
      if (port->objectName().startsWith("mnCom(")) port->setChecked(false);
    }
  });
  QObject::connect(window.Find<QMenu>("mnRecent"), &QMenu::triggered,
                   [](QAction* entry) { OpenTestFiles(entry->data().toString()); });
}

// --- Larger commands -------------------------------------------------------------------------------------------------

void Commands::Configure() {
  const int level = AskConfigurationPassword();
  if (level < 0) return;
  ShowConfiguration(level);
  if (ProgramClosing) return;

  SetTestFolder(TestFolder);  // a set-up file may have brought another
  const Busy busy;
  SaveAllSettings();
  SaveChangedChannels(nullptr);  // they are loaded again with the language
  ApplyChartViewOptions();
  LoadLanguage();
  RegisterExternalChannels();  // the language has given them its names
  LoadRelaySettings();
  {
    const Loading loading(&window);
    FillDynoProfileCombo(window.cmbProfiles);
  }
  ApplyUnits();
  window.TakeLanguage();
  UpdatePowerUnitButton();
  UpdateCOM0caption();
  UpdatePanels();
  window.tests.UpdateGridTestColors();
  window.UpdateAll(HPC_NONE, -1);
  Update();
  TellWindows(&FollowingWindow::SettingsChanged);
  ReloadTestSetup();
  hooks::UpdateQVxEnables();
  UpdateGaugeScales(0);
  DynoTypeChanged = false;
}

// Tests show the decimals that the channels have now.
static void CopyChannelDecimalsToTests() {
  for (int test = 0; test < EngineControl->TestCount(); ++test) {
    for (int channel = 0; channel < EngineControl->Test(test, TD_Channels).toInt(); ++channel) {
      const int live = EngineControl->FindGch(EngineControl->Info(test, channel, ch_key).toInt());
      if (live >= 0) EngineControl->Info(test, channel, ch_decs, EngineControl->Gch(live, ch_decs));
    }
  }
}

void Commands::ConfigureChannels() {
  ShowChannelConfiguration();
  if (ProgramClosing) return;
  window.channels.LoadChannelListCtrl();
  LoadMainWindowGauges();
  UpdateTestColours();
  CopyChannelDecimalsToTests();
  window.tests.ActualizaGrid(false);
  UpdateGaugeScales(0);
  EngineControl->Refresh();
}

}  // namespace app
