#pragma once

#include <cmath>

namespace engine {

// The loss torque of roller and drivetrain as a function of the angular speed w: e^A * e^(B * w).
struct LossesFit {
  float Losses_A = 0, Losses_B = 0;

  float Power(float w) const { return std::exp(Losses_A) * std::exp(Losses_B * w) * w; }
};

}  // namespace engine
