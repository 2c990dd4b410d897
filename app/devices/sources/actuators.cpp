#include "app/devices/sources/actuators.h"

#include <algorithm>
#include <map>

#include "app/config/config.h"
#include "app/devices/sources/source_channels.h"
#include "app/devices/sources/source_links.h"
#include "app/devices/sources/source_settings.h"
#include "app/devices/sources/sources.h"
#include "app/services/services.h"
#include "platform/clock.h"
#include "shared/channel_keys.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

namespace app {

using namespace devicelib;
using namespace shared;

namespace {

struct Actuators {
  std::map<int, float> heard;  // what the unit was sent last, as far as a device follows it

  float airSpeed = 0;  // per cent, asked of the fan
  int sentFrequency = -1;
  platform::Deadline fanRests{0};  // each frame makes the interface wait 30 ms

  float throttle = 0;
  platform::Deadline motorRepeats{0};  // the controller stops when it hears nothing

  float pidMeasured = 0, pidSetpoint = 0;
  bool isBoxInCharge = false;
  int programMode = TM_INERTIAL;  // what the program itself has asked of the brake
} actuators;
ValueSlot programTarget, programBrake;

void DriveFan() {
  const int frequency = qRound(std::clamp(actuators.airSpeed, 0.f, 100.f) * float(Sources.fanFullHertz));
  if (frequency == actuators.sentFrequency || !IsSourceOpen(DEV_FAN_INVERTER)) return;
  if (frequency > 0 && !actuators.fanRests.Passed()) return;
  actuators.sentFrequency = frequency;
  COMM_Send_Command(DEV_FAN_INVERTER, INVERTER_FREQUENCY, int16_t(frequency));
  actuators.fanRests.Set(0.5);
}

// True when the unit was sent something new.
bool HearCommand(int key) {
  const float sent = EngineControl ? EngineControl->ReadCommand(key) : 0;
  return std::exchange(actuators.heard[key], sent) != sent;
}

void StopFan() {
  actuators.airSpeed = 0;
  HearCommand(CMD_AIR_SPEED_TEST);
  actuators.sentFrequency = -1;
  DriveFan();
}

void BindThrottleBox(bool inCharge) {
  actuators.isBoxInCharge = inCharge;
  for (int key = CH_HID_THR; EngineControl && key <= CH_HID_MODE; ++key) {
    ValueSlot* input = ChannelSlot(DEV_THROTTLE_BOX, key - CH_HID_THR);
    // A lever at rest would make the target of a steady test 0, and an open switch would undo an emergency stop.
    if (key == CH_HID_RPM && actuators.programMode == TM_STEADY) input = &programTarget;
    if (key == CH_HID_BRAKE && actuators.programMode == TM_BRAKE && programBrake.Load() >= 1) {
      input = &programBrake;
    }
    EngineControl->SetChPeekAddr(key, inCharge ? input : nullptr);
  }
}

// The engine sends the levers at every tick, over whatever else has closed the throttle.
void DismissThrottleBox(bool freesBrake) {
  if (!actuators.isBoxInCharge) return;
  BindThrottleBox(false);
  SendUnitParameter(CMD_THR1, 0);
  if (!freesBrake) return;
  SendBrakes(0);
  SendUnitParameter(CMD_MODE, TM_INERTIAL);
}

// It takes over only with throttle and speed at rest: at the start, when plugged in, and after every way out.
void WatchThrottleBox() {
  const int status = COMM_Get_Status(DEV_THROTTLE_BOX);
  if (actuators.isBoxInCharge && status == DEV_CLOSED) {
    DismissThrottleBox(true);
    platform::Get<frmWarning>()->ShowWarning("The throttle box is unplugged");
  } else if (!actuators.isBoxInCharge && status == DEV_DATA && UnitConnected && !ProgramClosing) {
    constexpr int atRest = 250;  // of 255
    const auto rests = [](int16_t lever) { return COMM_Get_CH_Raw(DEV_THROTTLE_BOX, lever) >= atRest; };
    if (rests(BOX_LEVER1) && (rests(BOX_LEVER2) || Sources.boxRpm == 0)) BindThrottleBox(true);
  }
}

// A drive profile, the throttle box, the fan formula and the maps go to the unit without passing the program.
void HearEngine() {
  for (const int key : {CMD_AIR_SPEED_TEST, CMD_THR1, CMD_MODE, CMD_PID_TARGET, CMD_RAMP_RATE, CMD_KP, CMD_TD}) {
    if (!HearCommand(key) || !UnitConnected) continue;
    const float sent = actuators.heard[key];
    if (key == CMD_AIR_SPEED_TEST) actuators.airSpeed = sent;
    if (key == CMD_THR1 && Config.enableVESC) SetMotorControllerThrottle(sent);
    SendPidUnitParameter(key, sent);
  }
}

void HearUnitParameter(int key, float value) {
  HearCommand(key);
  SendPidUnitParameter(key, value);
  if (key == CMD_AIR_SPEED_TEST) {
    actuators.airSpeed = value;
    DriveFan();
  }
  if (key == CMD_MODE) actuators.programMode = ToInteger(value);
  if (key == CMD_PID_TARGET) programTarget.Copy(value);
  if (std::ranges::count(BrakesInUse(), key) > 0) programBrake.Copy(OrderedBrake());
  const bool closesThrottle = key == CMD_THR1 && value <= 0;  // an alarm, above all
  if (actuators.isBoxInCharge) BindThrottleBox(!closesThrottle);
}

void ReleaseActuators(WayOut way) {
  DismissThrottleBox(!IsOfRun(way));
  SetMotorControllerThrottle(0);
  if (IsOfRun(way)) return;  // the fan cools on and the brake slows the rollers, until run control ends them
  // Without the unit nothing is measured and no alarm goes off, while the CAN bus would go on carrying the throttle.
  if (way == WayOut::LinkLost && SourceChannels().contains(CH_OBD_LAST)) SendUnitParameter(CMD_THR1, 0);
  SendPidUnitParameter(CMD_MODE, TM_INERTIAL);
  if (way != WayOut::LinkBack) {
    StopFan();
  } else if (IsSourceChosen(DEV_FAN_INVERTER)) {
    SetTestAirSpeed(actuators.airSpeed);  // or the slider would tell of a fan that has been stopped
  }
}

}  // namespace

void ConnectActuators() {
  actuators = {};
  hooks::SetMotorControllerThrottle = SetMotorControllerThrottle;
  hooks::SendPidUnitParameter = HearUnitParameter;
  OnWayOut(EngineControl, ReleaseActuators);
}

void ActuatorOpened(int source) {
  if (source == DEV_FAN_INVERTER) {
    actuators.sentFrequency = -1;
    DriveFan();
  } else if (source == DEV_MOTOR_CONTROLLER) {
    SetMotorControllerThrottle(0);
  } else if (source == DEV_THROTTLE_BOX) {
    SendThrottleBoxScales();
  } else if (source == DEV_PID_UNIT) {
    COMM_Set_CH_Attr(source, PID_MEASURED_ADDRESS, 0, 0, &actuators.pidMeasured);
    COMM_Set_CH_Attr(source, PID_SETPOINT_ADDRESS, 0, 0, &actuators.pidSetpoint);
    SendPidUnitParameter(CMD_MODE, TM_INERTIAL);
    for (const int key : {CMD_RAMP_RATE, CMD_TD, CMD_MIN_RPM, CMD_MAX_RPM, CMD_TI, CMD_KP, CMD_PID_TARGET}) {
      if (HasUnitParameter(key)) SendPidUnitParameter(key, GetUnitParameter(key));
    }
  }
}

void ActuatorCloses(int source) {
  if (source == DEV_FAN_INVERTER) StopFan();
  if (source == DEV_MOTOR_CONTROLLER) SetMotorControllerThrottle(0);
  if (source == DEV_THROTTLE_BOX) DismissThrottleBox(true);
}

void FollowBench() {
  WatchThrottleBox();
  if (IsSpeedCurrent()) actuators.pidMeasured = EngineControl->ChValue(CH_CALC_RPM);
  HearEngine();
  DriveFan();
  if (actuators.isBoxInCharge || (actuators.throttle > 0 && actuators.motorRepeats.Passed())) {
    SetMotorControllerThrottle(actuators.throttle);
  }
}

void SendThrottleBoxScales() {
  constexpr float leverSteps = 255;
  const float scales[] = {float(Sources.boxThrottle) / leverSteps, float(Sources.boxRpm) / leverSteps,
                          float(Sources.boxAir) / leverSteps, float(Sources.boxBrake)};
  for (int16_t channel = BOX_LEVER1; channel <= BOX_SWITCH1; ++channel) {
    COMM_Set_CH_Attr(DEV_THROTTLE_BOX, channel, ATTR_SCALE, scales[channel], nullptr);
  }
}

bool IsThrottleBoxInCharge() {
  return actuators.isBoxInCharge;
}

QString SetTestAirSpeed(float percent) {
  return SendUnitParameter(CMD_AIR_SPEED_TEST, percent);
}

void SetMotorControllerThrottle(float percent) {
  actuators.throttle = percent > 0 ? std::min(percent, 100.f) : 0;
  actuators.motorRepeats.Set(0.2);
  if (!IsSourceOpen(DEV_MOTOR_CONTROLLER)) return;
  COMM_Send_Command(DEV_MOTOR_CONTROLLER, MOTOR_DUTY, int16_t(qRound(actuators.throttle * 10)));
}

void SendPidUnitParameter(int key, float value) {
  if (!IsSourceChosen(DEV_PID_UNIT) || key <= PID_SETPOINT_ADDRESS) return;
  if (key == CMD_PID_TARGET) actuators.pidSetpoint = value;
  COMM_Set_CH_Attr(DEV_PID_UNIT, int16_t(key), 0, value, nullptr);
}

}  // namespace app
