#pragma once

#include <QString>

#include "app/services/services.h"
#include "platform/forms/surface.h"

// What the main window calls of other areas with more than a name (see Offer). While one is missing, so is its command.
namespace app::hooks {

inline Hook<void(bool preview)> PrintDynoReport{"PrintDynoReport"};
inline Hook<void(int test, const QString& path)> ExportPowerSummary{"ExportPowerSummary"};  // throws Error

inline Hook<void(platform::PictureBox* picture, platform::PictureBox* background, int test, int sample)>
    DrawGpsPosition{"DrawGpsPosition"};

}  // namespace app::hooks
