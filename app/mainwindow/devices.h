#pragma once

namespace app {

void OpenDevices();  // all that measure beside the unit, and their channels

}  // namespace app
