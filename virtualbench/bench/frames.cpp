#include "virtualbench/bench/frames.h"

#include "shared/channel_keys.h"

namespace virtualbench {

void AppendRecord(QByteArray& bytes, int key, uint16_t raw) {
  bytes.append(char(key)).append(char(raw & 255)).append(char(raw >> 8));
}

uint8_t Xor(QByteArrayView bytes) {
  uint8_t sum = 0;
  for (const char byte : bytes) sum ^= uint8_t(byte);
  return sum;
}

uint16_t Crc(QByteArrayView bytes) {
  uint16_t crc = 0;
  for (const char byte : bytes) {
    crc ^= uint8_t(byte) << 8;
    for (int bit = 0; bit < 8; ++bit) crc = crc & 0x8000 ? (crc << 1) ^ 0x1021 : crc << 1;
  }
  return crc;
}

QByteArray PlainFrame(const std::vector<int>& keys, const RawChannels& raw) {
  QByteArray frame;
  for (const int key : keys) {
    if (key != shared::CH_ROLLER_M) AppendRecord(frame, key, raw[key]);
  }
  AppendRecord(frame, shared::CH_ROLLER_M, raw[shared::CH_ROLLER_M]);
  return frame;
}

QByteArray CheckedFrame(const std::vector<int>& keys, const RawChannels& raw) {
  QByteArray frame("\xFE");
  for (const int key : keys) AppendRecord(frame, key, raw[key]);
  frame.append('\xFF');
  return frame.append(char(Xor(frame)));
}

QByteArray BlockFrame(const RawChannels& raw) {
  constexpr int first = shared::CH_INT1_LO, blocks = 9;
  QByteArray frame("\xFE");
  frame.append(char(blocks)).append(char(first));
  for (int key = first, left = blocks * 8; left > 0; --left) {
    frame.append(char(raw[key] & 255)).append(char(raw[key] >> 8));
    if (++key == 32) key = 48;
  }
  const uint16_t crc = Crc(frame);
  return frame.append(char(crc & 255)).append(char(crc >> 8)).append('\xFF');
}

}  // namespace virtualbench
