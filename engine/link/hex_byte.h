#pragma once

namespace engine {

// The value of two upper-case digits; 0 when one of them is no such digit.
constexpr int HexByte(int high, int low) {
  const auto digit = [](int c) { return c <= '9' ? c - '0' : c - 'A' + 10; };
  const auto valid = [](int c) { return c >= '0' && c <= 'F'; };
  return valid(high) && valid(low) ? digit(high) * 16 + digit(low) : 0;
}

}  // namespace engine
