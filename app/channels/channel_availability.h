#pragma once

#include <QByteArray>

namespace app {

// Marks the live channels that this bench delivers by unit, drive mode, bench type and options. Channels that depend on
// none of them keep their mark.
void UpdateChannelAvailability();

// The same, and lists the available ones in AvailableChannelKeys.
void RefreshAvailableChannels();

// The unit has listed the keys of all that it has.
void TakeOfferedChannels(const QByteArray& keys);

// RefreshAvailableChannels, and the open windows list them.
void OfferAvailableChannels();

}  // namespace app
