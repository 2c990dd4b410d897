#pragma once

#include <array>
#include <cstdint>

namespace engine {

class DaqLink;
class Engine;

// Speed and acceleration of each roller from the unit's interval counters: how many pulses came in which time.
class RollerSpeeds {
 public:
  RollerSpeeds(Engine& engine, DaqLink& link) : engine(engine), link(link) {}

  void TakeCounter(int key, uint16_t value);
  bool Compute();  // true when a roller turned; its average is then the main roller speed
  void ForgetPeriods();
  void ForgetAccelerations();
  float Average() const { return average; }

 private:
  struct Roller {
    uint16_t low = 0, high = 0;
    bool isNew = false;  // the counter came since the last computation: a block frame is computed twice
    float rpm = 0, period = 0, acceleration = 0;
  };

  bool HasOneRoller() const;
  int Count() const;
  bool IsEnabled(int roller) const;
  float Prescaler();
  float Teeth(int roller) const;

  Engine& engine;
  DaqLink& link;
  std::array<Roller, 4> rollers;
  float average = 0;
};

}  // namespace engine
