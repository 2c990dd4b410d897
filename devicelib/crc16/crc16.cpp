/*
 * Keeps one set of CRC parameters for each width, shared by the whole process, so setting a
 * polynomial changes every later calculation of that width for all callers.
 */
#include "devicelib/crc16/crc16.h"

#include <span>

#include "shared/crc.h"

static shared::Crc<uint16_t> narrow{0xFFFF, 0x8408, true, true};
static shared::Crc<uint32_t> wide{0xFFFFFFFF, 0x8408, true, true};

static std::span<const uint8_t> Bytes(const uint8_t* data, int16_t length) {
  // A negative length counts as empty; cast to size_t it would become a huge size.
  return {data, length > 0 ? static_cast<size_t>(length) : 0};
}

int16_t CRC16_Set_Polynom(uint16_t init, uint16_t polynomial, int16_t reflect) {
  return CRC16_Set_Polynom2(init, polynomial, reflect, reflect);
}

int16_t CRC16_Set_Polynom2(uint16_t init, uint16_t polynomial, int16_t reflectIn, int16_t reflectOut) {
  narrow = {init, polynomial, reflectIn != 0, reflectOut != 0};
  return reflectOut;
}

int32_t CRC16_Calculate(const uint8_t* data, int16_t length) {
  // The result type is wider than the checksum, so -1 cannot be confused with 0 to 65535.
  return data ? narrow.Of(Bytes(data, length)) : -1;
}

int16_t CRC32_Set_Polynom(uint32_t init, uint32_t polynomial, int16_t reflectIn, int16_t reflectOut) {
  wide = {init, polynomial, reflectIn != 0, reflectOut != 0};
  return reflectOut;
}

uint32_t CRC32_Calculate(const uint8_t* data, int16_t length) {
  return data ? wide.Of(Bytes(data, length)) : UINT32_MAX;
}
