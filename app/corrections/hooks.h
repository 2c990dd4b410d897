#pragma once

#include "app/services/services.h"

// What the corrections need of the areas above them.
namespace app::hooks {

inline Hook<bool()> StartTest{"StartTest"};  // leaves the throttle alone; false when nothing is recorded

}  // namespace app::hooks
