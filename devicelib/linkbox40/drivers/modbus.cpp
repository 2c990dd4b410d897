#include "devicelib/linkbox40/drivers/modbus.h"

namespace devicelib {

int ModbusLink::Open(int port, int option) {
  Close();
  const bool isBackground = option == DEV_CONNECT_IN_BACKGROUND;
  return bus.OpenLink(*this, port, isBackground ? DeviceLink::Connecting::InBackground : DeviceLink::Connecting::Wait);
}

void ModbusLink::Close() {
  link.Close();
  patience.Set(0);
  inFlight.reset();
}

bool Modbus::OpenLink(ModbusLink& link, int port, DeviceLink::Connecting connecting) {
  timer.start(periodMs);
  for (Countdown& module : modules) module.SetOneSecond(periodMs);
  const bool isOpen = link.link.Open(port, baud, QSerialPort::NoParity, connecting);
  if (!isOpen && connecting == DeviceLink::Connecting::Wait) return false;
  link.patience.SetOneSecond(periodMs);
  ClearChannelsOf(nobody);
  return isOpen;
}

int Modbus::Command(int command, int value) {
  const bool anyOpen = std::ranges::any_of(links, [](const ModbusLink& link) { return link.link.IsOpen(); });
  if (command == MODBUS_POLL && anyOpen) polling = value != 0;
  return 1;
}

int Modbus::Timeout(int channel) const {
  return Entry(channels, channel) ? modules[channel / channelsPerModule].Left() : 0;
}

void Modbus::SetAttribute(int channel, int attribute, float value, void* text) {
  ModbusChannelDef* definition = Entry(definitions, channel);
  if (!definition) return;
  const int32_t whole = Truncated(value);
  switch (attribute) {
    case ATTR_SLAVE:
      definition->slave = whole;
      break;
    case ATTR_REGISTER:
      definition->firstRegister = static_cast<uint16_t>(whole);
      break;
    case ATTR_SIZE:
      definition->valueSize = static_cast<int16_t>(whole);
      break;
    case ATTR_REGISTER_COUNT:
      definition->registerCount = static_cast<int8_t>(whole);
      break;
    case ATTR_FUNCTION:
      definition->function = static_cast<uint8_t>(whole);
      break;
    case ATTR_LINK:
      definition->link = static_cast<uint8_t>(whole);
      break;
    default:
      definition->scaling.Set(attribute, value, text);
  }
}

void Modbus::Tick() {
  for (Countdown& module : modules) module.RunsOut();
  for (Channel& channel : channels) channel.patience.RunsOut();
  for (ModbusLink& link : links) {
    if (link.patience.RunsOut()) ClearChannelsOf(link.index);
  }
  if (links[0].link.Simulated()) return Simulate();

  bool inUse = false;
  for (ModbusLink& link : links) {
    inUse |= link.link.IsOpen() || link.link.Lost();  // an unplugged module has no data, which is not -1
    TakeReply(link);
    if (polling && link.link.IsOpen() && !link.inFlight) AskNext(link);
  }
  if (inUse) return;
  for (int closed = 0; closed < channelsPerModule; ++closed) {
    channels[closed].value.Copy(-1);
    channels[closed].link = nobody;
  }
}

void Modbus::Simulate() {
  links[0].patience.SetOneSecond(timer.interval());
  for (Countdown& module : modules) module.SetOneSecond(timer.interval());
  for (int index = 0; index < modbusChannels; ++index) {
    channels[index].value.Publish(10 * (index / channelsPerModule) + Noise() * 0.000033333);
    channels[index].link = 0;
  }
}

void Modbus::TakeReply(ModbusLink& link) {
  if (!link.inFlight) return link.link.Discard();
  link.received += link.link.Read();
  const std::vector<int32_t> values = link.inFlight->Values(link.received);
  const bool isAnswered = !values.empty() || link.inFlight->IsRefusedIn(link.received);
  if (!link.answerTime.RunsOut() && !isAnswered) return;
  link.inFlight.reset();
  if (values.empty()) {
    // One slave may die while the others keep the link alive.
    for (Channel& channel : channels) {
      if (channel.definition == link.asked && ++channel.misses > 1 && channel.patience.Left() == 0) Clear(channel);
    }
    return;
  }
  for (int index = link.asked; index < std::min<int>(link.asked + std::ssize(values), modbusChannels); ++index) {
    Channel& channel = channels[index];
    channel.raw = values[index - link.asked];
    channel.value.Publish(definitions[link.asked].scaling.Of(channel.raw));
    channel.link = link.index;
    channel.definition = link.asked;
    channel.misses = 0;
    channel.patience.SetOneSecond(timer.interval());
    modules[index / channelsPerModule].SetOneSecond(timer.interval());
  }
  // Who has not answered before tells nothing of the link, and one more may have fallen silent.
  link.patience.SetOneSecond(timer.interval());
  link.patience.Set(link.patience.Left() + (SilentDefinitions(link.index) + 1) * link.PeriodsToAnswer());
}

int Modbus::SilentDefinitions(int link) const {
  int silent = 0;
  for (int index = 0; index < modbusChannels; ++index) {
    const auto isItsValue = [index](const Channel& channel) { return channel.definition == index; };
    if (definitions[index].IsAskedOn(link) && std::ranges::none_of(channels, isItsValue)) ++silent;
  }
  return silent;
}

void Modbus::AskNext(ModbusLink& link) {
  for (int step = 1; step <= modbusChannels; ++step) {
    const int next = (link.asked + step) % modbusChannels;
    const ModbusChannelDef& definition = definitions[next];
    if (!definition.IsAskedOn(link.index)) continue;
    link.asked = next;
    link.inFlight = ModbusRequest{static_cast<uint8_t>(definition.slave),
                                  definition.function,
                                  definition.firstRegister,
                                  static_cast<uint16_t>(definition.registerCount),
                                  definition.valueSize,
                                  link.link.OnNetwork() ? std::optional(++transaction) : std::nullopt};
    link.answerTime.Set(link.PeriodsToAnswer());
    link.received.clear();
    link.link.Write(link.inFlight->Frame());
    return;
  }
}

void Modbus::ClearChannelsOf(int link) {
  for (Channel& channel : channels) {
    if (channel.link == link) Clear(channel);
  }
}

void Modbus::Clear(Channel& channel) {
  channel.value.Clear();
  channel.raw = 0;
  channel.link = channel.definition = nobody;
}

}  // namespace devicelib
