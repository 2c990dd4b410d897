/*
 * Works out the factor that refers measured power to the reference air of a standard, and the
 * density of the intake air. CorrectionFactor first clamps the caller's weather to what is
 * possible, then holds temperature and pressure within the standard's own limits and notes in the
 * result when that changed something. The first three letters of a name choose both the row of
 * limits and the formula, so a new standard needs a table row and a branch with the same key.
 */
#include "app/services/vehicle/correction_factor.h"

#include <cmath>
#include <limits>

namespace app {

constexpr int turboDiesel = 4;

namespace {

struct Standard {
  const char* name;
  float coldest = 0, hottest = std::numeric_limits<float>::infinity();  // Kelvin
  float highestPressure = std::numeric_limits<float>::infinity();       // mbar
};
// The first row stands for no correction. Find returns it for an unknown key, and its address
// tells callers that nothing was found.
constexpr Standard standards[] = {
    {""},
    {"ISO 1585", 288, 308, 1050},
    {"SAE J1349 (298 K)", 288, 316, 1050},
    {"SA3 J1349 (302.4 K)"},
    {"DIN 70020"},
    {"JIS D1001"},
    {"EC95 -1", 278, 308, 1050},
    {"EWG 80 / 1269"},
    {"FOS-2 Stroke"},
};

QString KeyOf(const QString& name) {
  return name.left(3);
}

const Standard& Find(const QString& key) {
  for (const Standard& standard : standards) {
    if (!key.isEmpty() && KeyOf(standard.name) == key) return standard;
  }
  return standards[0];
}

}  // namespace

bool IsCorrectionStandard(const QString& name) {
  return name.isEmpty() || &Find(KeyOf(name)) != &standards[0];
}

QString StandardName(const QString& text) {
  // "ISO1585" has the key "ISO" and becomes "ISO 1585"; a text that is not known comes back
  // unchanged.
  const QString name = Find(KeyOf(text)).name;
  return name.isEmpty() ? text : name;
}

void ClampWeatherInputs(Weather& weather) {
  weather.temperature = temperatureLimits.Clamp(weather.temperature);
  weather.humidity = humidityLimits.Clamp(weather.humidity);
  // 0 means that the pressure is not known; clamping would turn it into a believable 300 mbar.
  if (weather.pressure != 0) weather.pressure = pressureLimits.Clamp(weather.pressure);
}

static double VapourPressure(double celsius, double humidity) {  // mbar
  return (std::pow(0.00738 * celsius + 0.8072, 8) * 33.8639 - (std::abs(1.8 * celsius + 48) * 0.000018 + 0.001316)) *
         humidity / 100;
}

float HumidityAt(float temperature, const Weather& measured) {
  // The measured value is returned as it is, without the rounding to tenths below.
  if (temperature == measured.temperature) return measured.humidity;
  const double vapour = VapourPressure(measured.temperature, measured.humidity);
  // The vapour stays the same while the most that the air can hold changes: a share of 0.4567
  // gives 457 and then 45.7 percent. Cooled below its dew point, the air is held at 100.
  return humidityLimits.Clamp(std::round(float(1000 * vapour / VapourPressure(temperature, 100))) / 10);
}

AirCorrection CorrectionFactor(Weather& weather, int engineType, const QString& standard) {
  AirCorrection result;
  if (weather.pressure == 0) {  // nobody knows what to correct for
    result.limited = true;
    return result;
  }
  ClampWeatherInputs(weather);
  const auto within = [&](float value, float least, float most) {
    const float held = std::clamp(value, least, most);
    if (held != value) result.limited = true;
    return held;
  };
  constexpr float unlimited = std::numeric_limits<float>::infinity();
  const QString key = KeyOf(standard);
  const Standard& limits = Find(key);
  const float celsius = weather.temperature;
  const float kelvin = within(celsius + 273, limits.coldest, limits.hottest);
  const auto vapour = float(VapourPressure(celsius, weather.humidity));
  float pressure = within(weather.pressure, 800, limits.highestPressure);
  // At 120 degrees and 100 percent the vapour alone passes 2000 mbar. Without the floor of 50 the
  // dry pressure would be negative and its power NaN.
  const double dry = within(pressure - vapour, 50, unlimited);

  if (key == "ISO" || key == "EC9") {
    result.factor = std::pow(990 / dry, 1.2) * std::pow(kelvin / 298.0, 0.6);
  } else if (key == "SAE") {
    result.factor = 1.18 * (990 / dry) * std::sqrt(kelvin / 298.0) - 0.18;
  } else if (key == "SA3") {
    result.factor = 1.18 * (990 / dry) * std::sqrt(kelvin / 302.4) - 0.18;
  } else if (key == "DIN" || key == "EWG") {
    // With this pressure the first term below is 1, so the factor of a turbo diesel follows from
    // the temperature alone.
    if (key == "EWG" && engineType == turboDiesel) pressure = 1013.25f;
    result.factor = 1013.25 / pressure * std::sqrt(kelvin / 293.0);
  } else if (key == "JIS") {
    result.factor = 1003.25 / dry * std::pow(kelvin / 293.0, 0.75);
  } else if (key == "FOS") {
    result.factor = TwoStrokeCorrectionFactor(celsius, weather.humidity, weather.pressure);
  }
  // mbar times 100 are pascals: 1013.25 mbar at 288 K give about 1.23 kg/m3.
  result.density = float(pressure * 100 / (kelvin * 287.058));
  return result;
}

static double SaturatedVapour(double celsius) {
  const double sign = (celsius > 0) - (celsius < 0);
  return 0.0012 * std::pow(celsius, 3) - 0.025 * sign * celsius * celsius + 0.5 * celsius + 10.86703;
}

float TwoStrokeCorrectionFactor(float temperature, float humidity, float pressure) {
  constexpr float unknownPressure = 9999;
  // Half of the saturated vapour is 50 percent humidity, so 20 degrees, 50 percent and 1013.5 mbar
  // give a factor of 1.
  const double reference = 1013.5 - SaturatedVapour(20) / 2;
  // The polynomial turns negative in deep cold, at -60 degrees for one, where the vapour counts as
  // 0.
  const double vapour = std::max(SaturatedVapour(temperature) * humidity / 100, 0.0);
  // No dry air would be left, and the division below would be by zero or give a negative base.
  if (vapour >= pressure) return unknownPressure;
  return float(std::pow(reference / (pressure - vapour), 1.125) * std::pow((temperature + 273.0) / 293, 0.8));
}

void FillCorrectionStandards(QComboBox* list) {
  list->clear();
  for (const Standard& standard : standards) list->addItem(standard.name);
}

}  // namespace app
