/*
 * Works on colours packed as 0x00BBGGRR, byte by byte, for the charts. The changes go through
 * ChangeBytes, which rounds down and drops the top byte. ReadableColour repeats such a change
 * until Contrast is high enough.
 */
#include "engine/chart/colours.h"

#include <algorithm>
#include <cmath>

namespace engine {

namespace {

template <class Change>
uint32_t ChangeBytes(uint32_t colour, Change change) {
  uint32_t result = 0;
  for (int shift = 0; shift < 24; shift += 8) {
    const int value = static_cast<int>(change(static_cast<float>(colour >> shift & 255)));
    // Clamped, else a byte above 255 would spill into its neighbour: 200 * 1.5 is 300 and becomes
    // 255.
    result |= static_cast<uint32_t>(std::clamp(value, 0, 255)) << shift;
  }
  return result;
}

// As seen by the eye, 0 to 1.
double Luminance(uint32_t colour) {
  const auto linear = [](uint32_t byte) {
    const double value = (byte & 255) / 255.0;
    return value <= 0.04045 ? value / 12.92 : std::pow((value + 0.055) / 1.055, 2.4);
  };
  return 0.2126 * linear(colour) + 0.7152 * linear(colour >> 8) + 0.0722 * linear(colour >> 16);
}

double Contrast(uint32_t one, uint32_t other) {
  const double a = Luminance(one) + 0.05, b = Luminance(other) + 0.05;
  return std::max(a, b) / std::min(a, b);
}

}  // namespace

uint32_t LighterColour(uint32_t colour) {
  return ChangeBytes(colour, [](float byte) { return byte + (255 - byte) * 0.7f; });
}

uint32_t ScaledColour(uint32_t colour, float factor) {
  return ChangeBytes(colour, [factor](float byte) { return byte * factor; });
}

float Brightness(uint32_t colour) {
  return 0.25f * (colour >> 16 & 255) + 0.4f * (colour >> 8 & 255) + 0.35f * (colour & 255);
}

uint32_t ReadableColour(uint32_t colour, uint32_t background) {
  constexpr double enough = 3.5;
  // At about 0.18 black and white contrast equally with the background.
  const bool darken = Luminance(background) > 0.18;
  uint32_t readable = colour & 0xFFFFFF;
  for (int step = 0; step < 20 && Contrast(readable, background) < enough; ++step) {
    // The extra 1 keeps a light byte moving despite rounding down: 250 gives 251, without it 250
    // again.
    readable =
        ChangeBytes(readable, [darken](float byte) { return darken ? byte * 0.9f : byte + (255 - byte) * 0.1f + 1; });
  }
  return readable;
}

}  // namespace engine
