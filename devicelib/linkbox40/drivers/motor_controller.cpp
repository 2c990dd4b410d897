#include "devicelib/linkbox40/drivers/motor_controller.h"

namespace devicelib {

int MotorController::Open(int port, int) {
  Close();
  ClearAll(values);
  codec = {};
  silent = false;
  if (!link.Open(port, 115200)) return 0;
  patience.SetOneSecond(timer.interval());
  timer.start();
  return 1;
}

void MotorController::Close() {
  timer.stop();
  link.Close();
}

const ChannelName* MotorController::Name(int channel) const {
  static constexpr ChannelName names[motorChannels] = {
      {"Fault", ""},          {"Motor ERPM", "RPM"}, {"Motor Temp", degreesCelsius}, {"Motor Current", "A"},
      {"Input Current", "A"}, {"Duty", "%"},         {"Input Voltage", "V"},         {"MOSFET Temp", degreesCelsius},
      {"Ampere Hour", "Ah"},  {"Motor Pos", ""}};
  return Entry(names, channel);
}

void MotorController::SetAttribute(int channel, int attribute, float value, void*) {
  if (float* multiplier = Entry(multipliers, channel); multiplier && attribute == ATTR_SCALE) *multiplier = value;
}

void MotorController::Tick() {
  if (link.Simulated()) return;
  if (patience.RunsOut()) {
    silent = true;
    ClearAll(values);
  }
  Command(MOTOR_VALUES, 0);
  for (const MotorCodec::Values& reading : codec.Feed(link.Read())) {
    patience.SetOneSecond(timer.interval());  // noise must not keep old values standing
    silent = false;
    for (int channel = 0; channel < motorChannels; ++channel) {
      values[channel].PublishUnmarked(reading[channel] * (multipliers[channel] != 0 ? multipliers[channel] : 1));
    }
  }
}

}  // namespace devicelib
