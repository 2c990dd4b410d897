#pragma once

#include <cstdint>
#include <vector>

namespace engine {

class ChannelSeries;
class DynoTest;
class RollerPowerCalc;

// Where the vehicle no longer drives the rollers. A brake can make them slower long before that, so that the fastest
// sample is not always the last one under power. `rollers` are those that are measured.
int32_t CoastDownStart(const DynoTest& test, const std::vector<RollerPowerCalc*>& rollers);

// Writes the losses up to the coast-down of a run whose speed did not rise towards its end: by speed alone.
bool RisesToItsEnd(const DynoTest& test);
void MatchLossesBySpeed(DynoTest& test, int32_t last);

}  // namespace engine
