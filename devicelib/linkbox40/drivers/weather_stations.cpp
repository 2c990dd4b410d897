#include "devicelib/linkbox40/drivers/weather_stations.h"

namespace devicelib {

int WeatherStation::Open(int newPort, int) {
  if (newPort <= DEV_PORT_NONE || port == DEV_PORT_USB) link.Close();
  port = newPort;
  const bool opened = Connect(DeviceLink::Connecting::Wait);
  timer.start();
  return opened;
}

bool WeatherStation::Connect(DeviceLink::Connecting connecting) {
  constexpr int baud = 9600;
  ClearAll(values);
  codec = {};
  stationFlag = false;
  silence = justHeard;
  if (port == DEV_PORT_USB) return link.OpenDescribed({"Mirelco Weather Station"}, baud);
  return link.Open(port, baud, QSerialPort::NoParity, connecting);
}

float WeatherStation::Value(int channel, int16_t* fresh) {
  if (FreshFlagFloat* slot = Slot(channel)) return slot->Take(fresh);
  if (channel == WEATHER_STATION_FLAG) return stationFlag;
  if (channel == WEATHER_SILENCE) return static_cast<float>(silence);
  if (channel != WEATHER_NEXT_BYTE) return 0;
  if (!link.Simulated()) return static_cast<float>(link.ReadByte());
  const uint8_t byte = ByteAt(SimulatedBytes(), 0);
  simulated.remove(0, 1);
  return byte;
}

void WeatherStation::SetAttribute(int channel, int attribute, float value, void*) {
  if (float* offset = Entry(offsets, channel); offset && attribute == ATTR_OFFSET) *offset = value;
}

void WeatherStation::Ask() {
  link.Write(WeatherCodec::request);
}

void WeatherStation::ReadAnswer() {
  if (port <= DEV_PORT_NONE) return;
  if (!link.IsOpen()) Connect(DeviceLink::Connecting::InBackground);
  const auto lines = codec.Feed(link.Simulated() ? std::exchange(SimulatedBytes(), {}) : link.Read());
  for (const WeatherLine& line : lines) {
    const auto publish = [this](WeatherChannel channel, std::optional<double> reading) {
      if (reading) values[channel].Publish(*reading + offsets[channel]);
    };
    publish(WEATHER_TEMPERATURE, line.temperature);
    publish(WEATHER_HUMIDITY, line.humidity);
    publish(WEATHER_PRESSURE, line.pressure);
    stationFlag = line.stationFlag;
    if (line.pressure) silence = justHeard;
  }
  if (lines.empty() && ++silence >= 0) link.Close();
}

// The rest of the simulator's line, or its next one.
QByteArray& WeatherStation::SimulatedBytes() {
  static constexpr const char* lines[2][3] = {
      {"#21.81,081.28,026.5,079.70,000000,000001,0$\r\n", "#22.12,082.28,025.4,078.60,083476,000001,0$\r\n",
       "#21.81,081.28,026.5,079.70,083534,000001,0$\r\n"},
      {"#31.81,091.28,036.5,089.70,000000,000001,1$\r\n", "#22.12,082.28,025.4,078.60,083476,000001,1$\r\n",
       "#31.81,081.28,026.5,079.70,083534,000001,1$\r\n"}};
  if (simulated.isEmpty()) simulated = lines[index][Noise() > 0.9 * 32767 ? 0 : 1 + Noise() % 2];
  return simulated;
}

void WeatherStations::Tick() {
  for (WeatherStation& station : stations) asked ? station.ReadAnswer() : station.Ask();
  asked = !asked;
}

}  // namespace devicelib
