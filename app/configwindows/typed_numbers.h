#pragma once

#include <QString>
#include <cmath>
#include <cstdint>
#include <optional>

// For what goes to the unit: a text is a number as a whole, or it is none.
namespace app {

inline std::optional<double> TypedNumber(QString text) {
  bool isNumber = false;
  const double value = text.replace(',', '.').toDouble(&isNumber);
  return isNumber && std::isfinite(value) ? std::optional(value) : std::nullopt;
}

inline std::optional<uint32_t> TypedHex(const QString& text) {  // with or without "0x"
  bool isNumber = false;
  const uint32_t value = text.toUInt(&isNumber, 16);
  return isNumber ? std::optional(value) : std::nullopt;
}

}  // namespace app
