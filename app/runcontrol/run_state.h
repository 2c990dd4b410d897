#pragma once

namespace app {

// The state of the run, WAIT_STAT_ENUM. It lives in the engine, which moves it too, and tells every write as
// OnRecModeChanged before the write returns.
void RunState(int state);
void SetRunStateIdle();

// Start, whatever it was pressed on: goes on with the run by one state. Within 0.5 s it counts once. A step above 3
// opens the gear ratio window instead.
void NextRunState(float step);

void OnRunStateChanged();  // the main window hands this over from OnRecModeChanged

// Esc in the main window or on the remote console: ends what goes on, and in the main window, when nothing does, the
// program.
void HandleEscape(bool fromRemote);

void CallOffRun();  // back to the gauges, unless it records already

// For the emergency stop and the alarms: nothing opens the throttle or takes the brake again before the next Start. A
// recording goes on, and so does a sequence.
void HaltRuns();

}  // namespace app
