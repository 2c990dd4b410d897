#pragma once

#include <QString>

#include "app/config/config.h"

namespace app {

// After a run the engine still turns the rollers fast. The bench is held in the mode that slows them down until the
// engine has come below its start speed.
extern bool EndOfTestHold;
void CheckStartRpmReached();       // on every data frame
bool HoldsDriver();                // the brake: freed, the engine would race to its limiter
bool HoldByRatio(float ratio);     // he stays as fast; false when that has to wait
void FreeBrakeWhenSlow();          // unless somebody else has the bench by then
void KeepBrakeInHand();            // the operator has ordered it anew since
void LeaveBrake(UnitSender send);  // when the program ends: the unit goes on holding whom it holds
bool EndWhatIsOn();                // by hand, and bench tests: the throttle before the brake. False when nothing was on
void DropEndOfTestHold();          // the next run begins, maybe before the last one has slowed down
void TakeBench();                  // for a run, a sequence or a drive cycle: that, and all that is being tried out ends

// A message that nobody needs during the run: its box would have the keyboard. None holds up the end of the program.
void TellAfterRun(const QString& text);

// For the run control.
void WatchBrake();    // when the program starts
void HoldAfterRun();  // the driver's foot may still be down, and the bench has to slow down
void ForgetHold();    // a recording has set the brake itself
bool IsHeldSpeed(float rpm);
bool AwaitsSlowVehicle();  // to switch off what is still on
void RearmAfterRun();

void CheckFanRunOn();  // on every tick of tmrRun: the fan runs on for a while

float HoldingForce();  // of a brake that holds a speed or follows a driver, in per cent
void FollowDriver();   // a fixed brake gets harder when it lets him get faster, until another is ordered

// An alarm has applied it: nothing replaces it, also not the end of a run or a sequence, until the rollers stand.
void KeepEmergencyBrake(bool on);
bool IsEmergencyBraked();

}  // namespace app
