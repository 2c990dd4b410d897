/*
 * Removes the selected test, the hidden ones or all of them, then redraws what shows the list. The
 * question about unsaved tests comes before the first removal, so Cancel leaves the list whole.
 * Removing hidden or all tests ends a run before asking.
 */
#include "app/mainwindow/test_removal.h"

#include "app/channels/channels.h"
#include "app/mainwindow/busy.h"
#include "app/mainwindow/frm_main.h"
#include "app/mainwindow/save_question.h"
#include "app/mainwindow/unit_ports.h"
#include "app/runcontrol/runcontrol.h"
#include "app/testfiles/testfiles.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"

namespace app {

using namespace shared;

// Takes the index of a test, or -1 for all and -2 for the hidden ones.
static bool MayRemove(int tests) {
  return AskSaveChangedTests(tests) != frmMyMsgbox::Cancel;
}

// No run goes on with tests that are about to leave.
static void EndWhatGoesOn(frmMain& window) {
  CallOffRun();
  MainEnumComs(true);
  window.gauges.ShowGaugesRunning(false);
  CloseResultsPopup();
  RecCtrl(CTRL_datarec, 0);
}

static void ShowWhatIsLeft(frmMain& window) {
  EngineControl->Refresh();
  window.ActualizaVentanas();
  window.channels.LoadChannelListCtrl();
  window.UpdateButtons();
}

void RemoveSelectedTest(frmMain& window) {
  CloseResultsPopup();
  if (Tests.Count() == 0) return;
  // Handed over before the question, since RemoveAllTests asks itself.
  if (Tests.Count() == 1) return RemoveAllTests(window);
  const int test = EngineControl->TestSelCUR();
  if (!MayRemove(test)) return;
  RemoveTestFromList(test);
  EngineControl->TestSelCUR(0);
  ShowWhatIsLeft(window);
}

void RemoveHiddenTests(frmMain& window) {
  EndWhatGoesOn(window);
  constexpr int hidden = -2;
  if (!MayRemove(hidden)) return;
  {
    const Busy busy;
    // Goes backwards: removing test 2 moves test 3 to 2, which has already been looked at.
    for (int test = Tests.Count() - 1; test >= 0; --test) {
      if (EngineControl->Test(test, TD_Visible).toInt() == 0) RemoveTestFromList(test);
    }
  }
  ResetChartZoom();
  ShowWhatIsLeft(window);
}

void RemoveAllTests(frmMain& window) {
  EndWhatGoesOn(window);
  constexpr int all = -1;
  if (!MayRemove(all)) return;
  {
    const Busy busy;
    // The overload without a window empties the list.
    RemoveAllTests();
  }
  ResetChartZoom();
  ShowWhatIsLeft(window);
}

}  // namespace app
