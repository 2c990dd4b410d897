#pragma once

#include <cstdint>
#include <limits>
#include <utility>
#include <vector>

namespace engine {

class DynoTest;
class RollerPowerCalc;

// What a run is made of. Found once, from its speeds and load cells, before anything is calculated from them. Until
// then, and while it is recorded, a run has no end.
struct RunParts {
  enum Course {
    Rises,
    Falls,   // from high to low speed
    Holds,   // one speed after the other
    Wanders  // up and down
  };
  static constexpr int32_t open = std::numeric_limits<int32_t>::max();

  // The vehicle drives the rollers from `first` up to `end`, and they coast down from there up to `coastEnd`. Without a
  // coast-down both are the same, and what follows counts for nothing.
  int32_t first = 0, end = open, coastEnd = open;
  int32_t fading = 0;       // samples before `end` whose power the filters mix with that of the closing throttle
  int32_t released = open;  // from here up to `coastEnd`, clutch open and brake off, friction alone slows the rollers
  Course course = Rises;
  // Where a steady test has settled, and alone counts: on the way from speed to speed the brake moves the rollers too.
  std::vector<int32_t> held = {};
  int32_t holds = 0;                          // how many speeds were held
  int32_t longestHold = 0, shortestHold = 0;  // of one speed, in samples

  bool Coasts() const { return coastEnd > end; }
  std::pair<int32_t, int32_t> Around(int32_t position, int32_t size) const;  // first and end of the part it lies in
  // The samples that tell of the vehicle's full power: those held, or all from `first` on before it fades, as far as
  // there are any.
  std::vector<int32_t> Counted(int32_t size) const;
};

// `rollers` are those that are measured. `knownEnd` is that of a test whose power is calculated already, 0 when it
// ended under power; below 0 the end is to be found.
RunParts FindRunParts(const DynoTest& test, const std::vector<RollerPowerCalc*>& rollers, int32_t knownEnd);

}  // namespace engine
