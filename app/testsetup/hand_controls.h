#pragma once

#include "app/config/config.h"

// Throttle, brake and fan as the operator holds them in the set-up window, and their way back to rest.
namespace app {

void OpenThrottleByHand(float percent);
void RunFanByHand(float percent);
void SendManualBrake(UnitSender send = SendUnlessTaken);  // Config.manual_brake_Value, to every axle

// Switches off what is on, when the window closes and no run takes it over.
void ReleaseHandControls();
void WatchHandControls();  // from the start of the program on: they rest after a lost link, and at its end

}  // namespace app
