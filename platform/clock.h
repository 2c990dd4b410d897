#pragma once

namespace platform {

// Seconds since some fixed moment; never goes back and never wraps. For every deadline, delay and debounce.
double Now();

// Moves the clock forward, so that a test need not wait.
void SkipAhead(double seconds);

// For HeldClock (timer.h), which takes the timers along.
void HoldClock(bool hold);
bool IsClockHeld();

// A moment in the future. One that was never set has not passed.
class Deadline {
 public:
  Deadline() = default;
  explicit Deadline(double seconds) { Set(seconds); }
  void Set(double seconds) { at = Now() + seconds; }
  void Clear() { at = -1; }
  bool IsSet() const { return at >= 0; }
  bool Passed() const { return IsSet() && Now() >= at; }
  double Left() const { return IsSet() ? at - Now() : 0; }

 private:
  double at = -1;
};

}  // namespace platform
