#pragma once

#include "devicelib/linkbox40/device_link.h"
#include "devicelib/linkbox40/driver.h"

namespace devicelib {

// It has no timer: a reading waits for its answer, a command only for the answer to the one before.
class FanInverter : public Driver {
 public:
  int Open(int port, int option) override;
  void Close() override;
  int Status() const override { return link.Status(); }
  int Command(int function, int value) override;
  float Value(int channel, int16_t* fresh) override;

 private:
  void AwaitBus();
  bool Send(int function, int value);  // true when an answer is to be waited for

  DeviceLink link;
  platform::Deadline busIsFree;
  int parameterData = 0;
};

}  // namespace devicelib
