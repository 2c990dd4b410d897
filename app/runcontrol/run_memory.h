#pragma once

#include <QString>

#include "app/testsetup/testsetup.h"
#include "platform/clock.h"

// What the parts of the run control share.
namespace app {

// How far a run has come is its RunState. Beside that:
//
//                      set by                            cleared by                while it is set
//   isRecording        StartTest                         EndTest                   no other test begins
//   CTRL_datarec       StartTest, the engine             EndTest, CallOffRun       the engine stores samples
//   isStopped          Esc, StopRun, a drive cycle       EndTest                   no test follows by itself
//   isHalted           HaltRuns, lost link, console Esc  Start, StartTest          as isStopped; no open throttle
//   isLeadingIn        a Start that leaves the gauges    StartTest                 its end is told as RunCalledOff
//   isJoining          EndTest of a full test            its end, EndJoin          the bench stays as it is
//   EndOfTestHold      the end of a run, a brake that    a slow vehicle, Start     the brake keeps its mode
//                      holds somebody and shall be free                            (after_run.cpp)
//   KeepEmergencyBrake an alarm                          with EndOfTestHold        no other brake replaces this one
//   SequencerRunning   StartSequencer                    StopSequencer             Start ends it, nothing else
//   QuestionOpen()     message boxes, HoldOffRuns        their end                 no run starts, one still ends
//
// IsRecording() is the program's word for a recording. CTRL_datarec is the engine's: an automatic start sets it before
// the program has made the test, its automatic stop clears it before EndTest, and between two continuous tests it
// stays.
//
// The program opens the throttle through SendByProgram only, which asks MayOpenThrottle (hooks.cpp).
struct RunMemory {
  platform::Deadline nextPress{0};  // until then a press of Start is still the last one
  bool unconnectedStartAsked = false;
  bool isStopped = false, isHalted = false, isRecording = false, isLeadingIn = false;
  bool isJoining = false;
  bool hadGauges = false;  // they stayed open when the recording began
  platform::Deadline fanStop;
};
extern RunMemory Run;

constexpr double pressTime = 0.5;

void GoOnWithRun(float step = 0);            // what a press of Start does
void NoteStopReason(const QString& reason);  // which the test keeps, unless it has one
void StopRun(const QString& reason);

void OpenRunThrottle();  // as far as the set-up says; a sequence sets its own, along a drive cycle it is the driver's

bool FollowsAtOnce();       // a test that is started now records without a lead-in
bool AreLightsOn();         // the steady phase or the start lights: the throttle is open, and nothing records yet
void NoticeRunCalledOff();  // on every frame too: the engine may fall to idle without a word

void EndJoin();           // no test follows the last one at once: its run is over
void NoticeJoinBroken();  // a question is open, or no test may follow

void WatchBrake();    // when the program starts
void HoldAfterRun();  // the driver's foot may still be down, and the bench has to slow down
void ForgetHold();    // a recording has set the brake itself
bool IsHeldSpeed(float rpm);
bool AwaitsSlowVehicle();  // to switch off what is still on
void RearmAfterRun();

}  // namespace app
