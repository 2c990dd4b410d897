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

  platform::FlexGrid* grd;
  QCheckBox* chkAudio;

 private:
  bool FillList();  // true when an alarm level is among them, not only warnings
  void Sound() const;
  void ChooseSound();
  void Clear();

  QString audiofile;
};

}  // namespace app
