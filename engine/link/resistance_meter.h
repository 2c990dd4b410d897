#pragma once

#include <array>
#include <cstdint>

namespace engine {

class DaqLink;

// Running average of a smoothed value divided by another.
class RatioAverager {
 public:
  static constexpr int capacity = 500;

  float Update(float value, float divisor);  // -1 when either is too small, and the average starts anew
  void Reset();
  bool IsValid() const { return full; }
  int Window() const { return window; }
  void Window(int size);

  float weight = 20;  // of the value's past

 private:
  std::array<float, capacity> ring{};
  int window = 200, next = 0, count = 0;
  bool full = false;
  float sum = 0, smooth = 0;
};

// The resistance of what each of the unit's four power supplies feeds.
class ResistanceMeter {
 public:
  explicit ResistanceMeter(DaqLink& link) : link(link) {}

  void Step();  // on every frame
  int Weight() const { return static_cast<int>(supplies[0].weight); }
  void Weight(int value);
  int Window() const { return supplies[0].Window(); }
  void Window(int size);

 private:
  DaqLink& link;
  std::array<RatioAverager, 4> supplies;
};

}  // namespace engine
