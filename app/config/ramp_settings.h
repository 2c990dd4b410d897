#pragma once

#include "app/config/link/unit_parameters.h"

// How the next run is controlled: test mode, target, ramp, automatic start and stop.
namespace app {

// Sets the kind of the next test, TestMode, where it is kept:
//   Config.TestTypeMode    for the set-up and the settings
//   Config.ActiveTestType  for the mark that a recording gets; a sequence may record other kinds
//   CTRL_test_mode         for the engine, which ends a recording by it; lent to sequences and step tests
//   TD_Test_Mode           for the live power, which counts the brake by it; the PID monitor follows the brake there
// The unit hears nothing of it: CMD_MODE is an order to the brake.
void SetTestType(int type);

void LoadAutoStartSettings();  // limits of the automatic start and stop, and the time between two ramps
void SaveAutoStartSettings();  // the limits
void LoadRampSettings();       // those and all others of the ramp
void SaveRampSettings();

// Lends the unit another CMD_MIN_RPM or CMD_MAX_RPM for a step test or a sequence. The next test gets its own back.
void LendSpeedLimit(int parameter, float value);

float BuildRampMap();      // of the advanced ramp, while it is on; answers the rate with which a ramp begins
bool ProgramFillsSetup();  // the program is filling the set-up window: the operator has ordered nothing
// Whether the set-up may choose another speed for whom the brake holds, as in direct mode.
bool SteersHeldDriver();
void SendOfSetup(int key, float value);                  // what the set-up chooses
void SendRampToUnit(UnitSender send = SendOfSetup);      // speed range and rate
void SendTestModeToUnit(UnitSender send = SendOfSetup);  // test mode of the next run, with its target or ramp

}  // namespace app
