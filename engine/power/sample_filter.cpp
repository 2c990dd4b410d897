/*
 * Smooths a stream of values in one of three ways, after SetUp has chosen mode and window and
 * cleared the state. Cascade uses history as a chain of stages, the other modes as a ring of the
 * latest samples, which Average can read by age.
 */
#include "engine/power/sample_filter.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace engine {

static float SineWeight(int32_t index, int32_t count) {
  return static_cast<float>(std::sin(3.141592653 * index / count));
}

void SampleFilter::SetUp(Mode newMode, int32_t newWindow, float initial) {
  mode = newMode;
  window = std::min(newWindow, capacity - 1);
  writeIndex = filled = 0;
  history.fill(initial);
  if (mode == SineWeighted) {
    for (int32_t i = 0; i < window; ++i) weights[i] = SineWeight(i, window);
  }
  output = initial;
}

float SampleFilter::Step(float x) {
  if (window <= 0) return output = x;
  if (mode == Cascade) {
    history[0] = x;
    // Each stage takes the new value of the one before: with 3 stages at 0, an input of 8 gives 8,
    // 4, 2.
    for (int32_t i = 1; i < window; ++i) history[i] = (history[i - 1] + history[i]) * 0.5f;
    return output = history[window - 1];
  }

  if (writeIndex >= window) writeIndex = 0;
  history[writeIndex++] = x;
  filled = std::min(filled + 1, window);
  if (mode == MovingAverage) {
    return output = std::accumulate(history.begin(), history.begin() + filled, 0.0f) / static_cast<float>(filled);
  }

  // The newest sample has weight index 0, each older one the next.
  float sum = 0, weightSum = 0;
  int32_t index = writeIndex;
  for (int32_t i = 0; i < filled; ++i) {
    index = index > 0 ? index - 1 : filled - 1;
    // While the ring fills, the sine spans just the samples present.
    const float weight = filled == window ? weights[index] : SineWeight(index, filled);
    sum += history[i] * weight;
    weightSum += weight;
  }
  return output = weightSum > 0 ? sum / weightSum : x;  // a single sample has no weight
}

float SampleFilter::Average(int32_t newest, int32_t oldest) const {
  // Needs at least one stored sample in the ring.
  oldest = std::clamp(oldest, 0, filled - 1);
  newest = std::clamp(newest, 0, oldest);
  float sum = 0;
  for (int32_t age = newest; age <= oldest; ++age) sum += history[(writeIndex - 1 - age + filled) % filled];
  return sum / static_cast<float>(oldest - newest + 1);
}

void SampleFilter::ContinueFrom(const SampleFilter& other) {
  // Mode, window and weights stay, so SetUp must come first.
  std::copy_n(other.history.begin(), 50, history.begin());
  writeIndex = other.writeIndex;
  filled = std::min(other.filled, window);
}

}  // namespace engine
