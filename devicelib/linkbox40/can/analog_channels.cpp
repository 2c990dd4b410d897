/*
 * Turns CAN frames into scaled analogue values. Decode and Simulate publish values and restart a
 * countdown for each module they serve; Age lets the countdowns run and clears the channels of a
 * module that has gone silent. Raw numbers are kept beside the values, before scale and offset.
 */
#include "devicelib/linkbox40/can/analog_channels.h"

#include <QtEndian>

namespace devicelib {

int AnalogChannels::Timeout(int channel) const {
  return Entry(values, channel) ? modules[channel / channelsPerModule].Left() : 0;
}

void AnalogChannels::SetAttribute(int channel, int attribute, float value, void*) {
  Input* input = Entry(inputs, channel);
  if (!input) return;
  if (attribute == ATTR_SIGNED) input->isSigned = static_cast<int16_t>(Truncated(value));
  if (attribute == ATTR_SCALE) input->scale = value;
  if (attribute == ATTR_OFFSET) input->offset = value;
}

float AnalogChannels::Attribute(int channel, int attribute, char*) const {
  const Input* input = Entry(inputs, channel);
  if (!input) return 0;
  if (attribute == ATTR_SIGNED) return input->isSigned;
  return attribute == ATTR_SCALE ? input->scale : attribute == ATTR_OFFSET ? input->offset : 0;
}

void AnalogChannels::Decode(const platform::CanFrame& frame, int periodMs) {
  constexpr uint16_t noReading = 0x8000;
  const int module = static_cast<int>(frame.id & 0xF) - 1;
  // The mask leaves bits 8 and 9 and the low four bits open. 0x18FFDDC2 passes as module 1, and
  // its bit 8 picks the upper half, so its first channel is 8 + 4 = 12. Low bits of 0 give module
  // -1, which Entry has to turn down.
  if ((frame.id & 0xFFFFFCF0) != 0x18FFDCC0 || !Entry(modules, module) || frame.length < 2) return;
  const int first = module * channelsPerModule + (frame.id & 0x100 ? 4 : 0);
  for (int i = 0; i < frame.length / 2; ++i) {
    const Input& input = inputs[first + i];
    const auto bits = qFromLittleEndian<uint16_t>(&frame.data[2 * i]);
    raw[first + i] = input.isSigned ? static_cast<int16_t>(bits) : bits;
    // The raw number still shows the marker: -32768 on a signed channel, 32768 on an unsigned one.
    if (bits == noReading) {
      values[first + i].Store(0);
    } else {
      // With the default scale of 0.001 and no offset, a raw 5000 becomes 0.005.
      values[first + i].Publish(raw[first + i] * 0.001 * input.scale + input.offset);
    }
  }
  modules[module].SetOneSecond(periodMs);
  status = DEV_DATA;
}

void AnalogChannels::Simulate(int periodMs) {
  for (Countdown& module : modules) module.SetOneSecond(periodMs);
  for (int channel = 0; channel < canAnalogChannels; ++channel) {
    // Each channel gets a recognisable level: channel 10 is the third of module 1 and shows about
    // 12.
    const double level = Noise() * 0.0000033333 + 10 * (channel / channelsPerModule) + channel % channelsPerModule;
    values[channel].Publish(inputs[channel].offset + level * inputs[channel].scale);
  }
  status = DEV_DATA;
}

void AnalogChannels::Age() {
  for (int module = 0; module < moduleCount; ++module) {
    if (modules[module].RunsOut()) Forget(module);
  }
}

void AnalogChannels::Forget() {
  for (int module = 0; module < moduleCount; ++module) Forget(module);
}

void AnalogChannels::Forget(int module) {
  modules[module].Set(0);
  for (int channel = module * channelsPerModule; channel < (module + 1) * channelsPerModule; ++channel) {
    values[channel].Clear();
    raw[channel] = 0;
  }
  status = DEV_NO_DATA;
}

}  // namespace devicelib
