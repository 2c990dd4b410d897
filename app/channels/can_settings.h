#pragma once

namespace app {

// The unit's 32 CAN channels in the settings. On the first start they describe up to four power supplies.
void LoadCanSettings();
void SaveCanSettings();

// The operator's change of a definition, or with channel -1 of a bus rate. Without a unit it waits for the next one.
void EditCan(int channel, int field, int value);

// At a connection: what has waited, and nothing else, as the unit's own may be newer than this PC's. One that has no
// definitions, as a new one, gets all of them.
void SendCanSettings();

// The channel whose raw value is the gear ratio in thousandths; 0: none.
extern int CanRatioChannel;

}  // namespace app
