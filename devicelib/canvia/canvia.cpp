/*
 * Plain C functions over one CAN socket that the whole process shares. Opening replaces the
 * socket; sending and receiving answer 0 while there is none or once it reports itself lost.
 */
#include "devicelib/canvia/canvia.h"

#include <algorithm>

#include "platform/buses.h"

// Closed at unloading, after all exit handlers: a library above may send its last frame in one of them.
static platform::CanSocket* bus = nullptr;

[[gnu::destructor]] static void CloseAtUnload() {
  Canvia_Close();
}

int16_t Canvia_Open(int16_t, int16_t kbit) {
  Canvia_Close();
  // The rate is checked against the list but not passed on. With 300, which is not listed, the
  // earlier socket is already closed and none replaces it.
  if (std::ranges::count(devicelib::canBitRates, kbit) > 0) bus = platform::CanSocket::Open().release();
  return Canvia_IsOpen();
}

int16_t Canvia_Close() {
  delete bus;
  bus = nullptr;
  return 1;
}

int16_t Canvia_IsOpen() {
  return bus && !bus->Lost();
}

int16_t Canvia_Send(uint32_t id, const uint8_t* data, int16_t, int16_t length) {
  if (!Canvia_IsOpen()) return 0;
  const auto frame = platform::CanFrame::Of(id, data, length);
  return frame && bus->Send(*frame);
}

int16_t Canvia_Receive(uint32_t* id, uint8_t* data, uint8_t*) {
  if (!Canvia_IsOpen() || !id || !data) return 0;
  const auto frame = bus->Receive();
  if (!frame) return 0;
  *id = frame->id;
  std::copy_n(frame->data.begin(), frame->length, data);
  return static_cast<int16_t>(frame->length);
}
