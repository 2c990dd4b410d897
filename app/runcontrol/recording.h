#pragma once

#include <QString>

namespace app {

// The recording of a test. StartTest makes the new test 0; EndTest finishes it: calculated, saved if that is automatic,
// shown. A run calls both by itself.
bool StartTest();  // false when it does not record: a question is open, or it was ended while it began
void EndTest();    // nothing once ProgramClosing is set
void StopRun(const QString& reason = {});    // ends the recording, and no other follows by itself
void NoteStopReason(const QString& reason);  // the test keeps the first one

// The same for a drive cycle: its test goes on past the end speed of a run, until the cycle ends it.
bool StartTestOfCycle();
void EndTestsOfCycles();  // from the start of the program on: after a cycle, runs stop at their end speed again

// On every frame: what a step test, a sequence or a drive cycle records gets longer until that ends it.
void MakeRoomForSamples(int position);

// Between two tests of which one follows the other at once, throttle and brake stay on.
void LetNoTestFollow();     // the test that is recorded or being finished is the last one: the bench is free after it
void CheckFollowingTest();  // on every frame: no test follows when something holds it up, as an open message box would

void OpenRunThrottle();  // as far as the set-up says; a sequence sets its own, along a drive cycle it is the driver's

void SendModeOfRun();   // the brake takes the mode of the test, unless that goes on in the present one
bool BeginRecording();  // of a run: the unit goes into the control mode of the test first

// What has been recorded so far becomes a whole test, and nothing is shown: for a program that must end at once.
void CutRecordingShort(const QString& reason);

// Saves and removes the oldest tests when as many are loaded as settings allow. It may ask; what is not saved stays.
void MakeRoomForTest();

}  // namespace app
