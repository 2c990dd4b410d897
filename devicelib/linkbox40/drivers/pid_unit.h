#pragma once

#include "devicelib/linkbox40/device_link.h"
#include "devicelib/linkbox40/driver.h"

namespace devicelib {

// An actuator that takes a drive level of one byte; the loop around it is closed here.
class PidUnit : public Driver {
 public:
  int Open(int port, int option) override;
  void Close() override;
  int Status() const override { return link.Status(); }
  int Command(int command, int) override;
  void SetAttribute(int attribute, int, float value, void* address) override;
  float Attribute(int attribute, int, char*) const override;

 private:
  static float PidUnit::*Parameter(int attribute);
  void Tick();
  float Control();
  float RampedSetpoint() const;
  void SendOutput();

  DeviceLink link;
  float integral = 0, derivative = 0, output = 0;
  float rampRate = 100, derivativeGain = 0, lowest = 0, highest = 0, integralTime = 1, gain = 1;
  int mode = 0;
  const float* measured = nullptr;
  float* setpoint = nullptr;
  int holdOff = 0;
  uint8_t frameCount = 0;
  platform::Timer timer{20, [this] { Tick(); }};
};

}  // namespace devicelib
