#include "engine/power/losses_fit.h"

#include <algorithm>

#include "engine/power/line_fit.h"

namespace engine {

// Least squares of the logarithm of the torque.
void LossesFit::Fit(std::span<const Sample> samples) {
  Losses_A = -100;
  Losses_B = 0;
  if (samples.empty()) return;
  LineFit line;
  for (const Sample& sample : samples) line.Add(sample.w, std::log(std::max(sample.torque, 0.001f)));
  Losses_A = static_cast<float>(line.At(0, line.Slope()));
  Losses_B = std::min(static_cast<float>(line.Slope()), 0.15f);
}

}  // namespace engine
