#pragma once

namespace engine {

// The curve through p1 (t = 0) and p2 (t = 1), with p0 and p3 as their outer neighbours.
inline float CatmullRom(float p0, float p1, float p2, float p3, float t) {
  return p1 + t * (p2 / 2 - p0 / 2) + t * t * (p0 - 2.5f * p1 + 2 * p2 - p3 / 2) +
         t * t * t * (1.5f * p1 - p0 / 2 - 1.5f * p2 + p3 / 2);
}

}  // namespace engine
