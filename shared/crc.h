#pragma once

#include <cstdint>

namespace shared {

// A cyclic redundancy check as wide as `Word`, without a final XOR.
template <class Word>
struct Crc {
  Word initial;
  Word polynomial;  // in its reflected form when the input is reflected
  bool reflectIn;   // the lowest bit of each byte comes first
  bool reflectOut;

  template <class Bytes>
  constexpr Word Of(const Bytes& bytes) const {
    constexpr int bits = 8 * sizeof(Word);
    Word value = initial;
    for (const auto byte : bytes) {
      value ^= static_cast<Word>(Word{static_cast<std::uint8_t>(byte)} << (reflectIn ? 0 : bits - 8));
      for (int i = 0; i < 8; ++i) {
        const bool carry = (reflectIn ? value : value >> (bits - 1)) & 1;
        value = static_cast<Word>((reflectIn ? value >> 1 : value << 1) ^ (carry ? polynomial : 0));
      }
    }
    if (!reflectOut) return value;
    Word reversed = 0;
    for (int i = 0; i < bits; ++i) reversed |= static_cast<Word>((value >> i & 1) << (bits - 1 - i));
    return reversed;
  }
};

constexpr Crc<std::uint16_t> modbusCrc{0xFFFF, 0xA001, true, false};
constexpr Crc<std::uint16_t> xmodemCrc{0, 0x1021, false, false};

}  // namespace shared
