#pragma once

#include "app/reports/database/test_database.h"
#include "app/services/services.h"

namespace app {

// Finds the tests of all years by their fields, and opens them.
class frmDatabase : public ProgramWindow {
 public:
  frmDatabase();
  void Load() override;
  void KeyDown(int& key, int shift) override;

 private:
  void LoadSavedFilters();
  void SaveFilters();
  void ShowFilters();
  void AddFilterRow(const FieldFilter& filter = {});
  void EnterFilterCell(int col, bool& cancel);
  void DeleteFilter(int row);
  void CloseFilters();
  void LoadDatabaseGrid();
  void OpenRecord(int row);

  int RecordLimit = 30;
  std::vector<FieldFilter> FieldFilters;
  DatabaseRecords found;  // as the list shows them
  grid oGrd;
  platform::FlexGrid *grdDB, *grdFilter;
  QGroupBox* fraFilter;
  QComboBox* cmbFields;
  QPushButton* cmdMore;  // closes the list with its message
};

}  // namespace app
