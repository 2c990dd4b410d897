#pragma once

#include <QComboBox>
#include <QString>

#include "app/services/text/numbers.h"

namespace app {

struct Weather {
  float temperature = 0, pressure = 0, humidity = 0;  // degrees Celsius, mbar (0 when not known), percent
};

constexpr Plausible temperatureLimits{-60, 120}, humidityLimits{0, 100}, pressureLimits{300, 1200};
constexpr Plausible roomTemperature{-60, 60};                                 // only the intake air is hotter
constexpr Plausible typedCorrection{0.5, 2}, correctionOrNone{0.5, 2, true};  // none follows from the weather

// Refers power to the reference atmosphere of a standard.
struct AirCorrection {
  double factor = 1;
  bool limited = false;  // the weather lies outside of what the standard allows
  float density = 0;     // kg/m3
};

// The standard is known by the first three letters of its name; another name corrects nothing, as does a weather
// without a pressure. What can not be weather is changed in place. The engine type is the number in the list of the
// test's set-up.
AirCorrection CorrectionFactor(Weather& weather, int engineType, const QString& standard);
bool IsCorrectionStandard(const QString& name);  // also none, which is empty
QString StandardName(const QString& text);       // as it is listed: settings and older tests hold "ISO1585"
void ClampWeatherInputs(Weather& weather);
float HumidityAt(float temperature, const Weather& measured);  // of the same air when it is warmed or cooled
float TwoStrokeCorrectionFactor(float temperature, float humidity, float pressure);

void FillCorrectionStandards(QComboBox* list);

}  // namespace app
