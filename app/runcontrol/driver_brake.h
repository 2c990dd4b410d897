#pragma once

#include <optional>

#include "app/config/config.h"

// The brake against whoever drives: what it does now, and how it goes on holding him when its former order is over.
// Speeds are those of the engine, as the unit controls them.
namespace app {

void WatchBrake();                     // on every data frame, while speeds are known
void ForgetWatchedBrake();             // when the program starts
bool BrakeWorks();                     // it has worked within the last second
bool IsVehicleSpeedingUp();            // it has got faster within the last second
bool IsStrongerNeeded(float percent);  // whoever drives now may race against a fixed brake of so many per cent
std::optional<float> PresentSpeed();

// On its own bench an engine has no driver but the unit's throttle, where that is in use and told to close. The brake
// then lets the engine idle, and holds it at the start speed of the next run only if the throttle has stayed open.
bool HasNoDriver();

void HoldSpeed(float rpm, UnitSender send = SendByProgram);
void HoldSpeedReached();        // in place of a ramp or a road, which would go on up to the limiter of the engine
bool HoldByRatio(float ratio);  // another ratio, the same speed of the vehicle. False when that has to wait
void FreeBrake();

bool IsHeldSpeed(float rpm);  // a target that was ordered to hold a driver, and so is none for a test
void RememberHeldSpeed(float rpm);

// A fixed brake that lets a driver get faster gets harder, until another one is ordered.
void FollowDriver();
void HardenBrake();  // on every data frame

// The force that holds a driver now, in per cent: with less he would race. 0 for a fixed brake that the operator has
// ordered.
float HoldingForce();

// The brake that an alarm has applied stays until the rollers stand: neither the end of a run nor that of a sequence
// replaces it.
void KeepEmergencyBrake(bool on);
bool IsEmergencyBraked();

}  // namespace app
