#pragma once

#include <QByteArray>
#include <array>
#include <cstdint>
#include <vector>

namespace virtualbench {

// Raw values by channel key.
using RawChannels = std::array<uint16_t, 128>;

// The three ways in which units send a set of measured values.
QByteArray PlainFrame(const std::vector<int>& keys, const RawChannels& raw);    // the record of key 48 ends it
QByteArray CheckedFrame(const std::vector<int>& keys, const RawChannels& raw);  // between 0xFE and 0xFF, check byte
QByteArray BlockFrame(const RawChannels& raw);  // keys 24 to 31 and 48 to 111 in one block with a CRC

void AppendRecord(QByteArray& bytes, int key, uint16_t raw);
uint8_t Xor(QByteArrayView bytes);
uint16_t Crc(QByteArrayView bytes);

}  // namespace virtualbench
