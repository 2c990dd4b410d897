#pragma once

#include <QString>

namespace app {

void RegisterFileTypes();  // of the test files, at every start

// Sections of the settings. A move merges into a section that exists.
void MoveSettingsSection(const QString& from, const QString& to);
void DeleteSettingsSection(const QString& section);

// A port as windows show it: "OFF", "(simulation)", "FTDI", "FTDI (0xA)", "COM 3"; a network address stays as it is.
QString PortNumberToText(const QString& port);
QString PortNumberToText(int port);

}  // namespace app
