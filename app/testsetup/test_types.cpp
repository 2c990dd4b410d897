#include "app/testsetup/test_types.h"

#include <algorithm>
#include <cmath>

#include "app/channels/channels.h"
#include "app/config/config.h"
#include "app/services/services.h"
#include "app/testsetup/gear_ratios.h"
#include "app/testsetup/hand_controls.h"
#include "app/testsetup/hooks.h"
#include "app/testsetup/run_limits.h"
#include "app/testsetup/step_list.h"
#include "engine/engine.h"
#include "engine/link/daq_link.h"
#include "engine/link/unit_identity.h"
#include "shared/bench.h"
#include "shared/channel_keys.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

namespace app {

using namespace shared;

bool IsDirectStartTestType() {
  return KindOfTest(Config.ActiveTestType).startsDirectly;
}

bool StartsDirectly() {
  return Config.SteadyTarget == 0 || (IsDirectStartTestType() && !Config.steady_inertia_on);
}

bool HasBrakes() {
  const bool isKnown = ConnectionState > LINK_CONNECTING;
  return RecCtrl(CTRL_has_brakes) != 0 && (!isKnown || EngineControl->Core().link->Unit().Takes(CMD_MODE));
}

bool AwaitsRatio() {
  const bool startsByEngine = RecCtrl(CTRL_AutomaticStart) != 0 && RecCtrlInt(CTRL_ramp_rpm_mode) == RAM_ENGINE;
  const bool isTestedFirst = RecCtrlInt(CTRL_RatioMode) == RM_TEST_RATIO && !IsDirectMode();
  return UnitConnected && Bench.GearRatio <= unknownRatio && (startsByEngine || !StartsDirectly()) && !isTestedFirst;
}

const char* NoRatioYet() {
  if (IsRpmMeasured()) return "No ratio yet: drive in the test gear,\nor choose a fixed ratio.";
  return RecCtrlInt(CTRL_RatioMode) == RM_USE_CLAMP
             ? "No ratio yet: turn \"Simulate RPM\" off,\nor choose a fixed ratio."
             : "No ratio yet: press \"Test Ratio Now\",\nor choose a fixed ratio.";
}

bool KeepsLastRatio() {
  const int speed = RecCtrlInt(CTRL_RatioMode) == RM_OBDII_KLN ? CH_OBD_ENGINE : CH_ENGINE;
  const bool isKnown = Bench.GearRatio > unknownRatio && Config.DynoType != DT_ENGINE;
  // While the rollers stand, the engine may simply be off.
  const bool isDriven = IsSpeedCurrent() && EngineControl->ChValue(CH_ROLLER_M) > 0;
  return UnitConnected && isKnown && isDriven && IsRpmMeasured() && EngineControl->ChValue(speed) <= 0;
}

const char* LastRatioKept() {
  return "No engine speed: rpm and torque go\nby the ratio of the last run.";
}

TestTypeOffer OfferOfTestType(int type) {
  const bool brakes = HasBrakes(), commands = RecCtrl(CTRL_has_commands) != 0;
  const int model = UnitModel();
  switch (type) {
    case TM_INERTIAL:
      return {true, !Config.DisableInertialMode};
    case TM_ROAD_SIMUL:
      return {true, brakes && commands};
    case TM_BRAKE:
      return {true, brakes || model > DEVICE_QV1};
    case TM_SEQUENCER:
      return {Config.Sequencer != 0, brakes && model >= DEVICE_QV4};
    case TM_STEP_TEST:
      return {Config.Sequencer != 0, brakes && commands && StepTestSettings.rec_time > 0};
    case TM_TORQUE:
      return {commands, brakes && RecCtrl(CTRL_has_LPC) != 0};
    default:
      return {true, brakes};
  }
}

int StoredTestType() {
  const int type = Config.TestTypeMode;
  if (!HasBrakes()) return TM_INERTIAL;
  if (type <= TM_INERTIAL) return Config.DisableInertialMode ? TM_RAMP : TM_INERTIAL;
  return IsKindOfTest(type) ? type : TM_STEP_TEST;
}

void ApplyAutomaticStartStop() {
  if (KindOfTest(Config.ActiveTestType).ends != TestKind::AsChosen) return;
  // The brake holds a road test at its start speed: it would wait for ever for the rollers to pass it.
  RecCtrl(CTRL_AutomaticStart, IsDirectStartTestType() ? Config.inertial_auto_start : 0);
  RecCtrl(CTRL_AutomaticStop, Config.inertial_auto_stop);
}

static void ApplyStartStopForTestType() {
  const int type = Config.TestTypeMode;
  ApplyAutomaticStartStop();
  const bool measuresSteps = KindOfTest(type).measuresSteps;
  if (measuresSteps) RecCtrl(CTRL_AutomaticStop, 0);
  if (measuresSteps || type == TM_RAMP) RecCtrl(CTRL_AutomaticStart, 0);
  RecalcRampTimeRate();
  if (type != TM_RAMP) return;
  SaveAutoStartSettings();
  if (!BrakesBetweenRuns()) return;
  SendOfSetup(CMD_PID_TARGET, float(Config.RampStartRpm));
  SendRampToUnit();
}

static void FreeBrakeOfLastType() {
  SendUnitParameter(CMD_MODE, TM_INERTIAL);
}

static bool DiffersFromSlider(int brake) {
  return std::abs(UnitParameterOr(brake, 0) - Config.manual_brake_Value) >= 0.5F;
}

void OrderTestType() {
  const int type = Config.TestTypeMode;
  const bool brakesNow = BrakesBetweenRuns();
  switch (type) {
    case TM_INERTIAL:
      if (brakesNow && Config.steady_inertia_on) {
        SendTestModeToUnit();
      } else {
        FreeBrakeOfLastType();
      }
      return ApplyRampDirection();
    case TM_STEADY:
      if (Config.ConfigureSteady) {
        SendOfSetup(CMD_MIN_RPM, 0);
        SendOfSetup(CMD_MAX_RPM, 0);
      }
      return brakesNow ? SendTestModeToUnit() : FreeBrakeOfLastType();
    case TM_RAMP:
    case TM_ROAD_SIMUL:
      SendRampToUnit();
      // Only a ramp has sent its target by now: the brake must not hold one that is left over.
      if (brakesNow && type == TM_ROAD_SIMUL) SendOfSetup(CMD_PID_TARGET, float(Config.RampStartRpm));
      SendUnitParameter(CMD_MODE, brakesNow ? TM_STEADY : TM_INERTIAL);
      if (brakesNow) ApplyRampDirection();
      return;
    case TM_BRAKE:
      SendUnitParameter(CMD_MODE, TM_BRAKE);
      // The unit may still have another value than the slider shows.
      if (std::ranges::any_of(BrakesInUse(), DiffersFromSlider)) SendManualBrake();
      return;
    case TM_STEP_TEST:
      FreeBrakeOfLastType();  // without a first step nothing else would end the last mode
      return hooks::PrepareStepTest();
    default:
      SendUnitParameter(CMD_MODE, float(KindOfTest(type).brakesAtOnce ? type : TM_INERTIAL));
  }
}

// Whoever drives faster than what the set-up shows is not braked by a window that only opens or closes, nor by a link
// that comes back: the brake waits until he is slow, or for Start. So it does while the unit does not tell his speed.
static bool DrivesPastSetup() {
  // The calculated engine speed goes by the last ratio for a moment after that has changed.
  const float engineSpeed = EngineControl->ChValue(CH_ROLLER_M) * Bench.GearRatio;
  const bool isSlower = IsSpeedCurrent() && engineSpeed <= Config.SteadyTarget;
  return BrakesBetweenRuns() && !StartsDirectly() && !isSlower && !IsBenchTaken();
}

// A fixed brake or a torque waits for Start: it would slow down whoever drives. So would a speed of an engine whose
// ratio nobody knows.
void ReturnBrakeToSetup() {
  const bool isFixed = KindOfTest(Config.TestTypeMode).brakesAtOnce;
  const bool holdsSpeed = BrakesBetweenRuns() && !isFixed && Bench.GearRatio > unknownRatio;
  if (!holdsSpeed || !OpenTestSetup() || ProgramClosing || IsBenchTaken()) return FreeBrakeOfLastType();
  DrivesPastSetup() ? hooks::HoldUntilSlow() : OrderTestType();
}

void ApplyTestType(int type) {
  if (type != TM_RAMP) EndReversedRamp();
  SetTestType(type);
  const int model = UnitModel();
  EngineControl->Test(-1, TD_QVx_device, model == DEVICE_QV3 && RecCtrl(CTRL_vFW) >= 5 ? DEVICE_QV1_PLUS : model);
  ApplyStartStopForTestType();
  if (type == TM_INERTIAL && IsRpmMeasured()) SetRatioEnabled(RatioUpdate::On);
  if (type != TM_INERTIAL && IsDirectMode()) SetRatioEnabled(RatioUpdate::Off);
  // A speed that is held by hand goes down first, with a closed throttle, unless the brake holds the next one.
  const TestKind& kind = KindOfTest(type);
  const bool holdsNext = BrakesBetweenRuns() && (kind.brake.holdsSpeed || kind.brake.goesOn);
  if (!holdsNext && hooks::HoldsDriver() && GetUnitParameter(CMD_THR1) > 0) SendUnitParameter(CMD_THR1, 0);
  if (kind.brakesAtOnce && !IsBenchTaken()) hooks::DropEndOfTestHold();
  ProgramFillsSetup() && DrivesPastSetup() ? hooks::FreeBrakeWhenSlow() : OrderTestType();
}

void ApplySteadyInertia() {
  UpdateSteadyTarget();
  if (!BrakesBetweenRuns()) return;
  SendUnitParameter(CMD_MODE, Config.steady_inertia_on ? TM_STEADY : TM_INERTIAL);
  if (!Config.steady_inertia_on) return;
  const float start = std::floor(LimitIn(RAM_ENGINE, Limit::Start));
  SendOfSetup(CMD_PID_TARGET, start);
  if (GetUnitParameter(CMD_MIN_RPM) > start) SendOfSetup(CMD_MIN_RPM, start);
}

// An order by hand, which stays. From whom the brake holds it takes over with a speed only: idle, or against a fixed
// brake or torque, he would race. A sequence and a drive cycle keep the bench.
void SetModeNow() {
  if (BrakesBetweenRuns()) return;
  const bool isKept = SequencerState.SequencerRunning || hooks::IsDriveCycleRunning();
  const bool holdsSpeed = Config.SteadyTarget > 0, takesOver = holdsSpeed && !isKept;
  const bool isAllowed = takesOver || IsBenchFreeFor("another mode");  // which tells him when it is not
  if (isKept && !isAllowed) return;
  const UnitSender send = isAllowed ? SendByHand : SendUnlessTaken;
  if (!holdsSpeed && KindOfTest(Config.TestTypeMode).brakesAtOnce) {
    send(CMD_MODE, Config.TestTypeMode);
  } else {
    SendTestModeToUnit(send);
  }
}

}  // namespace app
