#pragma once

#include <QObject>

namespace app {

class frmMain;

// The list of tests as the operator sees and uses it. Row r shows test r - 1 of Tests. The current row is the engine's
// selected test, also one that the chart hides: what commands are for.
class TestGrid : public QObject {
 public:
  explicit TestGrid(frmMain& window);

  void InitGridHeaders();              // captions in the current language and units
  void NameRollerColumns();            // of the rollers that the bench has
  void LoadDefaultColWidths();         // unless some are stored
  void ActualizaGrid(bool originals);  // the results of all tests; as RefreshTestResults
  void UpdateGridTestColors();         // and selects the newest test
  void SelectRow();                    // of the selected test
  void SelectTest(int test);

  void ShowHideAll();  // hides all tests, then shows them, and so on
  void ShowOnly(int test);
  void ShowMarks();  // of the tests that are on the chart

 private:
  void InsertRow();
  void ShowCell(int test, int column);
  void ShowCaption(int column);
  void FitResult(int test, int column);
  void RowChosen();
  void Click();
  void ToggleOnChart(int test);
  void Press(int button, int shift, double x, double y);
  void ShowTestMenu();
  void ShowTip();
  void Choose(const char* entry);  // of the menus, if it can be used
  void PressKey(int key, int shift);

  frmMain& window;
  bool AllTestsShown = false;
  bool pressedBelow = false;  // where there is no test
};

bool IsOnChart(int test);

// What the list tells of the configuration that a unit had: "Ver=4.1  KP=12  ...".
QString UnitConfigurationTip(const QString& version, const QString& configuration);

}  // namespace app
