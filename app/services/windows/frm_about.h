#pragma once

#include "platform/forms/controls.h"

namespace app {

// Tells the version of the program, and who sells it.
class frmAbout : public platform::Form {
 public:
  frmAbout();
  void Load() override;
  void KeyDown(int& key, int shift) override;

  platform::PictureBox* Picture1;
  QGroupBox* Frame1;
  QLabel *lblVERSION, *lblDistributor[2];
};

}  // namespace app
