#pragma once

#include "app/brakecontrol/actuators/throttle_self_tune.h"
#include "app/brakecontrol/held_output.h"

namespace app {

// Limits and rates of the throttle actuators, a hand on the throttle, and the self-tune.
class frmThrottle : public ProgramWindow, public UnitWindow {
 public:
  frmThrottle();

  void Load() override;
  void Unload() override;
  void KeyDown(int& key, int shift) override;
  void UpdateSettings(int& key, float& value) override;
  void StopTune();

 private:
  enum Mode { Normal, SetMinimum, SetMaximum };

  platform::Item SelfTuneFrame();
  void ChooseMode(int mode);
  void CommandThrottle(float percent);
  void ShowThrottle(float value);
  void StartTune();
  void SetTuneState(ThrottleSelfTune::Phase phase);
  void TuneTick();
  void SendTunedLimit();
  void ShowDirection(int direction);
  double InputVoltage() const;

  QSlider* vThrottle;
  QLabel *lblTHR, *lblVolt, *picUP, *picDN, *lblTuneResult;
  NumberField *txtTHR1min, *txtTHR1max;
  platform::OptionGroup optThrottle;
  QWidget* fraAuto;
  QComboBox* cmbInputChannel;
  QPushButton* CmdSelfTune;

  ThrottleSelfTune tune;
  Borrowed limits;  // until both stops are found
  bool startedStream = false;
  platform::Timer tmrTune{this, 50, [this] { TuneTick(); }};
  HeldOutput throttle{HeldOutput::Throttle, [this] { SetTuneState(ThrottleSelfTune::Idle); }};
};

}  // namespace app
