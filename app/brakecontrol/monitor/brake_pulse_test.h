#pragma once

#include <array>

#include "app/brakecontrol/held_output.h"

namespace app {

// Puts all brakes on for a moment and tells which power supplies have drawn current. One test at a time.
class BrakePulseTest {
 public:
  std::function<void(const QString& report)> changed = [](const QString&) {};

  void Start(float level, float seconds);  // ignored while one runs
  void Stop() { brakes.End(); }
  bool IsRunning() const { return timer.isActive(); }

 private:
  struct Supply {
    float mostCurrent = 0;
    int statusCode = 0;
  };
  void Tick();
  void Interrupt();
  void Report(const QString& lines);
  QString Verdicts() const;

  float level = 0, seconds = 0;
  platform::Deadline pulseStart, pulseEnd;
  std::array<Supply, 4> supplies;
  QString report;
  platform::Timer timer{10, [this] { Tick(); }};
  HeldOutput brakes{HeldOutput::Brakes, [this] { Interrupt(); }};
};

}  // namespace app
