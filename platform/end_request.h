#pragma once

#include <functional>

namespace platform {

// Called when the system wants the program to end: it shuts down, or Ctrl+C was pressed in the program's terminal. A
// second request ends it at once, unless the first has been answered.
void OnEndRequest(std::function<void()> end);

// Called when the program is being ended without its say, with all its objects still there: the display is lost, or an
// exception was not caught. No window can be shown, no event runs, and the process ends afterwards. An empty function
// takes it back, before main returns.
void OnSuddenEnd(std::function<void()> lastSteps);

}  // namespace platform
