#pragma once

#include <QByteArray>
#include <QString>
#include <array>
#include <cstdint>

namespace engine {

class UnitTransport;

// The unit's own settings (CONFIG_ID): network, serial number, and what it reads from and writes to its CAN buses.
class UnitSettings {
 public:
  explicit UnitSettings(UnitTransport& transport) : transport(transport) {}

  int16_t Enquire(int item);
  int16_t Send(int item, const QString& value);
  static QString ReplyText(const QByteArray& reply);

  // Channel definitions; channel -1 stands for the settings of the two buses. A definition is kept in any case and sent
  // when the unit takes commands.
  int16_t SetCanData(int channel, int field, int32_t value, bool sends);
  int32_t GetCanData(int channel, int field) const;

  int16_t SendCanFrame(uint32_t identifier, const QByteArray& data);

 private:
  // As it travels.
  struct CanChannel {
    uint32_t identifier = 0;
    uint8_t flags = 0;  // enabled, position (3 bits), size (2), big-endian, shift
    uint8_t scale = 0;  // 4 bits
  };

  int16_t SendMessage(QByteArray message);

  UnitTransport& transport;
  std::array<uint16_t, 2> buses{250, 250};
  std::array<CanChannel, 32> channels{{{0, 1, 0}, {0, 1, 0}, {0, 1, 0}, {0, 1, 0}}};
};

}  // namespace engine
