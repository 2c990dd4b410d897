#pragma once

#include <QString>

#include "platform/clock.h"

namespace app {

// Speeds as the operator set the limits of the run: engine speed, vehicle speed or roller speed (AUTO_RPM_MODE).
float GetStartDisplayValue();
float GetSteadyDisplayTarget();
float GetCoastEndDisplayValue();

enum class Lamp { Red, Green, Amber };

bool IsTooFast();  // for a run that begins at a held speed

// The steady phase before a run: the driver holds the target speed until the countdown is over. In direct mode the
// brake brings him down to it, else he slows down himself.
class SteadyPhase {
 public:
  void Begin();
  struct Advice {
    Lamp lamp = Lamp::Green;
    QString word;
    bool isOver = false;  // the run goes on
  };
  Advice Step();

 private:
  void SendTestMode();
  bool resendPending = true;    // the unit waits for its mode until the speed has come down to the target
  float target = 0;             // engine speed that the unit was last told to hold
  bool hasThrottle = false;     // the throttle opens after the mode is sent: without the brake the engine would race
  platform::Deadline deadline;  // not set before the first step
};

}  // namespace app
