#pragma once

#include <array>

namespace engine {

class DaqLink;

float MeasuredEngineSpeed(const DaqLink& link);  // by the chosen source; 0 where there is none

// Measures the ratio of engine to roller speed while the vehicle accelerates without the brake. It counts as long as
// ten samples in a row agree.
class GearRatioEstimate {
 public:
  explicit GearRatioEstimate(DaqLink& link) : link(link) {}

  void Step();  // on every frame

 private:
  DaqLink& link;
  std::array<float, 10> ratios{};
  unsigned next = 0;
  float smoothSpeed = 0;
};

}  // namespace engine
