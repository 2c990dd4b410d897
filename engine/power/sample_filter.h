#pragma once

#include <array>
#include <cstdint>

namespace engine {

// Smooths one value, sample by sample, on fixed arrays.
class SampleFilter {
 public:
  enum Mode : int16_t { Cascade = 0, MovingAverage = 1, SineWeighted = 2 };
  static constexpr int capacity = 200;

  void SetUp(Mode mode, int32_t window, float initial);
  float Step(float x);
  // Of a part of the window, whose newest sample is number 0.
  float Average(int32_t newest, int32_t oldest) const;
  float Output() const { return output; }
  int32_t Window() const { return window; }
  void ContinueFrom(const SampleFilter& other);  // its first 50 history values and its write position

 private:
  float output = 0;
  std::array<float, capacity> history{}, weights{};
  int32_t writeIndex = 0, window = 0, filled = 0;
  Mode mode = Cascade;
};

}  // namespace engine
