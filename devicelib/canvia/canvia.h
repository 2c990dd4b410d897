#pragma once

#include <array>
#include <cstdint>

// Canvia: single frames on the first CAN interface of this computer. Nothing here waits.
extern "C" {

// 1 when opened; 0 without an interface that is up, and for a bit rate that is not among devicelib::canBitRates. The
// interface keeps the rate that the system gave it.
int16_t Canvia_Open(int16_t ignored, int16_t kbit);
int16_t Canvia_Close();   // always 1
int16_t Canvia_IsOpen();  // 0 also once a send or receive has found the adapter gone

// 1 when the interface took the frame of 0 to 8 bytes. An identifier above 0x7FF makes it an extended frame.
int16_t Canvia_Send(uint32_t id, const uint8_t* data, int16_t ignored, int16_t length);

// The length of the next frame of either format that carries data, 0 when none waits. `data` has room for 8 bytes.
int16_t Canvia_Receive(uint32_t* id, uint8_t* data, uint8_t* ignored);
}

namespace devicelib {

constexpr std::array<int, 6> canBitRates = {100, 125, 250, 500, 800, 1000};  // kbit/s

}  // namespace devicelib
