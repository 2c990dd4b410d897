#pragma once

#include "app/services/services.h"

namespace app {

// The alarms that are on, with their live values, and a chord.
class frmAlarmWarning : public ProgramWindow {
 public:
  frmAlarmWarning();

  void actualizar();  // fills the list, sounds when that is due, and shows the window

  void Load() override;
  void KeyDown(int& key, int shift) override;
  void Unload() override;

  platform::FlexGrid* grd;
  QCheckBox* chkAudio;

 private:
  void TakePlace();
  void KeepPlace();
  bool FillList();  // true when an alarm level is among them, not only warnings
  void RepeatSound();
  void SoundAnew() const;
  void Sound() const;
  void ChooseSound();
  void Clear();

  QString placement;  // the name under which the window's place is kept
  QRect openedAt;
  QString audiofile;
  bool isAlarmTold = false;  // by the check, since the last sound: without a link no check runs
  platform::Timer tmrSound{this, 900, [this] { RepeatSound(); }};
};

}  // namespace app
