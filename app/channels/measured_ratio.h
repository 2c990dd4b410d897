#pragma once

namespace app {

// On every data frame. The ratio of engine to rollers that was measured last becomes that of program, engine and unit,
// as soon as it is sure to be that of the run's gear.
void TrackGearRatio();

// Whether the engine takes the gear ratio from the rollers.
enum class RatioUpdate { ShownAgain = -2, Off = 0, On = 2 };  // ShownAgain: on the buttons only, nothing changes
void SetRatioEnabled(RatioUpdate update);
void ToggleRatioUpdate();
extern int RatioUpdateFlag;  // the same, for the set-up window

}  // namespace app
