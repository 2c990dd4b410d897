#include "engine/link/crc16.h"

namespace engine {

uint16_t Crc16::Update(QByteArrayView bytes) {
  for (const char byte : bytes) {
    if (form == Direct) {
      value ^= static_cast<uint16_t>(static_cast<uint8_t>(byte) << 8);
      for (int i = 0; i < 8; ++i) value = static_cast<uint16_t>(value & 0x8000 ? value << 1 ^ 0x1021 : value << 1);
    } else {
      value ^= static_cast<uint8_t>(byte);
      for (int i = 0; i < 8; ++i) value = value & 1 ? value >> 1 ^ 0x8408 : value >> 1;
    }
  }
  if (form == Reflected) {
    uint16_t reversed = 0;
    for (int i = 0; i < 16; ++i) reversed |= (value >> i & 1) << (15 - i);
    value = reversed;
  }
  return value;
}

}  // namespace engine
