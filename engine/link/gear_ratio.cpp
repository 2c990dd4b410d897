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

static constexpr float latest = 0.6f;  // seconds, that the vehicle's diagnostics need

void GearFinder::Add(double time, float engine, float roller, bool isLate) {
  float slowest = roller, fastest = roller;
  for (auto then = samples.rbegin(); isLate && then != samples.rend() && then->time > time - latest; ++then) {
    slowest = std::min(slowest, then->roller);
    fastest = std::max(fastest, then->roller);
  }
  // The first engine speeds that come late belong to roller speeds from before the first sample.
  if (isLate && (samples.empty() || samples.front().time > time - latest)) engine = 0;
  samples.push_back({time, roller, engine / std::max(fastest, 1.f), engine / std::max(slowest, 1.f)});
}

void GearFinder::ForgetBefore(double time) {
  while (!samples.empty() && samples.front().time < time) samples.pop_front();
}

GearStretch GearFinder::Before(int end) const {
  constexpr float turning = 10;   // rpm, at which the rollers tell a speed
  constexpr float noise = 0.01f;  // of a reading
  // While a vehicle sets off, its rollers gain so much that a late engine speed fits any ratio.
  constexpr float settingOff = 1.2f;
  const Sample& last = samples[end - 1];
  GearStretch stretch{.first = end - 1};
  float low = 0, high = std::numeric_limits<float>::max(), fastest = 0, weights = 0;
  for (int at = end - 1; at >= 0; --at) {
    const auto& [time, roller, least, most] = samples[at];
    if (roller < turning) break;
    if (least <= 0) continue;
    if (IsMore(std::max(low, least), std::min(high, most))) break;
    low = std::max(low, least);
    high = std::min(high, most);
    // The faster it turns, the less an error of some rpm matters; the steadier, the less how late the engine's speed
    // came.
    const float width = most / least - 1, weight = roller * roller / (noise * noise + width * width);
    stretch.ratio += ((least + most) / 2 - stretch.ratio) * weight / (weights += weight);
    stretch.isDriven = stretch.isDriven || IsMore(fastest, roller);
    stretch.first = at;
    fastest = std::max(fastest, roller);
  }
  if (weights > 0 && low < high) {  // all samples agree with any ratio between these
    stretch.ratio = (low + high) / 2;
    stretch.uncertain = (high - low) / (high + low) + noise;
  }
  stretch.seconds = static_cast<float>(last.time - samples[stretch.first].time);
  stretch.isGear = stretch.seconds >= gearChange && last.most <= last.least * settingOff;
  return stretch;
}

static float MeasuredEngineSpeed(const DaqLink& link) {
  const int mode = link.Choice(CTRL_RatioMode);
  if (mode == RM_USE_CLAMP && link.RecCtrl(CTRL_simulateRPM) == 0) return link.LiveValue(CH_ENGINE);
  return mode == RM_OBDII_KLN ? link.LiveValue(CH_OBD_ENGINE) : 0;
}

static bool IsBraked(const DaqLink& link) {
  constexpr int outputs[] = {CH_BRAKE1, CH_BRAKE2, CH_BRAKE3, CH_BRAKE4};
  return std::ranges::any_of(outputs, [&](int key) { return Unmarked(link.LiveValue(key)) > 0; });
}

void GearRatioEstimate::Step() {
  constexpr double remembered = 10;  // seconds, so that a frame costs little
  constexpr double smoothing = 0.2;  // seconds, as a single reading of the speed jitters
  constexpr float opening = 2;       // seconds, in which a clutch that opens may look like a slightly higher ratio
  const double now = platform::Now(), seconds = now - std::exchange(last, now);
  const float speed = link.LiveValue(CH_ROLLER_M), engine = MeasuredEngineSpeed(link);
  smoothSpeed += (speed - smoothSpeed) * static_cast<float>(seconds / (seconds + smoothing));
  link.Item(CTRL_get_ratio_status) = 0;
  gears.ForgetBefore(now - remembered);
  gears.Add(now, engine, speed, link.Choice(CTRL_RatioMode) == RM_OBDII_KLN);
  if (engine <= 0) return;

  const GearStretch gear = gears.Before(gears.Size());
  const float known = link.RecCtrl(CTRL_fixed_ratio);
  // Free rollers that do not get slower are driven. Against a brake a clutch may slip, which is a higher ratio.
  const bool maySlip = IsBraked(link) && IsMore(gear.ratio, known);
  const bool isSure = gear.isDriven || (speed > smoothSpeed && !maySlip) || link.RecCtrl(CTRL_ratio_only_on_accel) == 0;
  if (!gear.isGear || !isSure) return;
  link.Item(CTRL_get_ratio_status) = 1;
  if (link.RecCtrl(CTRL_enable_ratio) <= 0) return;
  const bool isKnown = (gear.seconds < opening && !Differs(known, gear.ratio)) ||
                       std::abs(known - gear.ratio) < gear.ratio * gear.uncertain;
  link.Item(CTRL_get_calc_ratio) = isKnown ? known : gear.ratio;
  link.Item(CTRL_RatioChanged) = 1;
}

}  // namespace engine
