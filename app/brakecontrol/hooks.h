#pragma once

#include "app/services/services.h"

// What the brake control needs of the areas above it.
namespace app::hooks {

inline Hook<int(int delta)> MoveStepIndex{"MoveStepIndex"};  // to another step of the step list; its target speed

}  // namespace app::hooks
