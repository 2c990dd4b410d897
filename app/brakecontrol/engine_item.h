#pragma once

#include "app/services/services.h"

namespace app {

// For a number field that edits one of the engine's run-time settings (REC_CTRL_TYPE).
inline NumberBinding BoundToItem(int item) {
  return {[item] { return RecCtrl(item); }, [item](double value) { RecCtrl(item, float(value)); }};
}

}  // namespace app
