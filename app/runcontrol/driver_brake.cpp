#include "app/runcontrol/driver_brake.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "engine/engine.h"
#include "engine/link/daq_link.h"
#include "shared/bench.h"
#include "shared/channel_keys.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

namespace app {

using namespace shared;

namespace {

// A brake that controls a speed pauses now and then: only after a second without output it has ceased to work.
constexpr int aSecond = 50;  // frames
struct {
  std::array<float, aSecond> outputs = {};  // of the brake, in per cent
  size_t frame = 0;                         // of the last output
  int framesCalm = aSecond;                 // since the vehicle has got faster
  float lowestSpeed = 1e9F;                 // since then, or since the first frame
} watched;

float heldSpeed = 0;   // engine speed at which the brake was last ordered to hold a driver
float followedAt = 0;  // speed of the rollers when a fixed brake took a driver over, or last got harder; else 0

}  // namespace

// --- What the brake does ---------------------------------------------------------------------------------------------

static float BrakeOutput() {
  return EngineControl->ChValue(CH_ROLLER_M) > 0 ? EngineControl->Core().link->BrakeOutput() : 0;
}

void WatchBrake() {
  auto& [outputs, frame, framesCalm, lowestSpeed] = watched;
  outputs[frame = (frame + 1) % aSecond] = BrakeOutput();
  const float speed = EngineControl->ChValue(CH_CALC_RPM);
  const bool isFaster = speed > lowestSpeed * 1.02F;  // by more than a steady speed flickers
  lowestSpeed = isFaster ? speed : std::min(lowestSpeed, speed);
  framesCalm = isFaster ? 0 : std::min(framesCalm + 1, aSecond);
}

void ForgetWatchedBrake() {
  watched = {};
}

static float StrongestOutput() {
  return std::ranges::max(watched.outputs);
}

// Any output counts: a strong brake holds an engine with a few per cent.
bool BrakeWorks() {
  const int mode = BrakeMode();
  const BrakeModeKind& kind = KindOfBrakeMode(mode);
  const bool isSpeedHeld = kind.holdsSpeed || kind.goesOn;
  return mode > TM_INERTIAL && (StrongestOutput() > 0 || (isSpeedHeld && UnitParameterOr(CMD_THR1, 0) > 0));
}

// A brake that lets him get faster has not shown yet what it takes to hold him.
bool IsStrongerNeeded(float percent) {
  return StrongestOutput() > percent || IsVehicleSpeedingUp();
}

bool IsVehicleSpeedingUp() {
  return watched.framesCalm < aSecond;
}

bool HasNoDriver() {
  return Config.DynoType == DT_ENGINE && Config.show_throttle && UnitParameterOr(CMD_THR1, 1) <= 0;
}

// The speed at which the brake can hold the vehicle from now on. None while speed or ratio are unknown: towards a wrong
// target the unit would brake at once. Held below the lowest speed of a run, the vehicle could not drive off any more.
std::optional<float> PresentSpeed() {
  const float ratio = UnitParameterOr(CMD_RATIO, Bench.GearRatio);
  if (std::min(ratio, Bench.GearRatio) <= unknownRatio || !IsSpeedCurrent()) return {};
  const float start = HasNoDriver() ? RecCtrl(CTRL_auto_rpm_ini) : 0;
  return std::max({EngineControl->ChValue(CH_ROLLER_M) * ratio, start, float(HeldSpeeds().least)});
}

// --- How it goes on holding him --------------------------------------------------------------------------------------

void HoldSpeed(float rpm, UnitSender send) {
  heldSpeed = std::round(rpm);
  send(CMD_PID_TARGET, heldSpeed);
  send(CMD_MODE, TM_STEADY);
}

void HoldSpeedReached() {
  if (!KindOfBrakeMode(BrakeMode()).goesOn) return;
  if (const std::optional<float> speed = PresentSpeed()) HoldSpeed(*speed);
}

// The unit keeps its target, an engine speed: by another ratio that is another speed of the vehicle, and the driver
// would race towards it.
bool HoldByRatio(float ratio) {
  const float last = UnitParameterOr(CMD_RATIO, 0);
  const bool isSpeedHeld = ConnectionState >= LINK_STOPPED && BrakeMode() == TM_STEADY && !RunHasBench();
  if (!isSpeedHeld || std::min(ratio, last) <= unknownRatio) return false;
  const float target = UnitParameterOr(CMD_PID_TARGET, 0) * ratio / last;
  SendByProgram(CMD_RATIO, ratio);
  HoldSpeed(target);
  return true;
}

void FreeBrake() {
  SendBrakes(0, SendByProgram);
  SendByProgram(CMD_MODE, TM_INERTIAL);
}

bool IsHeldSpeed(float rpm) {
  return std::abs(rpm - heldSpeed) < 1;  // the unit counts in coarser steps
}

void RememberHeldSpeed(float rpm) {
  heldSpeed = rpm;
}

// --- A fixed brake ---------------------------------------------------------------------------------------------------

void FollowDriver() {
  followedAt = EngineControl->ChValue(CH_ROLLER_M);
}

// The brake gets 20 % more whenever the rollers are 8 % faster: it is full before the driver is half as fast again.
void HardenBrake() {
  const bool isFaster = followedAt > 0 && EngineControl->ChValue(CH_ROLLER_M) > followedAt * 1.08F;
  if (!isFaster || BrakeMode() != TM_BRAKE) return;
  FollowDriver();
  SendBrakes(std::min(OrderedBrake() + 20, 100.F), SendByProgram);
}

float HoldingForce() {
  const int mode = BrakeMode();
  const bool isOrdered = mode == TM_BRAKE && followedAt <= 0;  // by hand: it does not follow the driver
  return mode == TM_INERTIAL || isOrdered ? 0 : BrakeOutput();
}

void KeepEmergencyBrake(bool on) {
  EngineControl->Core().link->KeepEmergencyBrake(on);
  on ? FollowDriver() : void(followedAt = 0);
}

bool IsEmergencyBraked() {
  return EngineControl->Core().link->IsEmergencyBraked();
}

}  // namespace app
