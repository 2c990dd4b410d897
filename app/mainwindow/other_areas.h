#pragma once

#include <QString>

#include "app/services/services.h"
#include "platform/forms/surface.h"

// What the main window calls of other areas with more than a name (see Offer). While one is missing, so is its command.
namespace app::hooks {

inline Hook<void(platform::PictureBox* picture, platform::PictureBox* background, int test, int sample)>
    DrawGpsPosition{"DrawGpsPosition"};

}  // namespace app::hooks
