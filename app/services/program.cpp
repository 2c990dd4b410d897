#include "app/services/program.h"

#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"

namespace app {

QPointer<engine::QVView41> EngineControl;
double FrameRate = shared::samplesPerSecond;
double UnitClockFrequency = 921600;
bool ProgramClosing = false;
QString TestFolder;
MainWindowControls MainWindow;

float RecCtrl(int item) {
  return EngineControl ? EngineControl->RecCtrl(item) : 0;
}

int RecCtrlInt(int item) {
  return int(std::clamp(RecCtrl(item), -2e9F, 2e9F));
}

void RecCtrl(int item, float value) {
  if (EngineControl) EngineControl->RecCtrl(item, value);
}

int RunState() {
  return RecCtrlInt(shared::CTRL_waiting);
}

int UnitModel() {
  return RecCtrlInt(shared::CTRL_qvx_device);
}

float TestValue(int test, int item) {
  return EngineControl->Test(test, item).toFloat();
}

}  // namespace app
