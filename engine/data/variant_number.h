#pragma once

#include <QVariant>
#include <cmath>
#include <cstdint>

namespace engine {

// Numbers as the host passes them: of any numeric type, or as text. What is no number counts as 0.
inline float RealOf(const QVariant& value) {
  return value.toFloat();
}

// Halves go to the even neighbour. Fields of 16 or 8 bits take the low bits.
inline int32_t WholeOf(const QVariant& value) {
  const double number = std::nearbyint(value.toDouble());
  return std::abs(number) < 9e15 ? static_cast<int32_t>(static_cast<int64_t>(number)) : 0;
}

}  // namespace engine
