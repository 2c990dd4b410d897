#pragma once

#include <QString>

// The whole configuration as a ".cfg" file, and as it is at the first start. What goes wrong is shown.
namespace app {

class UnitChange;

bool ExportConfigFile(const QString& path, bool allProfiles);  // else the selected profile only
bool ImportConfigFile(const QString& path);                    // false: nothing has changed. The caller saves
void ResetAllSettings();

void ConvertLimitsOutsideFiles(const UnitChange& units);  // those in shown units that no such file holds

}  // namespace app
