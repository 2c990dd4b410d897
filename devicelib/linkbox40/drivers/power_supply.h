#pragma once

#include "devicelib/linkbox40/codecs/supply_codec.h"
#include "devicelib/linkbox40/device_link.h"
#include "devicelib/linkbox40/driver.h"

namespace devicelib {

class PowerSupply : public Driver {
 public:
  int Open(int port, int option) override;
  void Close() override;
  int Status() const override { return link.Status(patience.Left() == 0); }
  int Command(int command, int value) override { return link.Write(SupplyCodec::Command(command, value)); }
  FreshFlagFloat* Slot(int channel) override { return Entry(values, channel); }
  float Value(int channel, int16_t* fresh) override;
  const ChannelName* Name(int channel) const override;

 private:
  void Tick();
  void Forget();

  DeviceLink link;
  SupplyCodec codec;
  std::array<FreshFlagFloat, supplyChannels> values;
  Countdown patience;
  platform::Timer timer{20, [this] { Tick(); }};
};

}  // namespace devicelib
