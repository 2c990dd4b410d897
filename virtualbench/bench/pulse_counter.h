#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>

namespace virtualbench {

// Counts the teeth of a roller's wheel and times the last one, as the unit's counters do.
class PulseCounter {
 public:
  // The roller went from one angle to another (in turns) between `time` and `time + seconds`.
  void Turn(double from, double to, double teeth, double time, double seconds) {
    const double before = std::floor(from * teeth), after = std::floor(to * teeth);
    if (after <= before) return;
    pulses += int(after - before);
    lastEdge = time + seconds * (after / teeth - from) / (to - from);
  }

  // Clock ticks and pulses since the last reading; nothing when no tooth came by.
  struct Reading {
    uint32_t ticks = 0;
    int pulses = 0;
    uint16_t Low() const { return uint16_t(ticks); }
    uint16_t High() const { return uint16_t(pulses << 8 | ticks >> 16); }
  };
  Reading Read(double clock) {
    if (pulses == 0) return {};
    const int64_t edge = std::llround(lastEdge * clock);
    double ticks = double(edge - readEdge);
    readEdge = edge;
    if (pulses > 255) {  // the counter has eight bits
      ticks = ticks * 255 / pulses;
      pulses = 255;
    }
    const Reading reading{uint32_t(std::min(std::round(ticks), double(0xFFFFFF))), pulses};
    pulses = 0;
    return reading;
  }

 private:
  int pulses = 0;
  double lastEdge = 0;
  int64_t readEdge = 0;
};

}  // namespace virtualbench
