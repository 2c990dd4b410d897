#pragma once

#include <QString>
#include <functional>

#include "gauge/dialix41.h"
#include "platform/forms/surface.h"

namespace app {

// What the main window calls of other areas with more than a name (see Offer). While one is missing, so is its command.
struct OtherAreasOfMain {
  std::function<void(bool preview)> PrintDynoReport;
  std::function<void(int test, const QString& path)> ExportPowerSummary;  // throws Error
  std::function<int()> AskConfigurationPassword;                          // the access level, -1 when refused
  std::function<void(int level)> ShowConfiguration;                       // frmConfiguration, modal
  std::function<void(gauge::Dialix41*)> ShowGaugeProperties;              // frmBoxProperties: channel, decimals, colour
  std::function<void(platform::PictureBox* picture, platform::PictureBox* background, int test, int sample)>
      DrawGpsPosition;
};
extern OtherAreasOfMain OtherAreas;

}  // namespace app
