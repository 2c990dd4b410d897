#pragma once

#include "app/config/config.h"
#include "app/services/services.h"
#include "gauge/dialix41.h"
#include "platform/forms/controls.h"

namespace app {

// Measures the gear ratio: the operator holds the engine at a known speed, and that is divided by the rollers' speed.
// In a second step, if he wants one, the brake holds the speed while he trims the ratio.
class frmRatio : public ProgramWindow, public UnitWindow, public RatioWindow, public ModalWindow, public LiveWindow {
 public:
  frmRatio();

  void Load() override;
  void Unload() override;
  void KeyDown(int& key, int shift) override;
  void UpdateSettings(int& key, float& value) override;
  void Press(ConsoleButton button) override;

  void cmdContinue_Click();

  bool ratio_go_next = false;  // Continue goes on with the run

 private:
  enum Step { Inertial = 1, Steady, Confirm };

  void SetupRatioGauges();
  void ArrangeRatioWindow();
  void Measure();
  void AskForSpeed();
  void AskForRatio();
  void ShowSpeedToHold(float clampRpm);
  void ShowRatioValue(bool isLive);
  void ShowBrakeBars();
  void ShowMode(int mode);  // of the brake
  void StartInertialStep();
  void StartSteadyStep();
  void StartConfirmStep();
  void ShowRatioMessage(const QString& text);
  void HideMessage();
  void Trim(float by);
  void ApplyFixedBrake();

  Step CalibrationStep = Inertial;
  float shownRatio = 0, TrimmedRatio = 0;
  float engineRpm = 0;  // 0 while it is not known
  bool ContinuedToNextStep = false;
  bool brakes = false;  // has braked itself
  Borrowed borrowed;    // the ratio that is being trimmed

  platform::PictureBox* Picture1;
  gauge::Dialix41 *gaugeECU, *gaugeRoller, *gaugeRATIO, *gaugeDIF;
  QWidget *picMessage, *picBrakes;
  QLabel *lblInstructionsLabel, *lblHold, *lblMode;
  QCheckBox *chkCloseMessage, *chkTwoStepCal, *chkRpmOBDII;
  QLineEdit* txtRPM;
  NumberField* txtBrake;
  QPushButton* cmdBrake;
  std::array<QProgressBar*, 2> lblBrake;
  platform::Timer tmrUpdate{this, 40, [this] { Measure(); }};
  platform::Timer tmrMessage{this, 5000, [this] { HideMessage(); }};
};

}  // namespace app
