#pragma once

#include "app/services/windows/program_window.h"

namespace app {

// Tells the version of the program, and who sells it.
class frmAbout : public ProgramWindow {
 public:
  frmAbout();
  void Load() override;

  platform::PictureBox* Picture1;
  QGroupBox* Frame1;
  QLabel *lblVERSION, *lblDistributor[2];
};

}  // namespace app
