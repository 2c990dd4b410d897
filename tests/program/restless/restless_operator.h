#pragma once

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QComboBox>
#include <QLineEdit>
#include <QMenuBar>
#include <QRegularExpression>
#include <QWindow>
#include <random>

#include "tests/app/mainwindow/whole_program.h"

// Does at random what hands can do to the windows that are open. The same seed makes the same choices.
class RestlessOperator {
 public:
  RestlessOperator(WholeProgram& program, unsigned seed) : program(program), random(seed) {}

  int Below(qsizetype count) { return int(random() % size_t(count)); }
  bool OneIn(int count) { return Below(count) == 0; }
  template <class T>
  T OneOf(const QList<T>& choices) {
    return choices.isEmpty() ? T() : choices[Below(choices.size())];
  }
  // None of them is a path.
  QString AnyText() {
    if (OneIn(2)) return QString::number(Below(OneIn(2) ? 12 : 6000));
    return OneOf<QString>({"", "0", "-1", "0.001", "1,5", "-32769", "65536", "99999999999", "1e38", "nan", "abc", "%1",
                           "a'b\"c;", "Größe €", QString(300, 'w')});
  }

  // The last lines tell what led to a crash.
  static void Note(const QString& deed) {
    fprintf(stderr, "%.2f [state %d, %d tests] %s\n", platform::Now(), app::RunState(), int(app::Tests.Count()),
            qPrintable(deed.left(120)));
  }

  void Act() {
    if (QWidget* popup = QApplication::activePopupWidget()) return AnswerPopup(popup);
    QWidget* window = QApplication::activeModalWidget();
    if (!window) {
      const QWidgetList open = OpenWindows();
      window = OneIn(12) ? &program.Window() : OneIn(6) || !open.contains(last) ? OneOf(open) : last.data();
      if (open.size() > 5 && OneIn(8)) return Close(OneOf(open));
    }
    if (!window) return;
    if (IsLeftOut(window)) return Close(window);
    last = window;
    window->activateWindow();
    const int deed = Below(100);
    if (deed < (window == &program.Window() ? 60 : 8) && ChooseFromMenuBar(window)) return;
    if (deed >= 97) return Close(window);
    if (deed == 96) {
      Note("resize " + window->objectName());
      const int width = 200 + Below(1400);
      return window->resize(width, 150 + Below(800));
    }
    if (QWidget* control = OneOf(Controls(window))) deed >= 84 ? PressAnyKey(control) : Use(control);
  }

  QWidgetList OpenWindows() const {
    QWidgetList open = QApplication::topLevelWidgets();
    open.removeIf([](QWidget* window) { return !window->isVisible() || !qobject_cast<platform::Form*>(window); });
    std::ranges::sort(open, {}, &QObject::objectName);  // they come in the order of their addresses
    return open;
  }

 private:
  // What would reach beyond this process, or end the round.
  static bool IsLeftOut(const QObject* object) {
    static const QRegularExpression names(R"(mail|^txtIP|^txtAddress|^cmdSearch|^mnCom\(|^mnSalir|^mnAuto$|Ethernet)",
                                          QRegularExpression::CaseInsensitiveOption);
    return object && (object->objectName().contains(names) || IsLeftOut(object->parent()));
  }

  static QString Name(const QWidget* control) {
    const QWidget* named = control;
    while (named->parentWidget() && (named->objectName().isEmpty() || named->objectName().startsWith("qt_"))) {
      named = named->parentWidget();
    }
    return control->window()->objectName() + '.' + named->objectName();
  }

  static QWidgetList Controls(QWidget* window) {
    QWidgetList controls = window->findChildren<QWidget*>();
    controls.removeIf([window](QWidget* control) {
      const bool onlyShows = control->layout() || control->inherits("QLabel") || control->inherits("QMenuBar");
      return onlyShows || !control->isVisible() || !control->isEnabled() || control->window() != window ||
             control->size().isEmpty() || IsLeftOut(control);
    });
    return controls;
  }

  QAction* AnyEntry(QList<QAction*> entries) {
    entries.removeIf([](QAction* entry) {
      return !entry->isVisible() || !entry->isEnabled() || entry->isSeparator() || IsLeftOut(entry);
    });
    return OneOf(entries);
  }

  void Choose(QAction* entry) {
    while (entry && entry->menu()) {
      QMenu* menu = entry->menu();
      Q_EMIT menu->aboutToShow();
      entry = AnyEntry(menu->actions());
    }
    if (!entry) return;
    Note("menu " + entry->objectName() + ' ' + entry->text());
    entry->trigger();
  }

  bool ChooseFromMenuBar(QWidget* window) {
    auto* bar = window->findChild<QMenuBar*>();
    if (!bar || !bar->isVisible()) return false;
    QList<QAction*> menus;  // the longer one is, the more often
    for (QAction* title : bar->actions()) {
      if (title->menu()) menus += QList<QAction*>(title->menu()->actions().size(), title);
    }
    Choose(AnyEntry(menus));
    return true;
  }

  void AnswerPopup(QWidget* popup) {
    if (auto* menu = qobject_cast<QMenu*>(popup)) {
      QAction* entry = AnyEntry(menu->actions());
      menu->close();
      return Choose(entry);
    }
    popup->close();
  }

  void Close(QWidget* window) {
    if (window == &program.Window()) return;
    Note("close " + window->objectName());
    window->close();
  }

  static void Key(QPointer<QWindow> window, Qt::Key key, const QString& text = {}, Qt::KeyboardModifiers held = {}) {
    for (const QTest::KeyAction action : {QTest::Press, QTest::Release}) {
      if (window) QTest::simulateEvent(window, action == QTest::Press, key, held, text, false);
    }
  }

  void PressAnyKey(QWidget* control) {
    using namespace Qt;
    const QPointer<QWindow> window = control->window()->windowHandle();
    const Qt::Key key = OneIn(2)   ? OneOf<Qt::Key>({Key_Return, Key_Escape, Key_Space, Key_Tab, Key_Delete, Key_Insert,
                                                     Key_Up, Key_Down, Key_Left, Key_Right, Key_PageUp, Key_PageDown,
                                                     Key_Home, Key_End, Key_Plus, Key_Minus, Key_Backspace})
                        : OneIn(2) ? Qt::Key(Key_F1 + Below(12))
                        : OneIn(3) ? Qt::Key(Key_0 + Below(10))
                                   : Qt::Key(Key_A + Below(26));
    const KeyboardModifiers held = OneOf<KeyboardModifiers>({{}, {}, {}, ControlModifier, ShiftModifier});
    Note("key " + QKeySequence(int(key) | int(held)).toString() + " in " + Name(control));
    if (control->focusPolicy() != NoFocus) control->setFocus();
    const QString text = key == Key_Return ? "\r" : key < 128 ? QString(QChar(int(key))) : QString();
    Key(window, key, text, held);
  }

  void Type(QPointer<QWidget> control) {
    const QString text = AnyText();
    const QPointer<QWindow> window = control->window()->windowHandle();
    Note("type into " + Name(control) + ": " + text);
    control->setFocus();
    if (auto* field = qobject_cast<QLineEdit*>(control)) field->selectAll();
    if (text.isEmpty()) Key(window, Qt::Key_Backspace);
    for (const QChar letter : text.left(40)) Key(window, Qt::Key(letter.toUpper().unicode()), letter);
    if (OneIn(2)) OneIn(2) ? Key(window, Qt::Key_Return, "\r") : Key(window, Qt::Key_Tab, "\t");
  }

  QPoint AnyPoint(const QWidget* control) {
    const int x = Below(control->width());
    return control->mapTo(control->window(), QPoint(x, Below(control->height() / (OneIn(2) ? 1 : 4) + 1)));
  }

  void Use(QPointer<QWidget> control) {
    if (qobject_cast<QLineEdit*>(control)) return Type(control);
    if (auto* button = qobject_cast<QAbstractButton*>(control)) {
      Note("click " + Name(button) + ' ' + button->text());
      if (button->focusPolicy() & Qt::ClickFocus) button->setFocus();
      if (control) button->click();
      return;
    }
    if (auto* list = qobject_cast<QComboBox*>(control); list && list->count() > 0) {
      const int index = Below(list->count());
      Note("pick " + Name(list) + ' ' + list->itemText(index));
      list->setCurrentIndex(index);
      if (control) Q_EMIT list->activated(index);
      return;
    }
    // Through the window, as the desktop sends it: focus, double clicks and pop-up menus follow.
    const QPointer<QWindow> window = control->window()->windowHandle();
    const bool isTable = qobject_cast<QAbstractItemView*>(control->parent());
    const QPoint from = AnyPoint(control), to = OneIn(3) ? AnyPoint(control) : from;
    const Qt::MouseButton button = OneIn(5) ? Qt::RightButton : Qt::LeftButton;
    Note(QString("mouse %1 on %2 at %3, %4").arg(int(button)).arg(Name(control)).arg(from.x()).arg(from.y()));
    if (OneIn(6)) {
      QTest::mouseDClick(window, Qt::LeftButton, {}, from);
    } else {
      QTest::mousePress(window, button, {}, from);
      if (window && to != from) QTest::mouseMove(window, to);
      if (window) QTest::mouseRelease(window, button, {}, to);
    }
    if (isTable && control && control->isVisible() && OneIn(2)) Type(control->parentWidget());
  }

  WholeProgram& program;
  std::mt19937 random;
  QPointer<QWidget> last;
};
