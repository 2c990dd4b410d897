#pragma once

#include "devicelib/linkbox40/codecs/gas_codec.h"
#include "devicelib/linkbox40/device_link.h"
#include "devicelib/linkbox40/driver.h"

namespace devicelib {

class GasAnalyser : public Driver {
 public:
  int Open(int port, int protocol) override;
  void Close() override;
  int Status() const override { return link.Status(patience.Left() == 0); }
  std::optional<QByteArray> StatusText() const override { return statusText; }
  int Command(int command, int) override;
  FreshFlagFloat* Slot(int channel) override { return Entry(values, channel); }

 private:
  void Tick();
  void Take(const GasReading& reading);

  DeviceLink link;
  GasCodec codec;
  std::array<FreshFlagFloat, gasChannels> values;
  QByteArray statusText;
  Countdown patience;
  platform::Timer timer{0, [this] { Tick(); }};
};

}  // namespace devicelib
