#include "engine/link/gear_ratio.h"

#include <algorithm>

#include "engine/link/daq_link.h"
#include "engine/link/numbers.h"
#include "shared/channel_keys.h"
#include "shared/rec_ctrl.h"

using namespace shared;

namespace engine {

static constexpr int enough = 20;  // samples that agree: a clutch that slips passes through many ratios

static float MeasuredEngineSpeed(const DaqLink& link) {
  const int mode = link.Choice(CTRL_RatioMode);
  if (mode == RM_USE_CLAMP && link.RecCtrl(CTRL_simulateRPM) == 0) return link.LiveValue(CH_ENGINE);
  return mode == RM_OBDII_KLN ? link.LiveValue(CH_OBD_ENGINE) : 0;
}

static float StrongestBrake(const DaqLink& link) {
  float strongest = 0;
  for (const int key : {CH_BRAKE1, CH_BRAKE2, CH_BRAKE3, CH_BRAKE4})
    strongest = std::max(strongest, Unmarked(link.LiveValue(key)));
  return strongest;
}

void GearRatioEstimate::Gear::Add(float ratio, float speed) {
  lowest = std::min(lowest, ratio);
  highest = std::max(highest, ratio);
  slowest = std::min(slowest, speed);
  fastest = std::max(fastest, speed);
  mean += (ratio - mean) / static_cast<float>(++samples);
}

void GearRatioEstimate::Step() {
  constexpr float agreement = 0.03f, clearly = 1.05f;
  const float rpm = MeasuredEngineSpeed(link), speed = link.LiveValue(CH_ROLLER_M);
  const bool accelerates = speed > smoothSpeed;
  smoothSpeed = (smoothSpeed * 10 + speed) / 11;
  // A brake that goes by a former gear holds the vehicle too slow, so until the recording its ratio counts there too.
  const bool isBraked = StrongestBrake(link) > 0.000001f, isLeadIn = link.RecCtrl(CTRL_datarec) == 0;
  const bool isFree = speed > 10 && (!isBraked || isLeadIn);
  link.Item(CTRL_get_ratio_status) = 0;
  if (!isFree) gear = {};
  if (!isFree || rpm <= 0) return;

  gear.Add(rpm / speed, speed);
  if (gear.highest - gear.lowest > gear.highest * agreement) gear = {}, gear.Add(rpm / speed, speed);
  const bool maySlip = isBraked && gear.mean > link.RecCtrl(CTRL_fixed_ratio) * clearly;
  // Rolling out with the clutch pressed, engine and rollers may slow down as if they were in another gear; against a
  // brake they do not.
  const bool changedTogether = (isBraked ? gear.fastest : speed) > gear.slowest * clearly;
  const bool isSure = changedTogether || (accelerates && !maySlip) || link.RecCtrl(CTRL_ratio_only_on_accel) == 0;
  if (gear.samples < enough || !isSure) return;
  link.Item(CTRL_get_ratio_status) = 1;
  if (link.RecCtrl(CTRL_enable_ratio) <= 0) return;
  link.Item(CTRL_get_calc_ratio) = gear.mean;
  link.Item(CTRL_RatioChanged) = 1;
}

}  // namespace engine
