#include "app/brakecontrol/actuators/hub_brake_test.h"

#include <cmath>

#include "shared/bench.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

namespace app {

using namespace shared;

// Whoever has braked otherwise since then keeps the bench.
bool HubBrakeTest::IsAllThatBrakes() const {
  const auto isAt = [](int key, float percent) { return std::abs(UnitParameterOr(key, 0) - percent) < 1; };
  const bool isUnchanged = BrakeMode() == TM_BRAKE && isAt(CMD_BRAKE1, left) && isAt(CMD_BRAKE2, 100 - left);
  return brakes.IsHeld() && isUnchanged && !RunHasBench();
}

void HubBrakeTest::TestBrake(int hub) {
  if (!orders.empty()) return;
  if (!IsAllThatBrakes() && !IsBenchFreeFor("a brake test")) return;
  left = hub % 2 == 0 ? 100 : 0;
  orders = {{CMD_MODE, TM_INERTIAL, true},  {CMD_DRIVE_MODE, float(hub < 2 ? WD_HUB2_FRONT : WD_HUB2_REAR)},
            {CMD_MODE, TM_BRAKE, true},     {CMD_BRAKE1, left},
            {CMD_BRAKE2, 100 - left, true}, {CMD_DRIVE_MODE, WD_HUB4_AWD}};
  brakes.Hold();
  SendOrders();
}

void HubBrakeTest::SendOrders() {
  pause.stop();
  while (!orders.empty()) {
    const Order order = orders.front();
    orders.pop_front();
    if (order.key == CMD_DRIVE_MODE) {
      borrowed.Parameter(order.key, order.value);
    } else {
      SendByProgram(order.key, order.value);
    }
    if (order.pauseAfter) return pause.start();
  }
}

void HubBrakeTest::BrakesOff() {
  LeaveTest();
  brakes.Hold();  // also when somebody else has put them on
  brakes.Release();
}

// The brake is freed only if it still is in the test's mode: another one may be holding an engine under load.
void HubBrakeTest::Interrupt() {
  if (!orders.empty() || BrakeMode() == TM_BRAKE) LeaveTest();
  borrowed.GiveBack();
}

void HubBrakeTest::LeaveTest() {
  pause.stop();
  orders.clear();
  borrowed.GiveBack();
  SendUnitParameter(CMD_MODE, float(TM_INERTIAL));
}

}  // namespace app
