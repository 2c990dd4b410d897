#include "app/services/windows/window_helpers.h"

#include <QApplication>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPlainTextEdit>

#include "app/services/program.h"
#include "app/services/text/numbers.h"
#include "app/services/windows/messages.h"
#include "platform/controls.h"
#include "platform/forms/bars.h"
#include "platform/forms/colours.h"

namespace app {

void LockControl(QWidget* control, bool lock) {
  if (qobject_cast<QLineEdit*>(control) || qobject_cast<QPlainTextEdit*>(control)) {
    control->setProperty("readOnly", lock);
    platform::BackColour(control, lock ? 0xFFC0C0 : 0xFFFFFF);
  } else {
    control->setEnabled(!lock);
  }
}

void SelectComboPrefix(QComboBox* list, const QString& text, int length) {
  for (int i = 0; i < list->count(); ++i) {
    if (list->itemText(i).left(length) == text.left(length)) {
      list->setCurrentIndex(i);
      return;
    }
  }
}

void FillComboFromList(QComboBox* list, QString items) {
  list->clear();
  while (!items.isEmpty()) list->addItem(PopToken(items, '|'));
}

// While a test records, the main window has dials in place of its channels, above the panel of gauges. The driver
// watches both.
static void KeepOffTheDials(platform::Form* window) {
  const QWidget* dial = MainWindow.gauge.empty() ? nullptr : MainWindow.gauge.front();
  if (!dial || !dial->isVisible()) return;
  QRect watched;
  for (const QWidget* panel : {dial->parentWidget(), MainWindow.fraRealTime.data()}) {
    if (panel && panel->isVisible()) watched |= QRect(panel->mapToGlobal(QPoint()), panel->size());
  }
  const bool hasPlace = window->isVisible() || window->testAttribute(Qt::WA_Moved);
  if (hasPlace && !window->frameGeometry().intersects(watched)) return;
  // It stays whole on their screen, if need be over them: its title bar closes it.
  constexpr QSize border(4, 32);  // about what a desktop puts around a window
  const QSize size = window->normalGeometry().size() + border;
  const QRect room = dial->screen()->availableGeometry();
  if (window->isMaximized()) platform::WindowState(window, 0);
  window->move(std::max(room.left(), std::min(watched.right() + 1, room.right() - size.width())),
               std::max(room.top(), std::min(watched.top(), room.bottom() - size.height())));
}

void ShowForm(platform::Form* window, bool modal) {
  if (modal) {
    window->ShowModal();
    return;
  }
  window->EnsureLoaded();
  if (!window->IsLoaded()) return;  // it closed itself
  KeepOffTheDials(window);
  window->show();
  window->raise();
  window->activateWindow();
}

void UnloadSafe(platform::Form* window) {
  const QPointer<platform::Form> form = window;
  if (!form) return;
  const QString name = form->objectName();
  const QString failure = Failure([form] { form->close(); });
  if (!failure.isEmpty()) ShowMessage(failure, MessageIcon::Warning, name);
}

void PaintGradient(platform::Surface& target, int top, int width, int height, int edgeColour, int centreColour) {
  if (height <= 0) return;
  QPainter painter = target.Painter();
  for (int i = 0; i <= ToLong(height / 2.0); ++i) {
    const auto blend = [&](int shift) {
      const int edge = edgeColour >> shift & 0xFF, centre = centreColour >> shift & 0xFF;
      return ToInteger(edge + 2.0 * i / height * (centre - edge));
    };
    const QColor colour(std::min<int>(blend(0), 255), std::min<int>(blend(8), 255), std::min<int>(blend(16), 255));
    painter.fillRect(0, top + i, width, 1, colour);
    painter.fillRect(0, top + height - i, width, 1, colour);
  }
}

int16_t ColourBrightness(int colour) {
  return ToInteger(0.3 * (colour & 0xFF) + 0.5 * (colour >> 8 & 0xFF) + 0.2 * (colour >> 16 & 0xFF));
}

int DarkenColour(int colour) {
  return (colour & 0xFEFEFE) / 2;
}

QAction* AddToolbarButton(QToolBar* bar, const QString& image, const QString& tip, const QString& key) {
  if (image.isEmpty()) return bar->addSeparator();
  const QIcon icon = platform::Icon(image);
  if (icon.isNull()) ShowMessage(image + ": Picture not found", MessageIcon::Warning);
  return platform::AddToolButton(bar, key.isEmpty() ? image : key, icon, tip);
}

// Neither pressed nor plain: the mixed look.
static void ShowPressed(QAction* button, bool pressed) {
  if (!button) return;
  button->setCheckable(true);
  button->setChecked(pressed);
  platform::MixedLook(MainWindow.tbr, button->objectName(), !pressed);
}

void UpdateManualScaleButton() {
  if (EngineControl) ShowPressed(MainWindow.manual, !EngineControl->AutoScale());
}

void UpdateAverageHPButton() {
  if (EngineControl && !ProgramClosing) ShowPressed(MainWindow.hp_average, EngineControl->EnableAverageHP());
}

static int KeyByName(const QString& name) {
  static const QHash<QString, int> keys = {{"TAB", Qt::Key_Tab},       {"ENTER", Qt::Key_Return},
                                           {"ESC", Qt::Key_Escape},    {"UP", Qt::Key_Up},
                                           {"DOWN", Qt::Key_Down},     {"LEFT", Qt::Key_Left},
                                           {"RIGHT", Qt::Key_Right},   {"HOME", Qt::Key_Home},
                                           {"END", Qt::Key_End},       {"PGUP", Qt::Key_PageUp},
                                           {"PGDN", Qt::Key_PageDown}, {"DEL", Qt::Key_Delete},
                                           {"DELETE", Qt::Key_Delete}, {"INS", Qt::Key_Insert},
                                           {"BS", Qt::Key_Backspace},  {"BACKSPACE", Qt::Key_Backspace}};
  if (name.startsWith('F') && name.size() > 1) return Qt::Key_F1 + name.mid(1).toInt() - 1;
  return keys.value(name);
}

void SendKeystrokes(const QString& keys, bool wait) {
  Qt::KeyboardModifiers held;
  for (int i = 0; i < keys.size(); ++i) {
    const QChar c = keys[i];
    if (c == '+' || c == '^' || c == '%') {
      held |= c == '+' ? Qt::ShiftModifier : c == '^' ? Qt::ControlModifier : Qt::AltModifier;
      continue;
    }
    int key = c == '~' ? int(Qt::Key_Return) : c.toUpper().unicode();
    QString text = c == '~' ? "\r" : QString(c);
    const int end = int(keys.indexOf('}', i + 2));
    if (c == '{' && end > 0) {
      const QString name = keys.mid(i + 1, end - i - 1).toUpper();
      i = end;
      key = name.size() == 1 ? name[0].unicode() : KeyByName(name);
      text = name.size() == 1 ? name : key == Qt::Key_Return ? "\r" : key == Qt::Key_Tab ? "\t" : "";
    }
    QWidget* target = QApplication::focusWidget();
    if (!target) return;
    for (const auto type : {QEvent::KeyPress, QEvent::KeyRelease}) {
      auto* event = new QKeyEvent(type, key, held, text);
      if (!wait) {
        QCoreApplication::postEvent(target, event);
        continue;
      }
      QCoreApplication::sendEvent(target, event);
      delete event;
    }
    held = {};
  }
}

void SendTabKey() {
  SendKeystrokes("{TAB}", true);  // or the next letters would reach the old field when the program is busy
}

}  // namespace app
