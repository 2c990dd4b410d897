// How the program ends: the bench is made safe, every link closed, all settings are saved, and tests that have changed
// asked about.
#include <QApplication>

#include "app/analysis/analysis.h"
#include "app/brakecontrol/brakecontrol.h"
#include "app/channels/channels.h"
#include "app/configwindows/configwindows.h"
#include "app/corrections/corrections.h"
#include "app/devices/devices.h"
#include "app/gauges/gauges.h"
#include "app/mainwindow/devices.h"
#include "app/mainwindow/frm_main.h"
#include "app/mainwindow/save_question.h"
#include "app/runcontrol/runcontrol.h"
#include "app/sequencer/sequencer.h"
#include "app/services/services.h"
#include "app/testfiles/testfiles.h"

namespace app {

// As the operator would end it, so that what was recorded becomes a whole test.
static void EndRun() {
  // The first Esc may only close the menu of the remote console, or drop a tool.
  for (int press = 0; press < 3 && IsRecording(); ++press) HandleEscape(true);
}

void frmMain::SaveMainWindowSplitters() const {
  const auto save = [](const QString& key, double value) {
    SaveSettingValue(settingsOwner, "frmMain", key, ToLong(value));
  };
  save("bar", panels.horizontalBarTop);
  save("bar2", panels.verticalBarLeft);
}

// The bench stays safe; the unit comes back by itself.
static void WorkOn(Supervisor& supervisor) {
  ProgramClosing = false;
  OnUnitDisconnected();
  LoadWeatherSettings();
  OpenDevices();
  supervisor.tmrRun.start();
}

bool frmMain::QueryUnload() {
  EndRun();
  setCursor(Qt::WaitCursor);
  ProgramClosing = true;
  ReleaseDynoControls();
  UnbindObdiiChannels();
  EngineControl->PortClose();
  CloseObdii();
  CloseExternalDevices();
  CloseGaugeFrame();
  CloseBrakeWindows();
  CloseCorrections();
  CloseSequencer();
  CloseQuietly<frmPopup>();
  CloseTestProperties();
  CloseTools();
  CloseConfiguration();

  supervisor.tmrRun.stop();
  ClearRelayTimers();
  for (int station = 0; station < weatherStationCount; ++station) CloseWeatherStation(station);
  SaveWindowPlacement(this);
  SaveMainWindowSplitters();
  SaveAllSettings();
  SaveChangedChannels(this);
  unsetCursor();
  if (CloseRoadSimulation() && AskSaveChangedTests(-1) != frmMyMsgbox::Cancel) return true;
  WorkOn(supervisor);
  return false;
}

void EndOnRequest() {
  if (ProgramClosing) return;
  if (QuestionOpen()) ReleaseDynoControls();  // however long the answers take
  DismissQuestions([] {
    if (MainWindow.window) MainWindow.window->close();
  });
}

// Beside a file of its name, not over it.
static void SaveUnasked(int test) {
  const QString name = Tests.Text(test, column::Name);
  for (int copy = 2; !SaveTest(test) && copy < 10; ++copy) {
    NameTest(test, QString("%1 (%2)").arg(name).arg(copy));
  }
}

void EndUnattended() {
  if (!EngineControl) return;
  const MessageAnswers nobody(Answer::No);
  Quietly(ReleaseDynoControls);
  Quietly([] { CutRecordingShort("program ended"); });
  ProgramClosing = true;
  for (int test = 0; test < Tests.Count(); ++test) {
    if (!Tests.Is(test, TestList::HasFile)) Quietly([test] { SaveUnasked(test); });
  }
  platform::Settings().Save();
}

void frmMain::Unload() {
  CloseUsageLog();
  for (platform::Form* window : platform::Forms()) {
    if (window != this) Quietly([window] { window->close(); });
  }
}

}  // namespace app
