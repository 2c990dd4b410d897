#pragma once

#include "app/services/services.h"

// What the gauges need of the areas above them.
namespace app::hooks {

// Loads frmTestData without showing it. The frame adopts, places, activates and closes it.
inline Hook<platform::Form*()> LoadTestSetup{"LoadTestSetup"};

inline Hook<void(int backTo)> CallOffRun{"CallOffRun"};  // one that has not begun; to a RunState

// The message that gauges lie outside the window, or its end.
inline Hook<void(bool show)> WarnOfHiddenGauges{"WarnOfHiddenGauges"};

}  // namespace app::hooks
