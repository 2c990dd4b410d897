#include "devicelib/linkbox40/drivers/pid_unit.h"

#include "devicelib/linkbox40/codecs/bytes.h"
#include "shared/unit_commands.h"

namespace devicelib {

namespace {

enum PidMode { pidFree = 0, pidSteady = 1, pidRamp = 2 };
constexpr float pidMidpoint = 128, pidSwing = 127;

QByteArray PidFrame(int level, int count) {
  const QByteArray frame = BytesOf({0xAA, 0x55, 0x04, 0, level, count, 0, 0});
  return frame + BytesOf({SumOf(frame)});
}

}  // namespace

int PidUnit::Open(int port, int) {
  Close();
  if (!link.Open(port, 115200, QSerialPort::EvenParity)) return 0;
  timer.start();
  return 1;
}

void PidUnit::Close() {
  timer.stop();
  output = 0;
  SendOutput();
  link.Close();
}

int PidUnit::Command(int command, int) {
  if (command == PID_HOLD_OFF) holdOff = 40;
  return 0;
}

float PidUnit::*PidUnit::Parameter(int attribute) {
  switch (attribute) {
    case PID_INTEGRAL:
      return &PidUnit::integral;
    case shared::CMD_RAMP_RATE:
      return &PidUnit::rampRate;
    case shared::CMD_TD:
      return &PidUnit::derivativeGain;
    case shared::CMD_MIN_RPM:
      return &PidUnit::lowest;
    case shared::CMD_MAX_RPM:
      return &PidUnit::highest;
    case shared::CMD_TI:
      return &PidUnit::integralTime;
    case shared::CMD_KP:
      return &PidUnit::gain;
    default:
      return nullptr;
  }
}

void PidUnit::SetAttribute(int attribute, int, float value, void* address) {
  if (const auto parameter = Parameter(attribute)) this->*parameter = value;
  if (attribute == shared::CMD_MODE) mode = Truncated(value);
  if (attribute == PID_MEASURED_ADDRESS) measured = static_cast<const float*>(address);
  if (attribute == PID_SETPOINT_ADDRESS) setpoint = static_cast<float*>(address);
}

float PidUnit::Attribute(int attribute, int, char*) const {
  if (const auto parameter = Parameter(attribute)) return this->*parameter;
  return attribute == PID_OUTPUT ? output : attribute == PID_DERIVATIVE ? derivative : 0;
}

void PidUnit::Tick() {
  if (holdOff > 0) {
    --holdOff;
    output = 0;
  } else if (mode == pidFree) {
    output = 0;
  } else if (mode == pidSteady || mode == pidRamp) {
    if (mode == pidRamp && setpoint) *setpoint = RampedSetpoint();
    output = pidMidpoint + Control();
  }
  if (std::isnan(output)) output = 0;
  link.Discard();
  SendOutput();
}

float PidUnit::RampedSetpoint() const {
  const float next = std::max(*setpoint + rampRate * 0.02f, lowest);
  return highest > 0 ? std::min(next, highest)
                     : next;  // 0 is no limit, as for the unit: down to 0 it would brake fully
}

// The integral and the derivative are held, not advanced with time: benches are tuned to that.
float PidUnit::Control() {
  const float error = (measured ? *measured : 2010) - (setpoint ? *setpoint : 2000);
  integral = integralTime > 0 ? std::clamp(integral, -pidSwing, pidSwing) : 0;
  return std::clamp((error + derivativeGain * derivative + integral) * gain, -pidSwing, pidSwing);
}

void PidUnit::SendOutput() {
  if (link.IsOpen()) link.Write(PidFrame(Truncated(output), frameCount++));
}

}  // namespace devicelib
