#pragma once

#include "engine/link/gear_ratio.h"

namespace engine {

class DynoTest;

// How engine and rollers went together in a recorded run, up to where the rollers were last about as fast as ever.
struct RunGears {
  GearReader samples;   // from the first one on
  bool isLate = false;  // the engine speeds come from the vehicle's diagnostics
};
RunGears ReadGears(const DynoTest& run);

}  // namespace engine
