#pragma once

#include <array>
#include <cstdint>
#include <deque>

namespace virtualbench {

// The unit's eight relays, and the motor on the first two that moves the wheel base.
class RelayBoard {
 public:
  void Set(uint8_t mask);    // by the PC, at once
  void Press(uint8_t mask);  // buttons of the console, which acts a little later
  void Step(double seconds);

  uint8_t Mask() const;
  double WheelBase() const { return wheelBase; }  // mm
  double WheelBaseVolts() const { return (wheelBase - shortest) / (longest - shortest) * 5; }

 private:
  static constexpr double shortest = 2000, longest = 3000;

  struct Pressed {
    double due;
    uint8_t mask;
  };
  std::deque<Pressed> presses;
  uint8_t latched = 0;
  std::array<double, 8> heldUntil{};  // of bed and starter, which drop unless they are pressed again
  double time = 0, wheelBase = 2500;
};

}  // namespace virtualbench
