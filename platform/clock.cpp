#include "platform/clock.h"

#include <atomic>
#include <chrono>
#include <cmath>

namespace platform {

static std::atomic<double> skipped = 0;
static std::atomic<int> clockHolders = 0;

static double RealTime() {
  using namespace std::chrono;
  static const auto start = steady_clock::now();
  return duration<double>(steady_clock::now() - start).count();
}

double Now() {
  return IsClockHeld() ? skipped.load() : RealTime() + skipped;
}

void SkipAhead(double seconds) {
  skipped += seconds;
}

void HoldClock(bool hold) {
  // At a round moment, so that times are rounded alike however long the start of the test took.
  constexpr double round = 64;
  if (hold && clockHolders++ == 0) skipped = (std::floor((RealTime() + skipped) / round) + 1) * round;
  if (!hold && --clockHolders == 0) skipped -= RealTime();
}

bool IsClockHeld() {
  return clockHolders > 0;
}

}  // namespace platform
