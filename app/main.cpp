#include <QApplication>

#include "app/mainwindow/mainwindow.h"
#include "app/services/services.h"

int main(int argc, char** argv) {
  QApplication application(argc, argv);
  platform::ApplyLooks(application);
  QObject::connect(&platform::Settings(), &platform::SettingsStore::Failed,
                   [](const QString& text) { app::ShowMessage(text, app::MessageIcon::Warning); });
  platform::Get<app::frmMain>()->show();
  return application.exec();
}
