#pragma once

// Where the engine speed, and with it the gear ratio, comes from (CTRL_RatioMode).
namespace app {

bool IsRpmMeasured();  // by clamp or diagnostics, not worked out from the speed of the rollers

// The operator's ratio goes to the unit, and none is measured from now on.
void SetFixedRatio(float ratio);

}  // namespace app
