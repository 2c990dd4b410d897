#pragma once

namespace engine {

class DynoTest;

// Writes the losses of each sample of a run: the power that friction took at the same speed while the rollers coasted
// down. The power of the run has to be calculated before.
void MatchCoastDown(DynoTest& test);

}  // namespace engine
