#pragma once

#include <QString>

namespace app {

// Results in words. Empty where the test lacks the channel.
struct PeakSummary {
  QString peakPower, averageWheelPower, averageEnginePower;
  QString peakTorque, averageTorque, peakAuxTorque;
  QString maxSpeed, maxRollerRpm, maxEngineRpm;
};
PeakSummary GetPeakSummary(int test, int mode);  // GRAPH_MODE: on which axis the peaks stand

bool IsOfVehicle(int test);    // not of an engine bench
float TestDiameter(int test);  // mm, of the rollers that were in use: goes with the main roller speed

// Writes the results of all tests into the list. `originals` has it fill in the values shown first where they lack.
void RefreshTestResults(bool originals);
void NameResultColumns();  // of the peaks: their unit, and that of the X axis

// Adds to the second test how much more power and torque it has than the first at the same roller speed, as far as both
// tell them.
void CreateDifferenceTest(int first, int second);

// These tests have changed: their differences to others, and those of others to them, are worked out anew. One that can
// no longer be told goes.
void FollowComparedTests(int firstChanged, int end, bool isEdit);

}  // namespace app
