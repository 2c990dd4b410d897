#pragma once

#include <optional>
#include <vector>

namespace app {

// Which samples of a test tell of its vehicle's power. Whoever prints, exports, averages or compares them chooses them
// here.

// The filters cannot reach the last samples of a run: power and torque end before them.
int SamplesWithValue(int test, int channel);

// Of each speed the sample in which the run passed it last, or in the middle of which a brake held it. In the order of
// time.
std::vector<int> CurveSamples(int test);

// A test's channels over the speed of its rollers, as far as its run went.
class SpeedCurve {
 public:
  explicit SpeedCurve(int test);
  bool IsEmpty() const { return points.empty(); }
  float Lowest() const { return points.front().speed; }  // rpm of the rollers
  float Highest() const { return points.back().speed; }
  // Between two samples on a line. Nothing at a speed that the run did not reach, or where the channel has no value.
  std::optional<float> At(float speed, int channel) const;

  const int test;

 private:
  struct Point {
    float speed;
    int sample;
  };
  const bool isHeld;          // by a brake, at some speeds
  std::vector<Point> points;  // with rising speed
};

}  // namespace app
