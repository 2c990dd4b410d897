#pragma once

namespace app {

// The unit's 32 CAN channels in the settings. On the first start they describe up to four power supplies.
void LoadCanSettings();
void SaveCanSettings();

// The operator's change of a definition, or with channel -1 of a bus rate. Without a unit it waits for the next one.
void EditCan(int channel, int field, int value);
void SendEditedCanSettings();  // what has waited, and nothing else: the unit's own may be newer than this PC's

// The channel whose raw value is the gear ratio in thousandths; 0: none.
extern int CanRatioChannel;

}  // namespace app
