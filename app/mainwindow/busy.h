#pragma once

#include "app/services/services.h"

namespace app {

// The main window shows the hourglass while it lives, whatever ends it.
class Busy {
 public:
  Busy() {
    if (MainWindow.window) MainWindow.window->setCursor(Qt::WaitCursor);
  }
  ~Busy() {
    if (MainWindow.window) MainWindow.window->unsetCursor();
  }
  Busy(const Busy&) = delete;
};

}  // namespace app
