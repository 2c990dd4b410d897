#include "app/channels/channels.h"
#include "app/configwindows/configwindows.h"
#include "app/gauges/gauges.h"

namespace app {

void ChangeUnits() {
  const UnitChange units = TakeChosenUnits();
  ConvertSettings(units);
  ConvertChannelLimits(units);
  ConvertGaugeRanges(units);
  hooks::ConvertAlarms(units);
  hooks::UpdateProfile();  // the corrections show the table of powers
  UpdateGaugeScales(0);
  SaveAllSettings();
  SaveChangedChannels(nullptr);
}

}  // namespace app
