#pragma once

#include "platform/forms/controls.h"

namespace app {

class frmMain;

// Name, peak power and peak torque of every test in large type, over the chart. The operator drags it aside.
class ResultsGrid : public QObject {
 public:
  explicit ResultsGrid(frmMain& window);

  void showResults();  // or hides them
  void Refresh();      // while they are shown; back in their first place
  bool IsShown() const { return !grdResult->isHidden(); }

 private:
  void Fill();
  void Place(double scale);

  frmMain& window;
  platform::FlexGrid* grdResult;
  QPointF grabbed;  // twips within the grid
};

}  // namespace app
