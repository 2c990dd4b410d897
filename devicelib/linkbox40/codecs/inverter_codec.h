#pragma once

#include "devicelib/linkbox40/codecs/bytes.h"
#include "devicelib/linkbox40/linkbox40.h"

// Frames of the fan inverter, both ways: address, function, length, that many bytes, the MODBUS CRC.
namespace devicelib {

constexpr int inverterAddress = 1;

inline QByteArray InverterRequest(int function, int value, int parameterData) {
  const QByteArray data = function == INVERTER_WRITE_PARAMETER ? BytesOf({value, parameterData >> 8, parameterData})
                          : function == INVERTER_FREQUENCY     ? BytesOf({value >> 8, value})
                                                               : BytesOf({value});
  return WithModbusCrc(BytesOf({inverterAddress, function, static_cast<int>(data.size())}) + data);
}

// The number in the reply to a reading function; it follows the index that was asked for.
inline std::optional<double> InverterReply(QByteArrayView reply, int function, int index) {
  if (reply.size() < 6 || reply.size() > 16 || reply[0] != inverterAddress || reply[1] != function) return std::nullopt;
  if (function == INVERTER_READ_PARAMETER && ByteAt(reply, 3) != static_cast<uint8_t>(index)) return std::nullopt;
  const int end = 3 + ByteAt(reply, 2);
  if (end + 2 > reply.size() || !EndsWithModbusCrc(reply.first(end + 2))) return std::nullopt;
  double number = 0;
  for (int at = 4; at < end; ++at) number = number * 256 + ByteAt(reply, at);
  return number;
}

}  // namespace devicelib
