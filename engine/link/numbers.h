#pragma once

#include <bit>
#include <cmath>
#include <cstdint>

namespace engine {

// Truncated toward zero; 0 for what no whole number can hold.
inline int64_t Whole(float value) {
  return std::abs(value) < 9e18f ? static_cast<int64_t>(value) : 0;
}

inline int16_t Whole16(float value) {
  return static_cast<int16_t>(Whole(value));
}
inline int32_t Whole32(float value) {
  return static_cast<int32_t>(Whole(value));
}

// The lowest bit of a live value marks it as new.
inline float Marked(float value) {
  return std::bit_cast<float>(std::bit_cast<uint32_t>(value) | 1U);
}
inline float Unmarked(float value) {
  return std::bit_cast<float>(std::bit_cast<uint32_t>(value) & ~1U);
}

}  // namespace engine
