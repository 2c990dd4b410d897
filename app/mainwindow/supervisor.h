#pragma once

#include "platform/clock.h"
#include "platform/forms/form.h"

namespace app {

// The heartbeat of the program beside the data of the unit: twice a second it looks after the link and the devices.
class Supervisor {
 public:
  void Tick();

  platform::Timer tmrRun{500, [this] {
                           tmrRun.start();  // goes on while a step of the tick waits or shows a window
                           Tick();
                         }};

 private:
  void EndWhenHanging();
  void Reconnect();
  void WatchOrders();

  int closingTicks = 0;
  bool wasUnheard = false, wasConnected = false;
  platform::Deadline nextReconnect;
};

}  // namespace app
