#pragma once

// The points of the advanced ramp, in the engine. The list ends before the first point, except point 0, of time 0.
namespace app {

constexpr int mostRampPoints = 15;

struct RampPoint {
  float time = 0, speed = 0;  // per cent of the ramp's time and of its range of speeds
  bool operator==(const RampPoint&) const = default;
};

int RampPointCount();
RampPoint GetRampPoint(int index);
void SetRampPoint(int index, RampPoint point);
void AddRampPoint(int after);  // halfway to the next one
void RemoveRampPoint(int index);

}  // namespace app
