#pragma once

#include "app/services/services.h"

namespace app {

// The list of alarms. What is edited reaches the running check by "Update", or by Yes to the question about it when the
// window closes; the three switches act at once.
class frmAlarms : public ProgramWindow {
 public:
  // Columns 1 to 10 are the fields of a record.
  enum Col {
    Key = 1,
    Name,
    WarningOff,
    WarningOn,
    WarningAction,
    Direction,
    Level,
    Action,
    OnlyIfRunning,
    Tenth,
    Live,
    Trigger,
    Delete
  };

  frmAlarms();

  void Load() override;
  bool QueryUnload() override;
  void Unload() override;
  void KeyDown(int& key, int shift) override;
  void TakeUnits(const UnitChange& units);  // limits that are not saved yet are converted as well

  platform::FlexGrid* grd;
  QComboBox *cmbChannel, *cmbHL, *cmbAction;

 private:
  QCheckBox* Switch(const char* name, const char* caption, const platform::Tag& tag, const char* key, int16_t& value);
  void FillChannelList();
  void FillAlarmGrid();
  void AddStoredRow(const QString& text);
  void FormatAlarmRow(int row);
  void ShowAddRow();
  void RefreshAlarmValues();

  int AddRow() const { return grd->Rows() - 1; }
  bool IsAlarmRowEmpty(int row) const;
  bool EnterCell(int row, int col);  // true when text may be typed there
  void TakeChoice(QComboBox* list);
  void MarkChanged(int row);
  bool PressCell(int row, int col);  // false when it is no cell that acts
  void InsertAlarmRow();
  void DeleteAlarmRow(int row);

  QString RowRecord(int row) const;
  void UpdateAlarms();  // saves the list, and the check goes by it from now on

  grid oGrd;
  bool changed = false;
  QStringList damagedTexts;  // as stored. Until it is edited, a row's data is its place here, from 1
  platform::Timer tmrUpdate{this, 500, [this] { RefreshAlarmValues(); }};
};

}  // namespace app
