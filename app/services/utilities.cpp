/*
 * Passes the program's file types and its settings sections on to the platform layer, the sections
 * under one fixed owner, and puts port numbers into words.
 */
#include "app/services/utilities.h"

#include "app/services/settings/settings.h"
#include "app/services/text/numbers.h"
#include "platform/file_types.h"
#include "platform/places.h"
#include "platform/ports.h"

namespace app {

void RegisterFileTypes() {
  const QString program = platform::ProgramName();
  const QString icon = platform::FindFile("icons/logo.svg"), backupIcon = platform::FindFile("icons/logo_dark.svg");
  platform::RegisterFileTypes({{".qv1", "QV1_file", program + " QV1 file", icon},
                               {".qvx", "QVx_file", program + " QVx file", icon},
                               {".qv1_bak", "QV1_back_file", program + " Backup QV1 file", backupIcon},
                               {".qvx_bak", "QVx_back_file", program + " Backup QVx file", backupIcon}});
}

void MoveSettingsSection(const QString& from, const QString& to) {
  platform::Settings().MoveSection(settingsOwner, from, to);
}

void DeleteSettingsSection(const QString& section) {
  platform::Settings().DeleteSection(settingsOwner, section);
}

QString PortNumberToText(const QString& port) {
  if (port.contains('.')) return port;
  const int number = ToLong(TextValue(port));
  if (number == 0) return "OFF";
  if (number == 1000) return "(simulation)";
  // The first adapter is caught here because the lines below would show it with a number.
  if (number == platform::firstAdapterPort) return "FTDI";
  if (number < platform::adapterPorts) return "COM " + port;
  // Further adapters are counted from adapterPorts, in hexadecimal: ten above it is "FTDI (0xA)".
  return "FTDI (0x" + QString::number(number - platform::adapterPorts, 16).toUpper() + ')';
}

QString PortNumberToText(int port) {
  return PortNumberToText(QString::number(port));
}

}  // namespace app
