#pragma once

#include <QWidget>
#include <functional>

namespace app {

// Tells a window of every turn of the wheel over it, also over its controls, which then take it as always.
// Keys: 1 left, 2 right, 16 middle button, 4 Shift, 8 Ctrl. Rotation: 120 for a notch away from the user, -120 towards
// him. The position is that of the pointer on the screen, in pixels.
using MouseWheelHandler = std::function<void(int keys, int rotation, int x, int y)>;
void HookMouseWheel(QWidget* window, MouseWheelHandler mousewheel);  // a second time replaces the first
void UnhookMouseWheel(QWidget* window);

bool IsPointInWindow(const QWidget* window, int x, int y);  // edges included

}  // namespace app
