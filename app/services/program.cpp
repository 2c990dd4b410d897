#include "app/services/program.h"

namespace app {

QPointer<engine::QVView41> EngineControl;
double FrameRate = 50;
double UnitClockFrequency = 921600;
bool ProgramClosing = false;
QString TestFolder;
MainWindowControls MainWindow;

}  // namespace app
