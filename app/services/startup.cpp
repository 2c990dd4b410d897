#include "app/services/startup.h"

#include <cstdlib>

#include "app/services/settings/settings.h"
#include "app/services/text/numbers.h"
#include "app/services/windows/messages.h"
#include "platform/file_types.h"
#include "platform/places.h"
#include "platform/process_lock.h"
#include "platform/wait.h"

namespace app {

std::array<int16_t, 98> PrintColumns;

QString VersionString() {
  return "date: " + ProgramDate + " (" + ProgramVersion + ')';
}

void CheckSingleInstance() {
  static platform::ProcessLock running(platform::DataFolder() + "running.lock");
  const bool isFirst = running.Take();

  platform::SettingsStore& store = platform::Settings();
  if (store.Get(settingsOwner, "main", "check_one_instance").isEmpty()) {
    store.Set(settingsOwner, "main", "check_one_instance", "1");
  }
  if (isFirst || TextValue(store.Get(settingsOwner, "main", "check_one_instance")) == 0) return;
  platform::RunEvents();
  ShowMessage(
      "No more that one instance of Torvane is allowed at once, please allow Torvane to close all threads when "
      "exitting, it may take up to 6 seconds, or check if there is a 'Resident' Torvane41.EXE in the Task Manager",
      MessageIcon::Warning);
  std::_Exit(0);
}

void LoadBrandLogo(platform::PictureBox& picture) {
  const QString program = platform::ProgramName();
  if (program.compare("torvane", Qt::CaseInsensitive) == 0) return;
  const QString name = "logo-" + program + "-mini.gif";
  const QPixmap logo(platform::FindFile(name));
  if (logo.isNull()) {
    ShowMessage("The picture " + name + " can not be read.", MessageIcon::Warning);
  } else {
    picture.Clear();
    picture.Picture(logo);
  }
}

void LoadPrintColumns() {
  static const QList<int> printed = {1, 2, 3, 32, 37, 42};
  for (int i = 0; i < int(PrintColumns.size()); ++i) {
    const QString key = QString("print_column_%1").arg(i, 2, 10, QChar('0'));
    PrintColumns[size_t(i)] =
        ToInteger(TextValue(platform::Settings().Get(settingsOwner, "print", key, printed.contains(i) ? "1" : "0")));
  }
}

void RegisterFileTypes() {
  const QString program = platform::ProgramName();
  const QString icon = platform::FindFile("icons/logo.svg"), backupIcon = platform::FindFile("icons/logo_dark.svg");
  platform::RegisterFileTypes(platform::FindFile("icons/torvane.svg"),
                              {{".qv1", "QV1_file", program + " QV1 file", icon},
                               {".qvx", "QVx_file", program + " QVx file", icon},
                               {".qv1_bak", "QV1_back_file", program + " Backup QV1 file", backupIcon},
                               {".qvx_bak", "QVx_back_file", program + " Backup QVx file", backupIcon}});
}

}  // namespace app
