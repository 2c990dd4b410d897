#pragma once

#include "devicelib/linkbox40/codecs/motor_codec.h"
#include "devicelib/linkbox40/device_link.h"
#include "devicelib/linkbox40/driver.h"

namespace devicelib {

class MotorController : public Driver {
 public:
  int Open(int port, int option) override;
  void Close() override;
  int Status() const override { return link.Status(silent); }
  int Command(int command, int value) override { return link.Write(MotorCodec::Command(command, value)); }
  FreshFlagFloat* Slot(int channel) override { return Entry(values, channel); }
  const ChannelName* Name(int channel) const override;
  void SetAttribute(int channel, int attribute, float value, void*) override;

 private:
  void Tick();

  DeviceLink link;
  MotorCodec codec;
  std::array<FreshFlagFloat, motorChannels> values;
  std::array<float, motorChannels> multipliers{1};  // 0 is none
  Countdown patience;
  bool silent = false;
  platform::Timer timer{15, [this] { Tick(); }};
};

}  // namespace devicelib
