#pragma once

namespace app {

// Each of these has two homes: the configuration for new tests, and the list and the engine for a stored test.
enum class Correction {
  Transmission,  // percent
  DrivetrainOn,
  DrivetrainInertia,
  EngineOn,
  EngineInertia,
  UpdateLosses,  // the friction channel, after the transmission's correction
  NoCellWhileCoasting,
  AddLosses,  // of stored tests only
};

// Of a stored test, or below 0 of the tests to come. A switch is 0 or 1. A stored test is to be calculated again.
double CorrectionValue(int test, Correction correction);
void SetCorrectionValue(int test, Correction correction, double value);

}  // namespace app
