/*
 * Chooses the distance between the marks of a scale, counts the steps and writes their labels, all
 * without shared state.
 */
#include "gauge/scale_step.h"

#include <algorithm>
#include <cmath>

namespace gauge {

ScaleStep ChooseScaleStep(float range, bool isPlain) {
  struct Row {
    float range;  // up to
    ScaleStep scale;
  };
  static constexpr Row kRows[] = {
      {0.5f, {0.05f, 1}},
      {1.4f, {0.1f, 1}},
      {2.8f, {0.2f, 1}},
      {7, {0.5f, 1}},
      {14, {1, 1}},
      {28, {2, 1}},
      {70, {5, 1}},
      {140, {10, 1}},
      {210, {15, 1}},
      {280, {20, 1}},
      {700, {50, 1}},
      {1400, {100, 1}},
      {2800, {200, 100}},
      {7000, {500, 1000}},
      {14000, {1000, 1000}},
      {28000, {2000, 1000}},
      {70000, {5000, 1000}},
      {140000, {10000, 1000}},
      {280000, {20000, 10000}},
      {700000, {50000, 10000}},
      {1400000, {100000, 10000}},
      {2800000, {200000, 1e5f}},
      {7000000, {500000, 100000}},
      {14000000, {1000000, 100000}},
  };
  for (const Row& row : kRows) {
    // The first row that reaches the range wins: 100 falls in the row for 140 and gets steps of
    // 10. A plain range of 5 passes over the step of 0.5 and gets 1.
    if (range > row.range || (isPlain && row.scale.step < 1)) continue;
    return {row.scale.step, isPlain && range <= 14000 ? std::min(row.scale.divisor, 100.0f) : row.scale.divisor};
  }
  float step = 2000000;
  while (range > step * 100) step *= 10;  // nobody could read more marks, nor wait for them
  return {step, 1000000};
}

int CountSteps(float range, float step) {
  constexpr float kRounding = 1.0001f;  // 1.3 - 0.7 is a little less than 6 * 0.1
  return int(range / step * kRounding);
}

QString ScaleLabel(double value, int decimals) {
  // True if the value is more than a hundredth of a unit away from a multiple of it: 0.25 needs
  // two decimals, 0.5 one.
  const auto needs = [value](double unit) { return std::abs(value / unit - std::round(value / unit)) > 0.01; };
  if (needs(0.1)) {
    decimals = 2;
  } else if (needs(1) && decimals < 1) {
    decimals = 1;
  }
  const double unit = std::pow(10.0, -decimals);
  // Adding 0.0 turns a negative zero into a positive one, so no label reads "-0".
  return QString::number(std::round(value / unit) * unit + 0.0, 'f', decimals);
}

}  // namespace gauge
