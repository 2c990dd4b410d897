#pragma once

namespace app {

// Makes a test whose power and torque are known, to check the calculation with: 0 both axles, 1 inertial run, 2 the
// same with ripple, 3 steady with load cell, 4 and 7 speed sweeps, 6 four hubs, 8 two hours. Its comment tells what to
// expect.
void CreateSyntheticTest(int type);

}  // namespace app
