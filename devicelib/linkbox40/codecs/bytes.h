#pragma once

#include <QByteArray>
#include <QByteArrayList>
#include <QtEndian>
#include <algorithm>
#include <charconv>
#include <cmath>
#include <initializer_list>
#include <numeric>
#include <optional>
#include <utility>
#include <vector>

#include "shared/crc.h"

namespace devicelib {

// The lowest byte of each number.
inline QByteArray BytesOf(std::initializer_list<int> numbers) {
  QByteArray bytes;
  for (const int number : numbers) bytes += static_cast<char>(number);
  return bytes;
}

inline uint8_t ByteAt(QByteArrayView bytes, qsizetype at) {
  return static_cast<uint8_t>(bytes[at]);
}

template <class Number>
Number HighFirst(QByteArrayView bytes, qsizetype at) {
  return qFromBigEndian<Number>(bytes.sliced(at, sizeof(Number)).data());
}

template <class Number>
Number LowFirst(QByteArrayView bytes, qsizetype at) {
  return qFromLittleEndian<Number>(bytes.sliced(at, sizeof(Number)).data());
}

inline int SumOf(QByteArrayView bytes) {
  return std::accumulate(bytes.begin(), bytes.end(), 0, [](int sum, uint8_t byte) { return sum + byte; });
}

inline QByteArray WithModbusCrc(const QByteArray& frame) {
  const int crc = shared::modbusCrc.Of(frame);
  return frame + BytesOf({crc, crc >> 8});
}

inline bool EndsWithModbusCrc(QByteArrayView frame) {
  return frame.size() > 2 && shared::modbusCrc.Of(frame.chopped(2)) == LowFirst<uint16_t>(frame, frame.size() - 2);
}

// The decimal number that a text starts with, with a point in every locale.
inline std::optional<double> LeadingNumber(const QByteArray& text) {
  const QByteArray digits = text.trimmed();
  double number = 0;
  const auto result = std::from_chars(digits.begin() + digits.startsWith('+'), digits.end(), number);
  return result.ec == std::errc() && std::isfinite(number) ? std::optional(number) : std::nullopt;
}

// Finds frames of the form: start byte, length, ..., end byte. Every place is tried, so that a cut frame or noise never
// swallows the good frame after it.
class FrameFinder {
 public:
  struct Form {
    uint8_t start, end;
    int shortest, longest;  // of the length byte
    int overhead;           // bytes of a frame that its length does not count
    bool (*sound)(QByteArrayView frame) = nullptr;
  };
  explicit FrameFinder(const Form& form) : form(form) {}

  std::vector<QByteArray> Feed(const QByteArray& bytes) {
    pending += bytes;
    std::vector<QByteArray> frames;
    qsizetype used = 0;
    for (qsizetype at = 0; at + 1 < pending.size(); ++at) {
      if (at < used || ByteAt(pending, at) != form.start) continue;
      const int length = ByteAt(pending, at + 1), size = length + form.overhead;
      if (length < form.shortest || length > form.longest || at + size > pending.size()) continue;
      const QByteArrayView frame = QByteArrayView(pending).sliced(at, size);
      if (ByteAt(frame, size - 1) != form.end || (form.sound && !form.sound(frame))) continue;
      frames.push_back(frame.toByteArray());
      used = at + size;
    }
    pending.remove(0, std::max(used, pending.size() - form.longest - form.overhead));
    return frames;
  }

 private:
  Form form;
  QByteArray pending;
};

}  // namespace devicelib
