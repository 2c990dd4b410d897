#pragma once

class QWidget;

namespace platform {

// Gives a window of fixed size that size before it is created. The desktop takes one that is resized between its
// creation and its appearance for a window without a title bar, and moves it up.
void TakeFinalSize(QWidget* window);

}  // namespace platform
