#pragma once

#include "app/services/services.h"

namespace app {

// Finds the stops of the throttle actuator: walks its minimum down, then its maximum up, each until the voltage that
// follows the throttle has stopped moving. It only reckons; its host commands the throttle and sends the limit.
class ThrottleSelfTune {
 public:
  enum Phase { Idle, Minimum, Maximum };
  enum Result { GoesOn, Found, NoMovement };

  void Begin(Phase next, double volts);
  Result Tick(double volts);  // every 50 ms, also while idle; missingNumber without a reading

  Phase TuneState() const { return phase; }
  float Limit() const { return float(tenths) / 10; }  // per cent
  double TuneVoltage() const { return voltage; }
  int Direction() const { return direction; }  // of the last movement: 1 up, -1 down, 0 none yet

 private:
  Phase phase = Idle;
  int tenths = 0;  // kept here: the unit's echo is coarser than a step, and would hold the walk up
  double voltage = missingNumber, reference = missingNumber, first = missingNumber;
  int quietTicks = 0, direction = 0;
  bool hasMoved = false;
};

}  // namespace app
