#pragma once

#include "app/services/services.h"
#include "platform/forms/controls.h"

namespace app {

// Works the gear ratio out from the teeth of the vehicle's gears and from its tyre. Every edit is kept at once.
class frmRatioTool : public ProgramWindow {
 public:
  frmRatioTool();

  void Load() override;

 private:
  void LoadGearList();
  void SaveGearList();
  void StoreGear();
  void ClearGearList();
  void UpdateTotalRatio();
  void Apply();

  int SelectedGear = 0;
  QLineEdit *txtPrimary, *txtFinalTrans, *txtTireSize;
  QComboBox* cmbGear;
  QLabel *lblPrimaryRatio, *lblGearBoxRatio, *lblFinalTrans, *lblTireDiam, *lblRollerDiam, *lblTireToRollerRatio,
      *lblTotalRatio;
};

}  // namespace app
