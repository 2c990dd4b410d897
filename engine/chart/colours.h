#pragma once

#include <QColor>
#include <cstdint>

#include "platform/forms/colours.h"

namespace engine {

// Colours as the interface gives them: 0x00BBGGRR.
inline QColor ToColor(uint32_t colour) {
  return platform::Colour(static_cast<int>(colour));
}

inline uint32_t DarkerColour(uint32_t colour) {
  return colour >> 1 & 0x7F7F7F;
}
uint32_t LighterColour(uint32_t colour);
uint32_t ScaledColour(uint32_t colour, float factor);

// How bright a colour is, 0 to 255.
float Brightness(uint32_t colour);

// The colour for text: the same hue, as much darker or lighter as it takes to be read on the background.
uint32_t ReadableColour(uint32_t colour, uint32_t background);

}  // namespace engine
