#pragma once

#include "app/services/services.h"

namespace app {

// Such tools insert tests or calculate: what is being recorded has to stay test 0, and is not whole yet.
void DisableWhileRecording(QWidget* control);

}  // namespace app
