#pragma once

#include "app/services/services.h"

// What the corrections need of the areas above them.
namespace app::hooks {

// Records a drive cycle, and leaves the throttle alone. False when nothing is recorded.
inline Hook<bool()> StartTest{"StartTest"};

}  // namespace app::hooks
