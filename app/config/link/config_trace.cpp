/*
 * Appends lines to one log file that stays open between calls, held in a function-local static.
 */
#include <QFile>

#include "app/config/link/config_exchange.h"
#include "platform/places.h"
#include "platform/text.h"

namespace app {

static QFile& ConfigTrace() {
  static QFile file;
  return file;
}

void OpenConfigTrace() {
  QFile& file = ConfigTrace();
  file.close();
  file.setFileName(platform::DataFolder() + "config.log");
  file.open(QIODevice::WriteOnly | QIODevice::Append);
}

void Trace(const QString& line) {
  if (!ConfigTrace().isOpen()) return;
  ConfigTrace().write(platform::ToBytes(line + "\r\n"));
  // Hands each line to the system at once, so a crash of the program loses none.
  ConfigTrace().flush();
}

}  // namespace app
