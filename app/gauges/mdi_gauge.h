#pragma once

#include "app/services/services.h"

namespace app {

class frmGauge;

constexpr int lowDashboardWidth = 1360;  // of the first one, with the boxes that do not fit below beside the others

// The frame of the dashboard and, below it, the test set-up window, which may slide out of sight.
class MDIgauge : public platform::Form {
 public:
  MDIgauge();

  void Load() override;
  void Activate() override;
  void Deactivate() override;
  void Resize() override;
  void Unload() override;
  void KeyDown(int& key, int shift) override;  // while neither of its windows has the focus
  void KeyUp(int& key, int shift) override;

  void SavePlacement();
  QSize DashboardRoom() const;  // the most that the screen has for it
  int SetupHeight() const { return setup ? setup->height() : 0; }
  void FocusSetup();
  void RestorefrmData();  // brings the set-up window back
  void HideSetupSoon();

 private:
  QRect Room() const;
  void FitToContent();
  void Slide();

  QString mode;
  QPointer<frmGauge> gauges;
  QPointer<platform::Form> setup;
  QSize dataSize{0, 0};  // of the set-up window, as it is designed
  int data_top = 0;
  platform::Timer tmrInit, tmr2;
};

}  // namespace app
