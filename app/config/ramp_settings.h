#pragma once

#include "app/config/unit_parameters.h"

// How the next run is controlled: test mode, target, ramp, automatic start and stop.
namespace app {

void LoadAutoStartSettings();  // limits of the automatic start and stop, and the time between two ramps
void SaveAutoStartSettings();  // the limits
void LoadRampSettings();       // those and all others of the ramp
void SaveRampSettings();

// CMD_MIN_RPM or CMD_MAX_RPM of a step test or sequence. The unit has its own back for the next test.
void LendSpeedLimit(int parameter, float value);

float BuildRampMap();  // of the advanced ramp, while it is on; answers the rate with which a ramp begins
void SendRampToUnit(UnitSender send = SendUnlessTaken);      // speed range and rate
void SendTestModeToUnit(UnitSender send = SendUnlessTaken);  // test mode of the next run, with its target or ramp

}  // namespace app
