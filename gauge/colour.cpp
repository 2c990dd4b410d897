/*
 * Does colour arithmetic on the three low bytes of a number, one channel at a time, so that none
 * carries into its neighbour. The top byte is dropped.
 */
#include "gauge/colour.h"

#include <algorithm>

namespace gauge {

QColor ToQColor(uint32_t colour) {
  return QColor(int(colour & 0xFF), int(colour >> 8 & 0xFF), int(colour >> 16 & 0xFF));
}

uint32_t ScaleColour(uint32_t colour, double factor) {
  // The blend clamps the factor, so above 1 nothing gets brighter.
  return BlendColour(0, colour, factor);
}

uint32_t DarkenColour(uint32_t colour, int amount) {
  uint32_t dark = 0;
  for (int shift = 0; shift <= 16; shift += 8) {
    dark |= uint32_t(std::max(int(colour >> shift & 0xFF) - amount, 0)) << shift;
  }
  return dark;
}

uint32_t BlendColour(uint32_t a, uint32_t b, double t) {
  t = std::clamp(t, 0.0, 1.0);
  uint32_t blend = 0;
  for (int shift = 0; shift <= 16; shift += 8) {
    // Signed, since a channel may fall: 200 to 100 at 0.25 gives 175.
    const int from = int(a >> shift & 0xFF), to = int(b >> shift & 0xFF);
    blend |= uint32_t(from + int(t * (to - from))) << shift;
  }
  return blend;
}

}  // namespace gauge
