#pragma once

#include "app/config/config.h"
#include "app/runcontrol/driver_brake.h"

namespace app {

// After a run the engine still turns the rollers fast: the brake stays on, or slows them down, until the engine has
// come below its start speed. The same goes for a brake that anything else has left on. HoldState tells all that can
// happen.
bool EndOfTestHold();         // the brake stays on until the vehicle is slow
void CheckStartRpmReached();  // on every data frame

// The brake works, or waits to be freed: without it an engine under gas would race to its limiter. Nobody can tell
// whether somebody sits in the vehicle: it is also true for an engine that runs by itself, and for rollers that run
// out.
bool HoldsDriver();

void FreeBrakeWhenSlow();  // unless somebody else has the bench by then
void HoldUntilSlow();      // the same, and a driver on a free brake gets no faster
void KeepBrakeInHand();    // the operator has ordered the brake anew: it stays on
void KeepSteppedSpeed();   // so does a speed that he has stepped by key or console

// A new run or order takes the brake over. A driver who is still fast is held at his present speed until that orders a
// brake of its own.
void DropEndOfTestHold();
void TakeBench();  // for a run, a sequence or a drive cycle: the same, and the tests of brake and throttle end

bool IsSlowedDown();  // after a run: by a fixed brake, or along a ramp whose rate is not that of the next test

// Brake, fan or ignition are still to go off: until the vehicle is slow, the unit has to tell its speed.
bool AwaitsSlowVehicle();

// For the run control.
void HoldOnLostLink();             // from the start of the program on
void HoldAfterRun();               // the driver's foot may still be down, and the rollers have to slow down
void ForgetHold();                 // a recording has set the brake itself
void RearmAfterRun();              // Start is there again, as far as the gauges stay open
void LeaveBrake(UnitSender send);  // when the program ends, the unit goes on holding whom it holds

}  // namespace app
