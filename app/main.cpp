#include "app/mainwindow/mainwindow.h"
#include "app/runcontrol/runcontrol.h"
#include "platform/application.h"
#include "platform/end_request.h"

int main(int argc, char** argv) {
  const auto application = platform::NewApplication(argc, argv);
  QObject::connect(&platform::Settings(), &platform::SettingsStore::Failed,
                   [](const QString& text) { app::TellAfterRun(text); });
  const QPointer window = platform::Get<app::frmMain>();
  // Also when another window refuses to close.
  QObject::connect(
      window, &platform::Form::Unloaded, application.get(), [] { QApplication::exit(); }, Qt::QueuedConnection);
  platform::OnEndRequest(app::EndOnRequest);
  platform::OnSuddenEnd(app::EndUnattended);
  window->show();
  const int result = application->exec();
  platform::OnSuddenEnd({});
  if (window && !window->IsLoaded()) delete window.data();  // it was closed while a handler waited
  return result;
}
