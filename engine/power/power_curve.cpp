#include <algorithm>

#include "engine/data/channel_series.h"
#include "engine/data/dyno_test.h"
#include "engine/power/catmull_rom.h"
#include "engine/power/losses.h"
#include "shared/test_fields.h"

namespace engine {

using namespace shared;

namespace {

constexpr int lastKnot = 26;

// Means of speed and power over about 21 bins of speed, finer towards the top. Answers the last inner knot: a fast pull
// has too few samples near the top for all of them.
int FillKnots(DynoTest& test, int32_t first, int32_t count, float fastest) {
  const ChannelSeries &speed = *test.calculators[0].speedChannel, &power = *test.calculators[0].powerChannel;
  auto &speeds = test.knotSpeed, &powers = test.knotPower;
  int32_t slowest = first;
  for (int32_t i = first; i < count; ++i)
    if (speed.Filtered(i) < speed.Filtered(slowest)) slowest = i;
  speeds[1] = speed.Filtered(slowest);
  powers[1] = power.Filtered(slowest);

  float step = (fastest - speeds[1]) * 0.04761905f;
  const float start = speeds[1] + 0.3f * step;
  float boundary = start + step;
  int32_t i = first;
  while (i < count && speed.Filtered(i) < start) ++i;
  int knot = 1, samples = 0;
  float speedSum = 0, powerSum = 0;
  for (; i < count && knot < lastKnot; ++i) {
    if (speed.Filtered(i) > boundary && samples > 0) {
      ++knot;
      speeds[knot] = speedSum / static_cast<float>(samples);
      powers[knot] = powerSum / static_cast<float>(samples);
      if (knot == 20) step *= 0.5f;
      boundary = std::min(boundary + (knot == 2 || knot >= 25 ? step * 0.5f : step), fastest - 10);
      speedSum = powerSum = 0;
      samples = 0;
    }
    speedSum += speed.Filtered(i);
    powerSum += power.Filtered(i);
    ++samples;
  }
  return std::min(knot, lastKnot - 1);
}

// The knot nearest to the speed of the highest power moves there.
void MoveKnotToPeak(std::array<float, 27>& speeds, int last, float peak) {
  int knot = 0;
  while (knot <= last && speeds[knot] < peak) ++knot;
  if (knot > last || peak <= 0) return;
  if (knot > 0 && peak - speeds[knot - 1] < speeds[knot] - peak) --knot;
  speeds[knot] = peak;
}

}  // namespace

void SmoothPowerCurve(DynoTest& test) {
  const TestDataT& header = test.header;
  const RollerPowerCalc& main = test.calculators[0];
  if (!main.speedChannel || !main.powerChannel || !main.torqueChannel) return;
  auto &speeds = test.knotSpeed, &powers = test.knotPower;
  speeds.fill(0);
  powers.fill(0);
  const int32_t first = test.parts.first, end = test.parts.end;
  // A run that also slows down has more than one power at a speed.
  if (test.parts.course != RunParts::Rises || end == RunParts::open) return;
  const int32_t count = std::min(end, header.testsize - test.Unreached());

  const ChannelSeries& speed = *main.speedChannel;
  ChannelSeries& power = *main.powerChannel;
  float fastest = 0;
  for (int32_t i = first; i < count; ++i) fastest = std::max(fastest, speed.Filtered(i));
  const int inner = FillKnots(test, first, count, fastest);
  if (inner < 2) return;  // the speed did not rise: there is no curve over it
  speeds[inner + 1] = fastest + speeds[inner] - speeds[inner - 1];
  powers[inner + 1] = 2 * powers[inner] - powers[inner - 1];
  speeds[0] = 2 * speeds[1] - speeds[2];
  powers[0] = 2 * powers[1] - powers[2];
  MoveKnotToPeak(speeds, inner + 1, main.speedAtMaximumPower);

  int knot = 1;
  for (int32_t i = first; i <= end; ++i) {
    const float v = speed.Filtered(i);
    while (knot < inner && v > speeds[knot + 1]) ++knot;
    while (knot > 1 && v < speeds[knot]) --knot;
    const float span = speeds[knot + 1] - speeds[knot];
    const float beyond = powers[std::min(knot + 2, inner + 1)];
    float value = powers[knot];
    if (span > 0) value = CatmullRom(powers[knot - 1], value, powers[knot + 1], beyond, (v - speeds[knot]) / span);
    if (i > header.testsize - header.postcount) value = 0;
    power.WriteFiltered(i, value);
  }
}

}  // namespace engine
