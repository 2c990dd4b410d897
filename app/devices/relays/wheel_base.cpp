#include "app/devices/relays/wheel_base.h"

#include "app/config/config.h"
#include "app/devices/relays/relays.h"
#include "app/services/services.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"
#include "shared/test_fields.h"

namespace app {

namespace {

// Is there while the drive goes on.
struct WheelBaseMotor : QObject {
  using QObject::QObject;
  WheelBaseDrive state = WHEEL_BASE_STARTED;
  platform::Timer poll{100, UpdateWheelBasePositioning};
};
QPointer<WheelBaseMotor> wheelBaseMotor;

}  // namespace

static int RelayOfDrive(WheelBaseDrive direction) {
  return direction == WHEEL_BASE_OUT ? RELAY_BED_OUT : RELAY_BED_IN;
}

WheelBaseDrive WheelBaseState() {
  return wheelBaseMotor ? wheelBaseMotor->state : WHEEL_BASE_IDLE;
}

// Whether the sensor also reads what lies beyond the target: else the motor would run into its end stop, and stay on
// there.
static bool CanMeasureTarget() {
  constexpr float highestVolts = 5;
  const int channel = EngineControl->FindGch(shared::CH_ANA6);
  const auto position = [channel](float volts) {
    const auto number = [channel](int item) { return EngineControl->Gch(channel, item).toFloat(); };
    const float scaled = volts * number(shared::ch_user_scale) + number(shared::ch_user_offset);
    return EngineControl->Evaluate(shared::TEST_GRD, channel, 0, scaled);  // by its table of points, if it has one
  };
  const auto [least, most] = std::minmax({position(0), position(highestVolts)});
  return least < Config.WheelBaseTarget && Config.WheelBaseTarget < most;
}

void StartWheelBaseDrive() {
  if (wheelBaseMotor || !EngineControl) return;
  if (!CanMeasureTarget()) {
    ShowMessage("Analogue input 6 can not measure this wheel base. Scale it in mm under Channel Configuration.",
                MessageIcon::Warning);
    return;
  }
  wheelBaseMotor = new WheelBaseMotor(EngineControl);
  wheelBaseMotor->poll.start();
  UpdateWheelBasePositioning();
}

void StopWheelBaseDrive() {
  if (!wheelBaseMotor) return;
  const WheelBaseDrive state = wheelBaseMotor->state;
  wheelBaseMotor->poll.stop();
  std::exchange(wheelBaseMotor, nullptr)->deleteLater();
  if (state != WHEEL_BASE_STARTED) DriveRelay(RelayOfDrive(state), false);
}

void UpdateWheelBasePositioning() {
  if (!wheelBaseMotor) return;
  if (!Config.EnableWheelBase || !OpenTestSetup() || !EngineControl || EngineControl->ChTimeout(shared::CH_ANA6) <= 0) {
    return StopWheelBaseDrive();
  }
  const float position = EngineControl->ChValue(shared::CH_ANA6);
  if (position == Config.WheelBaseTarget) return;
  const WheelBaseDrive direction = position < Config.WheelBaseTarget ? WHEEL_BASE_OUT : WHEEL_BASE_IN;
  const WheelBaseDrive before = wheelBaseMotor->state;
  if (before != WHEEL_BASE_STARTED && before != direction) return StopWheelBaseDrive();
  wheelBaseMotor->state = direction;
  const int relay = RelayOfDrive(direction);
  // The opposite one may have been latched by hand.
  if (before != direction) DriveRelay(relay == RELAY_BED_OUT ? RELAY_BED_IN : RELAY_BED_OUT, false);
  // One that latches is switched once, so that the operator can switch it off.
  if (before != direction || (MomentaryRelayMask() >> relay & 1)) DriveRelay(relay, true);
}

}  // namespace app
