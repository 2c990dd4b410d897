#pragma once

#include "devicelib/linkbox40/codecs/weather_codec.h"
#include "devicelib/linkbox40/device_link.h"
#include "devicelib/linkbox40/driver.h"

namespace devicelib {

class WeatherStation : public Driver {
 public:
  WeatherStation(int index, platform::Timer& timer) : index(index), timer(timer) {}

  int Open(int port, int option) override;
  void Close() override { link.Close(); }
  int Status() const override { return link.Status(); }
  int Command(int byte, int) override { return link.Write(BytesOf({byte})); }
  FreshFlagFloat* Slot(int channel) override { return Entry(values, channel); }
  float Value(int channel, int16_t* fresh) override;
  void SetAttribute(int channel, int attribute, float value, void*) override;

  void Ask();
  void ReadAnswer();

 private:
  static constexpr int justHeard = -6;
  bool Connect(DeviceLink::Connecting connecting);
  QByteArray& SimulatedBytes();

  int index;
  platform::Timer& timer;
  FtdiLink link;
  int port = DEV_PORT_NONE;
  WeatherCodec codec;
  std::array<FreshFlagFloat, 3> values;
  std::array<float, 3> offsets{};
  bool stationFlag = false;
  int silence = justHeard;
  QByteArray simulated;
};

// Both stations are asked once a second, and read half a second later.
struct WeatherStations {
  void Tick();

  bool asked = false;
  platform::Timer timer{500, [this] { Tick(); }};
  std::array<WeatherStation, 2> stations{{{0, timer}, {1, timer}}};
};

}  // namespace devicelib
