#include "platform/clock.h"

#include <chrono>

namespace platform {

static double skipped = 0;

double Now() {
  using namespace std::chrono;
  static const auto start = steady_clock::now();
  return duration<double>(steady_clock::now() - start).count() + skipped;
}

void SkipAhead(double seconds) {
  skipped += seconds;
}

}  // namespace platform
