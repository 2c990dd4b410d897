#pragma once

#include <QColor>
#include <cstdint>

namespace gauge {

// Colours are 0x00BBGGRR.
QColor ToQColor(uint32_t colour);

uint32_t ScaleColour(uint32_t colour, double factor);
uint32_t DarkenColour(uint32_t colour, int amount);  // each channel, down to 0

// From a (t = 0) to b (t = 1).
uint32_t BlendColour(uint32_t a, uint32_t b, double t);

}  // namespace gauge
