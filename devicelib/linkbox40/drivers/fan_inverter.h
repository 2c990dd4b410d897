#pragma once

#include "devicelib/linkbox40/device_link.h"
#include "devicelib/linkbox40/driver.h"

namespace devicelib {

// It has no timer: every command and every reading is one exchange within the call.
class FanInverter : public Driver {
 public:
  int Open(int port, int option) override;
  void Close() override { link.Close(); }
  int Status() const override { return link.Status(); }
  int Command(int function, int value) override;
  float Value(int channel, int16_t* fresh) override;

 private:
  bool Send(int function, int value);  // true when an answer is to be waited for

  DeviceLink link;
  int parameterData = 0;
};

}  // namespace devicelib
