#include "app/channels/measured_ratio.h"

#include <cmath>

#include "app/channels/can_settings.h"
#include "app/channels/hooks.h"
#include "app/config/config.h"
#include "app/services/services.h"
#include "engine/link/gear_ratio.h"
#include "platform/clock.h"
#include "shared/channel_keys.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

namespace app {

using namespace shared;

int RatioUpdateFlag = 0;

// Whether the brake holds a driver by the known ratio, which has to stay then: by another one the brake would hold
// another speed. Between Start and the recording the ratio may change all the same, for the driver is looking for his
// gear.
static bool IsHeld() {
  const bool isLeadIn = RunHasBench() && !EngineRecords();
  const bool isForceFixed = BrakeMode() == TM_BRAKE;
  return hooks::HoldsDriver() && !isLeadIn && !isForceFixed;
}

// Whether the rollers have gained more speed than readings jitter, within the time that a gear change takes.
static bool IsGettingFaster(float speed) {
  static float lowest = 0;
  static platform::Deadline over{0};
  if (engine::IsMore(speed, lowest)) over.Set(engine::gearChange), lowest = speed;
  lowest = std::min(lowest, speed);
  return !over.Passed();
}

// On his way up to the gear of his run the driver passes others, which have higher ratios. Until the recording, a
// higher one counts only where he gets no faster, or has been as fast ever since the known one: then he has shifted
// down.
static bool IsOfRun(float ratio) {
  static float speedThen = 0;  // in the known gear; 0 once he was slower
  const float speed = EngineControl->ChValue(CH_ROLLER_M);
  if (engine::IsMore(speedThen, speed)) speedThen = 0;
  const bool isOnHisWay = IsGettingFaster(speed) && speedThen == 0;
  const bool isLower = Bench.GearRatio <= unknownRatio || !engine::IsMore(ratio, Bench.GearRatio);
  if (RecCtrl(CTRL_get_ratio_status) == 0 || (isOnHisWay && !isLower && !EngineRecords())) return false;
  speedThen = speed;
  return true;
}

// The ratio that the vehicle itself tells on its bus, in thousandths. 0 when it tells no new one.
static float RatioOfVehicle() {
  constexpr int lowest = 51;
  static int last = 0;
  const int ratio = CanRatioChannel > 0 ? ToLong(EngineControl->ChRaw(CanRatioChannel)) : 0;
  return ratio < lowest || ratio == last ? 0 : float(last = ratio) / 1000;
}

// A brake that holds a speed follows gradually: with another ratio at once, it would brake fully.
static float NextTowards(float measured) {
  constexpr float step = 1.05F;
  if (BrakeMode() != TM_STEADY || Bench.GearRatio <= unknownRatio) return measured;
  return std::clamp(measured, Bench.GearRatio / step, Bench.GearRatio * step);
}

void TrackGearRatio() {
  constexpr double interval = 0.2;  // seconds: an order to the unit needs its time
  constexpr float jitter = 0.005F;  // of a measured ratio, which is no news to the unit
  static platform::Deadline next{0};
  static float found = 0;  // measured, but not sent yet: it waits as long as a brake holds a driver by the known one
  const float measured = RecCtrl(CTRL_get_calc_ratio);
  if (Config.enable_gears) hooks::UpdateCurrentGear(IsRpmMeasured() ? measured : Bench.GearRatio);
  const bool isMeasured = IsRpmMeasured() && RecCtrl(CTRL_enable_ratio) != 0;
  if (!isMeasured) found = 0;
  if (isMeasured && IsOfRun(measured)) found = measured;
  if (!next.Passed() || IsHeld()) return;
  float ratio = RatioOfVehicle();
  if (ratio == 0 && found > 0) ratio = NextTowards(found);
  if (ratio == found) found = 0;
  if (std::abs(ratio - Bench.GearRatio) < ratio * jitter || ratio <= unknownRatio) return;
  next.Set(interval);
  SendByProgram(CMD_RATIO, ratio);
}

void SetRatioEnabled(RatioUpdate update) {
  if (update != RatioUpdate::ShownAgain) RecCtrl(CTRL_enable_ratio, float(update));
  const int enabled = RecCtrlInt(CTRL_enable_ratio);
  if (OpenTestSetup()) RatioUpdateFlag = enabled;
  TellWindows(&ShowsRatioUpdate::RatioUpdateSwitched, enabled != 0);
}

void ToggleRatioUpdate() {
  SetRatioEnabled(RecCtrl(CTRL_enable_ratio) != 0 ? RatioUpdate::Off : RatioUpdate::On);
}

}  // namespace app
