#pragma once

// The windows in which the technician watches and tunes the brake controller, and sets up what the unit drives.
#include <cstdint>

#include "app/brakecontrol/hooks.h"

namespace app {

void ShowPIDMonitor();
void ShowPidMap(int map_type, bool modal = false);  // 0 opens on the map of the gain, any other on that of the brake
void ShowRampAdvanced();
void ShowThrottleSetup();
void ShowStepperSetup();
void ShowHubMonitor();
void CloseBrakeWindows();  // all six; they store what they keep

// Ends every brake test, the self-tune and what was set by hand in these windows, with their outputs at 0. False when
// nothing was on.
bool EndBenchTests();
// A run begins: the brake tests and the self-tune end. What the operator holds by hand stays.
void YieldToRun();

extern int16_t StepListMode;  // 1: the monitor's steady targets go through the step list; 0: by a fixed step

// --- The monitor's countdown, txtSteadyTimer; nothing happens while the monitor is closed ----------------------------

void ShowSteadyTimer(int seconds);
bool CountDownSteadyTimer();  // by a second; false when it stood at 0 and has turned green: no more ticks are needed

// Connects what the areas below need of the brake control. Once, before the main window loads.
void ConnectBrakeControl();

}  // namespace app
