#pragma once

#include <array>

#include "devicelib/linkbox40/codecs/bytes.h"
#include "devicelib/linkbox40/linkbox40.h"

namespace devicelib {

// Packets of the motor controller: 02, length, payload, its CRC with the high byte first, 03.
class MotorCodec {
 public:
  using Values = std::array<double, motorChannels>;  // by MotorChannel

  static QByteArray Command(int command, int value) {
    const int duty = value * 100;
    const QByteArray payload =
        command == MOTOR_DUTY ? BytesOf({command, duty >> 24, duty >> 16, duty >> 8, duty}) : BytesOf({command});
    const int crc = shared::xmodemCrc.Of(payload);
    return BytesOf({0x02, static_cast<int>(payload.size())}) + payload + BytesOf({crc >> 8, crc, 0x03});
  }

  std::vector<Values> Feed(const QByteArray& bytes) {
    std::vector<Values> readings;
    for (const QByteArray& packet : packets.Feed(bytes)) {
      const QByteArrayView fields = QByteArrayView(packet).sliced(3);
      const auto narrow = [&](int at) -> double { return HighFirst<int16_t>(fields, at); };
      const auto wide = [&](int at) -> double { return HighFirst<int32_t>(fields, at); };
      const double fault = static_cast<int8_t>(fields[52]);
      readings.push_back({fault, wide(22), narrow(2) / 10, wide(4) / 100, wide(8) / 100, narrow(20) / 10,
                          narrow(26) / 10, narrow(0) / 10, wide(28) / 10000, wide(53) / 1000000});
    }
    return readings;
  }

 private:
  static bool HoldsValues(QByteArrayView packet) {
    const QByteArrayView payload = packet.sliced(2).chopped(3);
    return payload[0] == MOTOR_VALUES &&
           shared::xmodemCrc.Of(payload) == HighFirst<uint16_t>(packet, packet.size() - 3);
  }

  FrameFinder packets{{.start = 0x02, .end = 0x03, .shortest = 59, .longest = 65, .overhead = 5, .sound = HoldsValues}};
};

}  // namespace devicelib
