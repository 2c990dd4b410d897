#pragma once

// The live channels: their settings, availability, groups and colours, what tests and gauges take from them, and the
// values that are worked out on every data frame.
#include "app/channels/can_settings.h"
#include "app/channels/channel_availability.h"
#include "app/channels/channel_colours.h"
#include "app/channels/channel_groups.h"
#include "app/channels/channel_settings.h"
#include "app/channels/chart_channels.h"
#include "app/channels/gauge_binding.h"
#include "app/channels/hooks.h"
#include "app/channels/live_channels.h"
#include "app/channels/load_cells.h"
#include "app/channels/measured_ratio.h"
#include "app/channels/test_channels.h"
