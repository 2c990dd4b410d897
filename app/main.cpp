#include <QApplication>

#include "app/services/services.h"

int main(int argc, char** argv) {
  QApplication application(argc, argv);
  QObject::connect(&platform::Settings(), &platform::SettingsStore::Failed,
                   [](const QString& text) { app::ShowMessage(text, app::MessageIcon::Warning); });
  return 0;
}
