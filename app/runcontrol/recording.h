#pragma once

namespace app {

// The recording of a test. StartTest makes the new test 0, EndTest finishes it: calculated, saved if that is automatic,
// shown. A run does both by itself.
void StartTest();
void EndTest();      // nothing once ProgramClosing is set
bool IsRecording();  // between the two

}  // namespace app
