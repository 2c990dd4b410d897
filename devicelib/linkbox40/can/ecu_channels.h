#pragma once

#include "devicelib/linkbox40/driver.h"
#include "platform/buses.h"

namespace devicelib {

// Where a channel lies in which frame.
struct EcuDecodeRule {
  int32_t id = 0;
  uint8_t startByte = 0, size = 0, isSigned = 0, multiplexer = 0, startBit = 0, bitLength = 0, byteOrder = 0;
  ChannelScaling scaling;

  // Nothing when the frame is too short to hold the value.
  std::optional<int32_t> Extract(const platform::CanFrame& frame, bool highFirst) const;
};

// Some identifiers come every few milliseconds, others every few seconds or on a change. A channel counts as silent
// after three times the longest pause that it has lately made; after its first frame nobody knows that yet.
class ChannelPatience {
 public:
  void TakeValue() { all = left = std::clamp(std::max(3 * (all - left), all * 7 / 8), leastMs, mostMs); }
  bool RunsOut(int ms) {
    const bool runsOut = left > 0 && (left -= ms) <= 0;
    if (runsOut) *this = {};  // what comes back may be another vehicle
    return runsOut;
  }
  bool IsOver() const { return left <= 0; }

 private:
  // A second is what every other source gets. Nothing that is measured comes less than every ten seconds.
  static constexpr int leastMs = 1000, mostMs = 12000;
  int all = mostMs, left = 0;
};

// The channels that the host's rules take from the vehicle's frames, or ask of a CANopen node.
class EcuChannels : public Driver {
 public:
  int Status() const override { return status; }
  int Command(int setting, int value) override;
  FreshFlagFloat* Slot(int channel) override { return Entry(values, channel); }
  int32_t Raw(int channel) const override { return Entry(raw, channel) ? raw[channel] : 0; }
  int Timeout(int) const override { return 1; }
  void SetAttribute(int channel, int attribute, float value, void* text) override;
  float Attribute(int channel, int attribute, char* text) const override;

  bool Receiving() const { return receiving; }
  void ClearLaterRules();
  void Decode(const platform::CanFrame& frame);
  void Simulate();
  void Age(int periodMs);  // once a poll
  void Forget();

  // The CANopen request that is due; nothing at the end of a pass, after which they start anew.
  std::optional<platform::CanFrame> DueRequest();
  void RequestSent() { ++nextAsked; }
  std::optional<platform::CanFrame> ThrottleFrame();

 private:
  bool HighFirstIn(const EcuDecodeRule& rule) const;
  void DecodeCanOpen(const platform::CanFrame& frame);
  void Hear(int channel);

  std::array<EcuDecodeRule, ecuChannels> rules;
  std::array<FreshFlagFloat, ecuChannels> values;
  std::array<int32_t, ecuChannels> raw{};
  uint32_t lowestId = 0, highestId = 0;
  bool receiving = true, multiplexed = false, canOpen = false, asking = true, sendsThrottle = false;
  int byteOrder = ECU_HIGH_FIRST, node = 1, multiplexerByte = 1;
  int nextAsked = 0;
  std::array<ChannelPatience, ecuChannels> patience;
  ExtStatus status = DEV_CLOSED;
};

}  // namespace devicelib
