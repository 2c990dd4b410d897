#pragma once

namespace app {

// The unit's 32 CAN channels in the settings. On the first start they describe up to four power supplies.
void LoadCanSettings();
void SaveCanSettings();

// The channel whose raw value is the gear ratio in thousandths; 0: none.
extern int CanRatioChannel;

}  // namespace app
