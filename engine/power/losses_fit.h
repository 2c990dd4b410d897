#pragma once

#include <cmath>
#include <span>

namespace engine {

// The loss torque of roller and drivetrain over the angular speed w: e^A * e^(B * w).
struct LossesFit {
  float Losses_A = 0, Losses_B = 0;

  struct Sample {
    float w, torque;
  };
  void Fit(std::span<const Sample> samples);
  float Power(float w) const {
    constexpr float absurd = 1e8f;  // W
    const float power = std::exp(Losses_A) * std::exp(Losses_B * w) * w;
    return power < absurd ? power : 0;
  }
};

}  // namespace engine
