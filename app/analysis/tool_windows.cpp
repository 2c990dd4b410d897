#include "app/analysis/tool_windows.h"

#include "app/analysis/analysis.h"
#include "app/config/config.h"
#include "shared/rec_ctrl.h"

namespace app {

bool TestIsRecording() {
  return RecCtrlInt(shared::CTRL_datarec) != 0;
}

void DisableWhileRecording(QWidget* control) {
  const auto follow = [control] { control->setEnabled(!TestIsRecording()); };
  QObject::connect(EngineControl, &engine::QVView41::OnRecModeChanged, control, follow, Qt::QueuedConnection);
  follow();
}

}  // namespace app
