#pragma once

#include "app/services/services.h"

namespace app {

// Once, when the main window loads: opens the trace and loads the configuration with relays, alarms and recent files.
void StartConfiguration();

// Everything from the settings, or from the settings file that is open. Asks for the language when none is chosen.
void LoadAllSettings();
void SaveAllSettings();                  // nothing while the main window is being filled
void LoadAverageSettings();              // the engine's range for average power
void StoreSetting(const QString& name);  // one of the catalogue at once, by "section/key"

// A number of the catalogue where it lives, by "section/key". It is stored with the next SaveAllSettings.
NumberBinding BoundToCatalogue(const QString& name);

void CreateDefaultFolders();  // folders of tests that are not chosen become the default folder, which is created
void ConvertSettings(const UnitChange& units);  // speeds, the chart's range of speeds and the table of powers
void UpdatePowerUnitButton();                   // the picture of the toolbar button "hp"
void ClampAwdLinkCorrection();                  // to 0.1 ... 20
bool IsAutoSaveOrManagedFolders();

// The main window's flag `cargando`: while code fills it, its controls do nothing, and nothing is saved.
bool& MainWindowLoading();

// While all settings are being read, nothing is sent to the unit: windows that show them may answer.
bool& SettingsLoading();

}  // namespace app
