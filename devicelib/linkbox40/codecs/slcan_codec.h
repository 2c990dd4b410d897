#pragma once

#include <cctype>

#include "devicelib/canvia/canvia.h"
#include "devicelib/linkbox40/codecs/bytes.h"
#include "platform/buses.h"

namespace devicelib {

// CAN frames as lines of text: "t" and 3 digits of identifier or "T" and 8, the length, the data in hexadecimal,
// perhaps 4 digits of time, CR.
class SlcanCodec {
 public:
  static constexpr char closing[] = "C\r";

  // Empty for a rate that is not listed. An adapter takes a rate only while it is closed.
  static QByteArray Opening(int kbit) {
    constexpr int firstRateCode = 3;
    const auto rate = std::ranges::find(canBitRates, kbit);
    if (rate == canBitRates.end()) return {};
    return closing + ("S" + QByteArray::number(firstRateCode + (rate - canBitRates.begin()))) + "\rO\r";
  }

  static QByteArray Line(const platform::CanFrame& frame) {
    const QByteArray id = QByteArray::number(frame.id, 16).rightJustified(frame.extended ? 8 : 3, '0');
    const QByteArray data = QByteArrayView(frame.data.data(), frame.length).toByteArray().toHex();
    return (frame.extended ? "T" : "t") + (id + QByteArray::number(frame.length) + data).toUpper() + "\r";
  }

  // The frames that carry data; acknowledgements and all else are passed over.
  std::vector<platform::CanFrame> Feed(const QByteArray& bytes) {
    constexpr int longestLine = 30;
    std::vector<platform::CanFrame> frames;
    for (const char byte : bytes) {
      if (byte == 't' || byte == 'T') {
        line = QByteArray(1, byte);
      } else if (std::isxdigit(static_cast<uint8_t>(byte)) && !line.isEmpty() && line.size() < longestLine) {
        line += byte;
      } else if (!line.isEmpty()) {
        if (const auto frame = byte == '\r' ? Parse(line) : std::nullopt) frames.push_back(*frame);
        line.clear();
      }
    }
    return frames;
  }

 private:
  static std::optional<platform::CanFrame> Parse(const QByteArray& line) {
    const bool extended = line[0] == 'T';
    const int digits = extended ? 8 : 3;
    if (line.size() < digits + 2) return std::nullopt;
    const int length = line[digits + 1] - '0';
    const qsizetype rest = line.size() - digits - 2 - 2 * length;
    if (length == 0 || (rest != 0 && rest != 4)) return std::nullopt;
    const QByteArray data = QByteArray::fromHex(line.mid(digits + 2, 2 * length));
    auto frame = platform::CanFrame::Of(line.mid(1, digits).toUInt(nullptr, 16),
                                        reinterpret_cast<const uint8_t*>(data.constData()), length);
    if (!frame || (frame->extended && !extended)) return std::nullopt;
    frame->extended = extended;
    return frame;
  }

  QByteArray line;
};

}  // namespace devicelib
