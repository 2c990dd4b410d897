/*
 * Holds settings, values and raw numbers for each analogue channel, but one countdown for each
 * module, so the channels of a silent module are cleared together. Settings outlive Forget, and
 * values outlive RestoreDefaults.
 */
#pragma once

#include "devicelib/linkbox40/driver.h"
#include "platform/buses.h"

namespace devicelib {

// Four modules of eight analogue inputs on the CAN bus; each frame carries half a module.
class AnalogChannels : public Driver {
 public:
  int Status() const override { return status; }
  FreshFlagFloat* Slot(int channel) override { return Entry(values, channel); }
  // For a channel out of range this answers 0 and leaves `fresh` unwritten.
  float Value(int channel, int16_t* fresh) override { return Slot(channel) ? values[channel].Take(fresh) : 0; }
  int32_t Raw(int channel) const override { return Entry(raw, channel) ? raw[channel] : 0; }
  int Timeout(int channel) const override;
  void SetAttribute(int channel, int attribute, float value, void*) override;
  float Attribute(int channel, int attribute, char*) const override;

  void RestoreDefaults() { inputs = {}; }
  void Decode(const platform::CanFrame& frame, int periodMs);
  void Simulate(int periodMs);
  void Age();  // once a poll
  void Forget();

 private:
  static constexpr int moduleCount = canAnalogChannels / channelsPerModule;
  struct Input {
    int16_t isSigned = 1;
    float scale = 0.001f, offset = 0;
  };
  void Forget(int module);

  std::array<Input, canAnalogChannels> inputs;
  std::array<FreshFlagFloat, canAnalogChannels> values;
  std::array<int32_t, canAnalogChannels> raw{};
  std::array<Countdown, moduleCount> modules;
  // Forget sets DEV_NO_DATA, decoded or simulated values set DEV_DATA. Nothing here returns to
  // DEV_CLOSED, so the owner must report closing itself.
  ExtStatus status = DEV_CLOSED;
};

}  // namespace devicelib
