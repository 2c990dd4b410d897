#pragma once

#include <array>

namespace engine {

class DaqLink;

// Measures the ratio of engine to roller speed while the vehicle accelerates without the brake. Ten samples in a row
// have to agree, and the rollers must not be slower ten frames later: else the clutch had opened.
class GearRatioEstimate {
 public:
  explicit GearRatioEstimate(DaqLink& link) : link(link) {}

  void Step();  // on every frame

 private:
  DaqLink& link;
  struct Moment {
    float speed = 0, ratio = 0;  // 0: none
  };
  std::array<Moment, 10> last{};
  std::array<float, 10> ratios{};
  unsigned frames = 0, samples = 0;
  float smoothSpeed = 0;
};

}  // namespace engine
