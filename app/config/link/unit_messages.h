#pragma once

#include <QString>

// What the unit tells: that it is there or gone, its data, its parameters, and what it says of itself.
namespace app {

// Connects the engine's events of the unit with the link (connection.h) and the parameters. Once for each engine, by
// whoever makes it: the main window, or a test.
void HearUnit();

void ParseUnitMessage(QString line);  // one line of its text

// The channels that the unit offers: "$" and one character for each, its key.
void ProcessAvailableChannels(const QString& line);

}  // namespace app
