#pragma once

namespace engine {

class DaqLink;

// Measures the ratio of engine to roller speed. It is sure to be that of a gear when both become faster together:
// with a slipping or open clutch they do not.
class GearRatioEstimate {
 public:
  explicit GearRatioEstimate(DaqLink& link) : link(link) {}

  void Step();  // on every frame

 private:
  DaqLink& link;
  struct Gear {
    float lowest = 1e9f, highest = 0, mean = 0;  // ratio
    float slowest = 1e9f, fastest = 0;           // roller speed
    int samples = 0;
    void Add(float ratio, float speed);
  } gear;  // what agrees so far
  float smoothSpeed = 0;
};

}  // namespace engine
