#pragma once

#include "app/corrections/losses/losses_table.h"
#include "platform/forms/flex_grid.h"
#include "platform/forms/plot.h"

namespace app {

// Torque and power over the roller speed, as far as the losses rise. Not enabled, it is grey and empty.
void DrawLossesChart(platform::Plot* chart, const StaticLossesTable& table, bool enabled);

// Percent over power, from the two columns of the table.
void DrawCompensationChart(platform::Plot* chart, const platform::FlexGrid& table, bool enabled);

}  // namespace app
