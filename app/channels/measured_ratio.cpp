#include "app/channels/measured_ratio.h"

#include <cmath>

#include "app/channels/can_settings.h"
#include "app/channels/hooks.h"
#include "app/config/config.h"
#include "app/services/services.h"
#include "platform/clock.h"
#include "shared/channel_keys.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

namespace app {

using namespace shared;

int RatioUpdateFlag = 0;

// Another ratio would make a brake that holds a speed hold another one: only the way to the recording is there to find
// the right one.
static bool IsHeld() {
  const bool isLeadIn = RunHasBench() && RecCtrlInt(CTRL_datarec) == 0;
  const bool isForceFixed = BrakeMode() == TM_BRAKE;
  return hooks::HoldsDriver() && !isLeadIn && !isForceFixed;
}

// By 2 % in half a second.
static bool IsGettingFaster(float speed) {
  static float lowest = 0;
  static platform::Deadline over{0};
  if (speed > lowest * 1.02F) over.Set(0.5), lowest = speed;
  lowest = std::min(lowest, speed);
  return !over.Passed();
}

// The ratio that the present one has replaced a moment ago.
static struct {
  float ratio = 0;
  platform::Deadline over{0};
} replaced;

// On his way up to the gear of his run the driver passes others, which have higher ratios. Until the recording, a
// higher one counts where he gets no faster (under a brake that holds a speed, when it lets him go too fast), and when
// the clamp had lost sparks.
static bool IsOfRun(float ratio) {
  static platform::Deadline sure{0};
  const bool isLate = IsRpmLate();
  const float engine = EngineControl->ChValue(isLate ? CH_OBD_ENGINE : CH_ENGINE);
  const float speed = EngineControl->ChValue(CH_ROLLER_M);
  const bool isInGear = std::abs(speed * ratio - engine) < engine * 0.03F;  // and the clutch is closed
  const bool isLower = Bench.GearRatio <= unknownRatio || ratio < Bench.GearRatio * (isLate ? 0.75F : 1.05F);
  const bool isHeldTooSlow = BrakeMode() == TM_STEADY && engine <= UnitParameterOr(CMD_PID_TARGET, 0);
  const bool arrives = !IsGettingFaster(speed) && !isHeldTooSlow;
  const bool isRecorded = !isLate && RecCtrl(CTRL_datarec) != 0;
  const bool isBack = !replaced.over.Passed() && std::abs(ratio - replaced.ratio) < ratio * 0.03F;
  if (!isInGear || !(isLower || arrives || isRecorded || isBack)) sure.Set(0.1);
  return sure.Passed();
}

// By a channel of the vehicle's bus, in thousandths.
static float RatioOfVehicle() {
  constexpr int lowest = 51;
  static int last = 0;
  const int ratio = CanRatioChannel > 0 ? ToLong(EngineControl->ChRaw(CanRatioChannel)) : 0;
  return ratio < lowest || ratio == last ? 0 : float(last = ratio) / 1000;
}

// A brake that holds a speed follows gradually: with another ratio at once, it would brake fully.
static float NextTowards(float measured) {
  constexpr float step = 1.05F;
  if (BrakeMode() != TM_STEADY || IsRpmLate() || Bench.GearRatio <= unknownRatio) return measured;
  return std::clamp(measured, Bench.GearRatio / step, Bench.GearRatio * step);
}

void TrackGearRatio() {
  static platform::Deadline next{0};
  const float measured = RecCtrl(CTRL_get_calc_ratio);
  if (Config.enable_gears) hooks::UpdateCurrentGear(IsRpmMeasured() ? measured : Bench.GearRatio);
  const bool counts = IsRpmMeasured() && RecCtrl(CTRL_enable_ratio) != 0 && IsOfRun(measured);
  if (!next.Passed() || IsHeld()) return;
  float ratio = RatioOfVehicle();
  if (ratio == 0 && counts) ratio = NextTowards(measured);
  if (std::abs(ratio - Bench.GearRatio) < ratio * 0.005F || ratio <= unknownRatio) return;
  next.Set(0.2);
  if (ratio < Bench.GearRatio * 0.9F) replaced.ratio = Bench.GearRatio, replaced.over.Set(3);
  SendByProgram(CMD_RATIO, ratio);
}

void SetRatioEnabled(RatioUpdate update) {
  if (update != RatioUpdate::ShownAgain) EngineControl->RecCtrl(CTRL_enable_ratio, float(update));
  const int enabled = int(EngineControl->RecCtrl(CTRL_enable_ratio));
  if (OpenTestSetup()) RatioUpdateFlag = enabled;
  TellWindows(&ShowsRatioUpdate::RatioUpdateSwitched, enabled != 0);
}

void ToggleRatioUpdate() {
  SetRatioEnabled(EngineControl->RecCtrl(CTRL_enable_ratio) != 0 ? RatioUpdate::Off : RatioUpdate::On);
}

}  // namespace app
