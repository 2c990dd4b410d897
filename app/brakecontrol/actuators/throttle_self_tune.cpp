#include "app/brakecontrol/actuators/throttle_self_tune.h"

#include <cmath>

namespace app {

void ThrottleSelfTune::Begin(Phase next, double volts) {
  phase = next;
  tenths = next == Minimum ? 300 : 500;
  voltage = reference = first = volts;
  quietTicks = direction = 0;
  hasMoved = false;
}

ThrottleSelfTune::Result ThrottleSelfTune::Tick(double volts) {
  constexpr double still = 0.02;  // V
  const bool sweeps = phase == Minimum ? tenths > 250 : tenths < 550;
  if (phase != Idle) tenths = std::clamp(tenths + (phase == Minimum ? -2 : 2), 0, 1000);
  voltage = std::isnan(voltage) ? volts : (3 * voltage + volts) / 4;
  if (phase == Idle) return GoesOn;

  // A reading that comes or goes is no movement, and nothing is known of the time without one.
  if (std::isnan(voltage)) hasMoved = false;
  if (std::isnan(voltage) || std::isnan(first)) first = reference = voltage;
  hasMoved |= std::abs(voltage - first) > 2 * still;
  if (sweeps) {
    reference = voltage;
  } else if (std::abs(voltage - reference) > still) {
    direction = voltage > reference ? 1 : -1;
    reference = voltage;
    quietTicks = 0;
  } else if (++quietTicks > 10) {
    return hasMoved ? Found : NoMovement;
  }
  return GoesOn;
}

}  // namespace app
