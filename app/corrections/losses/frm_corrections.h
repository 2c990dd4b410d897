#pragma once

#include "app/config/config.h"
#include "app/corrections/losses/correction_values.h"
#include "app/corrections/losses/losses_table.h"
#include "app/services/services.h"
#include "app/testfiles/testfiles.h"
#include "platform/clock.h"
#include "platform/forms/plot.h"

namespace app {

// The losses and corrections of the tests to come, or of one stored test, whose power it shows before and after.
class frmCorrections : public ProgramWindow, public FollowingWindow {
 public:
  frmCorrections();
  void Load() override;
  bool QueryUnload() override;
  void KeyDown(int& key, int shift) override;
  void TestsChanged() override;

  int sel_test() const { return Tests.IndexOf(selected); }  // -1 for the tests to come
  void sel_test(int test);
  void SelTest();        // shows the selection anew
  void UpdateProfile();  // another bench profile is loaded

 private:
  enum { PowerTab, StaticLossesTab, CoastingTab };
  static platform::Item HelpButton(int text);
  void FillTestList();
  void AfterCorrectionChange();
  void FinishLossesEdit();

  // --- Power correction
  platform::Layout PowerPage();
  NumberField* CorrectionBox(const char* name, Correction correction, NumberLimits limits);
  QCheckBox* CorrectionCheck(const char* name, const char* caption, const platform::Tag& tag, Correction correction);
  void Correct(Correction correction, double value);
  void ShowCorrectionFields();
  void ShowCompensationTable();
  void TakeCompensationCell(int col, const QString& text);
  void TakeInertiaFromDisplacement();

  // --- Static losses
  platform::Layout StaticLossesPage();
  void ShowFormula();
  void ShowLossesTable();
  void FillLossesGrid(const std::vector<LossPoint>& points);  // the rows after them are empty
  StaticLossesTable ReadLossesGrid() const;
  void TakeLossesCell(int col, const QString& text);
  void ReplaceLosses(const std::vector<LossPoint>& points);
  void StoreLossesTableAsking();
  void EnableLosses();
  void FillFromCoefficients();
  void ImportLossesFromTest();
  void PasteLosses();

  // --- Coasting data
  platform::Layout CoastingPage();
  void ShowCoastingData();
  void TakeCoastingData();

  TestId selected = TestId::None;
  bool lossesChanged = false, compensationChanged = false;
  bool isAskingToFill = false;
  platform::Deadline nextFillQuestion{0};
  QString shownFormula;

  QTabWidget* stab;
  QListWidget* lst;
  QLineEdit *txtProfile, *txtTest, *txtFormula, *txtCoastingData;
  QGroupBox* fraPower;
  QLabel *lblHPold, *lblTQold, *lblHPnew, *lblTQnew;
  NumberField *txtTransCorr, *txtDrivetrainInertia, *txtEngineInertia;
  QCheckBox *chkUseCompTable, *chkUpdateEngineInertiaTable, *chkAddLosses, *chkImportTest, *chkEnableLosses;
  std::vector<std::pair<QCheckBox*, Correction>> switches;
  grid oGrd, ogrdP;
  platform::FlexGrid *grd, *grdPowerCorr;
  platform::Plot *picPowerCorr, *picStaticLosses, *picCoastingLosses;
  QMenu* mnLosses;

  platform::Timer tmrDelay{this, 2000, [this] {
                             tmrDelay.stop();
                             tmrDelay.setInterval(1000);
                             if (QuestionOpen() || IsRecording()) return;
                             raise();
                             activateWindow();
                           }};
  // A test that is being recorded is not to be calculated.
  platform::Timer tmrRecording{this, 100, [this] { stab->setEnabled(!IsRecording()); }};
};

}  // namespace app
