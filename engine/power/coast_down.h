#pragma once

namespace engine {

class DynoTest;

// Writes the losses of a run, as they were when the rollers coasted down. They need its power.
void MatchCoastDown(DynoTest& test);

}  // namespace engine
