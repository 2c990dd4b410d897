#pragma once

#include "app/config/config.h"

namespace app {

// A window that needs live values has come or gone: a unit that is connected runs or stops.
inline void DecideOnLiveData() {
  if (ConnectionState >= LINK_STOPPED) SetConnectionState(LINK_DECIDE);
}

}  // namespace app
