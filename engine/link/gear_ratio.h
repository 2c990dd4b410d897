#pragma once

#include <deque>

namespace engine {

class DaqLink;

// Of two speeds or two ratios: by more than the tyres slip and the clamp's readings jitter.
inline bool IsMore(float one, float other) {
  return one > other * 1.03f;
}
inline bool Differs(float one, float other) {
  return IsMore(one, other) || IsMore(other, one);
}

inline constexpr float gearChange = 0.5f;  // seconds that it takes, until the clutch is closed

// A stretch in one gear: for how long engine and rollers have gone together, and at which ratio.
struct GearStretch {
  int first = 0;  // sample
  float seconds = 0;
  float ratio = 0;        // so many turns of the engine for one of the rollers
  float uncertain = 0;    // the part of it by which it may be wrong, as the engine speed may have come late
  bool isGear = false;    // lasts as long as only a gear does: a clutch that slips passes through many ratios
  bool isDriven = false;  // engine and rollers got faster together: past an open or slipping clutch they do not
};

// Finds these stretches, in the frames as they come and in the samples of a test.
class GearFinder {
 public:
  // An engine speed of 0 is none. One that is late, by the vehicle's diagnostics, belongs to a roller speed of some
  // tenths of a second before.
  void Add(double time, float engine, float roller, bool isLate);
  void ForgetBefore(double time);
  int Size() const { return static_cast<int>(samples.size()); }
  GearStretch Before(int end) const;  // the one that ends there

 private:
  struct Sample {
    double time;
    float roller, least, most;  // speed of the rollers, and the range in which the ratio lies
  };
  std::deque<Sample> samples;
};

// Measures the ratio of engine to roller speed on every frame.
class GearRatioEstimate {
 public:
  explicit GearRatioEstimate(DaqLink& link) : link(link) {}

  void Step();

 private:
  DaqLink& link;
  GearFinder gears;
  double last = 0;
  float smoothSpeed = 0;
};

}  // namespace engine
