/*
 * Looks after the weather stations: loads and saves their settings, opens and closes their links
 * and turns their values into channels and checked readings. WeatherSetup holds what was chosen
 * and weatherStations what is going on, both indexed by station. PollWeatherStation is the
 * recurring step; it takes over a reading when all its values are plausible and, for the first
 * station, brings the display and the channel list into line when the station starts or stops
 * answering. Menu, status bar and test setup show the first station alone.
 */
#include "app/devices/weather/weather_stations.h"

#include "app/channels/channels.h"
#include "app/config/config.h"
#include "devicelib/linkbox40/linkbox40.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"
#include "shared/test_fields.h"

namespace app {

using namespace shared;

WeatherSettings WeatherSetup;

namespace {

struct WeatherStation {
  devicelib::ExtDeviceType device;
  const char* suffix;       // of its settings
  // OpenWeatherStation binds entry n to library channel n, so changing this order would show one
  // quantity under the name of another.
  std::array<int, 3> keys;  // in the order of the library's channels
  // The last accepted reading. A rejected one leaves it standing; opening or closing the link
  // clears it.
  Weather weather = {};
  int id = 0;
  // The state last drawn, with which PollWeatherStation compares to avoid needless redrawing. It
  // is used for the first station.
  bool shownConnected = false;
};

std::array<WeatherStation, weatherStationCount> weatherStations = {
    {{devicelib::DEV_WEATHER1, "", {CH_WS_TEMP, CH_WS_HUM, CH_WS_PRESS}},
     {devicelib::DEV_WEATHER2, "2", {CH_WS2_TEMP, CH_WS2_HUM, CH_WS2_PRESS}}}};

// Ties the name of a setting to its library channel and its member of Weather. Loading, saving,
// sending and reading loop over the same table, so a quantity cannot be handled in one and
// forgotten in another. The member pointer serves the offsets and the readings alike.
struct WeatherOffset {
  const char* key;
  devicelib::WeatherChannel channel;
  float Weather::*value;
};
constexpr WeatherOffset weatherOffsets[] = {{"ws_corr_humi", devicelib::WEATHER_HUMIDITY, &Weather::humidity},
                                            {"ws_corr_pres", devicelib::WEATHER_PRESSURE, &Weather::pressure},
                                            {"ws_corr_temp", devicelib::WEATHER_TEMPERATURE, &Weather::temperature}};

// The first station has an empty suffix and so the plain keys: "weather_com" for it,
// "weather_com2" for the second.
QString StationKey(const char* key, int station) {
  return QString(key) + weatherStations.at(station).suffix;
}

// With the fallback "0" a missing setting means no port, no correction or a switch that is off.
QString WeatherSetting(const QString& key, const char* fallback = "0") {
  return GetSettingValue(settingsOwner, "weather", key, fallback);
}

void SaveWeatherSetting(const QString& key, const QVariant& value) {
  SaveSettingValue(settingsOwner, "weather", key, value);
}

// The link of a silent station stays open for some seconds, and is opened again and again.
bool Answers(int station) {
  const auto device = weatherStations.at(station).device;
  // An open link is not enough, the pressure slot must have been filled too. Pressure suits this
  // test because real air pressure is not 0.
  return GetWeatherStationStatus(station) && devicelib::ChannelSlot(device, devicelib::WEATHER_PRESSURE)->Load() != 0;
}

// Open windows list its channels as soon as it answers.
void OfferWeatherChannels() {
  // One key can stand for all, since RegisterWeatherChannels gives the same availability to the
  // channels of both stations. Windows are told just when it has changed.
  const QVariant before = EngineControl->GchKey(CH_WS_TEMP, ch_available);
  RegisterWeatherChannels(TEST_GRD);
  if (EngineControl->GchKey(CH_WS_TEMP, ch_available) != before) OfferAvailableChannels();
}

}  // namespace

// The port is the chosen one and the connection is as of now, but the values are the last accepted
// ones, so they may be older than the connection suggests.
StationReadings WeatherReadings(int station) {
  const WeatherStation& read = weatherStations.at(station);
  return {WeatherSetup.stations.at(station).port, Answers(station), read.weather, QString::number(read.id)};
}

void LoadWeatherSettings() {
  WeatherSetup.use_intake_temp = ValToInteger(WeatherSetting("use_intake_temp"));
  WeatherSetup.com_filter = WeatherSetting("com_filter", "\\VCP");
  WeatherSetup.show_simulation = ValToInteger(WeatherSetting("show_simulation"));
  for (int station = 0; station < weatherStationCount; ++station) {
    WeatherSettings::Station& setup = WeatherSetup.stations.at(station);
    // A negative number in the settings counts as no port.
    setup.port = std::max<int>(ValToInteger(WeatherSetting(StationKey("weather_com", station))), 0);
    for (const WeatherOffset& offset : weatherOffsets) {
      const double value = TextValue(WeatherSetting(StationKey(offset.key, station)));
      // An offset beyond the limits is cut to the nearest one: 12000 becomes 9999.
      setup.offsets.*offset.value = float(std::clamp(value, -9999.0, 9999.0));
    }
    // Sent before the link is opened, so that the first values already carry the corrections.
    SendWeatherOffsets(station);
  }
  // A second pass, so that the settings of both stations are complete before a link is opened.
  for (int station = 0; station < weatherStationCount; ++station) {
    if (const int port = WeatherSetup.stations.at(station).port) {
      OpenWeatherStation(station, port);
    } else if (GetWeatherStationStatus(station)) {  // the settings before these had one
      CloseWeatherStation(station);
    }
  }
  // Needed when the first station has no port: closing does not draw the new state, and with
  // nothing to close no call above has drawn it either.
  UpdateWeatherStatus(0);
}

// The keys must match those in LoadWeatherSettings, or a value would come back as its fallback.
void SaveWeatherSettings() {
  for (int station = 0; station < weatherStationCount; ++station) {
    const WeatherSettings::Station& setup = WeatherSetup.stations.at(station);
    SaveWeatherSetting(StationKey("weather_com", station), setup.port);
    for (const WeatherOffset& offset : weatherOffsets) {
      SaveWeatherSetting(StationKey(offset.key, station), SpacedNumber(setup.offsets.*offset.value));
    }
  }
  SaveWeatherSetting("use_intake_temp", WeatherSetup.use_intake_temp);
  SaveWeatherSetting("com_filter", WeatherSetup.com_filter);
  SaveWeatherSetting("show_simulation", WeatherSetup.show_simulation);
}

bool OpenWeatherStation(int station, int port) {
  if (ProgramClosing) return false;
  WeatherStation& opened = weatherStations.at(station);
  // A reading from the former port must not pass for one from the new port.
  opened.weather = {};
  opened.id = 0;
  WeatherSetup.stations.at(station).port = port;
  // Port 0 does not end a link here; LoadWeatherSettings and ChooseWeatherPort send that case to
  // CloseWeatherStation.
  if (port > 0) {
    COMM_Close_Connection(opened.device);
    COMM_Open_Connection(opened.device, int16_t(port), 0);
  }
  UpdateWeatherStatus(station);
  OfferWeatherChannels();
  // The slots are bound whether or not the station answers yet, so its values reach the channels
  // as soon as they come.
  for (int channel = 0; channel < 3; ++channel) {
    EngineControl->SetChPeekAddr(opened.keys.at(channel), devicelib::ChannelSlot(opened.device, channel));
  }
  // Tells whether the link is open, not whether the station has answered.
  return GetWeatherStationStatus(station) != 0;
}

void CloseWeatherStation(int station) {
  WeatherStation& closed = weatherStations.at(station);
  COMM_Close_Connection(closed.device);
  COMM_Open_Connection(closed.device, devicelib::DEV_PORT_NONE, 0);  // else the library opens its port again
  closed.weather = {};
  closed.id = 0;
  for (const int key : closed.keys) {
    // The slot is detached before the value is set to 0, or the engine could fetch the old value
    // from it again.
    EngineControl->SetChPeekAddr(key, nullptr);
    EngineControl->ChValue(key, 0);
  }
  OfferWeatherChannels();
}

void ChooseWeatherPort(int station, int port) {
  WeatherSetup.stations.at(station).port = port;
  if (port != 0) {
    OpenWeatherStation(station, port);
  } else {
    CloseWeatherStation(station);
    // OpenWeatherStation draws the state itself, CloseWeatherStation leaves that to its caller.
    UpdateWeatherStatus(station);
  }
  // Saved whether or not the link could be opened, so a station that is switched off keeps its
  // port.
  SaveWeatherSetting(StationKey("weather_com", station), port);
}

int GetWeatherStationStatus(int station) {
  return COMM_Get_Status(weatherStations.at(station).device);
}

// The corrections are left to the library and are not added to a reading here, so a changed offset
// has no effect until this is called.
void SendWeatherOffsets(int station) {
  for (const WeatherOffset& offset : weatherOffsets) {
    COMM_Set_CH_Attr(weatherStations.at(station).device, offset.channel, devicelib::ATTR_OFFSET,
                     WeatherSetup.stations.at(station).offsets.*offset.value, nullptr);
  }
}

void ReadWeatherStation(int station) {
  if (ProgramClosing || !GetWeatherStationStatus(station)) return;
  WeatherStation& read = weatherStations.at(station);
  // Collected in a local first, so that a reading that fails a check leaves the stored one
  // untouched.
  Weather weather;
  // Only looked at: the mark of a new value is the engine's to take, or its channels would miss the line.
  for (const WeatherOffset& of : weatherOffsets) {
    weather.*of.value = devicelib::ChannelSlot(read.device, of.channel)->Load();
  }
  constexpr float measuredZero = 1e-30f;  // a slot holds a measured 0 as the least that is more
  // A humidity of exactly 0 is a slot not yet filled and ends the reading, while 1e-30 counts as a
  // measured 0 and passes. Pressure has to lie above its lower limit, not on it.
  if (weather.humidity < measuredZero || weather.pressure <= pressureLimits.least) return;
  // One implausible value rejects all three, so the stored ones belong to the same reading.
  if (!temperatureLimits.Allow(weather.temperature) || !humidityLimits.Allow(weather.humidity) ||
      !pressureLimits.Allow(weather.pressure)) {
    return;
  }
  read.weather = weather;
  read.id = ToInteger(COMM_Get_CH_Value(read.device, devicelib::WEATHER_STATION_FLAG, nullptr));
}

void PollWeatherStation(int station) {
  ReadWeatherStation(station);
  // Both stations are read, but what follows concerns the display and the channel list, which go
  // by the first.
  if (station != 0) return;
  const bool connected = Answers(0);
  if (connected != weatherStations[0].shownConnected) UpdateWeatherStatus(0);
  // Also after a unit has connected: it brings a new list of channels.
  if (connected != (EngineControl->GchKey(CH_WS_TEMP, ch_available) == AVAIL_HW)) OfferWeatherChannels();
}

void UpdateWeatherStatus(int station) {
  // Callers may pass either station; the second has nothing to draw.
  if (station != 0 || ProgramClosing) return;
  const StationReadings now = WeatherReadings(0);
  // Noted at once, so that the next poll does not draw the same state again.
  weatherStations[0].shownConnected = now.connected;
  const QString caption = LangText(texts::WeatherStation) + ": " + PortNumberToText(now.port);
  if (MainWindow.mnWeatherConnect) MainWindow.mnWeatherConnect->setText(caption);
  if (platform::StatusBar* bar = MainWindow.estado) {
    bar->Add("weather", 350);
    bar->Picture("weather", platform::Icon(now.connected ? "weather" : "weather_off"));
    // The tip adds that the station is disconnected only when a port has been chosen; having none
    // is no fault to report.
    bar->Tip("weather", now.connected || now.port == 0 ? caption : caption + ", " + LangText(texts::Disconnected));
  }
  if (TestSetupWindow* setup = OpenTestSetup()) setup->UpdateWeatherCon(now.connected);
}

float TemperatureToCelsius(float shown) {
  Units& units = MeasurementUnits;
  // Raises the factor in the shared units themselves, so that the division below cannot be by 0.
  // With a factor of 1.8 and an offset of 32, 212 gives (212 - 32) / 1.8 = 100.
  units.temperatureFactor = std::max(units.temperatureFactor, 1.f);
  return (shown - units.temperatureOffset) / units.temperatureFactor;
}

void RegisterWeatherChannels(int test) {
  // The first station decides for both: while it is silent, the channels of the second are
  // withdrawn as well.
  const bool isRecorded = Answers(0) && Config.record_weather;
  constexpr std::pair<int, int> attributes[] = {{ch_available, AVAIL_HW}, {ch_preset, CT_WS}, {ch_record, 1}};
  for (const WeatherStation& station : weatherStations) {
    for (const int key : station.keys) {
      if (!isRecorded) {
        // Availability is withdrawn from the live channel even when a test was given, and that
        // test gets no weather channels.
        EngineControl->GchKey(key, ch_available, AVAIL_NONE);
      } else if (test < 0) {
        for (const auto& [item, value] : attributes) EngineControl->GchKey(key, item, value);
      } else {
        const int channel = EngineControl->AddCh(test, key, 0);
        CopyChannelToTest(test, key);
        // Set after the copy, which would otherwise put the live channel's values over them.
        for (const auto& [item, value] : attributes) EngineControl->Info(test, channel, item, value);
      }
    }
  }
}

}  // namespace app
