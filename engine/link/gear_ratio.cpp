#include "engine/link/gear_ratio.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "engine/link/daq_link.h"
#include "engine/link/numbers.h"
#include "shared/channel_keys.h"
#include "shared/rec_ctrl.h"

using namespace shared;

namespace engine {

namespace {

constexpr float smallestRatio = 0.01f;
constexpr float steadyDifference = 0.01f;

}  // namespace

void GearRatioEstimate::Step() {
  const int mode = link.Choice(CTRL_RatioMode);
  if (mode != RM_USE_CLAMP && mode != RM_OBDII_KLN) return;
  const float rpm = link.LiveValue(mode == RM_USE_CLAMP ? CH_ENGINE : CH_OBD_ENGINE);
  const float speed = link.LiveValue(CH_ROLLER_M);
  float brake = 0;
  for (const int key : {CH_BRAKE1, CH_BRAKE2, CH_BRAKE3, CH_BRAKE4}) {
    brake = std::max(brake, Unmarked(link.LiveValue(key)));
  }

  float mean = 0;
  const bool accelerates = link.RecCtrl(CTRL_ratio_only_on_accel) == 0 || speed > smoothSpeed;
  if (accelerates && rpm > 0 && speed > 10 && brake <= 0.000001f) {
    ratios[next++ % ratios.size()] = rpm / speed;
    mean = std::accumulate(ratios.begin(), ratios.end(), 0.f) * 0.1f;
  }
  const bool counts = mean > smallestRatio;
  link.Item(CTRL_get_ratio_status) = counts && std::abs(mean - smoothRatio) < mean * steadyDifference;
  smoothRatio = (smoothRatio * 10 + mean) / 11;
  smoothSpeed = (smoothSpeed * 10 + speed) / 11;
  if (counts && link.RecCtrl(CTRL_enable_ratio) > 0) {
    link.Item(CTRL_get_calc_ratio) = mean;
    link.Item(CTRL_RatioChanged) = 1;
  }
}

}  // namespace engine
