// What brings the main window in line after a change.
#include <QAbstractEventDispatcher>
#include <QCoreApplication>

#include "app/channels/channels.h"
#include "app/devices/devices.h"
#include "app/mainwindow/busy.h"
#include "app/mainwindow/frm_main.h"
#include "app/runcontrol/runcontrol.h"
#include "app/services/services.h"
#include "app/testfiles/testfiles.h"
#include "platform/waiting.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"
#include "shared/chart_options.h"
#include "shared/test_fields.h"

namespace app {

using namespace shared;
using platform::Loading;

void frmMain::UpdateAll(int option, int test) {
  if (ProgramClosing) return;
  const Busy busy;
  ApplyLiveTestDiameters();
  ApplyUnits();
  if (optX->currentIndex() >= 0 && optX->currentIndex() < 3) EngineControl->Mode(optX->currentIndex());
  NameResultColumns();
  tests.NameRollerColumns();
  RecalculateTests(option, test);
  ApplyPowerTorqueSides();
  EngineControl->ScaleAdjust();
  EngineControl->Refresh();
  tests.ActualizaGrid(false);
  {
    // No click: a quick tap that has ended an edit, and so begun this, would be released before it is pressed.
    const platform::Waiting waiting;
    QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
    QAbstractEventDispatcher::instance()->wakeUp();  // a key of that moment would wait for the next event
  }
  ResetChartZoom();
  TellWindows(&FollowingWindow::SettingsChanged);
  UpdateButtons();
  chart.FollowSelection();
}

void frmMain::TakeLanguage() {
  TranslateForm(this, true);
  // Lists are read from further away than menus.
  QFont readable = font();
  readable.setPointSizeF(font().pointSizeF() * 1.2);
  for (QWidget* list : std::initializer_list<QWidget*>{grd, lstChannels}) list->setFont(readable);
  cmbProfiles->setVisible(cmbProfiles->count() > 1);
  const Loading loading(this);
  const int view = optX->currentIndex();
  commands.SetToolbarTexts();
  UpdateWeatherStatus(0);
  lamp->ShowState();
  optX->setCurrentIndex(view < 0 ? Config.option - 1 : view);
  tests.InitGridHeaders();
  if (IsLoaded()) Resize();  // the menu bar is as high as its letters
}

void frmMain::ActualizaVentanas() {
  if (ProgramClosing) return;
  chart.DropCutTool();
  estado->Text("tests", LangText(texts::DynoRuns) + ' ' + QString::number(EngineControl->TestCount()));
  if (cargando) return;
  results.Refresh();
  TellWindows(&FollowingWindow::TestsChanged);
  UpdateButtons();
  if (txtComments->isVisible()) chart.FillComments();
  chart.FollowSelection();
}

void frmMain::UpdateButtons() {
  if (!IsRecording()) chart.ShowPeakValues();  // step and steady tests show them all meanwhile
  commands.Update();
}

}  // namespace app
