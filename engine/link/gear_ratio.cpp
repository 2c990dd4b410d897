#include "engine/link/gear_ratio.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "engine/link/daq_link.h"
#include "engine/link/numbers.h"
#include "platform/clock.h"
#include "shared/channel_keys.h"
#include "shared/rec_ctrl.h"

using namespace shared;

namespace engine {

static constexpr float latest = 0.6f;  // seconds, of the vehicle's diagnostics

void GearFinder::Add(double time, float engine, float roller, bool isLate) {
  float slowest = roller, fastest = roller;
  for (auto then = samples.rbegin(); isLate && then != samples.rend() && then->time > time - latest; ++then) {
    slowest = std::min(slowest, then->roller);
    fastest = std::max(fastest, then->roller);
  }
  samples.push_back({time, roller, engine / std::max(fastest, 1.f), engine / std::max(slowest, 1.f)});
}

void GearFinder::ForgetBefore(double time) {
  while (!samples.empty() && samples.front().time < time) samples.pop_front();
}

GearStretch GearFinder::Before(int end) const {
  constexpr float agreement = 1.03f;  // the clamp's readings jitter, and the tyres slip
  constexpr float turning = 10, noise = 0.01f, clearly = 1.05f, enough = 0.4f;
  GearStretch stretch{.first = end - 1};
  float low = 0, high = std::numeric_limits<float>::max(), fastest = 0, weights = 0;
  for (int at = end - 1; at >= 0; --at) {
    const auto& [time, roller, least, most] = samples[at];
    if (roller < turning) break;
    if (least <= 0) continue;
    if (std::max(low, least) > std::min(high, most) * agreement) break;
    low = std::max(low, least);
    high = std::min(high, most);
    // The faster it turns, the less an error of some rpm matters; the steadier, the less how late the engine's speed
    // came.
    const float width = most / least - 1, weight = roller * roller / (noise * noise + width * width);
    stretch.ratio += ((least + most) / 2 - stretch.ratio) * weight / (weights += weight);
    stretch.isDriven = stretch.isDriven || fastest > roller * clearly;
    stretch.first = at;
    fastest = std::max(fastest, roller);
  }
  if (weights > 0 && low < high) {  // they leave this open
    stretch.ratio = (low + high) / 2;
    stretch.uncertain = (high - low) / (high + low) + noise;
  }
  stretch.seconds = static_cast<float>(samples[end - 1].time - samples[stretch.first].time);
  // Until a late engine speed has followed the rollers it tells nothing, and little while they gain a lot meanwhile.
  const float gained = samples[end - 1].most / std::max(samples[end - 1].least, 0.001f);
  stretch.isGear = stretch.seconds >= (gained > agreement ? enough + latest : enough) && gained < 1.2f;
  return stretch;
}

static float MeasuredEngineSpeed(const DaqLink& link) {
  const int mode = link.Choice(CTRL_RatioMode);
  if (mode == RM_USE_CLAMP && link.RecCtrl(CTRL_simulateRPM) == 0) return link.LiveValue(CH_ENGINE);
  return mode == RM_OBDII_KLN ? link.LiveValue(CH_OBD_ENGINE) : 0;
}

static bool IsBraked(const DaqLink& link) {
  constexpr int outputs[] = {CH_BRAKE1, CH_BRAKE2, CH_BRAKE3, CH_BRAKE4};
  return std::ranges::any_of(outputs, [&](int key) { return Unmarked(link.LiveValue(key)) > 0.000001f; });
}

void GearRatioEstimate::Step() {
  constexpr double remembered = 10;  // seconds
  const double now = platform::Now(), seconds = now - std::exchange(last, now);
  const float speed = link.LiveValue(CH_ROLLER_M), engine = MeasuredEngineSpeed(link);
  smoothSpeed += (speed - smoothSpeed) * static_cast<float>(seconds / (seconds + 0.2));
  link.Item(CTRL_get_ratio_status) = 0;
  gears.ForgetBefore(now - remembered);
  gears.Add(now, engine, speed, link.Choice(CTRL_RatioMode) == RM_OBDII_KLN);
  if (engine <= 0) return;

  const GearStretch gear = gears.Before(gears.Size());
  const float known = link.RecCtrl(CTRL_fixed_ratio);
  // Free rollers that do not get slower are driven. Against a brake a clutch may slip, which is a higher ratio.
  const bool maySlip = IsBraked(link) && gear.ratio > known * 1.05f;
  const bool isSure = gear.isDriven || (speed > smoothSpeed && !maySlip) || link.RecCtrl(CTRL_ratio_only_on_accel) == 0;
  if (!gear.isGear || !isSure) return;
  link.Item(CTRL_get_ratio_status) = 1;
  if (link.RecCtrl(CTRL_enable_ratio) <= 0) return;
  // For a moment, a clutch that opens looks like a slightly higher ratio.
  const float same = std::max(gear.uncertain, gear.seconds < 2 ? 0.03f : 0);
  const bool isKnown = std::abs(known - gear.ratio) < gear.ratio * same;
  link.Item(CTRL_get_calc_ratio) = isKnown ? known : gear.ratio;
  link.Item(CTRL_RatioChanged) = 1;
}

}  // namespace engine
