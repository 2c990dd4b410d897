#pragma once

#include "app/config/config.h"
#include "app/corrections/road/road_charts.h"
#include "app/services/services.h"
#include "app/testfiles/testfiles.h"

namespace app {

// The road that the brake simulates, and the run along a drive cycle.
class frmRoadSimul : public ProgramWindow, public UnitWindow, public LiveWindow {
 public:
  enum { RoadPage, LinearizationPage, CyclePage };

  frmRoadSimul();
  void Load() override;
  bool QueryUnload() override;
  void Unload() override;
  void KeyDown(int& key, int shift) override;
  void UpdateSettings(int& key, float& value) override;
  EchoTurn Turn() const override { return EchoTurn::RoadSimulation; }

  void ShowRoad();  // as the engine holds it
  void cmbAWDmode_Click();
  void UpdateWLTPcycle();  // one step of a run
  bool RoadRunActive() const { return phase == Phase::Running; }
  bool IsDriving() const { return phase >= Phase::LeadIn; }  // from Start on
  void StopRun();
  // Of the chosen cycle: what its speeds mean stays as it was when the operator opened the file.
  static void ConvertCycle(const UnitChange& units);

 private:
  // --- Road and linearisation
  platform::Layout SimulationPage();
  platform::Layout BrakeTablePage();
  void TakeCoefficients();
  void ShowDriveModes();
  void CheckBrakeTable();
  void WriteBrakeFile();
  static bool WriteOrWarn(const QString& path, const QByteArray& bytes);

  // --- Cycle
  enum class Phase { Preview, LiveView, LeadIn, Running };
  platform::Layout DriveCyclePage();
  void LoadCyclePage();
  void OpenCycle();
  void ShowCycleName(const QString& path);
  void Enter(Phase next);
  double CycleTime() const;
  void StartCycleTrace(Phase next);
  void StartRun();
  void BeginRun();
  static void UseTestType(int type);
  static bool IsOnTheRoad();
  static bool MayTakeBench();
  void ReleaseRoad();
  void ShowFrame();
  bool MayDiscardResults();
  void SaveReport();

  Phase phase = Phase::Preview;
  double TraceStartTime = 0;
  std::vector<CycleSample> CycleResults;
  bool ResultsUnsaved = false;
  bool isInBand = true;
  std::optional<int16_t> formerTestType;  // that a run here has replaced, until the window closes
  TestId recordedTest = TestId::None;     // while it is being recorded for the run

  QTabWidget* stab;
  std::array<QLineEdit*, 3> txtCoef;
  NumberField *txtSimulMass, *txtMinMass, *txtMaxAccel;
  QLineEdit *txtMaxAccelKmh, *txtTime, *txtGear;
  platform::Plot* picRoad;
  platform::FlexGrid* grd;
  QLabel *lblpath, *lblAWDmode, *lblWLTPcycleFileName;
  QComboBox* cmbAWDmode;
  QCheckBox *chkEnableWLTPCycle, *chkWLTPTrial, *chkRecTest;
  QGroupBox* fraWLTPCycle;
  QPushButton *cmdStart, *cmdStop, *cmdOpenWLTP, *cmdSaveWLTP;
  CyclePreview* picWLTP;
  CycleTrace* picMAP;

  platform::Timer Timer1{this, 50, [this] { UpdateWLTPcycle(); }};
  platform::Timer tmrFrame{this, 20, [this] { ShowFrame(); }};
  platform::Timer tmrUpdate{this, 100, [this] { picMAP->UpdateSpeedLabel(isInBand ? 0x00FF00 : 0x5050FF); }};
};

}  // namespace app
