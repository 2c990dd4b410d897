/*
 * Reads one table against another by straight lines; an input of 0 or less after the first point
 * ends the table.
 */
#include "engine/link/controller_maps.h"

#include <algorithm>

namespace engine {

float ControllerMaps::Lookup(int inputs, int outputs, float input) const {
  const auto &x = maps[inputs], &y = maps[outputs];
  if (input < x[0]) return y[0];
  int i = 0;
  while (i + 1 < points && x[i + 1] > 0.000001f && input > x[i + 1]) ++i;
  if (i + 1 == points || x[i + 1] <= 0) return y[i];
  // The divisor is at least 1, so equal inputs cannot divide by zero.
  return y[i] + (input - x[i]) * (y[i + 1] - y[i]) / std::max(x[i + 1] - x[i], 1.f);
}

}  // namespace engine
