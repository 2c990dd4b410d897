#pragma once

#include "app/services/services.h"
#include "app/testfiles/testfiles.h"
#include "platform/forms/controls.h"
#include "platform/forms/plot.h"

namespace app {

// How often each ratio of engine to rollers occurred in the current test: the peak is the ratio of its gear.
class frmHisto : public ProgramWindow, public ModalWindow {
 public:
  frmHisto();

  void Load() override;
  void Unload() override;
  void Activate() override;
  void actualizar();

  platform::Plot* pic;
  QComboBox* cmbRatioMode;

 private:
  void ChooseSource();

  TestId HistoTest = TestId::None;
};

}  // namespace app
