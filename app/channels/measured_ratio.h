#pragma once

namespace app {

// What is the ratio of engine to rollers, and so that of a run: the one that was measured last, as soon as it is sure
// to be that of the run's gear. On every data frame.
void TrackGearRatio();

// Whether the engine takes the gear ratio from the rollers.
enum class RatioUpdate { ShownAgain = -2, Off = 0, On = 2 };  // ShownAgain: on the buttons only, nothing changes
void SetRatioEnabled(RatioUpdate update);
void ToggleRatioUpdate();
extern int RatioUpdateFlag;  // the same, for the set-up window

}  // namespace app
