#include "engine/link/frame_gaps.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <utility>

#include "shared/test_fields.h"

namespace engine {

constexpr int longestGap = 60;          // frames; after a longer silence the link counts as lost
constexpr double shortestPause = 0.07;  // s
constexpr double catchUpTime = 0.3;     // s, in which late frames have come
constexpr int arrivalJitter = 2;        // frames

FrameGaps::Gap FrameGaps::GoodFrame(std::optional<int> number, bool streams, double now) {
  Gap gap = number ? ByNumber(*number) : Gap();
  unnumbered = number ? 0 : std::min(unnumbered + 1, 2 * longestGap);
  if (streams && !(number && countsByOne)) {
    gap = ByClock(now);
  } else {
    pauseBegan.reset();
  }
  lastArrival = streams ? std::optional(now) : std::nullopt;
  damaged = 0;
  return gap;
}

void FrameGaps::DamagedFrame() {
  ++damaged;
  ++unnumbered;
  ++sincePause;
}

FrameGaps::Gap FrameGaps::ByNumber(int number) {
  const std::optional<int> before = std::exchange(lastNumber, number);
  if (!before) return {};
  const auto step = static_cast<int16_t>(number - *before);
  countsByOne = countsByOne || step == 1;
  if (!countsByOne) return {};
  int missing = step - 1 - unnumbered - surplus;
  if (std::abs(missing) > longestGap) missing = 0;
  surplus = std::max(-missing, 0);
  return {.mayFollow = step != 1, .missing = std::max(missing, 0)};
}

FrameGaps::Gap FrameGaps::ByClock(double now) {
  Gap gap{.mayFollow = lastArrival && now - *lastArrival > shortestPause};
  if (gap.mayFollow) {
    if (!pauseBegan) {
      pauseBegan = lastArrival;
      sincePause = damaged;
    }
    pauseEnded = now;
  }
  ++sincePause;
  if (!pauseBegan || now - pauseEnded < catchUpTime) return gap;
  const auto missed = static_cast<int>(std::lround((now - *pauseBegan) * shared::samplesPerSecond)) - sincePause;
  if (missed > arrivalJitter) gap.missedEarlier = missed;
  pauseBegan.reset();
  return gap;
}

}  // namespace engine
