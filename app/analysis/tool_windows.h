#pragma once

#include "app/services/services.h"

// What the windows of this area do alike.
namespace app {

bool TestIsRecording();  // test 0 is not whole yet, and has to stay test 0
void DisableWhileRecording(QWidget* control);

}  // namespace app
