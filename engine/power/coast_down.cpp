#include "engine/power/coast_down.h"

#include <algorithm>

#include "engine/data/channel_series.h"
#include "engine/data/dyno_test.h"
#include "engine/link/numbers.h"
#include "shared/test_fields.h"

namespace engine {

using namespace shared;

namespace {

constexpr int32_t second = 50;  // samples

}  // namespace

int32_t CoastDownStart(const DynoTest& test, const std::vector<RollerPowerCalc*>& rollers) {
  constexpr int32_t reach = second / 5;
  const TestDataT& header = test.header;
  const int32_t fastest = test.calculators[0].speedChannel->positionOfMaximum;
  const bool cellsTell = header.adds_cell && !header.disable_cell_coast && header.braked_coasting_val <= 0;
  if (!cellsTell && header.test_mode == TM_STEADY) return header.testsize - 1;  // the brake made it slower
  if (header.test_mode == TM_INERTIAL || !cellsTell) return fastest;
  const auto pull = [&](int32_t at) {
    float sum = 0;
    for (const RollerPowerCalc* roller : rollers) sum += roller->Pull(at, reach);
    return sum;
  };
  const int32_t end = header.testsize - header.postcount - reach;
  float strongest = 0;
  for (int32_t i = header.precount + reach; i < end; ++i) strongest = std::max(strongest, pull(i));
  for (int32_t i = end - 1; i > fastest + second; --i)
    if (pull(i) > strongest * 0.1f) return i;
  return fastest;
}

bool RisesToItsEnd(const DynoTest& test) {
  const ChannelSeries& speed = *test.calculators[0].speedChannel;
  const int32_t end = test.header.pos_negative;
  return test.header.test_mode == TM_INERTIAL || speed.Filtered(end - second) < speed.Filtered(end) * 0.99f;
}

void MatchLossesBySpeed(DynoTest& test, int32_t last) {
  const TestDataT& header = test.header;
  const RollerPowerCalc& main = test.calculators[0];
  const ChannelSeries &speed = *main.speedChannel, &power = *main.powerChannel;
  ChannelSeries& losses = *main.lossesChannel;
  // The filters carry some of the power beyond its end.
  const int32_t first = header.pos_negative + std::max(Whole32(header.clutch_filter * second), 2 * header.delay_comp);
  double n = 0, sumW = 0, sumT = 0, sumWW = 0, sumWT = 0;
  for (int32_t i = first; i < last; ++i) {
    const double w = speed.Filtered(i) * radPerSecond;
    if (w < 1) continue;
    const double torque = -power.Filtered(i) / w;
    ++n, sumW += w, sumT += torque, sumWW += w * w, sumWT += w * torque;
  }
  if (n < second / 2) return;
  // Drag grows with the speed. What is measured over too narrow a range shows no growth.
  const double spread = n * sumWW - sumW * sumW;
  const double growth = spread > 0 ? std::max((n * sumWT - sumW * sumT) / spread, 0.0) : 0;
  const double standing = (sumT - growth * sumW) / n;
  for (int32_t i = 0; i < header.pos_negative; ++i) {
    const double w = speed.Filtered(i) * radPerSecond;
    const auto loss = static_cast<float>(std::max((standing + growth * w) * w, 0.0));
    losses.Write(i, loss);
    if (i > second && loss > losses.maximum) losses.SetMaximum(loss, i);
  }
}

}  // namespace engine
