#include "app/runcontrol/after_run.h"

#include <cmath>
#include <optional>

#include "app/brakecontrol/brakecontrol.h"
#include "app/corrections/corrections.h"
#include "app/devices/devices.h"
#include "app/gauges/gauges.h"
#include "app/runcontrol/hooks.h"
#include "app/runcontrol/run_memory.h"
#include "app/runcontrol/run_state.h"
#include "app/services/services.h"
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

namespace {

// What else belongs to it.
struct Hold {
  enum { No, AwaitsLift, GoesOn } slowDown = No;
  bool isOfRun = false;            // whose end re-arms the bench and may stop the engine
  int16_t testType = TM_INERTIAL;  // when it began
  float speed = 0;                 // that the brake has held last, in engine rpm
  bool isAfterLoss = false;        // of the link: the unit may have restarted meanwhile, and have let him go
} hold;

constexpr int restFrames = 50;
int idleFrames = restFrames;  // since the brake has worked; without frames nobody knows
int calmFrames = restFrames;  // since the vehicle has got faster
float fixedAt = 0;            // speed of the rollers at which a fixed brake took a driver over, or last got harder

}  // namespace

void KeepEmergencyBrake(bool on) {
  EngineControl->Core().link->KeepEmergencyBrake(on);
  on ? FollowDriver() : void(fixedAt = 0);
}

bool IsEmergencyBraked() {
  return EngineControl->Core().link->IsEmergencyBraked();
}

// --- The brake -------------------------------------------------------------------------------------------------------

static float BrakeOutput() {
  return EngineControl->ChValue(CH_ROLLER_M) > 0 ? EngineControl->Core().link->BrakeOutput() : 0;
}

// A strong one holds an engine with a few per cent, and a controlled one pauses now and then.
static bool BrakeWorks() {
  const int mode = BrakeMode();
  const bool isSpeedHeld = mode == TM_STEADY || mode == TM_RAMP || mode == TM_ROAD_SIMUL;
  return mode > TM_INERTIAL && (idleFrames < restFrames || (isSpeedHeld && UnitParameterOr(CMD_THR1, 0) > 0));
}

float HoldingForce() {
  const int mode = BrakeMode();
  const bool isOrdered = mode == TM_BRAKE && fixedAt <= 0;  // by hand, whatever it lets him do
  return mode == TM_INERTIAL || isOrdered ? 0 : BrakeOutput();
}

void FollowDriver() {
  fixedAt = EngineControl->ChValue(CH_ROLLER_M);
}

static void HardenBrake() {
  const bool isFaster = fixedAt > 0 && EngineControl->ChValue(CH_ROLLER_M) > fixedAt * 1.08F;
  if (!isFaster || BrakeMode() != TM_BRAKE) return;
  FollowDriver();
  SendBrakes(std::min(OrderedBrake() + 20, 100.F), SendByProgram);
}

bool HoldsDriver() {
  return BrakeWorks() || (EndOfTestHold && BrakeMode() > TM_INERTIAL);
}

// As the unit controls it. None while speed or ratio are unknown: towards any other target it would brake at once. Held
// below the lowest speed that a run can hold, a vehicle could not drive off any more.
static std::optional<float> PresentSpeed() {
  const float ratio = UnitParameterOr(CMD_RATIO, Bench.GearRatio);
  if (std::min(ratio, Bench.GearRatio) <= unknownRatio || !IsSpeedCurrent()) return {};
  return std::max(EngineControl->ChValue(CH_ROLLER_M) * ratio, float(HeldSpeeds().least));
}

static void HoldSpeed(float speed, UnitSender send = SendByProgram) {
  hold.speed = std::round(speed);
  send(CMD_PID_TARGET, hold.speed);
  send(CMD_MODE, TM_STEADY);
}

// By the ratio of a script that is over he would race towards the next speed that he is told.
bool HoldByRatio(float ratio) {
  const float last = UnitParameterOr(CMD_RATIO, 0);
  const bool isSpeedHeld = ConnectionState >= LINK_STOPPED && BrakeMode() == TM_STEADY && !RunHasBench();
  if (!isSpeedHeld || std::min(ratio, last) <= unknownRatio) return false;
  const float target = UnitParameterOr(CMD_PID_TARGET, 0) * ratio / last;
  SendByProgram(CMD_RATIO, ratio);
  HoldSpeed(target);
  return true;
}

// A ramp or road would go on, up to the limiter of a driver with his foot down.
static void HoldSpeedReached() {
  if (BrakeMode() != TM_RAMP && BrakeMode() != TM_ROAD_SIMUL) return;
  if (const std::optional<float> speed = PresentSpeed()) HoldSpeed(*speed);
}

static void EndRampOrRoad() {
  if (BrakeMode() != TM_ROAD_SIMUL || !IsRoadSimulationOpen()) HoldSpeedReached();
}

static void FreeBrake() {
  SendBrakes(0, SendByProgram);
  SendByProgram(CMD_MODE, TM_INERTIAL);
}

void LeaveBrake(UnitSender send) {
  const bool isHeld = hold.isOfRun ? BrakeWorks() : HoldsDriver();  // what slows an ended run down may idle by now
  if (!isHeld) {
    SendBrakes(0, send);
    if (BrakeMode() > TM_INERTIAL) send(CMD_MODE, TM_INERTIAL);
  } else if (BrakeMode() != TM_STEADY && !IsEmergencyBraked()) {
    // A fixed brake would stay on after he has stopped.
    if (const std::optional<float> speed = PresentSpeed()) HoldSpeed(*speed, send);
  }
}

// --- The hold begins -------------------------------------------------------------------------------------------------

static void BeginHold(bool isOfRun) {
  EndOfTestHold = true;
  hold = {.isOfRun = isOfRun,
          .testType = Config.TestTypeMode,
          .speed = EngineControl->ReadCommand(CMD_PID_TARGET),
          .isAfterLoss = hold.isAfterLoss};
}

void ForgetHold() {
  EndOfTestHold = false;
  hold = {};
}

void FreeBrakeWhenSlow() {
  if (EndOfTestHold || RunHasBench()) return;
  BeginHold(hold.isOfRun);
  DecideOnLiveData();  // or a resting unit tells too seldom that he is slow
}

void KeepBrakeInHand() {
  EndOfTestHold = false;  // the end of a run still awaits a slow vehicle
  KeepEmergencyBrake(false);
}

static bool IsBrakedByHand() {
  const bool isPressed = BrakeMode() == TM_BRAKE && OrderedBrake() > 0;  // also at a standstill
  return !EndOfTestHold && (BrakeWorks() || isPressed);
}

bool EndWhatIsOn() {
  if (RunHasBench()) return false;
  const bool isOpen = UnitParameterOr(CMD_THR1, 0) > 0, isBraked = IsBrakedByHand();
  if (isOpen) SendUnitParameter(CMD_THR1, 0);
  const bool wasTested = EndBenchTests();
  if (isBraked) {
    TestSetupWindow* setup = OpenTestSetup();
    if (setup && Config.TestTypeMode == TM_BRAKE) setup->ChooseInertialTest();  // or it would brake again
    FreeBrakeWhenSlow();
  }
  return isOpen || wasTested || isBraked;
}

// The unit goes on holding him, whoever has had the bench. One that has just restarted is told again: first by what it
// reckons his speed.
static void HoldWithoutLink(WayOut way) {
  if (way != WayOut::LinkLost || !HoldsDriver()) return;
  if (!EndOfTestHold) BeginHold(false);
  hold.isAfterLoss = true;
  HoldSpeedReached();
  for (const int key : {CMD_TEETH, CMD_TEETH2, CMD_PRESCALER, CMD_DRIVE_MODE, CMD_RATIO, CMD_PID_TARGET, CMD_TQ_DEMAND,
                        CMD_BRAKE1, CMD_BRAKE2, CMD_BRAKE3, CMD_BRAKE4, CMD_MODE}) {
    if (HasUnitParameter(key)) SendByProgram(key, GetUnitParameter(key));
  }
}

void WatchBrake() {
  ForgetHold();
  idleFrames = restFrames;
  OnWayOut(EngineControl, HoldWithoutLink);
}

// Whether he would race against a fixed brake. One that lets him get faster has not shown yet what holds him.
static bool IsHeldHarder(float percent, float speed) {
  const int mode = BrakeMode();
  const bool isHeldYet = mode != TM_STEADY || speed <= UnitParameterOr(CMD_PID_TARGET, 0);
  return BrakeOutput() > percent || mode == TM_RAMP || mode == TM_ROAD_SIMUL || !isHeldYet;
}

static void ApplyEndOfTestBrake() {
  const bool isRamp = Config.decel_brake <= 0;
  const std::optional<float> speed = PresentSpeed();
  if (isRamp && !speed) return;
  const bool waits = !isRamp && speed && IsHeldHarder(Config.decel_brake, *speed);  // until he lifts his foot
  hold.slowDown = waits ? hold.AwaitsLift : hold.GoesOn;
  if (hold.slowDown == hold.AwaitsLift) return BrakeMode() == TM_STEADY ? void() : HoldSpeed(*speed);
  if (!isRamp) {
    SendBrakes(Config.decel_brake, SendByProgram);
    return SendByProgram(CMD_MODE, TM_BRAKE);
  }
  // From the present speed down, without a transition. Towards a limit of the last test it would brake fully.
  for (const int limit : {CMD_MIN_RPM, CMD_MAX_RPM}) SendByProgram(limit, 0);
  HoldSpeed(*speed);
  const float transition = EngineControl->RecCtrl(CTRL_ramp_transition_time);
  EngineControl->RecCtrl(CTRL_ramp_transition_time, 0);
  if (Config.decel_ramp == 0) Config.decel_ramp = ToInteger(-UnitParameterOr(CMD_RAMP_RATE, 0));
  Config.decel_ramp = std::min<int16_t>(Config.decel_ramp, -10);
  const float ofTests = UnitParameterOr(CMD_RAMP_RATE, 0);
  SendByProgram(CMD_RAMP_RATE, Config.decel_ramp);
  SetUnitParameter(CMD_RAMP_RATE, ofTests);
  SendByProgram(CMD_MODE, TM_RAMP);
  EngineControl->RecCtrl(CTRL_ramp_transition_time, transition);
}

void HoldAfterRun() {
  BeginHold(true);
  if (IsEmergencyBraked()) return;
  if (Config.Brake_end_of_test) return ApplyEndOfTestBrake();
  if (RecCtrl(CTRL_braked_coasting_val) > 0) SendByProgram(CMD_MODE, TM_INERTIAL);
  EndRampOrRoad();
}

// --- The hold ends ---------------------------------------------------------------------------------------------------

// The bench goes on in the mode of the next test, where that needs one from the beginning.
static bool ResumeTestMode(bool keepsBrake) {
  const int type = Config.TestTypeMode;
  if ((type == TM_STEADY || type == TM_RAMP) && Config.enable_direct_ratio_mode) {
    SendTestModeToUnit(SendByProgram);
    return true;
  }
  if (type != TM_BRAKE || !keepsBrake) return false;
  SendByProgram(CMD_MODE, TM_BRAKE);
  SendBrakes(Config.manual_brake_Value, SendByProgram);
  return true;
}

void DropEndOfTestHold() {
  const bool wasOn = EndOfTestHold, slowedDown = hold.slowDown == hold.GoesOn || IsEmergencyBraked();
  // He may still be held by the ratio of a script that has ended. The runs of one that goes on have its own.
  if (wasOn) SendByProgram(CMD_RATIO, SequencerState.SequencerRunning ? Bench.GearRatio : OwnRatio());
  const std::optional<float> speed = PresentSpeed();
  ForgetHold();
  KeepEmergencyBrake(false);
  if (!wasOn) return;
  const bool mayBeHeld = BrakeWorks() && speed;
  if (mayBeHeld) HoldSpeed(*speed);
  // A brake run has the brake of the set-up as soon as it records.
  if (mayBeHeld && Config.TestTypeMode == TM_BRAKE) return SendBrakes(Config.manual_brake_Value, SendByProgram);
  if (!ResumeTestMode(true) && slowedDown && !mayBeHeld) FreeBrake();
}

void TakeBench() {
  YieldToRun();
  CloseWindow<RatioWindow>();
  DropEndOfTestHold();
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

static void RestBrake(const Hold& ended) {
  const bool isChosen = !ended.isOfRun || Config.TestTypeMode != ended.testType;  // since the last run
  if ((ended.isOfRun || IsGaugeFrameOpen()) && ResumeTestMode(isChosen || Config.keep_brake_after_test > 0)) return;
  TestSetupWindow* setup = OpenTestSetup();
  if (setup && Config.TestTypeMode == TM_BRAKE) setup->ChooseInertialTest();
  if (setup) setup->ReleaseBrakeSlider();
  FreeBrake();
}

static void ReleaseHold() {
  const Hold ended = hold;
  const bool isInHand = !EndOfTestHold;
  ForgetHold();
  if (!isInHand) KeepEmergencyBrake(false);
  if (ended.isOfRun && RunState() <= WM_GAUGES) {
    // Without the gauges a run that is armed by now was armed by the operator.
    if (RunState() != WM_GAUGES || Config.keep_gauges_open > 0) SetRunStateIdle();
    if (IsGaugeFrameOpen()) RearmAfterRun();  // else he has closed it meanwhile
  }
  if (SequencerState.stop_air_speed) Run.fanStop.Set(SequencerState.time_to_stop_airspeed);
  if (!isInHand) RestBrake(ended);
  DecideOnLiveData();
  EngineControl->Refresh();
  if (SequencerState.stop_engine && ended.isOfRun) RequestRelayState(RELAY_IGNITION, false);
}

static void NoteSpeed(float speed) {
  static float lowest = 0;
  const bool isFaster = speed > lowest * 1.02F;
  lowest = isFaster ? speed : std::min(lowest, speed);
  calmFrames = isFaster ? 0 : std::min(calmFrames + 1, restFrames);
}

// On every frame. The brake goes on as long as it works, or somebody speeds up towards what it holds: at low speed too
// his foot may still be down.
static void StepHold(bool isSlow, bool turns) {
  const std::optional<float> speed = PresentSpeed();
  if (turns && speed && std::exchange(hold.isAfterLoss, false) && BrakeMode() == TM_INERTIAL) HoldSpeed(*speed);
  if (IsEmergencyBraked()) return turns ? void() : ReleaseHold();
  if (hold.slowDown == hold.AwaitsLift) ApplyEndOfTestBrake();
  if (hold.slowDown == hold.No) EndRampOrRoad();
  const bool isBrakeOff = !hold.isOfRun && BrakeMode() == TM_BRAKE;  // at 0 %, unlike one that waits for his foot
  const bool isAwaited = BrakeMode() == TM_STEADY && calmFrames < restFrames;
  if (!BrakeWorks() && !isAwaited && (isSlow || isBrakeOff)) return ReleaseHold();
  if (isSlow && BrakeMode() != TM_STEADY && speed) HoldSpeed(*speed);
}

void CheckStartRpmReached() {
  if (!IsSpeedCurrent()) return;
  const float speed = EngineControl->ChValue(CH_CALC_RPM), start = EngineControl->RecCtrl(CTRL_auto_rpm_ini);
  const bool turns = EngineControl->ChValue(CH_ROLLER_M) > 0;
  if (turns && speed <= 0) return;  // the link has just come back, and not all of the values yet
  idleFrames = BrakeOutput() > 0 ? 0 : std::min(idleFrames + 1, restFrames);
  NoteSpeed(speed);
  HardenBrake();
  const bool isSlow = speed < start + (Config.enable_direct_ratio_mode ? 0 : 100);
  if (EndOfTestHold) StepHold(isSlow, turns);
  if (!EndOfTestHold && hold.isOfRun && isSlow) ReleaseHold();  // the operator has the brake
  if (!Config.enable_direct_ratio_mode || speed >= start) return;
  TestSetupWindow* setup = OpenTestSetup();
  if (setup && setup->OffersUnblock()) setup->SetEnable(true);
}

bool IsHeldSpeed(float rpm) {
  return std::abs(rpm - hold.speed) < 1;
}

bool AwaitsSlowVehicle() {
  return (EndOfTestHold || hold.isOfRun) &&
         (BrakeMode() > TM_INERTIAL || SequencerState.stop_air_speed || SequencerState.stop_engine);
}

// --- Messages and the fan --------------------------------------------------------------------------------------------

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
