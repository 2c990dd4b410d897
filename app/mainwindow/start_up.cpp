// How the program starts: the main window's load step brings everything up, in one order.
#include <QCoreApplication>
#include <QFileInfo>

#include "app/channels/channels.h"
#include "app/devices/devices.h"
#include "app/gauges/gauges.h"
#include "app/mainwindow/devices.h"
#include "app/mainwindow/engine_events.h"
#include "app/mainwindow/file_commands.h"
#include "app/mainwindow/frm_main.h"
#include "app/mainwindow/main_status.h"
#include "app/mainwindow/program_parts.h"
#include "app/mainwindow/unit_ports.h"
#include "app/runcontrol/runcontrol.h"
#include "app/sequencer/sequencer.h"
#include "app/services/services.h"
#include "app/testfiles/testfiles.h"
#include "app/testsetup/testsetup.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"

using namespace shared;

namespace app {

// What a new installation works with until the configuration, the bench profile and the unit say otherwise.
static void SetFirstValues() {
  FrameRate = samplesPerSecond;
  UnitClockFrequency = 921600;
  EngineControl->RollerFilter(1);
  EngineControl->AddLoadCell(0);
  RecCtrl(CTRL_Max_Test_Length, float(FrameRate * 100));
  Config.RollerInertia = {4.7f};
  Config.AvailableChannelKeys = "0";
}

void OpenDevices() {
  for (int station = 0; station < weatherStationCount; ++station) ReadWeatherStation(station);
  for (const auto open : {InitObdii, OpenExternalDevices, InitKln, OpenPidUnit}) Quietly(open);
  BindObdiiChannels();
}

void frmMain::RestoreBars() {
  const auto stored = [](const char* key) { return TextValue(GetSettingValue(settingsOwner, "frmMain", key, {})); };
  if (const double top = stored("bar"); top > 900) panels.horizontalBarTop = top;
  if (const double left = stored("bar2"); left > 1000) panels.verticalBarLeft = left;
  LayoutMainWindow();
}

// The desktop starts the program with the test file that was opened there.
static void OpenFilesOfCommandLine() {
  for (const QString& argument : QCoreApplication::arguments().mid(1)) {
    if (GetTestExtension(argument).startsWith(".qv")) OpenTestFiles(QFileInfo(argument).absoluteFilePath());
  }
}

void frmMain::Load() {
  if (ProgramClosing) return;
  CheckSingleInstance();  // before the unit hears of a second program
  EngineControl = oGraphs;
  ConnectProgramParts(this);
  new EngineEvents(oGraphs);

  const std::function<void()> steps[] = {
      OpenUsageLog,
      SetFirstValues,
      InitGaugeLibrary,
      RegisterFileTypes,
      [this] { commands.BuildToolbar(); },
      LoadInertiaTable,
      LoadVehicles,
      StartConfiguration,
      [this] {
        const platform::Loading loading(this);
        FillDynoProfileCombo(cmbProfiles);
      },
      [] { LoadDynoProfile(); },
      LoadLanguage,
      ApplyUnits,
      [this] { TakeLanguage(); },
      [] { LoadMainWindowGauges(); },
      LoadRelaySettings,
      LoadSequencerSettings,
      OpenDevices,
      OnUnitDisconnected,
      [] { SetTestFolder(TestFolder); },
      [this] {
        constexpr int maximised = 2;
        if (!RestoreWindowPlacement(this)) platform::WindowState(this, maximised);
      },
      [this] { RestoreBars(); },
      [this] { channels.LoadChannelListCtrl(); },
      [this] { UpdateAll(HPC_NONE, -1); },
      ApplyWeather,
      UpdateAverageHPButton,
      [] { EngineControl->Process(-1, -1); },
      ApplyPowerTorqueSides,
      [] { EngineControl->Test(-1, TD_PostCount, 0); },
      OpenFilesOfCommandLine,
      // A unit that does not answer is looked for later.
      [] { OpenMainCom(Config.MainPort, true); },
      [this] { supervisor.tmrRun.start(); },
  };
  // One that fails does not keep the others from bringing the program up.
  for (const auto& step : steps) Quietly(step);
}

void frmMain::Activate() {
  UpdateButtons();
  // A desktop may first activate it when the dashboard makes way for a run from the console: the unit must run on.
  if (RunState() > WM_GAUGES || IsRecording() || SequencerState.SequencerRunning) return;
  if (std::exchange(wasActivated, true)) return;
  if (Config.keep_gauges_open) OpenGaugeFrame();
  const QPointer<frmMain> self = this;
  ReapplyDriveMode(this);  // runs events
  if (self && !ProgramClosing) CheckMaintenanceNotice();
}

}  // namespace app
