#include "engine/link/unit_settings.h"

#include <QRegularExpression>
#include <QStringList>
#include <QtEndian>

#include "engine/link/unit_transport.h"
#include "shared/config_exchange.h"

using namespace shared;

namespace engine {

namespace {

constexpr char setting = '(', enquiry = ')';
constexpr int busItem = '_', channelItem = 96;
constexpr int lastAuthentication = CFG_AUTHEN + 15;
constexpr int alwaysEnabled = 4;  // channels

void Append(QByteArray& bytes, uint32_t value, int count) {
  for (int i = 0; i < count; ++i) bytes.append(static_cast<char>(value >> 8 * i));
}

uint16_t Word(const QByteArray& bytes, int at) {
  return qFromLittleEndian<uint16_t>(bytes.constData() + at);
}

// Of the two digits at the start of a text, 0 without them.
uint8_t LeadingHexByte(const QString& text) {
  static const QRegularExpression digits("^[0-9A-Fa-f]{2}");
  return static_cast<uint8_t>(digits.match(text).captured().toUInt(nullptr, 16));
}

// One byte per part; missing ones are 0.
template <typename Read>
QByteArray Parts(const QString& text, char separator, int count, Read read) {
  const QStringList parts = text.split(separator);
  QByteArray bytes(count, 0);
  for (int i = 0; i < std::min<int>(count, parts.size()); ++i) bytes[i] = static_cast<char>(read(parts[i]));
  return bytes;
}

// The number at the start of a text, 0 without one.
int LeadingNumber(const QString& text) {
  return static_cast<int>(std::strtol(text.toLatin1(), nullptr, 10));
}

uint8_t Replaced(uint8_t flags, int bit, int bits, int32_t value) {
  const int mask = ((1 << bits) - 1) << bit;
  return static_cast<uint8_t>((flags & ~mask) | (value << bit & mask));
}

}  // namespace

int16_t UnitSettings::SendMessage(QByteArray message) {
  char check = 0;
  for (const char byte : message) check ^= byte;
  message.append(check);
  return transport.Write(message, static_cast<int16_t>(message.size()));
}

int16_t UnitSettings::Enquire(int item) {
  return SendMessage({QByteArray(1, enquiry) + static_cast<char>(item)});
}

int16_t UnitSettings::Send(int item, const QString& value) {
  QByteArray message{QByteArray(1, setting) + static_cast<char>(item)};
  if (item == CFG_DHCP || item == CFG_PORT) {
    Append(message, static_cast<uint32_t>(LeadingNumber(value)), item);
  } else if (item == CFG_IP) {
    message += Parts(value, '.', 4, LeadingNumber);
  } else if (item == CFG_MAC || (item >= CFG_AUTHEN && item <= lastAuthentication)) {
    message += Parts(value, '-', item == CFG_MAC ? 6 : 10, LeadingHexByte);
  } else {
    return 0;
  }
  return SendMessage(message);
}

// A reply is '(', item, payload, check.
QString UnitSettings::ReplyText(const QByteArray& reply) {
  const int item = static_cast<int8_t>(reply[1]);
  const QByteArray payload = reply.mid(2, reply.size() - 3);
  if (item == CFG_DHCP) return QString::number(static_cast<uint8_t>(payload[0]));
  if (item == CFG_PORT) return QString::number(Word(payload, 0));
  if (item == CFG_IP) {
    QStringList parts;
    for (const char byte : payload) parts += QString::number(static_cast<uint8_t>(byte));
    return parts.join('.');
  }
  if (item == CFG_MAC || (item >= CFG_AUTHEN && item <= CFG_BRAKE_TABLE_CMD)) {
    return QString::fromLatin1(payload.toHex('-').toUpper());
  }
  if (item == busItem) return QString("%1|%2").arg(Word(payload, 0)).arg(Word(payload, 2));
  if (item >= channelItem) {
    return QString::asprintf("C%02X : %08X|%04X", item - channelItem, qFromLittleEndian<uint32_t>(payload.constData()),
                             Word(payload, 4));
  }
  return {};
}

int16_t UnitSettings::SetCanData(int channel, int field, int32_t value, bool sends) {
  QByteArray message(1, setting);
  if (channel == -1) {
    buses[field == 0 ? 0 : 1] = static_cast<uint16_t>(value);
    message.append(busItem);
    Append(message, buses[0], 2);
    Append(message, buses[1], 2);
    Append(message, 0, 2);
    return sends ? SendMessage(message) : int16_t{0};
  }
  if (channel < 0 || channel >= static_cast<int>(channels.size())) return 0;
  CanChannel& definition = channels[channel];
  switch (field) {
    case CAN_Word:
      definition.flags = static_cast<uint8_t>(value);
      definition.scale = static_cast<uint8_t>(value >> 8);
      break;
    case CAN_ID:
      definition.identifier = static_cast<uint32_t>(value);
      break;
    case CAN_Ch_Enabled:
      definition.flags = Replaced(definition.flags, 0, 1, value);
      break;
    case CAN_Data_Position:
      definition.flags = Replaced(definition.flags, 1, 3, value);
      break;
    case CAN_DataSize:
      definition.flags = Replaced(definition.flags, 4, 2, value);
      break;
    case CAN_BigEndian:
      definition.flags = Replaced(definition.flags, 6, 1, value);
      break;
    case CAN_Shift:
      definition.flags = Replaced(definition.flags, 7, 1, value);
      break;
    case CAN_Scale:
      definition.scale = Replaced(definition.scale, 0, 4, value);
      break;
  }
  if (channel < alwaysEnabled) definition.flags |= 1;
  message.append(static_cast<char>(channelItem + channel));
  Append(message, definition.identifier, 4);
  Append(message, definition.flags, 1);
  Append(message, definition.scale, 1);
  return sends ? SendMessage(message) : int16_t{0};
}

int32_t UnitSettings::GetCanData(int channel, int field) const {
  if (channel == -1) return field == 0 || field == 1 ? buses[field] : 0;
  if (channel < 0 || channel >= static_cast<int>(channels.size())) return 0;
  const CanChannel& definition = channels[channel];
  switch (field) {
    case CAN_Word:
      return definition.flags | definition.scale << 8;
    case CAN_ID:
      return static_cast<int32_t>(definition.identifier);
    case CAN_Ch_Enabled:
      return definition.flags & 1;
    case CAN_Data_Position:
      return definition.flags >> 1 & 7;
    case CAN_DataSize:
      return definition.flags >> 4 & 3;
    case CAN_BigEndian:
      return definition.flags >> 6 & 1;
    case CAN_Shift:
      return definition.flags >> 7;
    case CAN_Scale:
      return definition.scale & 15;
    default:
      return 0;
  }
}

int16_t UnitSettings::SendCanFrame(uint32_t identifier, const QByteArray& data) {
  QByteArray message(1, setting);
  message.append(static_cast<char>(CFG_CAN_TX_CMD + data.size()));
  Append(message, identifier, 4);
  return SendMessage(message + data);
}

}  // namespace engine
