/*
 * Copies the entries of a preset file into the stored settings, as long as these hold no language;
 * until then each call stores the same entries again, over what was changed meanwhile.
 */
#include "app/config/first_run.h"

#include "app/services/services.h"
#include "platform/files.h"
#include "platform/places.h"
#include "platform/text.h"

namespace app {

void ReadInstallationPreset() {
  platform::SettingsStore& store = platform::Settings();
  if (!store.Get(settingsOwner, "menu", "language").isEmpty()) return;
  const QString path = platform::FindFile("installation.ini");
  if (path.isEmpty()) return;

  QString error;
  const QByteArray bytes = platform::ReadFile(path, &error);
  if (bytes.isNull()) ShowMessage(path + ": " + error, MessageIcon::Warning);
  for (const SettingsLine& line : SettingsLines(platform::FromBytes(bytes))) {
    // No file decides who may change the configuration.
    const bool isPassword =
        QStringList{"ConfigurationPassword", "PasswordLevel", "ServiceCode"}.contains(line.key, Qt::CaseInsensitive);
    // The three keys are skipped in whatever section they stand, and in upper or lower case.
    if (line.section.isEmpty() || line.key.isEmpty() || isPassword) continue;
    // A file with one bench profile numbers it 0.
    const bool isOnlyProfile = line.section.compare("dyno0", Qt::CaseInsensitive) == 0;
    // Profile sections count from 1, and a number of 0 means the selected profile, so [dyno0] is
    // stored as "dyno1".
    store.Set(settingsOwner, isOnlyProfile ? "dyno1" : line.section, line.key, line.value);
    if (isOnlyProfile) store.Set(settingsOwner, "main", "number_dynos", "1");
  }
}

}  // namespace app
