#include "app/mainwindow/mainwindow.h"
#include "app/services/services.h"
#include "platform/application.h"
#include "platform/end_request.h"

int main(int argc, char** argv) {
  const auto application = platform::NewApplication(argc, argv);
  QObject::connect(&platform::Settings(), &platform::SettingsStore::Failed,
                   [](const QString& text) { app::ShowMessage(text, app::MessageIcon::Warning); });
  auto* window = platform::Get<app::frmMain>();
  // It may be closed while a handler of its engine waits for the unit, and has to outlast that handler.
  window->setAttribute(Qt::WA_DeleteOnClose, false);
  // Also when another window refuses to close.
  QObject::connect(
      window, &platform::Form::Unloaded, application.get(), [] { QApplication::exit(); }, Qt::QueuedConnection);
  platform::OnEndRequest(app::EndOnRequest);
  platform::OnSuddenEnd(app::EndUnattended);
  window->show();
  const int result = application->exec();
  platform::OnSuddenEnd({});
  if (!window->IsLoaded()) delete window;
  return result;
}
