/*
 * Converts one byte to one UTF-16 unit and back, so both sides have the same length; the table is
 * read by index in FromBytes and searched in ToBytes.
 */
#include "platform/text.h"

#include <array>

namespace platform {

// The characters of bytes 0x80 to 0x9F; all others are their own number.
static constexpr std::array<char16_t, 32> upper = {0x20AC, 0x0081, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021,
                                                   0x02C6, 0x2030, 0x0160, 0x2039, 0x0152, 0x008D, 0x017D, 0x008F,
                                                   0x0090, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013, 0x2014,
                                                   0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x009D, 0x017E, 0x0178};

QString FromBytes(QByteArrayView bytes) {
  QString text(bytes.size(), Qt::Uninitialized);
  QChar* out = text.data();
  for (const char c : bytes) {
    // Where char is signed, a byte from 0x80 on would be negative and miss the table.
    const auto byte = static_cast<unsigned char>(c);
    *out++ = QChar(byte >= 0x80 && byte < 0xA0 ? upper[byte - 0x80] : char16_t(byte));
  }
  return text;
}

QByteArray ToBytes(QStringView text) {
  QByteArray bytes(text.size(), Qt::Uninitialized);
  char* out = bytes.data();
  for (const QChar c : text) {
    const char16_t code = c.unicode();
    char byte = '?';
    if (code < 0x80 || (code >= 0xA0 && code < 0x100)) {
      byte = static_cast<char>(code);
    } else {
      for (size_t i = 0; i < upper.size(); ++i) {
        // The euro sign, 0x20AC, is found at index 0 and gives 0x80.
        if (upper[i] == code) byte = static_cast<char>(0x80 + i);
      }
    }
    *out++ = byte;
  }
  return bytes;
}

}  // namespace platform
