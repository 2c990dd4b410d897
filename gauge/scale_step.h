#pragma once

#include <QString>

namespace gauge {

struct ScaleStep {
  float step;     // between two major marks
  float divisor;  // by which the numbers of a dial are divided
};

// A plain scale has no step below 1, and counts in hundreds for longer.
ScaleStep ChooseScaleStep(float range, bool isPlain = false);

// The whole steps in a range.
int CountSteps(float range, float step);

// With as many decimals as the number needs, at least `decimals`, at most 2.
QString ScaleLabel(double value, int decimals = 0);

}  // namespace gauge
