#pragma once

#include "app/services/services.h"

namespace app {

// What a sequence, a step test or a steady test is doing, above all other windows. Closing it stops that.
class frmSequencerStatus : public ProgramWindow {
 public:
  frmSequencerStatus();

  void UpdateStatus(const QString& cadena, float rpm, float THR);
  void UpdateStatusText(const QString& txt);
  void UpdateLblLoop(int loop_val, bool visible_);
  void UpdateTimerStatus();
  void ShowTime(const QString& text);  // that is left of a wait; empty when there is none
  // Speed and load: their distance from the target, in thresholds.
  void ShowStability(float speed, float load, bool stable, double secondsLeft);

  bool done = false;        // the steady test has recorded its target
  bool stopsTheRun = true;  // closing the window stops the run

  QLabel *lblSequencer, *lblKeysMessage;
  platform::PictureBox* picStep;

  void Load() override;
  void KeyDown(int& key, int shift) override;
  void Unload() override;

 private:
  void Blink();
  void ShowControlBar();
  void Highlight(bool on);
  QRect Place() const;

  QWidget* picContainer;
  QLabel *lblTime, *lbletloop, *lblLoop, *lblRPM, *lblTHR;
  QLineEdit* txtSteadyTimer;
  QProgressBar *pgbRPM, *pgbTHR;
  QCheckBox* chkDisableSeq;
  platform::PictureBox *picGPS, *picAUX, *cirStep;
  platform::Timer tmrBlink{this, 1000, [this] { Blink(); }};
  bool blink = false;
  QRect openedAt;
};

void DismissSequencerStatus();  // closes it, and stops nothing

}  // namespace app
