#include "app/services/windows/mouse_wheel.h"

#include <QPointer>
#include <QWheelEvent>
#include <QWindow>

namespace app {

// Listens where the system hands over the event, before any control has seen it.
class WheelHook : public QObject {
 public:
  WheelHook(QWidget* window, MouseWheelHandler handler) : QObject(window), handler(std::move(handler)) {
    window->winId();
    window->window()->windowHandle()->installEventFilter(this);
  }

  bool eventFilter(QObject*, QEvent* event) override {
    if (event->type() != QEvent::Wheel) return false;
    const auto* wheel = static_cast<QWheelEvent*>(event);
    const QPoint at = wheel->globalPosition().toPoint();
    if (!IsPointInWindow(static_cast<QWidget*>(parent()), at.x(), at.y())) return false;
    const auto flag = [](bool on, int value) { return on ? value : 0; };
    const auto buttons = wheel->buttons();
    const auto held = wheel->modifiers();
    const auto call = handler;  // the window may unhook itself
    call(flag(buttons & Qt::LeftButton, 1) + flag(buttons & Qt::RightButton, 2) + flag(held & Qt::ShiftModifier, 4) +
             flag(held & Qt::ControlModifier, 8) + flag(buttons & Qt::MiddleButton, 16),
         wheel->angleDelta().y(), at.x(), at.y());
    return false;
  }

 private:
  MouseWheelHandler handler;
};

void HookMouseWheel(QWidget* window, MouseWheelHandler mousewheel) {
  UnhookMouseWheel(window);
  new WheelHook(window, std::move(mousewheel));
}

void UnhookMouseWheel(QWidget* window) {
  for (QObject* child : QObjectList(window->children())) {
    if (dynamic_cast<WheelHook*>(child)) delete child;
  }
}

bool IsPointInWindow(const QWidget* window, int x, int y) {
  const QPoint corner = window->mapToGlobal(QPoint(0, 0));
  return x >= corner.x() && x <= corner.x() + window->width() && y >= corner.y() && y <= corner.y() + window->height();
}

}  // namespace app
