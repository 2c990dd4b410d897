#include "engine/data/run_gears.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "engine/data/dyno_test.h"
#include "shared/channel_keys.h"
#include "shared/test_fields.h"

namespace engine {

using namespace shared;

namespace {

// The values of a channel, by sample.
auto SamplesOf(const DynoTest& run, int key) {
  return [&run, channel = run.FindCh(key)](int32_t at) { return run.DataMatrix(at, channel); };
}

// Whether most of its engine speeds are.
bool IsRunLate(const DynoTest& run) {
  const auto engine = SamplesOf(run, run.header.histo_ch), diagnostics = SamplesOf(run, CH_OBD_ENGINE);
  int late = 0;
  for (int32_t at = samplesBeforeStart; at < run.TestSize(); ++at)
    if (engine(at) > 0) late += IsLate(engine(at), diagnostics(at)) ? 1 : -1;
  return late > 0;
}

// In samples. With the true delay of the diagnostics, and no other, engine and rollers keep one ratio throughout a
// pull.
int32_t DelayOfRun(const DynoTest& run) {
  const auto roller = SamplesOf(run, CH_ROLLER_M), engine = SamplesOf(run, CH_OBD_ENGINE);
  constexpr auto half = static_cast<int32_t>(gearChange * samplesPerSecond);
  constexpr auto latest = static_cast<int32_t>(delayOfDiagnostics.most * samplesPerSecond);
  int32_t fastest = samplesBeforeStart;
  for (int32_t at = fastest; at < run.TestSize(); ++at)
    if (roller(at) > roller(fastest)) fastest = at;
  const auto strays = [&](int32_t late) {  // from the ratio at the end of the pull
    const auto ratio = [&](int32_t at) { return engine(at) / std::max(roller(at - late), 1.0f); };
    std::vector<float> last;
    for (int32_t at = fastest - half; at < fastest; ++at) last.push_back(ratio(at));
    const auto middle = last.begin() + half / 2;
    std::ranges::nth_element(last, middle);
    constexpr float otherGear = 0.1f;  // or more, whatever the delay
    float sum = 0;
    for (int32_t at = samplesBeforeStart; at < fastest; ++at)
      sum += std::min(std::abs(ratio(at) / *middle - 1), otherGear);
    return sum;
  };
  int32_t delay = 0;
  float least = strays(delay);
  for (int32_t late = 1; late <= latest; ++late)
    if (const float sum = strays(late); sum < least) least = sum, delay = late;
  return delay;
}

}  // namespace

// Of the diagnostics' speeds only those until the first such sample count: at the limiter they stay the same, and a
// curve leads from there to the one after the clutch.
RunGears ReadGears(const DynoTest& run) {
  const auto roller = SamplesOf(run, CH_ROLLER_M), engine = SamplesOf(run, run.header.histo_ch);
  const int32_t size = run.TestSize();
  RunGears gears{.samples = {}, .isLate = IsRunLate(run)};
  float fastest = 0;
  for (int32_t at = samplesBeforeStart; at < size; ++at) fastest = std::max(fastest, roller(at));
  int32_t end = 0;
  for (int32_t at = samplesBeforeStart; at < size && (end == 0 || !gears.isLate); ++at)
    if (!IsMore(fastest, roller(at))) end = at + 1;
  constexpr double perSecond = samplesPerSecond;
  const auto delay = static_cast<float>(gears.isLate ? DelayOfRun(run) / perSecond : 0);
  for (int32_t at = 0; at < end; ++at) gears.samples.Add(at / perSecond, engine(at), roller(at), {delay, delay});
  return gears;
}

}  // namespace engine
