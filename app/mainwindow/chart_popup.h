#pragma once

#include <QMenu>

namespace app {

class frmMain;

// The menu under the right mouse button on the chart: the tests, and the channels of the selected one by their kind.
class ChartPopup {
 public:
  explicit ChartPopup(frmMain& window) : window(window) {}

  void Show();
  QMenu* Build();  // pmLista as it is to be shown now; null while there is no test

 private:
  void AddTests();
  void AddChannels();
  void ToggleChannel(int key);

  frmMain& window;
  QMenu* menu = nullptr;
};

}  // namespace app
