/*
 * Picks the samples that stand for a run's power, and reads channels from them over roller speed.
 * CurveSamples drops the samples without power, then reduces the rest to one per held speed or to
 * a steady progress in the run's direction. SpeedCurve sorts that choice by speed once, when it is
 * built, and At interpolates between neighbours.
 */
#include "app/testfiles/run_samples.h"

#include <algorithm>
#include <cmath>
#include <functional>

#include "app/services/services.h"
#include "engine/data/run_parts.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"

namespace app {

using namespace shared;

constexpr float sameSpeed = 0.01f;  // part of it, within which a brake holds it

// Counts back over the zeros at the end, for power and torque only. With 1000 samples whose last
// 12 are zero it gives 988; a zero further inside stays counted.
int SamplesWithValue(int test, int channel) {
  int count = EngineControl->testsize(test);
  const auto info = [&](int item) { return EngineControl->Info(test, channel, item).toInt(); };
  if (!info(ch_IsPower) && !info(ch_IsAnyTorque)) return count;
  while (count > info(ch_pos) && EngineControl->DataMatrixF(test, count - 1, channel) == 0) --count;
  return count;
}

// The middle of each speed that a brake held.
static std::vector<int> HeldSpeeds(const std::vector<int>& held, const std::function<float(int)>& speed) {
  std::vector<int> middles;
  for (auto first = held.begin(), end = first; first != held.end(); first = end) {
    const float target = speed(*first);
    // Each sample is compared with the first of its group, not with its neighbour, so a slow drift
    // cannot stretch a group. From 2000 rpm it reaches from 1980 to 2020.
    end = std::find_if(first, held.end(), [&](int at) { return std::abs(speed(at) - target) > target * sameSpeed; });
    middles.push_back(first[(end - first) / 2]);
  }
  return middles;
}

std::vector<int> CurveSamples(int test) {
  const engine::RunParts& parts = EngineControl->Parts(test);
  const float direction = parts.course == engine::RunParts::Falls ? -1 : 1;
  const auto speed = [test, roller = EngineControl->FindCh(test, CH_ROLLER_M)](int at) {
    return EngineControl->DataMatrix(test, at, roller);
  };
  // Rises with the run whether the rollers speed up or slow down, so the steps below need only one
  // case.
  const auto progress = [&](int at) { return direction * speed(at); };
  std::vector<int> samples = parts.Counted(SamplesWithValue(test, EngineControl->FindCh(test, CH_POWER)));
  if (!parts.held.empty()) return HeldSpeeds(samples, speed);
  if (samples.empty()) return {};
  samples.erase(std::ranges::max_element(samples, {}, progress) + 1, samples.end());
  std::vector<int> passed;
  for (auto at = samples.rbegin(); at != samples.rend(); ++at) {
    // Going backwards, only a sample short of all kept ones is new. Speeds of 10, 20, 15, 25 leave
    // 10, 15, 25: the 20 was passed again later.
    if (passed.empty() || progress(*at) < progress(passed.back())) passed.push_back(*at);
  }
  std::ranges::reverse(passed);
  return passed;
}

SpeedCurve::SpeedCurve(int test) : test(test), isHeld(!EngineControl->Parts(test).held.empty()) {
  const int roller = EngineControl->FindCh(test, CH_ROLLER_M);
  for (const int sample : CurveSamples(test))
    points.push_back({EngineControl->DataMatrix(test, sample, roller), sample});
  // A falling run arrives with dropping speeds, but the binary search in At needs rising ones.
  std::ranges::stable_sort(points, {}, &Point::speed);
}

std::optional<float> SpeedCurve::At(float speed, int channel) const {
  const float beyond = isHeld ? sameSpeed : 0;
  if (IsEmpty() || channel < 0 || speed < Lowest() * (1 - beyond) || speed > Highest() * (1 + beyond)) return {};
  const auto next = std::ranges::lower_bound(points, speed, {}, &Point::speed);
  // At or beyond either end both references name the same point, whose value is then returned as
  // it is.
  const Point &before = next == points.begin() ? *next : next[-1], &behind = next == points.end() ? before : *next;
  for (const Point* point : {&before, &behind})
    if (!EngineControl->HasValue(test, point->sample, channel)) return {};
  const auto value = [&](const Point& point) { return EngineControl->DataMatrixF(test, point.sample, channel); };
  if (&before == &behind) return value(before);
  // The divisor cannot be zero, as before lies below the speed and behind does not. Between 1000
  // and 1100 rpm, 1025 takes a quarter of the difference.
  return std::lerp(value(before), value(behind), (speed - before.speed) / (behind.speed - before.speed));
}

}  // namespace app
