#pragma once

#include <array>

#include "app/services/services.h"

namespace app {

// Shows how far the program has come with the unit. While it is open the unit stays stopped.
class frmConnecting : public ProgramWindow {
 public:
  frmConnecting();
  void Load() override;

  // Codes: 0 model, 1 firmware type, 2 controller type, 3 first frequency, 4 clock, 5 channels, 6 version,
  // 7 configuration, 8 gives up on it and closes, 9 state of the connection, 10 any text. 7, 9 and 10 come again until
  // their text was "OK", the others once.
  void UpdateStatus(int code, const QString& text = {});

  static bool traceMode;  // shows every line and stays open; set for good by the filter tools

 private:
  QString Line(int code, const QString& text) const;

  std::array<bool, 12> done{};
  QProgressBar* pgr;
  platform::StatusBar* stat;
  QPlainTextEdit* txtConnLog;
};

// The same while the window is open, else nothing.
void ShowConnectionStep(int code, const QString& text = {});

}  // namespace app
