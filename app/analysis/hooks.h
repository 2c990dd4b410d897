#pragma once

#include "app/services/services.h"

// What the tools need of the main window.
namespace app::hooks {

inline Hook<void()> ShowTestResults{"ShowTestResults"};  // anew, in the list and in all that tells of the selected test

}  // namespace app::hooks
