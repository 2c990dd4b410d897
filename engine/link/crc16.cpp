/*
 * Runs bytes through one of two 16-bit checksums, keeping the register between calls.
 */
#include "engine/link/crc16.h"

#include "shared/crc.h"

namespace engine {

uint16_t Crc16::Update(QByteArrayView bytes) {
  using Check = shared::Crc<uint16_t>;
  value = (form == Direct ? Check{value, 0x1021, false, false} : Check{value, 0x8408, true, true}).Of(bytes);
  return value;
}

}  // namespace engine
