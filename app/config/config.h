#pragma once

// The configuration of the bench: its values, where they are kept, and the link to the unit.
#include "app/config/areas_above.h"
#include "app/config/config_values.h"
#include "app/config/dyno_profiles.h"
#include "app/config/main_window_layout.h"
#include "app/config/number_text.h"
#include "app/config/password.h"
#include "app/config/ramp_settings.h"
#include "app/config/whole_configuration.h"
