/*
 * Turns the orders, the speed and the torque into four brake outputs for one time step. Step
 * chooses the target by mode; the modes that hold a speed hand their error to Regulate, a PID
 * loop. The torque mode works on the same integral, so a change between these modes goes on from
 * the output built up so far.
 */
#include "virtualbench/bench/brake_controller.h"

#include <algorithm>

namespace virtualbench {

// A positive error is too fast and asks for more brake. At a KP and TI of 1 and a TD of 0, 100 rpm
// give 0.4 at once, and the integral adds 0.4 per second.
double BrakeController::Regulate(const Orders& orders, double error, double seconds) {
  constexpr double gain = 0.004;  // of the output for each rpm, at a KP of 1
  const double slope = (error - lastError) / seconds;
  lastError = error;
  const double direct = gain * orders.kp * (error + orders.td * slope);
  if (orders.ti > 0) integral += gain * orders.kp * error * seconds / orders.ti;
  // Limiting the integral to the range of the output keeps it from winding up while the brake is
  // already at its limit.
  integral = std::clamp(integral, 0.0, 1.0);
  return std::clamp(direct + integral, 0.0, 1.0);
}

std::array<double, 4> BrakeController::Step(const Orders& orders, double speed, double torque, double seconds) {
  const bool entered = orders.mode != mode;
  mode = orders.mode;
  if (entered) lastError = 0;
  double output = 0;
  switch (mode) {
    case 1:  // steady
    case 3:  // road simulation: the PC moves the speed
      target = orders.speed;
      output = Regulate(orders, speed - target, seconds);
      break;
    case 2:  // ramp
      if (entered) target = speed;
      target += orders.rampRate * seconds;
      if (orders.rampRate > 0) target = std::min(target, speed + orders.threshold);  // the engine can not follow
      if (orders.maximum > 0) target = std::min(target, std::max(orders.maximum, orders.minimum));
      if (orders.rampRate < 0) target = std::max(target, std::min(orders.maximum, orders.minimum));
      output = Regulate(orders, speed - target, seconds);
      break;
    case 4:
      target = speed;
      return orders.manual;
    case 7:
      target = speed;
      integral = std::clamp(integral + (orders.torque - torque) * 0.002 * seconds, 0.0, 1.0);
      output = integral;
      break;
    default:
      target = speed;
      integral = 0;
  }
  return {output, output, output, output};
}

}  // namespace virtualbench
