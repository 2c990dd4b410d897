#pragma once

#include <array>
#include <optional>

#include "app/config/config.h"
#include "app/services/services.h"
#include "app/testsetup/load_cell_calibration.h"
#include "platform/forms/controls.h"

namespace app {

// Calibrates the load cells in two steps: without a load, then with a weight on a bar. Every step is stored and sent at
// once. The remote console works it from beside the bar.
class frmLoadCell : public ProgramWindow, public UnitWindow, public LoadCellWindow, public LiveWindow {
 public:
  frmLoadCell();

  void Load() override;
  void Unload() override;
  void KeyDown(int& key, int shift) override;

  void UpdateSettings(int& key, float& value) override;
  void LoadCellsChanged() override;
  void UpdateChannels();
  void Press(ConsoleButton button) override;

  void CheckAWDmode();
  void RemoteButton_Next();  // the next Calibrate button, at the end OK
  void RemoteButton_Back();  // presses it

 private:
  platform::Layout ZeroPage();
  platform::Layout WeightPage();
  platform::Layout Readings();
  void ArrangeCells();
  void UpdateTorque();
  void Report(bool isDone, const char* failure);
  void CommandZero();
  void Confirm();

  Borrowed borrowed;         // the drive mode
  int RemoteSelection = -1;  // a cell, or loadCellCount for OK

  template <class T>
  using EachCell = std::array<T*, loadCellCount>;
  QTabWidget* stab;
  EachCell<QPushButton> cmdZero, cmdCalc;
  EachCell<NumberField> lblZero, lblFactor;
  EachCell<QLabel> lblLoadCell, lblCellName, lblNM;
  NumberField *txtWeight, *txtLever, *txtRatio, *txtLoadCellFilter;
  QLabel *lblTorque, *lblStatus, *lblWarning, *lblHint;
  QCheckBox *chkRatio, *chkEnableZero;
  QPushButton* cmdOK;
  platform::Timer Timer1{this, 100, [this] { UpdateChannels(); }};
};

}  // namespace app
