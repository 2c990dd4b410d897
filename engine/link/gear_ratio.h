#pragma once

#include <array>

namespace engine {

class DaqLink;

// Estimates the ratio of engine to roller speed while the vehicle accelerates without the brake.
class GearRatioEstimate {
 public:
  explicit GearRatioEstimate(DaqLink& link) : link(link) {}

  void Step();  // on every frame

 private:
  DaqLink& link;
  std::array<float, 10> ratios{};
  unsigned next = 0;
  float smoothRatio = 0, smoothSpeed = 0;
};

}  // namespace engine
