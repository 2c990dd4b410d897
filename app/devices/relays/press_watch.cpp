/*
 * While Watch is on, sees the events of the whole application and calls ended for each one that
 * ends a press or could hide its release; it holds none of them back.
 */
#include "app/devices/relays/press_watch.h"

#include <QApplication>
#include <QKeyEvent>
#include <QWidget>

namespace app {

void PressWatch::Watch(bool on) {
  if (on) {
    qApp->installEventFilter(this);
  } else {
    qApp->removeEventFilter(this);
  }
}

static bool EndsPress(const QObject* receiver, const QEvent* event) {
  switch (event->type()) {
    case QEvent::KeyRelease:  // only one that reaches a control is known to be no repeat
      return receiver->isWidgetType() && !static_cast<const QKeyEvent*>(event)->isAutoRepeat();
    case QEvent::MouseButtonRelease:
    case QEvent::UngrabMouse:
    case QEvent::TouchCancel:
    case QEvent::WindowDeactivate:
    case QEvent::ApplicationDeactivate:
      return true;
    case QEvent::Show:
    case QEvent::Hide: {
      const auto* window = qobject_cast<const QWidget*>(receiver);
      // A tooltip may appear over a button while it is held, and must not end the press.
      return window && window->isWindow() && window->windowType() != Qt::ToolTip;
    }
    default:
      return false;
  }
}

bool PressWatch::eventFilter(QObject* receiver, QEvent* event) {
  if (EndsPress(receiver, event)) ended();
  return false;
}

}  // namespace app
