#pragma once

#include <optional>

#include "app/services/services.h"

namespace app {

// The air of the next test, as it was typed, or as the weather station and the intake's own sensor measure it.
class NextWeather {
 public:
  Weather Room() const;

  // The channel whose temperature counts in place of the room's; 0 for none.
  void use_intake_temp(int key);
  std::optional<float> IntakeTemperature() const;  // while that channel delivers one

  // Takes the readings into the next test, and works out its correction.
  AirCorrection Update();
};

void ApplyCorrectionFactor(float factor);  // to live power and torque

}  // namespace app
