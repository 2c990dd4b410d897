#pragma once

#include "platform/forms/controls.h"

namespace app {

// Asks for the language when the program starts for the first time.
class frmLanguage : public platform::Form {
 public:
  frmLanguage();
  void Load() override;

  QComboBox* cmbIdioma;
  QPushButton* cmdAceptar;

 private:
  void Choose();
};

}  // namespace app
