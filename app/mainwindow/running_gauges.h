#pragma once

#include <QObject>

namespace app {

class frmMain;

// The eight gauges of the main window: two dials in the place of the channel list while a test records, six numbers in
// a panel below it.
class RunningGauges : public QObject {
 public:
  explicit RunningGauges(frmMain& window);

  void ShowGaugesRunning(bool visible);  // the dials
  void HideGauges();                     // a recording begins: closes the gauges window, or locks the set-up beside it
  void updateMyGaugesStyle();            // as the settings say
  void ShowPanel(bool visible);
  void PlaceDials();

 private:
  void Feed();
  void ShowProperties(size_t index);

  frmMain& window;
};

}  // namespace app
