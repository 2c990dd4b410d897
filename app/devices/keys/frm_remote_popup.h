#pragma once

#include "app/config/config.h"
#include "app/services/services.h"

namespace app {

// Test type, ratio calibration and fan, chosen from the driver's seat. Left alone, it closes by itself.
class frmRemotePopup : public ProgramWindow, public ConsoleMenuWindow {
 public:
  frmRemotePopup();

  void PrevOption();
  void NextOption();
  void SelectOption();

  void Load() override;
  void Activate() override { lstOptions->setFocus(); }
  void KeyDown(int& key, int shift) override;
  void Press(ConsoleButton button) override;

  QListWidget* lstOptions;

 private:
  void StepAirSpeed();
  void RefreshAirSpeedItem();

  platform::Timer tmrClose{this, 10000, [this] { close(); }};
};

}  // namespace app
