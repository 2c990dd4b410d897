#pragma once

#include "app/services/windows/program_window.h"

namespace app {

// Explains one field.
class frmHelp : public ProgramWindow {
 public:
  frmHelp();
  void Load() override;

  int16_t help_num = 0;  // of HelpText
  int16_t pic_help = 0;  // 1 to 8; 0 for no picture

  QLabel *lblField, *lblHelp;
  std::array<QLabel*, 8> picHelp;
};

void ShowHelp(int textNumber, int picture = 0);

}  // namespace app
