#pragma once

#include <QString>

namespace app {

// Takes in what the unit says of itself, one line of text at a time.
void ParseUnitMessage(QString line);

// The channels that the unit offers: "$" and one character for each, its key.
void ProcessAvailableChannels(const QString& line);

}  // namespace app
