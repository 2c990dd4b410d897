#pragma once

// What is switched and read beside the unit's measuring: its relays, the weather stations, and the keys that work the
// bench.
#include "app/devices/hooks.h"
#include "app/devices/keys/function_keys.h"
#include "app/devices/keys/remote_options.h"
#include "app/devices/relays/relay_button.h"
#include "app/devices/relays/relays.h"
#include "app/devices/relays/wheel_base.h"
#include "app/devices/sources/sources.h"
#include "app/devices/weather/weather_stations.h"
