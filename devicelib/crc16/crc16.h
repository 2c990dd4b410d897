#pragma once

#include <cstdint>

// CRC16: checks of 16 and 32 bits, without a final XOR. There is one set of parameters for each width in the process;
// with reflected input the polynomial is given reflected.
extern "C" {

// At first 0xFFFF, 0x8408, reflected both ways. Both answer their last argument.
int16_t CRC16_Set_Polynom(uint16_t init, uint16_t polynomial, int16_t reflect);
int16_t CRC16_Set_Polynom2(uint16_t init, uint16_t polynomial, int16_t reflectIn, int16_t reflectOut);
int32_t CRC16_Calculate(const uint8_t* data, int16_t length);  // -1 without data

// At first 0xFFFFFFFF, 0x8408, reflected both ways.
int16_t CRC32_Set_Polynom(uint32_t init, uint32_t polynomial, int16_t reflectIn, int16_t reflectOut);
uint32_t CRC32_Calculate(const uint8_t* data, int16_t length);  // all bits set without data
}
