#pragma once

#include "app/config/config.h"
#include "app/services/services.h"
#include "app/testsetup/speed_report.h"
#include "app/testsetup/step_list.h"
#include "gauge/dialix41.h"
#include "platform/forms/controls.h"

namespace app {

// Checks a vehicle's speedometer: the operator drives until it shows each speed of a list, and presses Next.
class frmSpeedCal : public ProgramWindow, public LiveWindow {
 public:
  frmSpeedCal();

  void Load() override;
  bool QueryUnload() override;
  void Unload() override;
  void KeyDown(int& key, int shift) override;

  void PrintSpeedReport(bool preview);
  static void ConvertSpeeds(const UnitChange& units);  // the target speeds

 private:
  void SetupGauges();
  void ShowSpeeds();
  void Measure();
  void StartRun();
  void RecordReading();
  void NextTarget();
  void FinishRun();
  void ShowRunButtons(bool running);
  void ShowReport();
  const SpeedReport& Identified();  // the report, with the vehicle and customer that the boxes name
  bool AskSaveReport();             // false when the operator wants to keep what he has
  bool SaveReport();
  void LoadReport();

  SpeedReport report;
  StepList PendingSpeeds;
  float TargetSpeed = 60;
  std::optional<float> MeasuredSpeed;  // nothing while the rollers are not measured
  bool ReportUnsaved = false;

  gauge::Dialix41 *gauge, *gTarget, *gDiff;
  QLineEdit *txtBrandModel, *txtPlate, *txtTires, *txtDate;
  QPlainTextEdit* txtSpeeds;
  QPushButton *cmdStart, *cmdStop, *cmdNext;
  QLabel *lblSpeedCalibrationReport, *lblInstruction, *lblResult;
  platform::FlexGrid* grdReport;
  platform::Timer Timer1{this, 40, [this] { Measure(); }};
};

}  // namespace app
