#include "app/analysis/tool_windows.h"

#include "app/analysis/analysis.h"
#include "app/config/config.h"

namespace app {

void DisableWhileRecording(QWidget* control) {
  const auto follow = [control] { control->setEnabled(!IsRecording()); };
  QObject::connect(EngineControl, &engine::QVView41::OnRecModeChanged, control, follow, Qt::QueuedConnection);
  follow();
}

}  // namespace app
