#pragma once

#include <algorithm>
#include <array>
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
inline constexpr float nextGear = 1.25f;   // the least step from one ratio to the next

// Seconds for which an engine speed is under way until it comes, at least and at most. That of the clamp comes at once.
struct Delay {
  float least = 0, most = 0;
};
inline constexpr Delay delayOfDiagnostics{0, 0.6f};  // by adapter and vehicle

// Whether an engine speed is late: one of the vehicle's diagnostics, which also stand in for a missing clamp.
inline bool IsLate(float engineSpeed, float ofDiagnostics) {
  return engineSpeed > 0 && engineSpeed == ofDiagnostics;
}

// How engine and rollers went together for that long. Only medians count, as single readings may be false.
struct GearReading {
  struct Medians {
    float roller;       // rpm; the latest that may belong to the engine speed
    float slowest;      // rpm; the slowest that may
    float least, most;  // turns of the engine for one of the rollers: the range in which they lie
    float Ratio() const { return (least + most) / 2; }
    float EngineSpeed() const { return Ratio() * roller; }
  };
  Medians all{};
  std::array<Medians, 4> quarters{};

  // A clutch that slips passes through many ratios, and rollers that nobody drives get slower. A range as wide as the
  // step to the next gear tells neither of them.
  bool IsGear() const {
    return all.least > 0 && all.most < all.least * nextGear && !IsMore(quarters[0].least, quarters[3].most) &&
           !IsMore(quarters[3].least, quarters[0].most);
  }
  bool IsDriven() const {
    return IsGear() && quarters[3].roller >= std::ranges::max(quarters, {}, &Medians::roller).roller;
  }
  // What was known stays where it may be right.
  float Ratio(float known) const {
    const float nearest = std::clamp(known, all.least, all.most);
    return Differs(nearest, known) ? all.Ratio() : nearest;
  }
};

// Reads them from the frames as they come and from the samples of a test.
class GearReader {
 public:
  // An engine speed of 0 is none. One that is late belongs to a roller speed from before.
  void Add(double time, float engine, float roller, Delay delay);
  void ForgetBefore(double time);
  int Size() const { return static_cast<int>(samples.size()); }
  GearReading Before(int end) const;  // the one that ends there

 private:
  float RollerAt(double time) const;
  GearReading::Medians Median(int first, int end) const;

  struct Sample {
    double time;
    float roller;
    GearReading::Medians told;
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
  GearReader gears;
};

}  // namespace engine
