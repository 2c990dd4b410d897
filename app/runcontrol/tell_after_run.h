#pragma once

#include <QString>

namespace app {

// A message that nobody needs during the run waits until it is over: its box would take the keyboard away. None holds
// up the end of the program.
void TellAfterRun(const QString& text);

}  // namespace app
