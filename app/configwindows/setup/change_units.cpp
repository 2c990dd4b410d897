#include "app/channels/channels.h"
#include "app/configwindows/configwindows.h"
#include "app/configwindows/setup/config_file.h"
#include "app/corrections/corrections.h"
#include "app/gauges/gauges.h"

namespace app {

void ConvertLimitsOutsideFiles(const UnitChange& units) {
  ConvertChannelLimits(units);
  ConvertGaugeRanges(units);
  ConvertDriveCycle(units);
  hooks::ConvertSpeedCheck(units);
}

void ChangeUnits() {
  const UnitChange units = TakeChosenUnits();
  ConvertSettings(units);
  ConvertLimitsOutsideFiles(units);
  hooks::ConvertAlarms(units);
  hooks::UpdateProfile();  // the corrections show the table of powers
  UpdateGaugeScales(0);
  SaveAllSettings();
  SaveChangedChannels(nullptr);
  hooks::TellOfScriptUnits(units);
}

}  // namespace app
