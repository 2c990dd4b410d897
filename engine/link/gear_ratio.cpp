#include "engine/link/gear_ratio.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

#include "engine/link/daq_link.h"
#include "engine/link/numbers.h"
#include "shared/channel_keys.h"
#include "shared/rec_ctrl.h"

using namespace shared;

namespace engine {

namespace {

constexpr float smallestRatio = 0.01f;
constexpr float agreement = 0.03f;  // a clutch that slips passes through many ratios

float MeasuredEngineSpeed(const DaqLink& link) {
  const int mode = link.Choice(CTRL_RatioMode);
  if (mode == RM_USE_CLAMP && link.RecCtrl(CTRL_simulateRPM) == 0) return link.LiveValue(CH_ENGINE);
  return mode == RM_OBDII_KLN ? link.LiveValue(CH_OBD_ENGINE) : 0;
}

}  // namespace

void GearRatioEstimate::Step() {
  const float rpm = MeasuredEngineSpeed(link);
  const float speed = link.LiveValue(CH_ROLLER_M);
  float brake = 0;
  for (const int key : {CH_BRAKE1, CH_BRAKE2, CH_BRAKE3, CH_BRAKE4}) {
    brake = std::max(brake, Unmarked(link.LiveValue(key)));
  }

  // A brake that goes by a former gear holds the vehicle too slow, so until the recording its ratio counts there too.
  const bool isBraked = brake > 0.000001f, isLeadIn = link.RecCtrl(CTRL_datarec) == 0;
  const bool always = link.RecCtrl(CTRL_ratio_only_on_accel) == 0 || (isBraked && isLeadIn);
  const bool accelerates = always || speed > smoothSpeed;
  smoothSpeed = (smoothSpeed * 10 + speed) / 11;
  const bool isFree = speed > 10 && (!isBraked || isLeadIn), isSample = isFree && accelerates && rpm > 0;
  if (!isFree || !accelerates) ratios = {};
  if (isSample) ratios[samples++ % ratios.size()] = rpm / speed;
  const auto [lowest, highest] = std::ranges::minmax(ratios);
  const bool counts = isSample && lowest > smallestRatio && highest - lowest < highest * agreement;
  link.Item(CTRL_get_ratio_status) = counts;

  const float mean = std::accumulate(ratios.begin(), ratios.end(), 0.f) / ratios.size();
  const auto [speedThen, ratio] = std::exchange(last[frames++ % last.size()], {speed, counts ? mean : 0});
  const bool isHeld = always || speed >= speedThen;
  if (ratio == 0 || !isFree || !isHeld || link.RecCtrl(CTRL_enable_ratio) <= 0) return;
  link.Item(CTRL_get_calc_ratio) = ratio;
  link.Item(CTRL_RatioChanged) = 1;
}

}  // namespace engine
