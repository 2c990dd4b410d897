#pragma once

#include "shared/rec_ctrl.h"

namespace app {

// The state of the run, WAIT_STAT_ENUM. It lives in the engine, which moves it too, and tells every write as
// OnRecModeChanged before the write returns.
void RunState(int state);
void SetRunStateIdle();

// Start, whatever it was pressed on: goes on with the run by one state. Within 0.5 s it counts once. A step above 3
// opens the gear ratio window instead.
void NextRunState(float step);
void GoOnWithRun(float step = 0);  // the same, whoever has the bench
constexpr double pressTime = 0.5;

bool FollowsAtOnce();  // a test that is started now records without a lead-in
bool AreLightsOn();    // the steady phase or the start lights: the throttle is open, and nothing records yet

void OnRunStateChanged();  // the main window hands this over from OnRecModeChanged

// Esc in the main window or on the remote console: ends what goes on, and in the main window, when nothing does, the
// program.
void HandleEscape(bool fromRemote);

void NoticeRunCalledOff();                        // on every frame: the engine may fall to idle without a word
void CallOffRun(int backTo = shared::WM_GAUGES);  // unless it records already

// For the emergency stop and the alarms: nothing opens the throttle or takes the brake again before the next Start. A
// recording goes on, and so does a sequence.
void HaltRuns();

}  // namespace app
