#pragma once

// Before a run: its set-up, and the calibration of gear ratio, load cells and speedometer.

#include "app/testsetup/gear_ratios.h"
#include "app/testsetup/hooks.h"
#include "app/testsetup/step_list.h"
#include "app/testsetup/test_types.h"

namespace app {

// Connects what the areas below need of the set-up. Once, before the main window loads.
void ConnectTestSetup();

void ApplyWeather();                     // to live values and formulas; the open set-up does it by itself
void ReloadTestSetup();                  // after another bench profile or the configuration window
void ReapplyDriveMode(QWidget* window);  // the one chosen in the set-up, else the unit's own
void ImportTestSetup(int test);          // the next run repeats its conditions

void ShowRatioWindow(bool ratio_go_next);  // with it, Continue goes on with the run
void ShowHistogram();                      // of the current test's gear ratio
void ShowLoadCellWizard();
void ShowSpeedCalibration();

// What the sequencer shows in the set-up window while that is open.
void LoadStepTestData();
void ShowSequenceFileName();
void ShowSequencerStatus(const QString& text, float throttle);

}  // namespace app
