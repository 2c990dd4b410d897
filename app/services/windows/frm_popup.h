#pragma once

#include "app/services/windows/program_window.h"

namespace app {

// The results after a run, in large letters in the corner of the screen or all over it. A click lets the user move and
// size it for some seconds; maximised then, it opens all over the screen from now on.
class frmPopup : public ProgramWindow {
 public:
  frmPopup();
  void Load() override;
  void Resize() override;
  void Unload() override;

  QLabel* lblPopup;
  platform::Timer tmrHide{this, 8000, [this] { EndGrab(); }};  // runs while it can be moved

 protected:
  void mousePressEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override;

 private:
  void EndGrab();
  void ChangeMode(bool maximised);
  bool wasMaximised = false, changing = false;
};

inline bool PopupWindowOpen() {
  return platform::Loaded<frmPopup>();
}

// Its width in percent of the screen, 20 to 90; 100 all over the screen. The configuration loads and saves it.
extern int16_t PopupWindowPct;

}  // namespace app
