/*
 * Speaks three protocols of exhaust gas analysers: it supplies the requests and commands, and
 * turns replies into readings with a ready flag and a status text. One protocol has framed replies
 * without a checksum, so its last plausible values are kept between calls; the other two are
 * checked by a sum and decoded afresh. Simulate sends stored replies through the same decoders.
 */
#include "devicelib/linkbox40/codecs/gas_codec.h"

namespace devicelib {

namespace {

struct GasDialect {
  int baud, periodMs;
  const char* request;
  std::array<const char*, 3> commands;  // by GasCommand
  const char* simulatedReply;
};

// Indexed by protocol, so the rows must keep the order of the protocol numbers.
constexpr GasDialect gasDialects[] = {
    {19200,
     200,
     "02 03 01 01 00 F9",
     {"02 02 07 01 F4", "02 02 07 00 F5", "02 02 02 00 FA"},
     "06 01 02 E0 55 40 01 00 01 00 00 00 01 00 01 00 01 00 00 74"},
    {9600, 500, "11", {"22", "22", "55"}, "28 1D FF FF F4 FF 00 00 00 00 00 00 00 00 C7 00 34 08 1D 01 00 01 A8 FA"},
    {9600,
     300,
     "02 01 40 BD",
     {"02 01 A5 58", "02 01 A5 58", ""},
     "06 40 18 00 00 00 00 00 00 00 18 00 00 00 4E 02 1B 03 BC 00 23 FF FC 00 00 00 00 42"},
};

constexpr int gasReady = 2;
constexpr char gasZeroing[] = " Zero in progress";

const char* FramedStatusText(int status) {
  // The order matters: 0xC0 also contains the bits 0x80 and 0x40, so it must be compared before
  // they are tested.
  if (status == gasReady) return " OK ";
  if (status == 0xC0) return " System Fault ";
  if (status & 0x80) return " Standby Moode ";
  if (status & 0x40) return " Startup Mode ";
  if (status & 0x10) return gasZeroing;
  if (status & 0x20) return "-- Zero Requested! --";
  return "";
}

QByteArray StatusBits(int word, int count) {
  // Keeps the lowest `count` bits with leading zeros: word 5 with count 11 ends in 00000000101.
  return "Stat: " + QByteArray::number(word & ((1 << count) - 1), 2).rightJustified(count, '0');
}

// Brettschneider's equation, for petrol; HC in ppm, the others in per cent.
double Lambda(double co, double co2, double o2, double hc) {
  // CO2 must not be 0, as CO is divided by it. The factor 0.0001 turns ppm into per cent, so 1000
  // ppm of HC add 8 * 0.1 = 0.8. With 15 % CO2 and nothing else the result is about 1.002.
  return (co2 + co / 2 + o2 + (1.51 / (co / co2 + 3.5) - 0.0088) * (co + co2)) / (1.42 * (co + co2 + 8 * 0.0001 * hc));
}

std::optional<GasReading> DecodeWordSum(QByteArrayView reply) {
  // The word at byte 22 complements the sum of the bytes before it: a sum of 0x0500 needs 0xFB00.
  if (reply.size() < 24 || (SumOf(reply.first(22)) + LowFirst<uint16_t>(reply, 22)) % 0x10000 != 0) return std::nullopt;
  const auto word = [&](int at) { return LowFirst<uint16_t>(reply, at); };
  const auto positive = [&](int at) { return std::max<int>(LowFirst<int16_t>(reply, at), 0); };
  return GasReading{
      {positive(6) * 0.01, word(8) * 0.1, word(16) * 0.01, positive(4), std::min(word(2) * 0.001, 9.999), word(10)},
      true,
      StatusBits(word(20), 11)};
}

std::optional<GasReading> DecodeByteSum(QByteArrayView reply) {
  // The checksum byte is part of the sum, so other bytes adding up to 0x1F4 need 0x0C to reach
  // 0x200. A stray byte at the end usually spoils it.
  if (reply.size() < 28 || reply.size() > 100 || reply[0] != 0x06 || SumOf(reply) % 0x100 != 0) return std::nullopt;
  const auto word = [&](int at) { return HighFirst<int16_t>(reply, at); };
  return GasReading{{word(7) * 0.01, word(5) * 0.01, word(11) * 0.01, word(9), word(15) * 0.001, word(21)},
                    true,
                    StatusBits(LowFirst<uint16_t>(reply, 3), 13)};
}

}  // namespace

int GasCodec::Baud() const {
  return gasDialects[protocol].baud;
}

int GasCodec::PeriodMs() const {
  return gasDialects[protocol].periodMs;
}

QByteArray GasCodec::Request() const {
  return QByteArray::fromHex(gasDialects[protocol].request);
}

QByteArray GasCodec::Command(int command) const {
  return command < GAS_STOP || command > GAS_ZERO ? "" : QByteArray::fromHex(gasDialects[protocol].commands[command]);
}

std::vector<GasReading> GasCodec::Feed(const QByteArray& bytes) {
  std::vector<GasReading> readings;
  // The framed protocol may get its bytes in pieces, since the finder keeps the rest. The others
  // need one whole reply in one call, from its first byte.
  if (protocol == GAS_FRAMED) {
    for (const QByteArray& frame : frames.Feed(bytes)) readings.push_back(DecodeFramed(frame));
  } else if (const auto reading = protocol == GAS_WORD_SUM ? DecodeWordSum(bytes) : DecodeByteSum(bytes)) {
    readings.push_back(*reading);
  }
  return readings;
}

GasReading GasCodec::Simulate() {
  const QByteArray reply = QByteArray::fromHex(gasDialects[protocol].simulatedReply);
  // Taking the front relies on the stored reply passing its decoder; one that fails would leave
  // the list empty.
  if (protocol != GAS_FRAMED) return Feed(reply).front();
  GasReading reading = DecodeFramed(reply);
  reading.statusText = gasZeroing;
  return reading;
}

// These frames have no checksum: a reading that no exhaust can have leaves the last one standing.
GasReading GasCodec::DecodeFramed(QByteArrayView frame) {
  const auto word = [&](int at) { return HighFirst<uint16_t>(frame, at); };
  const auto take = [this](GasChannel channel, double value, double highest) {
    if (value >= 0 && value <= highest) plausible[channel] = value;
  };
  // A word of 25000 would be 25 %, above the limit of 22, so the former CO value stays.
  take(GAS_CO, word(8) * 0.001, 22);
  take(GAS_CO2, word(6) * 0.01, 22);
  take(GAS_O2, word(14) * 0.01, 22);
  take(GAS_HC, HighFirst<int32_t>(frame, 10), 20000);
  plausible[GAS_NOX] = word(16) * 0.01;

  const int status = ByteAt(frame, 2);
  GasReading reading{plausible, status == gasReady, FramedStatusText(status)};
  const auto& gas = plausible;
  // CO, O2 and HC need only be present, and may be 0. CO2 must be above 0 for the division; an
  // empty optional fails that comparison too. Lambda goes into this reading alone, so an old one
  // is not carried over.
  if (gas[GAS_CO] && gas[GAS_CO2] > 0.0 && gas[GAS_O2] && gas[GAS_HC]) {
    reading.values[GAS_LAMBDA] = Lambda(*gas[GAS_CO], *gas[GAS_CO2], *gas[GAS_O2], *gas[GAS_HC]);
  }
  return reading;
}

}  // namespace devicelib
