#include "engine/power/losses_fit.h"

#include <algorithm>

namespace engine {

// Least squares of the logarithm of the torque.
void LossesFit::Fit(std::span<const Sample> samples) {
  Losses_A = -100;
  Losses_B = 0;
  if (samples.empty()) return;
  const double n = static_cast<double>(samples.size());
  const double origin = samples.front().w;  // near the samples, so that equal speeds cancel exactly
  double sumX = 0, sumY = 0, sumXX = 0, sumXY = 0;
  for (const Sample& sample : samples) {
    const double x = sample.w - origin, y = std::log(std::max(sample.torque, 0.001f));
    sumX += x;
    sumY += y;
    sumXX += x * x;
    sumXY += x * y;
  }
  const double divisor = n * sumXX - sumX * sumX;
  const double slope = divisor != 0 ? (n * sumXY - sumX * sumY) / divisor : 0;
  Losses_A = static_cast<float>((sumY - slope * sumX) / n - slope * origin);
  Losses_B = std::min(static_cast<float>(slope), 0.15f);
}

}  // namespace engine
