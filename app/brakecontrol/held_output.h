#pragma once

#include <functional>

#include "app/config/config.h"

namespace app {

// The brakes or the throttle, while a test or a window of this area has them on. They return to 0 on every way out,
// and once more when a lost link is back, whether or not their owner is still there by then.
class HeldOutput {
 public:
  enum Kind { Brakes, Throttle };

  // `interrupt` stops what the owner is doing, when the end does not come from the owner itself.
  explicit HeldOutput(
      Kind kind, std::function<void()> interrupt = [] {});
  ~HeldOutput();
  HeldOutput(const HeldOutput&) = delete;

  void Hold();  // before anything is switched on
  bool IsHeld() const { return isHeld; }
  void Release();  // sends nothing unless it is held
  void End();      // interrupts the owner, then releases

  static bool EndAll();       // false when none was held
  static void HearWaysOut();  // when the program starts

 private:
  static void Hear(WayOut way);

  const Kind kind;
  const std::function<void()> interrupt;
  bool isHeld = false;
};

}  // namespace app
