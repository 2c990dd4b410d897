#pragma once

#include <QString>

#include "app/testsetup/testsetup.h"
#include "platform/clock.h"

// What the parts of the run control share.
namespace app {

struct RunMemory {
  platform::Deadline nextPress{0};  // until then a press of Start is still the last one
  bool unconnectedStartAsked = false;
  bool isStopped = false;  // since the end of the last test, by hand or by a fault: no test follows by itself
  bool isHalted = false;   // by a fault since the last Start, maybe while a test was being made or saved
  bool isRecording = false;
  bool hadGauges = false;          // they stayed open when the recording began
  bool isLeadingIn = false;        // from the Start that leaves the gauges until the recording begins
  bool isBraked = false;           // the bench still slows down the vehicle of the last run
  bool isEmergencyBraked = false;  // since the last Start
  platform::Deadline fanStop;
};
extern RunMemory Run;

constexpr double pressTime = 0.5;

void GoOnWithRun(float step = 0);            // what a press of Start does
void NoteStopReason(const QString& reason);  // which the test keeps, unless it has one
void StopRun(const QString& reason);

bool AreLightsOn();         // the steady phase or the start lights: the throttle is open, and nothing records yet
void NoticeRunCalledOff();  // on every frame too: the engine may fall to idle without a word

void ApplyEndOfTestBrake();
void RearmAfterRun();

}  // namespace app
