// The keys of the main window that belong to no menu entry.
#include <QMenuBar>

#include "app/brakecontrol/brakecontrol.h"
#include "app/configwindows/configwindows.h"
#include "app/corrections/corrections.h"
#include "app/devices/devices.h"
#include "app/mainwindow/frm_main.h"
#include "app/runcontrol/runcontrol.h"
#include "app/testfiles/testfiles.h"
#include "app/testsetup/testsetup.h"
#include "shared/chart_options.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

namespace app {

using namespace shared;
namespace keys = platform::keys;

static void AskForSyntheticTest() {
  if (HasTests()) return;
  const int type = ToLong(ParseDecimal(AskText("Test Type").value_or("")));
  if (!ProgramClosing && !HasTests()) CreateSyntheticTest(type);
}

static void PressWithCtrl(int key, int shift) {
  if (key == keys::F1) ShowTools();
  if (key == keys::F2 && shift == keys::WithCtrl) AskForPIDConfiguration();
  if (key == keys::F3) ShowGraphXY();
  if (key == keys::F4) AskForSyntheticTest();
}

// False when the key means nothing with both.
static bool PressWithCtrlAndShift(frmMain& window, int key) {
  switch (key) {
    case 'C':
      ReturnToCorrections();
      return true;
    case 'Z':
      // Its menu entry cannot be chosen while the access level hides it.
      if (AskForFullAccess() && CanUseCommand("mnLoadCell")) ShowLoadCellWizard();
      return true;
    case 'R':
      ShowRampAdvanced();
      return true;
    case keys::F11:
      window.ToggleChartOnlyView();
      return true;
    case 'T':
      window.optX->setCurrentIndex(GM_MODE_TIME);
      window.oGraphs->SetViewOptions(VI_MAIN, VO_SHOW_LOSSES_DOTS, 1);
      window.oGraphs->Refresh();
      return true;
    case 'S':
      window.optX->setCurrentIndex(GM_MODE_SPEED);
      return true;
    case 'P':
      window.optX->setCurrentIndex(GM_MODE_RPM);
      return true;
    case 'F':
      if (IsRecording()) return true;
      RecCtrl(CTRL_filter_end_active, 1 - RecCtrl(CTRL_filter_end_active));
      window.UpdateAll(HPC_ALL, -1);
      return true;
    case keys::F2:
      SendUnitParameter(CMD_CONS_BUTTONS, 22000);
      return true;
    default:
      return false;
  }
}

void frmMain::KeyDown(int& key, int shift) {
  if (cargando) return;
  const int pressed = key;
  const bool withCtrl = shift & keys::WithCtrl;
  if (pressed == keys::F5 && withCtrl) {
    return ChooseMenuEntry(Find<QAction>("recalculate"));
  }
  if (chart.CutToolActive) chart.ShowCutPointer("cut_right");
  if (pressed == keys::Escape) {
    // It still stops what runs, but does not ask to end the program.
    const bool leavesMenus = menuBar->hasFocus(), closesWarning = WarningWindowOpen();
    const bool closesResults = !closesWarning && results.IsShown();
    if (!leavesMenus) key = 0;
    if (closesWarning) UnloadSafe(platform::Loaded<frmWarning>());
    if (closesResults) results.showResults();
    return HandleEscape(leavesMenus || closesWarning || closesResults);
  }
  if (pressed == keys::F5 && !shift) {  // the menu is locked while a test records
    if (!keys::IsRepeat()) NextRunState(0);
    return;
  }
  if (pressed == keys::F2 && !shift && optGroups->hasFocus()) {
    // The first tab, of all channels, is never the current group's.
    if (optGroups->currentIndex() + 1 == CurrentGroupTab) RenameChannelGroup();
    return;
  }
  if (focusWidget() != txtComments) {
    if (pressed == keys::Add) chart.ZoomIn();
    if (pressed == keys::Subtract) chart.ZoomOut();
    if (pressed == 'M') ChooseMenuEntry(Find<QAction>("mnAddCalcChannel"));
  }
  if (withCtrl) PressWithCtrl(pressed, shift);
  // Taken here, Ctrl+Shift+F2 is not Shift+F2 as well: that is the starter.
  if (withCtrl && (shift & keys::WithShift) && PressWithCtrlAndShift(*this, pressed)) key = 0;
  HandleRemoteKey(key, shift, false, true);
  chart.StepViewTab(pressed, shift);
  if (pressed == keys::F12 && !withCtrl && !keys::IsRepeat()) ChooseMenuEntry(Find<QAction>("mnImprimir"));
}

void frmMain::KeyUp(int& key, int shift) {
  if (chart.CutToolActive) chart.ShowCutPointer("cut_left");
  HandleRelayKey(key, shift);
}

void frmMain::KeyPress(int& character) {
  if (focusWidget() != txtComments) NumericKeyFilter(character);
}

}  // namespace app
