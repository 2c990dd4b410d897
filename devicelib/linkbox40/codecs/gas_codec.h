#pragma once

#include <array>

#include "devicelib/linkbox40/codecs/bytes.h"
#include "devicelib/linkbox40/linkbox40.h"

namespace devicelib {

struct GasReading {
  std::array<std::optional<double>, gasChannels> values;  // by GasChannel; none where it has nothing plausible
  bool settled = true;                                    // not while the analyser warms up or zeroes
  QByteArray statusText;                                  // empty when the last one still holds
};

// The three protocols of exhaust-gas analysers.
class GasCodec {
 public:
  explicit GasCodec(GasProtocol protocol = GAS_FRAMED) : protocol(protocol) {}

  int Baud() const;
  int PeriodMs() const;
  QByteArray Request() const;
  QByteArray Command(int command) const;  // empty when the analyser has no such command

  std::vector<GasReading> Feed(const QByteArray& bytes);  // what has arrived since the last request
  GasReading Simulate();
  void Forget() { plausible = {}; }  // after a silence

 private:
  GasReading DecodeFramed(QByteArrayView frame);

  GasProtocol protocol;
  // The shortest frame that holds all readings, and the longest that fits 100 bytes.
  FrameFinder frames{{.start = 0x01, .end = 0x06, .shortest = 15, .longest = 96, .overhead = 4}};
  std::array<std::optional<double>, gasChannels> plausible;
};

}  // namespace devicelib
