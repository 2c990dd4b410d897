#pragma once

namespace app {

// The recording of a test. StartTest makes the new test 0; EndTest finishes it: calculated, saved if that is automatic,
// shown. A run calls both by itself.
void StartTest();
void EndTest();      // nothing once ProgramClosing is set
bool IsRecording();  // from the one to the other

void BeginRecording();  // of a run: the unit goes into the control mode of the test first

// Saves and removes the oldest tests when as many are loaded as settings allow. It may ask; what is not saved stays.
void MakeRoomForTest();

}  // namespace app
