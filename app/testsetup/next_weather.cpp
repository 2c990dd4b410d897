/*
 * Brings the air of the next test up to date and derives the correction of power and torque from
 * it. Update starts from the room's air, puts the intake's temperature in its place where one is
 * delivered, and writes both sets of values into the test header in Config. ApplyWeather rounds
 * the resulting factor to three decimals before it goes to the engine.
 */
#include "app/testsetup/next_weather.h"

#include "app/channels/channels.h"
#include "app/config/config.h"
#include "app/devices/devices.h"
#include "shared/test_fields.h"

namespace app {

using namespace shared;

static NextTest& next = Config.CurrentTestHeader;

void NextWeather::use_intake_temp(int key) {
  SaveSettingValue(settingsOwner, "weather", "use_intake_temp", WeatherSetup.use_intake_temp = key);
}

std::optional<float> NextWeather::IntakeTemperature() const {
  const int intakeKey = WeatherSetup.use_intake_temp;
  if (intakeKey <= 0 || EngineControl->ChTimeout(intakeKey) <= 0) return std::nullopt;
  constexpr int liveBank = 0;  // degrees Celsius, whatever unit is shown
  const float celsius = *static_cast<const float*>(EngineControl->GetChPeekAddr(intakeKey, liveBank));
  return temperatureLimits.Allow(celsius) ? std::optional(celsius) : std::nullopt;
}

Weather NextWeather::Room() const {
  return {next.room_temperature, next.pressure, next.room_humidity};
}

AirCorrection NextWeather::Update() {
  // A station that has just been opened reports zeros.
  const StationReadings station = WeatherReadings(0);
  // Without a valid station the values already in the header stand in, so typed ones stay in
  // force.
  const Weather room = station.IsValid() ? station.weather : Room();
  next.room_temperature = room.temperature;
  next.room_humidity = room.humidity;
  // The intake's sensor tells no humidity: that of the room holds for the room's temperature.
  Weather weather = room;
  weather.temperature = IntakeTemperature().value_or(room.temperature);
  // Needs the temperature set just before, as the room's humidity is converted to it.
  weather.humidity = HumidityAt(weather.temperature, room);
  const AirCorrection correction = CorrectionFactor(weather, next.engine_type, Config.correction);
  // The room's own values are kept apart from these: otherwise the next call without a station
  // would take the intake's temperature for that of the room.
  next.temperature = weather.temperature;
  next.pressure = weather.pressure;
  next.humidity = weather.humidity;
  return correction;
}

void ApplyWeather() {
  ApplyCorrectionFactor(float(TextValue(FormatDecimals(NextWeather().Update().factor, 3))));
}

void ApplyCorrectionFactor(float factor) {
  EngineControl->Test(-1, TD_WSCorrFactor, factor);
  ApplyUnitScaleFactors();
  constexpr int powerAndTorque = 3;
  UpdateGaugeScales(powerAndTorque);
}

}  // namespace app
