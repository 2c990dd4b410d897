#include "app/devices/keys/function_keys.h"

#include <cmath>

#include "app/config/config.h"
#include "app/devices/hooks.h"
#include "app/devices/keys/remote_options.h"
#include "app/devices/relays/relays.h"
#include "app/devices/sources/sources.h"
#include "platform/clock.h"
#include "shared/channel_keys.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

namespace app {

using namespace shared;
namespace keys = platform::keys;

float SteadyRpmTarget = 0;

static platform::Deadline nextRemoteKey{0};
static int heldRelayKey = 0;

void ChooseMenuEntry(QAction* entry) {
  if (entry) entry->trigger();
}

// --- Page Up and Page Down -------------------------------------------------------------------------------------------

// What was never set is stepped from 0.
static float ValueToStep(int key) {
  return std::max(GetUnitParameter(key), 0.f);
}

void RoundRpmStep(float& target, float step) {
  target = StepHeldSpeed(target, std::floor(target / 50 + 0.5f) * 50 + step);
}

static void StepBrakeTarget(int key, float step) {
  const bool isSlowedDown = hooks::IsSlowedDown();
  if (key == CMD_RAMP_RATE && isSlowedDown) return;  // stepped from the rate of the next test, it would climb
  // Whoever is slowed down is still held when he gives gas again.
  const UnitSender send = isSlowedDown ? SendByProgram : SendByHand;
  if (key == CMD_BRAKE1) return SendBrakes(std::clamp(OrderedBrake() + step, 0.f, 100.f), send);
  // Only the rate of a ramp travels with a sign: any other value below 0 would arrive as a very high one.
  const float tens = (UnitParameterOr(key, 0) + step) / 10;
  SendByHand(key, key == CMD_RAMP_RATE ? std::round(tens) * 10 : std::floor(std::max(tens, 0.f)) * 10);
}

void StepSteadyTarget(float step) {
  const BrakeModeKind& brake = KindOfBrakeMode(BrakeMode());
  if (brake.step > 0) return StepBrakeTarget(brake.target, step > 0 ? brake.step : -brake.step);
  if (BrakeMode() == TM_INERTIAL) {
    // A steady test that is being set up: the unit gets its target at the start.
    TestSetupWindow* setup = Config.TestTypeMode == TM_STEADY ? OpenTestSetup() : nullptr;
    if (setup) SteadyRpmTarget = RecCtrl(CTRL_steady_rpm_set);
    RoundRpmStep(SteadyRpmTarget, step);
    if (setup) setup->TakeSteadyTarget(SteadyRpmTarget);
    return;
  }
  SteadyRpmTarget = ValueToStep(CMD_PID_TARGET);
  RoundRpmStep(SteadyRpmTarget, step);
  SendByHand(CMD_PID_TARGET, SteadyRpmTarget);
  hooks::KeepSteppedSpeed();
  if (TestSetupWindow* setup = OpenTestSetup()) setup->TakeSteadyTarget(SteadyRpmTarget);
  if (Config.UseSteadyTimer) hooks::StartSteadyTimer();
}

static void PressStepKey(int key) {
  if (Config.PidRpmStep == 0) Config.PidRpmStep = 500;
  const bool raises = (key == keys::PageDown) != (Config.InvertPgUp != 0);
  StepSteadyTarget(float(raises ? Config.PidRpmStep : -Config.PidRpmStep));
}

// --- Function keys: each answers whether the key was its own ---------------------------------------------------------

static bool PressWindowKey(int key) {
  if (key == keys::F6) hooks::showResults();
  if (key == keys::F7) ChooseMenuEntry(MainWindow.mnRatio);
  if (key == keys::F8) ShowRemoteOptions();
  return key >= keys::F6 && key <= keys::F8;
}

static bool PressOutputKey(int key) {
  if (key == keys::F12) {
    SetTestAirSpeed(GetUnitParameter(CMD_AIR_SPEED_TEST) > 0 ? 0 : Config.fixed_air_speed);
    return true;
  }
  if (key < keys::F1 || key > keys::F8) return false;
  heldRelayKey = key;
  SetRelay(keys::F8 - key, 1);
  return true;
}

static void ToggleThrottle() {
  const float throttle = ValueToStep(CMD_THR1);
  Config.current_thr_on_Value = Config.fixed_thr_on_Value > 0 ? Config.fixed_thr_on_Value : throttle;
  SendByHand(CMD_THR1, throttle > 0 ? 0.f : float(Config.current_thr_on_Value));
}

bool GiveSteadyTarget() {
  if (UnitParameterOr(CMD_PID_TARGET, 0) > 0) return true;
  if (ConnectionState != LINK_RUNNING || !IsSpeedCurrent()) return false;
  SendByHand(CMD_PID_TARGET, std::round(EngineControl->ChValue(CH_CALC_RPM)));
  return true;
}

void ChooseInSetup(TestSetupWindow& setup, int type) {
  if (!setup.OffersUnblock()) return setup.ChooseTestType(type);
  if (MainWindow.estado) MainWindow.estado->Text("comment", "No other test before \"Unblock\" frees the set-up");
}

// The set-up window sends the mode of the test type that is chosen in it.
static void ChooseControlledMode(int mode) {
  if (RecCtrlInt(CTRL_has_brakes) == 0) return;
  if (TestSetupWindow* setup = OpenTestSetup()) return ChooseInSetup(*setup, mode);
  if (mode == TM_STEADY && !GiveSteadyTarget()) return;
  // A free brake is taken from nobody.
  const UnitSender send = UnitParameterOr(CMD_MODE, 0) > 0 ? SendUnlessTaken : SendByHand;
  send(CMD_MODE, float(mode));
  const int target = KindOfBrakeMode(mode).target;
  if (HasUnitParameter(target)) send(target, GetUnitParameter(target));
}

static bool PressModeKey(int key) {
  TestSetupWindow* setup = OpenTestSetup();
  const float holdingForce = hooks::HoldingForce();
  switch (key) {
    case keys::F6:
      if (setup && !Config.DisableInertialMode) setup->ChooseTestType(TM_INERTIAL);
      SendUnitParameter(CMD_MODE, float(TM_INERTIAL));
      return true;
    case keys::F7:
      ChooseControlledMode(TM_STEADY);
      return true;
    case keys::F8:
      ChooseControlledMode(TM_RAMP);
      return true;
    case keys::F9:
      if (setup) setup->ChooseTestType(TM_BRAKE);
      if (Config.fixed_brake_Value <= 0) return SendUnitParameter(CMD_MODE, float(TM_BRAKE)), true;
      SendByHand(CMD_MODE, float(TM_BRAKE));
      // What has just held him would not stop him.
      SendBrakes(
          holdingForce < Config.fixed_brake_Value ? Config.fixed_brake_Value : std::min(holdingForce + 20, 100.F),
          SendByHand);
      if (holdingForce > 0) hooks::FollowDriver();
      return true;
    default:
      return false;
  }
}

static bool PressFunctionKey(int key, int shift, bool skipSteadyKey) {
  if ((shift & keys::WithCtrl) && PressWindowKey(key)) return true;
  if (shift & keys::WithShift) return PressOutputKey(key);
  if (key == keys::F12 && shift == keys::WithCtrl) return ToggleThrottle(), true;
  return shift == 0 && !(skipSteadyKey && key == keys::F7) && PressModeKey(key);
}

void HandleRemoteKey(int& key, int shift, bool skipStepKeys, bool skipSteadyKey) {
  const bool isStepKey = key == keys::PageUp || key == keys::PageDown;
  // The others toggle: held down, they would chatter.
  if (!isStepKey && (key < keys::F1 || key > keys::F12 || keys::IsRepeat())) return;
  if (!nextRemoteKey.Passed()) return;
  nextRemoteKey.Set(0.1);
  if (!isStepKey) {
    if (PressFunctionKey(key, shift, skipSteadyKey)) key = 0;
  } else if (!skipStepKeys && !(shift & keys::WithShift)) {
    PressStepKey(key);
  }
}

// Whichever of the two keys is let go first ends the press.
void HandleRelayKey(int&, int) {
  if (heldRelayKey != 0) SetRelay(keys::F8 - std::exchange(heldRelayKey, 0), 0);
}

}  // namespace app
