#pragma once

#include <QString>

#include "app/services/services.h"

// What the main window calls of other areas with more than a name (see Offer). While one is missing, so is its command.
namespace app::hooks {}  // namespace app::hooks
