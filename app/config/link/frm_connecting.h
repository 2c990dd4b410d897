#pragma once

#include <set>

#include "app/services/services.h"

namespace app {

enum class ConnectionStep {
  Model,
  FirmwareType,
  ControllerType,
  FirstFrequency,
  Clock,
  Channels,
  Version,
  Configuration,
  GivenUp,
  State,
  AnyText
};

// Shows how far the program has come with the unit. While it is open the unit stays stopped.
class frmConnecting : public ProgramWindow {
 public:
  frmConnecting();
  void Load() override;

  // Configuration, State and AnyText come again until their text was "OK", the others once. GivenUp closes it.
  void UpdateStatus(ConnectionStep step, const QString& text = {});

  static bool traceMode;  // shows every line and stays open; set for good by the filter tools

 private:
  QString Line(ConnectionStep step, const QString& text) const;

  std::set<ConnectionStep> done;
  QProgressBar* pgr;
  platform::StatusBar* stat;
  QPlainTextEdit* txtConnLog;
};

// The same while the window is open, else nothing.
void ShowConnectionStep(ConnectionStep step, const QString& text = {});

}  // namespace app
