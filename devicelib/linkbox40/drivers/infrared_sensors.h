#pragma once

#include "devicelib/linkbox40/device_link.h"
#include "devicelib/linkbox40/driver.h"

namespace devicelib {

// Answers "C" with its temperature as text.
class InfraredSensor : public Driver {
 public:
  InfraredSensor(int index, platform::Timer& timer) : index(index), timer(timer) { Close(); }

  int Open(int port, int option) override;
  void Close() final;
  int Status() const override { return link.Status(patience.Left() == 0); }
  FreshFlagFloat* Slot(int) override { return &temperature; }

  void Tick();

 private:
  int index;
  platform::Timer& timer;
  FtdiLink link;
  FreshFlagFloat temperature;
  Countdown patience;
};

struct InfraredSensors {
  void Tick() {
    for (InfraredSensor& sensor : sensors) sensor.Tick();
  }

  platform::Timer timer{200, [this] { Tick(); }};
  std::array<InfraredSensor, 3> sensors{{{0, timer}, {1, timer}, {2, timer}}};
};

}  // namespace devicelib
