#pragma once

#include "app/config/config.h"
#include "app/sequencer/script/script_program.h"
#include "app/sequencer/sequencer_settings.h"

// Start, pause and stop of a sequence of any kind: the fixed profile, a script or a drive profile.
namespace app {

void StartSequencer(int mode);  // SequencerType. What can not be loaded is reported, and starts nothing
void StopSequencer();           // applies the stop options, once for a run, and ends its recording

void PauseSequencer();  // bed and starter stop, all other outputs stay
void ResumeSequencer();
bool IsSequencerPaused();
void RequestStepPause(bool on);  // the script that runs, or is started next, pauses after one line

void RecordSequence();  // at once: the next sequence goes on in this test, and its end ends it

ScriptProgram RunningScript();  // empty when none runs

// Ratio, rates and gains of the unit, and every item, are lent to the sequence until it is over.
void SendOfSequence(int key, float value);
Borrowed& LentToSequence();

// By what its power is calculated: a test that has begun as one of another kind may go on as this one.
void MarkRecording(int type);
void NoticeFreePull();  // the script waits: an engine with gas and without a brake gets faster by itself
void StopAsTestType();  // whether a recording stops by itself, now that the script has ordered another mode

void SetSequencerStatus(const QString& text);

// "ON", "WAIT" for the start lights, or "OFF". True when a recording has started; when it can not, the sequence stops.
bool ScriptRecord(const QString& argument);

void StartSteadyTimer();  // the countdown in the brake monitor

void PrepareSequenceRuns();  // once, when the engine is there

}  // namespace app
