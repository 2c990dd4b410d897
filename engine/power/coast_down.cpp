#include "engine/power/coast_down.h"

#include <algorithm>

#include "engine/data/channel_series.h"
#include "engine/data/dyno_test.h"
#include "engine/power/line_fit.h"

namespace engine {

namespace {

constexpr int32_t second = 50;  // samples

// The last sample of the coast-down whose power is known: the filters reach beyond it.
int32_t LastMeasured(const DynoTest& test) {
  const ChannelSeries& power = *test.calculators[0].powerChannel;
  int32_t last = test.parts.coastEnd - test.header.delay_comp - 2;
  for (int tries = 0; tries < 10 && power.Filtered(last) == 0; ++tries) --last;
  return last;
}

// Each speed of the run has the loss that the coast-down had at the same speed.
void MatchBySample(DynoTest& test) {
  TestDataT& header = test.header;
  const int32_t last = LastMeasured(test);
  const RollerPowerCalc& main = test.calculators[0];
  const ChannelSeries &speed = *main.speedChannel, &power = *main.powerChannel;
  const int32_t end = test.parts.end;
  const float slowest = speed.Filtered(last), lossOfSlowest = std::max(-power.Filtered(last), 0.0f);
  float loss = 0, largest = 0;
  int32_t passed = last;  // where the coast-down passed the speed of the sample
  for (int32_t i = 0; i < end - 1; ++i) {
    const float v = speed.Filtered(i);
    if (v < slowest) {  // slower than the coast-down got: the loss falls with the square of the speed
      main.lossesChannel->Write(i, lossOfSlowest * v * v / (slowest * slowest));
      continue;
    }
    if (power.Filtered(i) <= 0) continue;
    if (header.start_valid == 0) header.start_valid = i;
    while (passed > end && speed.Filtered(passed) < v) --passed;
    if (passed > test.parts.released) loss = std::max(-power.Filtered(passed), 0.0f);
    if (loss > largest) {
      largest = loss;
      header.valid_losses_pos = i;
    }
    if (i >= end / 2) loss = largest;  // the filters carry some of the run's last power into the coast-down
    main.lossesChannel->Write(i, loss);
  }
}

// By speed alone, for a run that was not only faster and faster.
void MatchBySpeed(DynoTest& test) {
  TestDataT& header = test.header;
  header.start_valid = test.parts.first;
  header.valid_losses_pos = test.parts.end;
  const RollerPowerCalc& main = test.calculators[0];
  const ChannelSeries &speed = *main.speedChannel, &power = *main.powerChannel;
  // The clutch takes half a second to open. The low-pass filter keeps to the coast-down, and narrows towards its end.
  const int32_t first = std::max(test.parts.released, test.parts.end + second / 2) + header.LPfilter / 2;
  const int32_t last = test.parts.coastEnd - header.LPfilter / 4;
  LineFit torque;
  for (int32_t i = first; i < last; ++i) {
    const double w = speed.Filtered(i) * radPerSecond;
    if (w >= 1) torque.Add(w, -power.Filtered(i) / w);
  }
  if (torque.Count() < second / 2) return;
  // Drag grows with the speed, as far as the samples are sure of it: over a narrow range noise looks like growth.
  const double growth = std::max(torque.Slope() - 3 * torque.SlopeError(), 0.0);
  for (int32_t i = 0; i < test.parts.end; ++i) {
    const double w = speed.Filtered(i) * radPerSecond;
    main.lossesChannel->Write(i, static_cast<float>(std::max(torque.At(w, growth) * w, 0.0)));
  }
}

}  // namespace

void MatchCoastDown(DynoTest& test) {
  if (test.parts.course == RunParts::Rises)
    MatchBySample(test);
  else
    MatchBySpeed(test);
}

}  // namespace engine
