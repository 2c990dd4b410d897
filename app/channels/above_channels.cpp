#include "app/channels/above_channels.h"

#include "app/channels/channels.h"
#include "app/config/config.h"
#include "app/services/services.h"

namespace app {

ChannelsNeed AboveChannels;

void ConnectChannels() {
  Above.LoadChannelSettings = LoadChannelSettings;
  AboveConfig.ApplyPowerTorqueSides = ApplyPowerTorqueSides;
  AboveConfig.ApplyPowerTorqueScaleGroups = ApplyPowerTorqueScaleGroups;
  AboveConfig.ApplyChartViewOptions = ApplyChartViewOptions;
  AboveConfig.ApplyLoadCellCalibration = ApplyLoadCellCalibration;
  AboveConfig.BindGaugeChannel = BindGaugeChannel;
  AboveConfig.ConfigureRollerGauge = ConfigureRollerGauge;
  AboveConfig.BindGaugePeekAddresses = BindGaugePeekAddresses;
  AboveConfig.EnableGaugesOnForms = EnableGaugesOnForms;
  AboveConfig.UpdateGaugeScales = UpdateGaugeScales;
  AboveConfig.AverageLoadCell = AverageLoadCell;
  AboveConfig.SetAnalogResolution = SetAnalogResolution;
}

}  // namespace app
