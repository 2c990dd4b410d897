#pragma once

#include <QString>
#include <QVariant>
#include <vector>

#include "platform/settings_store.h"

namespace app {

// The application under which the program keeps its settings.
inline const QString settingsOwner = QStringLiteral("qv1_41");

// Every setting is read and written through these two, so that a whole configuration can travel in a file. What belongs
// to one installation (window placement, column widths, recent files, ...) goes to platform::Settings() itself.
QString GetSettingValue(const QString& application, const QString& section, const QString& key,
                        const QString& fallback);
// False when nothing could be kept: a settings file is being imported.
bool SaveSettingValue(const QString& application, const QString& section, const QString& key, const QVariant& value);

// A move merges into a section that exists.
void MoveSettingsSection(const QString& from, const QString& to);
void DeleteSettingsSection(const QString& section);

// Points GetSettingValue and SaveSettingValue at a file until CloseSettingsFile: mode 0 imports it, any other exports
// to it. What an imported file lacks stays as it is stored here. An export reads every key as missing. A failure is
// shown, and the settings stay where they are.
void OpenSettingsFile(const QString& path, int mode);
// An export replaces the file only now, and only when all of it could be written. Harmless when nothing is open.
bool CloseSettingsFile();
extern bool SettingsRedirected;  // may be cleared and set again around single calls, to reach the settings themselves
extern QString SettingsFileName;

// What such a file says, line by line.
struct SettingsLine {
  QString section, key, value;
};
std::vector<SettingsLine> SettingsLines(const QString& text);

// The ten test files used last. A bare file name lies in TestFolder.
void AddRecentFile(const QString& path);
void UpdateRecentFilesMenu();  // each entry of MainWindow.mnRecent holds its path as data

}  // namespace app
