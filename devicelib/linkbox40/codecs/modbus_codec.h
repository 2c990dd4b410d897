#pragma once

#include "devicelib/linkbox40/codecs/bytes.h"

namespace devicelib {

// One request for registers, and what counts as its reply.
struct ModbusRequest {
  uint8_t unit = 0, function = 0;
  uint16_t first = 0, count = 0;
  int valueSize = 0;                    // bytes
  std::optional<uint16_t> transaction;  // on TCP only

  QByteArray Frame() const {
    const QByteArray body = BytesOf({unit, function, first >> 8, first, count >> 8, count});
    return transaction ? BytesOf({*transaction >> 8, *transaction, 0, 0, 0, 6}) + body : WithModbusCrc(body);
  }

  // The values in what has arrived since the request; none for a damaged, foreign or late reply, or an exception.
  std::vector<int32_t> Values(QByteArrayView received) const {
    constexpr int longestFrame = 256, headerSize = 6;
    if (!transaction) {
      if (received.size() > longestFrame || !EndsWithModbusCrc(received)) return {};
      return ValuesOfBody(received.chopped(2));
    }
    // Replies to earlier requests, whole or cut, may stand before it.
    const QByteArray start = Frame().first(4);
    for (qsizetype at = 0; (at = received.indexOf(start, at)) >= 0 && at + headerSize <= received.size(); ++at) {
      if (auto values = ValuesOfBody(received.sliced(at + headerSize)); !values.empty()) return values;
    }
    return {};
  }

  // Whether a module on TCP answers that it has no such registers.
  bool IsRefusedIn(QByteArrayView received) const {
    return transaction &&
           received.contains(BytesOf({*transaction >> 8, *transaction, 0, 0, 0, 3, unit, function | 0x80}));
  }

 private:
  std::vector<int32_t> ValuesOfBody(QByteArrayView body) const {
    if (body.size() < 3 || ByteAt(body, 0) != unit || ByteAt(body, 1) != function) return {};
    if (valueSize != 2 && valueSize != 4) return {};
    std::vector<int32_t> values;
    const qsizetype end = std::min<qsizetype>(3 + ByteAt(body, 2), body.size());
    for (qsizetype at = 3; at + valueSize <= end; at += valueSize) {
      values.push_back(valueSize == 2 ? HighFirst<uint16_t>(body, at) : HighFirst<int32_t>(body, at));
    }
    return values;
  }
};

}  // namespace devicelib
