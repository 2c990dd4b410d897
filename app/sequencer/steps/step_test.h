#pragma once

// The tests in which the brake holds the engine at set speeds: those of the step list, or the operator's own. Each
// speed that has been stable for the recording time gives a line in the test's comments.
namespace app {

void PrepareStepTest();
void StartStepTest();
void StartSteadyTest();
void SendStepThrottle();
void StepTestFrame(int pos);          // with every data frame; `pos` is its place in the test
void StepTargetChanged(float value);  // of a steady test
void EndStepTest();
void LeaveOutSteps();     // a sequence goes on in the test of a step test, with speeds of its own
void BreakOffStepTest();  // ends a step test for an alarm, and no other kind of test

int MoveStepIndex(int delta);  // goes to another place of the step list, and gives its speed

int StepTarget();        // rpm
float StepRecordTime();  // seconds

void PrepareStepRuns();  // once, when the engine is there

}  // namespace app
