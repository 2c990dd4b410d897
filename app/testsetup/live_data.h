#pragma once

#include "app/analysis/analysis.h"
#include "app/config/config.h"

namespace app {}  // namespace app
