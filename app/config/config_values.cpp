/*
 * Holds the one Config object in which the program's settings live.
 */
#include "app/config/config_values.h"

#include "app/config/hooks.h"

namespace app {

ConfigValues Config;

}  // namespace app
