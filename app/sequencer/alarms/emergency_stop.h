#pragma once

namespace app {

void HandleEmergencyStop();  // the unit says that its red button was hit

}  // namespace app
