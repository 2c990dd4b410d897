#pragma once

namespace app {

void ApplyChartViewOptions();        // colours, fonts, lines and scales, to all charts
void ApplyPowerTorqueSides();        // the chart side on which their scales stand
void ApplyPowerTorqueScaleGroups();  // which of them share a scale
void ResetChartZoom();

// Selects the next visible channel from `step` on; 0 keeps the selected one when it is visible. Power when there is
// none.
void SelectNextVisibleChannel(int step);
void HideAllChannels();

}  // namespace app
