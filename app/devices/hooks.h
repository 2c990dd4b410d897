#pragma once

#include "app/services/services.h"

namespace app {

// What the devices need of other areas.
namespace hooks {
inline Hook<void()> StartSteadyTimer{"StartSteadyTimer"};  // the countdown of a steady test
inline Hook<void()> showResults{"showResults"};            // or hides them, over the chart
}  // namespace hooks

// Connects what the areas below need of the devices. Once, before the main window loads.
void ConnectDevices();

}  // namespace app
