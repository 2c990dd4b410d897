#include "devicelib/linkbox40/drivers/power_supply.h"

namespace devicelib {

static constexpr int supplyPatience = 55;
static constexpr float noSupplyAnswer = -1;

int PowerSupply::Open(int port, int) {
  Close();
  Forget();
  if (!link.Open(port, 115200)) return 0;
  patience.Set(supplyPatience);
  timer.start();
  return 1;
}

void PowerSupply::Close() {
  timer.stop();
  link.Close();
}

void PowerSupply::Forget() {
  codec = {};
  ClearAll(values);
  values[SUPPLY_MAX_VOLTAGE].Copy(noSupplyAnswer);
  values[SUPPLY_MAX_CURRENT].Copy(noSupplyAnswer);
}

float PowerSupply::Value(int channel, int16_t* fresh) {
  const float value = Driver::Value(channel, fresh);
  if (Slot(channel) && channel >= SUPPLY_MAX_VOLTAGE) values[channel].Copy(noSupplyAnswer);
  return value;
}

const ChannelName* PowerSupply::Name(int channel) const {
  static constexpr ChannelName names[supplyChannels] = {
      {"Target", "A"}, {"Current", "A"}, {"Vbus", "V"},     {"PWM", "%"},      {"Temp", degreesCelsius},
      {"Vout", "V"},   {"Time", "ms"},   {"Max Volt", "V"}, {"Max Curr", "A"}, {"CAN Base", ""}};
  return Entry(names, channel);
}

void PowerSupply::Tick() {
  if (patience.RunsOut()) Forget();
  if (link.Simulated()) {
    patience.Set(supplyPatience);
    const auto simulate = [this](SupplyChannel channel, double least, double spread) {
      values[channel].PublishUnmarked(least + spread * Noise() / 32767);
    };
    simulate(SUPPLY_TARGET, 1.5, 1);
    simulate(SUPPLY_CURRENT, 1.5, 1);
    simulate(SUPPLY_BUS_VOLTAGE, 300, 10);
    simulate(SUPPLY_PWM, 25, 10);
    simulate(SUPPLY_TEMPERATURE, 33, 1);
  }
  const QByteArray bytes = link.Read();
  if (!bytes.isEmpty()) patience.Set(supplyPatience);
  for (const SupplyCodec::Record& record : codec.Feed(bytes)) values[record.channel].PublishUnmarked(record.value);
}

}  // namespace devicelib
