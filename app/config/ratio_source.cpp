/*
 * Tells from the ratio mode whether the engine speed is measured, and passes a ratio from the
 * operator to the unit, the mode and the set-up window.
 */
#include "app/config/ratio_source.h"

#include "app/config/config_values.h"
#include "app/config/link/unit_parameters.h"
#include "app/config/run_windows.h"
#include "app/services/services.h"
#include "shared/rec_ctrl.h"
#include "shared/unit_commands.h"

namespace app {

using namespace shared;

bool IsRpmMeasured() {
  const int mode = RecCtrlInt(CTRL_RatioMode);
  return mode == RM_OBDII_KLN || (mode == RM_USE_CLAMP && RecCtrl(CTRL_simulateRPM) == 0);
}

void SetFixedRatio(float ratio) {
  // Unknown ratios stop here; a valid one reaches the unit even when the mode is already fixed.
  if (!EngineControl || ratio <= unknownRatio) return;
  SendUnitParameter(CMD_RATIO, ratio);
  if (RecCtrlInt(CTRL_RatioMode) == RM_FIXED_RATIO) return;
  RecCtrl(CTRL_RatioMode, RM_FIXED_RATIO);
  TellWindows(&TestSetupWindow::ChooseFixedRatio);
}

}  // namespace app
