#pragma once

#include <array>

namespace virtualbench {

// What the unit's controller does with the brakes: nothing, hold a speed, follow a ramp, hold a torque, or put out what
// it is told.
class BrakeController {
 public:
  struct Orders {
    int mode = 0;
    double speed = 0, rampRate = 0, minimum = 0, maximum = 0, threshold = 500;  // rpm, rpm/s; a limit of 0 is none
    double kp = 1, ti = 1, td = 0;
    double torque = 0;               // N·m
    std::array<double, 4> manual{};  // 0 to 1
  };

  // Outputs 0 to 1 for each brake, from the speed that it regulates and the torque at the load cell.
  std::array<double, 4> Step(const Orders& orders, double speed, double torque, double seconds);

  double Target() const { return target; }  // rpm

 private:
  double Regulate(const Orders& orders, double error, double seconds);

  int mode = 0;
  double target = 0, integral = 0, lastError = 0;
};

}  // namespace virtualbench
