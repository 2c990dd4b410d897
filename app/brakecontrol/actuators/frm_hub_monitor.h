#pragma once

#include "app/brakecontrol/actuators/hub_brake_test.h"

namespace app {

// Brake, speed, load and current of each hub of a four-hub bench.
class frmHubMonitor : public ProgramWindow, public UnitWindow, public LiveWindow {
 public:
  frmHubMonitor();

  void Load() override;
  void Unload() override;
  void RefreshLiveValues() override { UpdateChannel(); }
  void UpdateChannel();
  void StopTest() { test.Stop(); }

 private:
  void BindBoxes();

  QList<gauge::Dialix41*> boxes;
  bool isBoundToUnit = false;
  HubBrakeTest test;
};

}  // namespace app
