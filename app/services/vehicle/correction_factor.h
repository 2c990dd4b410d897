#pragma once

#include <QComboBox>
#include <QString>
#include <algorithm>

namespace app {

struct Weather {
  float temperature = 0, pressure = 0, humidity = 0;  // degrees Celsius, mbar (0 when not known), percent
};

// What can be weather at all; anything else is a slip of the finger or a broken sensor.
struct WeatherLimits {
  float least, most;
  constexpr bool Allow(double value) const { return value >= least && value <= most; }
  constexpr float Clamp(float value) const { return std::clamp(value, least, most); }
};
constexpr WeatherLimits temperatureLimits{-60, 120}, humidityLimits{0, 100}, pressureLimits{300, 1200};

// Refers power to the reference atmosphere of a standard.
struct AirCorrection {
  double factor = 1;
  bool limited = false;  // the weather lies outside of what the standard allows
  float density = 0;     // kg/m3
};

// The standard is known by the first three letters of its name; another name corrects nothing. What can not be weather
// is changed in place. The engine type is the number in the list of the test's set-up.
AirCorrection CorrectionFactor(Weather& weather, int engineType, const QString& standard);
void ClampWeatherInputs(Weather& weather);
float TwoStrokeCorrectionFactor(float temperature, float humidity, float pressure);

void FillCorrectionStandards(QComboBox* list);

}  // namespace app
