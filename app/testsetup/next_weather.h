#pragma once

#include <optional>

#include "app/services/services.h"

namespace app {

// The air of the next test, as it was typed, or as the weather station and the intake's own sensor measure it.
class NextWeather {
 public:
  NextWeather();

  void Temperature(float celsius) { room.temperature = celsius; }  // typed
  void Humidity(float percent) { room.humidity = percent; }        // typed
  const Weather& Room() const { return room; }

  // The channel whose temperature counts in place of the room's; 0 for none.
  void use_intake_temp(int key);
  std::optional<float> IntakeTemperature() const;  // while that channel delivers one

  // Takes the readings into the next test, and works out its correction.
  AirCorrection Update();

 private:
  Weather room;
};

void ApplyCorrectionFactor(float factor);  // to live power and torque

}  // namespace app
