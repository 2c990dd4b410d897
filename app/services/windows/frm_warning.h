#pragma once

#include "app/services/windows/program_window.h"

namespace app {

// A warning in large letters that goes by itself. It also shows a picture, or takes the bar code that names the next
// test. To show or take away a warning a moment later: set show_warning_code and start timer0.
class frmWarning : public ProgramWindow {
 public:
  frmWarning();

  void ShowWarning(const QString& text);
  void ShowImage(const QString& file);  // of the default folder
  void ShowBarCode();

  int16_t show_warning_code = 0;   // number of the text that timer0 shows; below 1 it closes the window
  bool show_close_option = false;  // with the box that turns the warning off for good
  bool barcode_read = false;       // the next test has got its name

  platform::Timer timer0{this, 100, [this] { ShowOrClose(); }};

  void Load() override;
  void Resize() override;

  QLabel* lblWarning;
  QCheckBox* chkDoNotShow;
  QLineEdit* txtBarcode;

 private:
  void FitText();
  void ShowOrClose();
  void PollBarCode();
  void DoNotShowAgain();

  platform::Timer Timer1{this, 3000, [this] { close(); }};
  platform::Timer Timer2{this, 1000, [this] { PollBarCode(); }};
  QPixmap picture;
  qsizetype lengthBefore = 0;
};

inline bool WarningWindowOpen() {
  return platform::Loaded<frmWarning>();
}
bool TellsOfEmergencyStop();  // that stays when relays change, or the link is lost

// Settings that the configuration loads and saves.
extern int16_t DoNotShowRollersBlocked;  // 1: that warning is turned off
extern QString DefaultFolder;            // of tests and pictures; ends with "/"

}  // namespace app
