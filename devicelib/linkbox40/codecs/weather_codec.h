#pragma once

#include "devicelib/linkbox40/codecs/bytes.h"

namespace devicelib {

struct WeatherLine {
  std::optional<double> temperature, humidity, pressure;
  bool stationFlag = false;
};

// "#22.12,082.28,025.4,078.60,083476,000001,0$" and a line end: humidity, temperature and pressure are the first, third
// and fifth field.
class WeatherCodec {
 public:
  static constexpr char request[] = "D";

  std::vector<WeatherLine> Feed(const QByteArray& bytes) {
    constexpr int longestLine = 100;
    std::vector<WeatherLine> lines;
    for (const char byte : bytes) {
      if (byte == '#') {
        line = "#";
      } else if (byte == '\r' || byte == '\n') {
        if (line.contains('$')) lines.push_back(Parse(std::exchange(line, {})));
      } else if (!line.isEmpty() && static_cast<uint8_t>(byte) >= '\n') {
        line += byte;
        if (line.size() > longestLine) line.clear();
      }
    }
    return lines;
  }

 private:
  static WeatherLine Parse(const QByteArray& line) {
    const QByteArrayList fields = line.mid(1).split(',');
    WeatherLine parsed{LeadingNumber(fields.value(2)), LeadingNumber(fields.value(0)), LeadingNumber(fields.value(4)),
                       fields.size() > 6 && !fields[6].trimmed().startsWith('0')};
    // A station sends 0 when it has no pressure.
    parsed.pressure = parsed.pressure > 0.0 ? std::optional(*parsed.pressure * 0.01) : std::nullopt;
    return parsed;
  }

  QByteArray line;  // from its "#" on
};

}  // namespace devicelib
