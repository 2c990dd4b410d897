#pragma once

#include "app/runcontrol/start_lights.h"
#include "platform/forms/controls.h"

namespace app {

// The start lights: stays above all windows while a run waits for the driver or the bench. Closing it takes the run
// back, or ends the recording.
class frmSemaphore : public platform::Form {
 public:
  frmSemaphore();

  void ShowMessage(int mode);  // 2 start lights, 3 steady phase, 4 coasting, 5 hidden gauges
  void Update();               // from the state of the run

  void Load() override;
  void Resize() override;
  bool QueryUnload() override;
  void Unload() override;
  void KeyDown(int& key, int shift) override;

  std::array<QLabel*, 3> imgSemaphore;  // red, green, amber: one of them shows
  QLabel *lblStatus, *txtActual, *txtStartRPM, *lblStart, *lblMessage;
  QCheckBox* chkDisable;
  platform::Timer Timer1{this, 5000, [this] { Tick(); }};

 private:
  void Tick();
  SteadyPhase steady;
};

extern int MessageWindowMode;  // of the open window, 0 while there is none

}  // namespace app
