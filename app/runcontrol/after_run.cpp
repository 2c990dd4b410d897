#include "app/runcontrol/after_run.h"

#include <cmath>
#include <optional>

#include "app/corrections/corrections.h"
#include "app/devices/devices.h"
#include "app/gauges/gauges.h"
#include "app/runcontrol/hooks.h"
#include "app/runcontrol/run_memory.h"
#include "app/runcontrol/run_state.h"
#include "engine/engine.h"
#include "engine/link/daq_link.h"
#include "shared/bench.h"
#include "shared/channel_keys.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

namespace app {

using namespace shared;

bool EndOfTestHold = false;

void KeepEmergencyBrake(bool on) {
  EngineControl->Core().link->KeepEmergencyBrake(on);
}

bool IsEmergencyBraked() {
  return EngineControl->Core().link->IsEmergencyBraked();
}

// As the unit controls it. None while speed or ratio are unknown: towards any other target it would brake at once.
static std::optional<float> PresentSpeed() {
  const float ratio = UnitParameterOr(CMD_RATIO, Bench.GearRatio);
  if (std::min(ratio, Bench.GearRatio) <= unknownRatio || !IsSpeedCurrent()) return {};
  return EngineControl->ChValue(CH_ROLLER_M) * ratio;
}

static void HoldSpeed(float speed) {
  Run.heldSpeed = std::round(speed);
  SendUnitParameter(CMD_PID_TARGET, Run.heldSpeed);
  SendUnitParameter(CMD_MODE, TM_STEADY);
}

static int BrakeMode() {
  return int(UnitParameterOr(CMD_MODE, TM_INERTIAL));
}

static float BrakeOutput() {
  return EngineControl->ChValue(CH_ROLLER_M) > 0 ? EngineControl->Core().link->BrakeOutput() : 0;
}

void ApplyEndOfTestBrake() {
  EndOfTestHold = true;
  const bool isRamp = Config.decel_brake <= 0;
  const std::optional<float> speed = PresentSpeed();
  if (isRamp && !speed) return;
  // Weaker than the brake that holds the driver, it would let him race: it waits until he lifts his foot.
  Run.awaitsLift = !isRamp && speed && BrakeOutput() > float(Config.decel_brake);
  if (Run.awaitsLift) return BrakeMode() == TM_STEADY ? void() : HoldSpeed(*speed);
  Run.isBraked = true;
  if (!isRamp) {
    SendBrakes(Config.decel_brake);
    SendUnitParameter(CMD_MODE, TM_BRAKE);
    return;
  }
  // From the present speed down, without a transition. Towards a limit of the last test it would brake fully.
  for (const int limit : {CMD_MIN_RPM, CMD_MAX_RPM}) SendUnitParameter(limit, 0);
  HoldSpeed(*speed);
  const float transition = EngineControl->RecCtrl(CTRL_ramp_transition_time);
  EngineControl->RecCtrl(CTRL_ramp_transition_time, 0);
  if (Config.decel_ramp == 0) Config.decel_ramp = ToInteger(-UnitParameterOr(CMD_RAMP_RATE, 0));
  Config.decel_ramp = std::min<int16_t>(Config.decel_ramp, -10);
  SendUnitParameter(CMD_RAMP_RATE, Config.decel_ramp, true);
  SendUnitParameter(CMD_MODE, TM_RAMP);
  EngineControl->RecCtrl(CTRL_ramp_transition_time, transition);
}

void HoldSpeedReached() {
  const int mode = BrakeMode();
  if (mode != TM_RAMP && (mode != TM_ROAD_SIMUL || IsRoadSimulationOpen())) return;
  if (const std::optional<float> speed = PresentSpeed()) HoldSpeed(*speed);
}

void HoldAfterSequence() {
  const bool isThrottleOpen = UnitParameterOr(CMD_THR1, 0) > 0;  // it needs its brake
  if (EndOfTestHold || IsEmergencyBraked() || isThrottleOpen) return;
  EndOfTestHold = true;
  Run.isBraked = BrakeMode() == TM_BRAKE;
  HoldSpeedReached();
}

// The bench goes on in the mode of the next test, where that needs one from the beginning.
static bool ResumeTestMode(bool keepsBrake) {
  const int type = Config.TestTypeMode;
  if ((type == TM_STEADY || type == TM_RAMP) && Config.enable_direct_ratio_mode) {
    SendTestModeToUnit();
    return true;
  }
  if (type != TM_BRAKE || !keepsBrake) return false;
  SendUnitParameter(CMD_MODE, TM_BRAKE);
  SendBrakes(Config.manual_brake_Value);
  return true;
}

void DropEndOfTestHold() {
  KeepEmergencyBrake(false);
  Run.isCalledOff = Run.awaitsLift = false;
  Run.heldSpeed = 0;
  const bool wasHeld = std::exchange(EndOfTestHold, false), wasBraked = std::exchange(Run.isBraked, false);
  if ((!wasHeld && !wasBraked) || ResumeTestMode(true) || !wasBraked) return;
  SendBrakes(0);
  SendUnitParameter(CMD_MODE, TM_INERTIAL);
}

void RearmAfterRun() {
  if (Config.keep_gauges_open <= 0) return;
  TestSetupWindow* setup = OpenTestSetup();
  if (Config.enable_direct_ratio_mode) {
    if (setup) setup->OfferUnblock();
    return;
  }
  if (setup) setup->SetEnable(true);
  RunState(WM_GAUGES);
}

static void RestBench() {
  if (SequencerState.stop_air_speed) Run.fanStop.Set(SequencerState.time_to_stop_airspeed);
  const bool hasNextTest = !Run.isCalledOff || IsGaugeFrameOpen();
  if (hasNextTest && ResumeTestMode(Config.keep_brake_after_test > 0)) return;
  TestSetupWindow* setup = OpenTestSetup();
  if (setup && Config.TestTypeMode == TM_BRAKE) setup->ChooseInertialTest();
  SendBrakes(0);
  if (setup) setup->ReleaseBrakeSlider();
  SendUnitParameter(CMD_MODE, TM_INERTIAL);
}

static bool BrakesRollers() {
  return BrakeOutput() > 5;
}

// At the speed at which the run has ended, which may be a low one.
static bool HoldsSpeed() {
  const int mode = BrakeMode();
  const bool holds = BrakesRollers() || Run.brakeSettles.Left() > 0;
  return !Run.isBraked && (mode == TM_STEADY || mode == TM_RAMP) && holds;
}

bool HoldDriver() {
  if (!EndOfTestHold && BrakesRollers()) EndOfTestHold = Run.isCalledOff = true;
  return EndOfTestHold;
}

bool IsHeldSpeed(float rpm) {
  return std::abs(rpm - Run.heldSpeed) < 1;
}

bool AwaitsSlowVehicle() {
  return EndOfTestHold && (BrakeMode() > TM_INERTIAL || SequencerState.stop_air_speed || SequencerState.stop_engine);
}

// The brake of a brake test, or that after a run, has slowed the rollers down: it goes on as one that holds their
// speed, if a foot is still down.
static void HoldSlowDriver() {
  const std::optional<float> speed = PresentSpeed();
  if (BrakeMode() == TM_INERTIAL || HoldsSpeed() || IsEmergencyBraked() || !BrakesRollers() || !speed) return;
  Run.isBraked = false;
  Run.brakeSettles.Set(1);
  HoldSpeed(*speed);
}

void CheckStartRpmReached() {
  if (!IsSpeedCurrent()) return;
  const float speed = EngineControl->ChValue(CH_CALC_RPM), start = EngineControl->RecCtrl(CTRL_auto_rpm_ini);
  const bool turns = EngineControl->ChValue(CH_ROLLER_M) > 0, mustStandFirst = turns && IsEmergencyBraked();
  if (turns && speed <= 0) return;  // the link has just come back, and not all of the values yet
  if (EndOfTestHold && Run.awaitsLift && !IsEmergencyBraked()) ApplyEndOfTestBrake();
  // Where the link was lost the run has ended without a speed to hold.
  if (EndOfTestHold && !Run.isBraked && !IsEmergencyBraked()) HoldSpeedReached();
  const bool isSlow = speed < start + (Config.enable_direct_ratio_mode ? 0 : 100);
  if (EndOfTestHold && isSlow) HoldSlowDriver();
  if (EndOfTestHold && isSlow && !mustStandFirst && !HoldsSpeed()) {
    EndOfTestHold = Run.awaitsLift = false;
    // Without the gauges a run that is armed by now was armed by the operator.
    if (RunState() != WM_GAUGES || Config.keep_gauges_open > 0) SetRunStateIdle();
    if (IsGaugeFrameOpen()) RearmAfterRun();  // else he has closed it meanwhile
    RestBench();
    Run.isBraked = false;
    KeepEmergencyBrake(false);
    DecideOnLiveData();
    EngineControl->Refresh();
    if (SequencerState.stop_engine && !Run.isCalledOff) RequestRelayState(RELAY_IGNITION, false);
  }
  if (!Config.enable_direct_ratio_mode || speed >= start) return;
  TestSetupWindow* setup = OpenTestSetup();
  if (setup && setup->OffersUnblock()) setup->SetEnable(true);
}

static QStringList untold;

static void TellWhenFree() {
  if (untold.isEmpty()) return;
  if (ProgramClosing) return LogFailure(std::exchange(untold, {}).join('\n'));
  if (RunHasBench() || QuestionOpen()) return platform::Timer::singleShot(500, qApp, TellWhenFree);
  ShowMessage(untold.first(), MessageIcon::Warning);
  untold.removeFirst();
  TellWhenFree();
}

void TellAfterRun(const QString& text) {
  if (untold.contains(text)) return;
  untold += text;
  if (untold.size() == 1) TellWhenFree();
}

void CheckFanRunOn() {
  if (!Run.fanStop.Passed()) return;
  Run.fanStop.Clear();
  SetTestAirSpeed(0);
}

}  // namespace app
