/*
 * Gives the device tests their common ground: the names of the peers, a fixture with a held clock
 * and a fresh library per test, and short forms for reading and setting channels. Tests typically
 * send through a peer, call Pass and then look at the values.
 */
#pragma once

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <limits>
#include <random>

#include "devicelib/linkbox40/library.h"
#include "tests/support/instruments.h"

namespace devicelib {

using peers::CanPeer;
using peers::Hex;
using peers::SerialPeer;
using peers::TcpPeer;

// A library as it is after loading, and a clock that stands.
class Devices : public testing::Test {
 protected:
  ~Devices() override {
    // Closing comes first, while the clock member still stands; the object is then rebuilt in
    // place, so no rule or value reaches the next test.
    TheLibrary().CloseAll();
    std::destroy_at(&TheLibrary());
    std::construct_at(&TheLibrary());
  }

  static void Pass(double seconds) { platform::HeldClock::Run(seconds); }
  static float Value(int device, int channel = 0) { return COMM_Get_CH_Value(device, channel, nullptr); }
  static bool IsFresh(int device, int channel) {
    // The lowest bit of the stored float is the flag; it shifts the number by so little that
    // ExpectValues lets it pass.
    return std::bit_cast<uint32_t>(ChannelSlot(device, channel)->Load()) & 1;
  }
  static void Set(int device, int channel, std::initializer_list<std::pair<int, float>> attributes) {
    for (const auto& [attribute, value] : attributes) COMM_Set_CH_Attr(device, channel, attribute, value, nullptr);
  }
  static std::string StatusText(int device) {
    char text[statusTextSize] = {};
    const int length = COMM_Get_Status_txt(device, text);
    return {text, static_cast<size_t>(length)};
  }
  static void ExpectValues(int device, std::vector<double> values, int first = 0) {
    for (size_t i = 0; i < values.size(); ++i) {
      EXPECT_NEAR(Value(device, first + i), values[i], std::abs(values[i]) * 1e-6 + 1e-30) << "channel " << first + i;
    }
  }

  // Noise of every size, a flood of one byte, and the good message cut at every place.
  static QByteArrayList Nonsense(const QByteArray& good) {
    // The fixed seed gives the same noise in each run.
    std::mt19937 random(17);
    QByteArrayList pieces = {QByteArray(3000, good[0]), QByteArray(3000, '\xFF'), good.first(1) + QByteArray(300, '7')};
    for (int round = 0; round < 30; ++round) {
      QByteArray noise(1 + random() % (round < 25 ? 80 : 3000), 0);
      // About half of the bytes come from the good message, so that starts and lengths that look
      // real turn up in the noise.
      for (char& byte : noise) byte = random() % 2 ? good[random() % good.size()] : static_cast<char>(random());
      pieces += noise;
    }
    for (int size = 1; size < good.size(); ++size) pieces += good.first(size);
    return pieces;
  }

  platform::HeldClock clock;
};

}  // namespace devicelib
