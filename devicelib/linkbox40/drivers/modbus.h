#pragma once

#include "devicelib/linkbox40/codecs/modbus_codec.h"
#include "devicelib/linkbox40/device_link.h"
#include "devicelib/linkbox40/driver.h"

namespace devicelib {

struct ModbusChannelDef {
  int32_t slave = 0;  // 0: not in use
  uint16_t firstRegister = 0;
  int16_t valueSize = 0;
  int8_t registerCount = 0;
  uint8_t function = 0, link = 0;
  ChannelScaling scaling;

  bool IsAskedOn(int index) const { return slave != 0 && link == index; }
};

class Modbus;

// One of the five links, as a device of its own.
class ModbusLink : public Driver {
 public:
  ModbusLink(Modbus& bus, int index) : bus(bus), index(index) {}

  int Open(int port, int option) override;
  void Close() override;
  int Status() const override { return link.Status(index == 0 && patience.Left() == 0); }
  std::optional<QByteArray> StatusText() const override { return StatusWords(Status()); }
  void SetAddress(const QString& address, uint16_t port) { link.SetAddress(address, port); }

 private:
  friend class Modbus;
  int PeriodsToAnswer() const { return link.OnNetwork() ? 2 : 1; }  // a network may take longer there and back

  Modbus& bus;
  int index;
  DeviceLink link;
  Countdown patience;
  int asked = -1;  // the definition that was requested last
  std::optional<ModbusRequest> inFlight;
  Countdown answerTime;
  QByteArray received;  // since it was sent
};

// The definitions and values that all links share. Each tick reads one reply and sends one request on every link that
// waits for none. As a device it is the serial bus, link 0.
class Modbus : public Driver {
 public:
  int Open(int port, int option) override { return links[0].Open(port, option); }
  void Close() override { links[0].Close(); }
  int Status() const override { return links[0].Status(); }
  std::optional<QByteArray> StatusText() const override { return links[0].StatusText(); }
  int Command(int command, int value) override;
  FreshFlagFloat* Slot(int channel) override { return Entry(channels, channel) ? &channels[channel].value : nullptr; }
  int32_t Raw(int channel) const override { return Entry(channels, channel) ? channels[channel].raw : 0; }
  int Timeout(int channel) const override;
  void SetAttribute(int channel, int attribute, float value, void* text) override;

  int baud = 9600, periodMs = 100;  // for the next open
  std::array<ModbusLink, modbusLinks> links{{{*this, 0}, {*this, 1}, {*this, 2}, {*this, 3}, {*this, 4}}};
  platform::Timer timer{0, [this] { Tick(); }};

 private:
  friend class ModbusLink;
  static constexpr int nobody = -1;
  struct Channel {
    FreshFlagFloat value;
    int32_t raw = 0;
    int link = nobody, definition = nobody;  // whose reply filled it
    int misses = 0;                          // requests since then that got no answer
    Countdown patience;
  };

  bool OpenLink(ModbusLink& link, int port, DeviceLink::Connecting connecting);
  void Tick();
  void Simulate();
  void TakeReply(ModbusLink& link);
  int SilentDefinitions(int link) const;  // those without a value
  void AskNext(ModbusLink& link);
  void ClearChannelsOf(int link);
  static void Clear(Channel& channel);

  std::array<ModbusChannelDef, modbusChannels> definitions;
  std::array<Channel, modbusChannels> channels;
  std::array<Countdown, modbusChannels / channelsPerModule> modules;
  bool polling = false;
  uint16_t transaction = 0;
};

}  // namespace devicelib
