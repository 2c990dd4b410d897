#pragma once

// The motor that moves the rear rollers until analogue input 6 reads Config.WheelBaseTarget.
namespace app {

enum WheelBaseDrive { WHEEL_BASE_IDLE, WHEEL_BASE_STARTED, WHEEL_BASE_OUT, WHEEL_BASE_IN };
WheelBaseDrive WheelBaseState();  // the set-up window's "Go" is red unless it is idle

// It goes on by itself until the target is passed. It stops too when the position is not measured any more, and when
// the set-up window closes.
void StartWheelBaseDrive();
void StopWheelBaseDrive();
void UpdateWheelBasePositioning();  // one step of it, now

}  // namespace app
