#pragma once

#include <functional>

namespace platform {

// Called when the system wants the program to end: it shuts down, or Ctrl+C was pressed in the program's terminal. A
// second request ends it at once.
void OnEndRequest(std::function<void()> end);

}  // namespace platform
