#pragma once

#include "devicelib/linkbox40/codecs/bytes.h"
#include "devicelib/linkbox40/linkbox40.h"

namespace devicelib {

// The power supply streams records of three bytes: a key, and a number with its low byte first.
class SupplyCodec {
 public:
  struct Record {
    int channel;
    double value;
  };

  static QByteArray Command(int command, int value) {
    return command == '&' ? "&" : BytesOf({command, value, value >> 8, command ^ value ^ value >> 8});
  }

  std::vector<Record> Feed(const QByteArray& bytes) {
    std::vector<Record> records;
    for (const char byte : bytes) {
      // Other keys above 0x80 have their two bytes too.
      const auto key = static_cast<uint8_t>(byte);
      if (record.isEmpty() && !ChannelOf(key) && key <= 0x80) continue;
      record += byte;
      if (record.size() < 3) continue;
      if (const auto channel = ChannelOf(ByteAt(record, 0))) {
        const bool inTenths = channel == SUPPLY_TARGET || channel == SUPPLY_CURRENT || channel == SUPPLY_PWM;
        records.push_back({*channel, LowFirst<uint16_t>(record, 1) * (inTenths ? 0.1 : 1)});
      }
      record.resize(0);
    }
    return records;
  }

 private:
  static std::optional<int> ChannelOf(uint8_t key) {
    if (key >= '0' && key <= '9') return key - '0';
    if (key == 0xF6) return SUPPLY_MAX_VOLTAGE;
    if (key == 0xE1) return SUPPLY_MAX_CURRENT;
    if (key == 0xC3) return SUPPLY_CAN_BASE;
    return std::nullopt;
  }

  QByteArray record;
};

}  // namespace devicelib
