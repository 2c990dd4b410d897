#pragma once

#include <QString>
#include <vector>

// Definitions of live channels in files. What goes wrong is shown; an import that answers false has changed nothing.
// After one that answers true the caller loads the channel settings.
namespace app {

void ExportChannelList(const std::vector<int>& channels, const QString& viewCaption, const QString& path);
bool ImportChannelList(const QString& path);

// The unit's 32 CAN channels and the rates of its two buses.
void ExportCanDefinitions(const QString& path);
bool ImportCanDefinitions(const QString& path);  // runs events

}  // namespace app
