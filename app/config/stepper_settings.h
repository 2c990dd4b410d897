#pragma once

namespace app {

// The stepper motor valve, in Config and in the engine.
void LoadStepperSettings();
void SaveStepperSettings();

}  // namespace app
