#pragma once

#include "app/brakecontrol/held_output.h"

namespace app {

// A valve with a stepper motor on the unit's first brake output: its travel, its home, and a hand on it.
class frmStepper : public ProgramWindow {
 public:
  frmStepper();

  void Load() override;
  void Unload() override { valve.End(); }

 private:
  void MoveValve();
  void ShowValveClosed();
  void ApplyRange();
  void Home();
  void ReadBack();

  QSlider* vscr;
  QLabel *lblCommanded, *lblCurrent, *lblVolt;
  QComboBox* cmbInputChannel;
  platform::OptionGroup optThrottle, optFeedbackType;

  double smoothedFeedback = 0;
  platform::Timer Timer1{this, 20, [this] { ReadBack(); }};
  HeldOutput valve{HeldOutput::Brakes, [this] { ShowValveClosed(); }};
};

}  // namespace app
