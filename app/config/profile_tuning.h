#pragma once

namespace app {

// For a PC that meets its first unit: where the selected profile has only the default of a controller gain or limit,
// it takes and stores the value in the parameter frame that has just come.
void LearnTuningFromUnit();

}  // namespace app
