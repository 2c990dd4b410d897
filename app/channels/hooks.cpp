/*
 * Assigns the channel functions to the hooks through which services and configuration call them,
 * so that those areas need not include the channel headers. Nothing is called here; until
 * ConnectChannels has run, calls through these hooks do not reach the functions below.
 */
#include "app/channels/hooks.h"

#include "app/channels/channels.h"
#include "app/config/config.h"
#include "app/services/services.h"

namespace app {

void ConnectChannels() {
  hooks::LoadChannelSettings = LoadChannelSettings;
  hooks::ApplyPowerTorqueSides = ApplyPowerTorqueSides;
  hooks::ApplyPowerTorqueScaleGroups = ApplyPowerTorqueScaleGroups;
  hooks::ApplyChartViewOptions = ApplyChartViewOptions;
  hooks::ApplyLoadCellCalibration = ApplyLoadCellCalibration;
  hooks::BindGaugeChannel = BindGaugeChannel;
  hooks::ConfigureRollerGauge = ConfigureRollerGauge;
  hooks::BindGaugePeekAddresses = BindGaugePeekAddresses;
  hooks::EnableGaugesOnForms = EnableGaugesOnForms;
  hooks::SendCanSettings = SendCanSettings;
  hooks::UpdateGaugeScales = UpdateGaugeScales;
  hooks::AverageLoadCell = AverageLoadCell;
  hooks::SetAnalogResolution = SetAnalogResolution;
  hooks::TakeOfferedChannels = TakeOfferedChannels;
}

}  // namespace app
