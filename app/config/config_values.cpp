#include "app/config/config_values.h"

#include "app/config/areas_above.h"

namespace app {

ConfigValues Config;
AreasAboveConfig AboveConfig;

}  // namespace app
