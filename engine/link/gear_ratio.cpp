#include "engine/link/gear_ratio.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <vector>

#include "engine/link/daq_link.h"
#include "engine/link/numbers.h"
#include "platform/clock.h"
#include "shared/channel_keys.h"
#include "shared/rec_ctrl.h"

using namespace shared;

namespace engine {

static constexpr float turning = 10;  // rpm, at which the rollers tell a speed

void GearReader::Add(double time, float engine, float roller, Delay delay) {
  samples.push_back({time, roller, {}});
  const float latest = RollerAt(time - delay.least), earliest = RollerAt(time - delay.most);
  const auto [slowest, fastest] = std::minmax({latest, earliest});
  if (slowest < turning) engine = 0;
  samples.back().told = {latest, slowest, engine / std::max(fastest, turning), engine / std::max(slowest, turning)};
}

// 0 before the first sample.
float GearReader::RollerAt(double time) const {
  const auto next = std::ranges::upper_bound(samples, time, {}, &Sample::time);
  if (next == samples.begin()) return 0;
  const auto last = std::prev(next);
  if (next == samples.end()) return last->roller;
  return std::lerp(last->roller, next->roller, float((time - last->time) / (next->time - last->time)));
}

void GearReader::ForgetBefore(double time) {
  while (!samples.empty() && samples.front().time < time) samples.pop_front();
}

GearReading::Medians GearReader::Median(int first, int end) const {
  using Medians = GearReading::Medians;
  Medians medians{};
  std::vector<float> values(end - first);
  for (float Medians::*value : {&Medians::roller, &Medians::slowest, &Medians::least, &Medians::most}) {
    for (int at = first; at < end; ++at) values[at - first] = samples[at].told.*value;
    const auto middle = values.begin() + (end - first) / 2;
    std::ranges::nth_element(values, middle);
    medians.*value = *middle;
  }
  return medians;
}

GearReading GearReader::Before(int end) const {
  int first = end;
  while (first > 0 && samples[end - 1].time - samples[first - 1].time < gearChange) --first;
  if (first-- == 0) return {};  // a frame may take as long
  GearReading gear{.all = Median(first, end)};
  for (int i = 0, size = end - first; i < 4; ++i)
    gear.quarters[i] = Median(first + size * i / 4, first + (size * (i + 1) + 3) / 4);
  return gear;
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
  constexpr double remembered = 2;  // seconds
  const double now = platform::Now();
  gears.ForgetBefore(now - remembered);
  const float speed = MeasuredEngineSpeed(link);
  const bool isLate = IsLate(speed, link.LiveValue(CH_OBD_ENGINE));
  gears.Add(now, speed, link.LiveValue(CH_ROLLER_M), isLate ? delayOfDiagnostics : Delay{});
  const GearReading gear = gears.Before(gears.Size());
  float& measured = link.Item(CTRL_get_calc_ratio);
  const float ratio = gear.Ratio(measured > 0 ? measured : link.RecCtrl(CTRL_fixed_ratio));
  const float begin = gear.quarters[0].slowest, end = gear.quarters[3].slowest;
  // Against a brake a clutch may slip, which is a higher ratio: there the rollers have to get faster.
  const bool isHeld = IsMore(end, begin) || (end >= begin && !IsMore(ratio, measured));
  const bool counts = IsBraked(link) ? isHeld : gear.IsDriven();
  const bool isDriven = gear.IsGear() && (counts || link.RecCtrl(CTRL_ratio_only_on_accel) == 0);
  if (isDriven && link.RecCtrl(CTRL_enable_ratio) > 0) {
    measured = ratio;
    link.Item(CTRL_RatioChanged) = 1;
  }
  link.Item(CTRL_get_ratio_status) = isDriven || (gear.IsGear() && !Differs(ratio, measured));
}

}  // namespace engine
