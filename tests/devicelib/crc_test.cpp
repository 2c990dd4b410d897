/*
 * Compares the CRC functions with known check values for the digits 1 to 9; the library keeps the
 * chosen polynomial, so a Set counts for the Calculate calls after it.
 */
#include <gtest/gtest.h>

#include "devicelib/crc16/crc16.h"

namespace {

const uint8_t checkDigits[] = "123456789";

TEST(CrcLibrary, GivesTheCheckValuesOfTheKnownVariants) {
  EXPECT_EQ(CRC16_Calculate(checkDigits, 9), 0x89F6);
  EXPECT_EQ(CRC16_Calculate(checkDigits, 0), 0xFFFF);
  // A length below 0 counts as 0 and leaves the start value.
  EXPECT_EQ(CRC16_Calculate(checkDigits, -3), 0xFFFF);
  EXPECT_EQ(CRC16_Calculate(nullptr, 5), -1);
  EXPECT_EQ(CRC32_Calculate(checkDigits, 9), 0x78380000u);
  EXPECT_EQ(CRC32_Calculate(nullptr, 9), 0xFFFFFFFFu);

  const struct {
    uint16_t init, polynomial;
    int16_t reflectIn;
    int check;
  } variants[] = {
      {0xFFFF, 0xA001, 1, 0x4B37}, {0, 0x1021, 0, 0x31C3}, {0xFFFF, 0x1021, 0, 0x29B1}, {0, 0x8408, 1, 0x2189}};
  for (const auto& variant : variants) {
    EXPECT_EQ(CRC16_Set_Polynom2(variant.init, variant.polynomial, variant.reflectIn, 0), 0);
    EXPECT_EQ(CRC16_Calculate(checkDigits, 9), variant.check);
  }
  EXPECT_EQ(CRC16_Set_Polynom(0xFFFF, 0xA001, 1), 1);
  // ECD2 is 4B37 with its 16 bits in reverse order.
  EXPECT_EQ(CRC16_Calculate(checkDigits, 9), 0xECD2) << "the result is reflected too";

  CRC32_Set_Polynom(0xFFFFFFFF, 0xEDB88320, 1, 0);
  // The library leaves out the final inversion of this variant, so the caller does it.
  EXPECT_EQ(~CRC32_Calculate(checkDigits, 9), 0xCBF43926u);
  CRC32_Set_Polynom(0xFFFFFFFF, 0x04C11DB7, 0, 0);
  EXPECT_EQ(CRC32_Calculate(checkDigits, 9), 0x0376E6E7u);
}

}  // namespace
