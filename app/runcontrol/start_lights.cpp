#include "app/runcontrol/start_lights.h"

#include <cmath>

#include "app/config/config.h"
#include "app/runcontrol/recording.h"
#include "app/services/services.h"
#include "app/testsetup/testsetup.h"
#include "shared/channel_keys.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"

namespace app {

using namespace shared;

constexpr float band = 30;  // rpm of the rollers around the target, within which a driver can keep them

static float GearRatio() {
  return std::max(Bench.GearRatio, unknownRatio);
}

static float Shown(float rollerRpm) {
  switch (RecCtrlInt(CTRL_ramp_rpm_mode)) {
    case RAM_ENGINE:
      return rollerRpm * GearRatio();
    case RAM_SPEED:
      return rollerRpm * RollerSpeedFactor(MainRollerDiameter());
    case RAM_ROLLER:
      return rollerRpm;
  }
  return 0;
}

float GetStartDisplayValue() {
  switch (RecCtrlInt(CTRL_ramp_rpm_mode)) {
    case RAM_ENGINE:
      return RecCtrl(CTRL_auto_rpm_ini);
    case RAM_SPEED:
      return RecCtrl(CTRL_auto_speed_ini);
    case RAM_ROLLER:
      return RecCtrl(CTRL_auto_rol_ini);
  }
  return 0;
}

float GetSteadyDisplayTarget() {
  const bool isEngineSpeed = RecCtrlInt(CTRL_ramp_rpm_mode) == RAM_ENGINE;
  return isEngineSpeed ? Config.SteadyTarget : Shown(Config.SteadyTarget / GearRatio());
}

float GetCoastEndDisplayValue() {
  return Shown(RecCtrl(CTRL_coasting_rol_end));
}

// --- The steady phase ------------------------------------------------------------------------------------------------

static float Target() {
  switch (Config.TestTypeMode) {
    case TM_STEADY:
      return RecCtrl(CTRL_steady_rol_set);
    case TM_STEP_TEST:
      return Config.SteadyTarget / GearRatio();
    default:
      return RecCtrl(CTRL_auto_rol_ini);
  }
}

// The first step of a list may be faster than the steady phase before it.
bool IsTooFast() {
  const StepList steps = Config.TestTypeMode == TM_STEP_TEST ? SpeedsOfSteps() : StepList();
  const float start = std::max(Target(), steps.empty() ? 0 : steps.front() / GearRatio());
  return IsSpeedCurrent() && RecCtrl(CTRL_roller_filt) - start > band;
}

void SteadyPhase::Begin() {
  *this = {};
  if (BrakesBetweenRuns()) return SendTestModeToUnit(SendByProgram);
  const float above = EngineControl->ChValue(CH_CALC_RPM) - std::floor(GetSteadyDisplayTarget());
  if (IsSpeedCurrent() && above < 100) SendTestMode();
}

void SteadyPhase::SendTestMode() {
  // A target that was set as a speed of the rollers is another engine speed once a new gear ratio is measured.
  const float before = std::exchange(target, Config.SteadyTarget);
  if (std::exchange(resendPending, false) || target != before) SendTestModeToUnit(SendByProgram);
  if (!std::exchange(hasThrottle, true)) OpenRunThrottle();
}

SteadyPhase::Advice SteadyPhase::Step() {
  const float difference = RecCtrl(CTRL_roller_filt) - Target();
  if (difference > band) {
    resendPending = true;
    deadline.Set(Config.preload_time);
    return {Lamp::Red, "HIGH"};
  }
  SendTestMode();
  if (difference < -band || !deadline.IsSet()) {
    deadline.Set(Config.preload_time);
    return {Lamp::Amber, difference > 0 ? "WAIT" : "ACCEL"};
  }
  const int left = int(std::floor(deadline.Left()));
  return {Lamp::Green, left > 0 ? "WAIT " + QString::number(left) : "GO", left <= 0};
}

}  // namespace app
