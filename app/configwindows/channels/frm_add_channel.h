#pragma once

#include "app/services/services.h"
#include "app/testfiles/testfiles.h"

namespace app {

// Adds, changes and removes channels of the selected test, and edits the constants of the formulas.
class frmAddChannel : public ProgramWindow, public FollowingWindow {
 public:
  frmAddChannel();
  void Load() override;
  void TestsChanged() override { TestToEdit(); }

 private:
  platform::Layout ChannelPage();
  // The test shown. When another one is selected by now, that is shown instead and the answer is -1; also while
  // a test is being recorded.
  int TestToEdit();
  int AskAboutTest(const QString& question, const QString& title = {});  // the same after a Yes, else -1
  int ChosenKey() const { return cmbChannel->currentData().toInt(); }

  void FillTestChannelList(int key);
  void ShowChannelDefinition();
  bool IsFormulaSound(int test);
  void ShowChange(int key);

  void AddChannel();
  void Apply();
  void ApplyOnce();
  void RemoveChannel();
  void ChangeKey();
  QString ConstantText(int number) const;
  void SaveChangedConstants();  // for the test shown, and for the next ones

  TestId shown = TestId::None;
  QComboBox *cmbChannel, *cmbAvailableChannels;
  QLineEdit *txtTest, *txtKey, *txtName, *txtUnit, *txtFormula;
  NumberField *txtDecs, *txtMaxV;
  QCheckBox* chkCalculated;
  QLabel* lblFault;
  QPushButton *cmdAceptar, *cmdApplyOnce;
  QTabWidget* stab;
  platform::FlexGrid* grdConstants;
  grid oGrd;
};

}  // namespace app
