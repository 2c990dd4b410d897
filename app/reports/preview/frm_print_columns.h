#pragma once

#include "app/services/services.h"

namespace app {

// Which columns of the test list the results table prints.
class frmPrintColumns : public ProgramWindow {
 public:
  frmPrintColumns();
  void Load() override;

 private:
  void Store();

  QListWidget* lst;
};

}  // namespace app
