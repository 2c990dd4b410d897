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
void GoOnWithRun(float step = 0);  // the same, but a sequence that goes on is not ended
constexpr double pressTime = 0.5;  // a button may bounce, or be pressed twice in a hurry

bool FollowsAtOnce();  // a test that is started now records without a lead-in
bool AreLightsOn();    // the steady phase or the start lights: the throttle is open, and nothing records yet

void OnRunStateChanged();  // on every OnRecModeChanged

// A run that does not record yet goes back to its beginning.
void CallOffRun(int backTo = shared::WM_GAUGES);
void NoticeRunCalledOff();  // on every frame: the engine may fall to idle without a word

// For the emergency stop and the alarms: nothing opens the throttle or takes the brake again before the next Start. A
// recording goes on, and so does a sequence.
void HaltRuns();

}  // namespace app
