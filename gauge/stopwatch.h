#pragma once

#include "platform/clock.h"

namespace gauge {

// Measures intervals in milliseconds, and their running mean.
class Stopwatch {
 public:
  void Restart() {
    start = end = platform::Now();
    mean = 0;
  }

  double Stop() {
    end = platform::Now();
    const double interval = (end - start) * 1000;
    mean = (interval + 50 * mean) / 51;
    return interval;
  }

  void Lap() { start = end; }  // the next interval begins where the last one ended

  double Mean() const { return mean; }

 private:
  double start = platform::Now();
  double end = start;
  double mean = 0;
};

}  // namespace gauge
