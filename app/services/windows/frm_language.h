#pragma once

#include "app/services/windows/program_window.h"

namespace app {

// Asks for the language when the program starts for the first time.
class frmLanguage : public ProgramWindow {
 public:
  frmLanguage();
  void Load() override;

  QComboBox* cmbIdioma;
  QPushButton* cmdAceptar;

 private:
  void Choose();
};

}  // namespace app
