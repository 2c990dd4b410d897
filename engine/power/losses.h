#pragma once

namespace engine {

class DynoTest;

// What follows the calculation of every sample of a test, in this order. Each needs speed, power and torque.
void SmoothPowerCurve(DynoTest& test);   // power as a smooth function of speed: power_curve.cpp
void CalculateLosses(DynoTest& test);    // from the coast-down behind the power run
void CalculateTotals(DynoTest& test);    // engine power and torque: wheel power, losses and transmission
void RestoreWheelPower(DynoTest& test);  // of a test that keeps its power, but was saved without that at the wheels
void RestoreTorque(DynoTest& test);      // the same for its torque
void CompleteTotals(DynoTest& test);     // of a test that keeps its power, but lacks its losses or its engine power
void FinaliseOutputs(DynoTest& test);
void FindPeaks(DynoTest& test);  // of power and torque, after a run as when it is opened again

}  // namespace engine
