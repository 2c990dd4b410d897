/*
 * Hands requests from elsewhere in the program on to the set-up window and to the windows for
 * ratio, histogram, load cells and speed calibration. Calls that touch the set-up's own fields
 * look it up with Loaded and do nothing while it is not there, so the caller need not ask first.
 * ConnectTestSetup fills the hooks through which other areas reach this one, and has to run before
 * they are used.
 */
#include "app/testsetup/testsetup.h"

#include "app/configwindows/configwindows.h"
#include "app/gauges/gauges.h"
#include "app/testsetup/frm_histo.h"
#include "app/testsetup/frm_load_cell.h"
#include "app/testsetup/frm_ratio.h"
#include "app/testsetup/frm_speed_cal.h"
#include "app/testsetup/frm_test_data.h"
#include "app/testsetup/hand_controls.h"
#include "shared/rec_ctrl.h"
#include "shared/unit_commands.h"

namespace app {

using platform::Loaded;

void ConnectTestSetup() {
  StepTestSettings = {};
  WatchHandControls();
  hooks::LoadTestSetup = platform::Get<frmTestData>;
  hooks::ParseGearList = ParseGearList;
  hooks::ConvertSpeedCheck = frmSpeedCal::ConvertSpeeds;
  hooks::UpdateCurrentGear = UpdateCurrentGear;
  hooks::ShowRatioWindow = [] { ShowRatioWindow(false); };
  hooks::UpdateQVxEnables = [] {
    if (auto* window = Loaded<frmTestData>()) window->UpdateQVxEnables();
  };
  hooks::ResetThrottleSlider = [] {
    if (auto* window = Loaded<frmTestData>()) window->ShowThrottleValue(0);
  };
}

void ReloadTestSetup() {
  frmTestData* window = Loaded<frmTestData>();
  if (!window) return;
  window->LoadRatioFields();
  window->LoadRampBoxes();
  window->UpdateQVxEnables();
}

void ReapplyDriveMode(QWidget* window) {
  if (ConnectionState < LINK_STOPPED) return;  // a unit that is just connecting gets the bench's mode anyway
  // A loaded set-up goes first, because its box holds the operator's choice. Otherwise the unit's
  // own parameter is applied again, unless it is negative.
  if (auto* setup = Loaded<frmTestData>()) return setup->cmbAWDmode_Click();
  if (int mode = ToInteger(GetUnitParameter(shared::CMD_DRIVE_MODE)); mode >= 0) SetDriveMode(window, mode);
}

void ShowRatioWindow(bool ratio_go_next) {
  if (RunHasBench()) return;
  ShowFormSafe<frmRatio>();
  // Written at each opening, so that a true left by an earlier call cannot make a later Continue
  // go on with the run.
  if (auto* window = Loaded<frmRatio>()) window->ratio_go_next = ratio_go_next;
}

void ShowHistogram() {
  ShowFormSafe<frmHisto>();
}

void ShowLoadCellWizard() {
  if (IsBenchFreeFor("a calibration")) ShowFormSafe<frmLoadCell>();  // a road simulation needs the cells
}

void ShowSpeedCalibration() {
  ShowFormSafe<frmSpeedCal>();
}

void LoadStepTestData() {
  if (auto* window = Loaded<frmTestData>()) window->LoadStepTestData();
}

void ShowSequenceFileName() {
  if (auto* window = Loaded<frmTestData>()) window->ShowSequenceFileName();
}

void ShowSequencerStatus(const QString& text, float throttle) {
  if (auto* window = Loaded<frmTestData>()) window->ShowSequencerStatus(text, throttle);
}

}  // namespace app
