#include "app/testsetup/hand_controls.h"

#include "app/testsetup/frm_test_data.h"
#include "app/testsetup/hooks.h"
#include "app/testsetup/test_types.h"
#include "shared/bench.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

namespace app {

using namespace shared;

static struct {
  bool runsFan = false;  // the fan was switched on here; others who switch it on switch it off themselves
  bool wereOn = false;   // something was on when the link was lost
  bool isFirstLink = true;
} Hand;

static std::vector<int> HandKeys() {
  std::vector<int> keys = {CMD_THR1, CMD_MODE};
  keys.insert(keys.end(), BrakesInUse().begin(), BrakesInUse().end());
  return keys;
}

void OpenThrottleByHand(float percent) {
  Config.current_thr_on_Value = percent;
  SendByHand(CMD_THR1, percent);
}

void RunFanByHand(float percent) {
  Hand.runsFan = percent > 0;
  Config.last_air_speed = percent;
  SendUnitParameter(CMD_AIR_SPEED_TEST, percent);
}

void SendManualBrake(UnitSender send) {
  SendBrakes(Config.manual_brake_Value, send);
}

static bool IsHandKeyOn(int key) {
  return GetUnitParameter(key) > 0;
}

void ReleaseHandControls() {
  for (const int key : HandKeys()) {
    if (IsHandKeyOn(key)) SendUnitParameter(key, 0);
  }
  if (std::exchange(Hand.runsFan, false)) SendUnitParameter(CMD_AIR_SPEED_TEST, 0);
}

// Orders again what a dead link has swallowed: all off. False when nothing was on.
static bool RepeatLostRelease() {
  if (!std::exchange(Hand.wereOn, false)) return false;
  for (const int key : HandKeys()) SendUnitParameter(key, 0);
  ReleaseHandControls();
  return true;
}

// Frees the brake that has held the speed of the steady phase.
static void EndSteadyPhase() {
  const bool holdsSpeed = KindOfBrakeMode(BrakeMode()).holdsSpeed;
  if (holdsSpeed && !BrakesBetweenRuns()) SendUnitParameter(CMD_MODE, TM_INERTIAL);
}

static void RestHandControls(WayOut way) {
  frmTestData* window = platform::Loaded<frmTestData>();
  if (way == WayOut::RunCalledOff) window ? EndSteadyPhase() : ReleaseHandControls();
  if (way == WayOut::LinkLost && UnitConnected) {
    Hand.wereOn = Hand.wereOn || Hand.runsFan || std::ranges::any_of(HandKeys(), IsHandKeyOn);
    if (window && Config.TestTypeMode == TM_BRAKE) window->ChooseInertialTest();  // or it would brake again unasked
  }
  if (way == WayOut::ProgramEnds) {
    ReleaseHandControls();
    RepeatLostRelease();  // the link may be coming back, and the unit hears us already
  }
  if (way != WayOut::LinkBack) return;
  // The program may last have ended without a link, or been killed, while anything was on.
  if (std::exchange(Hand.isFirstLink, false)) {
    Hand.wereOn = true;
    Hand.runsFan = Hand.runsFan || SequencerState.stop_air_speed;
  }
  if (RepeatLostRelease() && window) window->UpdateQVxEnables();
}

void WatchHandControls() {
  Hand = {};
  OnWayOut(EngineControl, RestHandControls);
}

}  // namespace app
