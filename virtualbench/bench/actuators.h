#pragma once

#include <algorithm>

namespace virtualbench {

// A servo on the throttle lever, which moves between two stops whatever the servo is told. Per cent of its travel.
struct ThrottleActuator {
  double closedStop = 0, openStop = 100;

  double Opening(double command, double minimum, double maximum) const {  // 0 to 1
    const double servo = minimum + (maximum - minimum) * command / 100;
    return std::clamp((servo - closedStop) / (openStop - closedStop), 0.0, 1.0);
  }
  static double Volts(double opening) { return 0.5 + 4 * opening; }
};

// A valve on the first brake output, which a stepper motor moves at its own pace. A potentiometer follows it.
class StepperValve {
 public:
  static constexpr double travel = 1023;  // steps

  void Step(double output, double seconds) {  // output 0 to 1
    constexpr double stepsPerSecond = 500;
    position += std::clamp(output * travel - position, -stepsPerSecond * seconds, stepsPerSecond * seconds);
  }
  double Position() const { return position; }
  double Volts() const { return 0.2 + 4.6 * position / travel; }

 private:
  double position = 0;
};

}  // namespace virtualbench
