#pragma once

#include <QString>
#include <algorithm>

// Numbers for the eye. Files and commands keep the sign of what rounds to nothing.
namespace platform {

inline QString WithoutMinusZero(const QString& number) {
  const auto isZero = [](QChar c) { return c == '0' || c == '.'; };
  return number.startsWith(u"-0") && std::all_of(number.begin() + 1, number.end(), isZero) ? number.mid(1) : number;
}

inline QString ShownNumber(double value, int decimals) {
  return WithoutMinusZero(QString::number(value, 'f', std::clamp(decimals, 0, 9)));
}

}  // namespace platform
