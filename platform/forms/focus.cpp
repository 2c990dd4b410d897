#include "platform/forms/focus.h"

#include <QApplication>
#include <QComboBox>
#include <QHash>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMenuBar>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QScopedValueRollback>
#include <QTabBar>
#include <QWindow>

#include "platform/forms/form.h"
#include "platform/timer.h"

namespace platform {

static QHash<const QObject*, std::function<bool()>> steps;
static QPointer<QWidget> field;  // has the focus, and a text or a step that is still to run
static QString confirmed;        // the field's text before what is being typed
static bool typed = false;       // by the operator, since then
static bool committing = false;
static bool refused = false;  // just now: the click that took the focus does nothing

static bool keyRepeats = false;

bool keys::IsRepeat() {
  return keyRepeats;
}

static std::function<bool(int key, int shift)> seeFirst;

void keys::SeeFirst(std::function<bool(int key, int shift)> handler) {
  seeFirst = std::move(handler);
}

void OnValidate(QWidget* control, std::function<bool()> step) {
  WatchFocusAndKeys();
  if (!steps.contains(control)) QObject::connect(control, &QObject::destroyed, [control] { steps.remove(control); });
  steps[control] = std::move(step);
}

static QLineEdit* TextOf(QWidget* control) {
  auto* combo = qobject_cast<QComboBox*>(control);
  return combo ? combo->lineEdit() : qobject_cast<QLineEdit*>(control);
}

static void KeepConfirmed() {
  typed = false;
  if (const QLineEdit* text = TextOf(field)) confirmed = text->text();
}

bool CommitField() {
  if (!field || committing) return true;
  const QScopedValueRollback running(committing, true);
  const auto step = steps.value(field);
  if (step && !step()) return false;
  KeepConfirmed();
  return true;
}

void DropTyping() {
  QLineEdit* text = TextOf(field);  // what was written in a memo is too much to lose
  if (!text) return;
  field = nullptr;
  if (typed && text->text() != confirmed) text->setText(confirmed);
}

bool CommitFieldWithin(const QWidget* window) {
  return !field || !window->isAncestorOf(field) || CommitField();
}

void ForgetField(const QWidget* window) {
  if (field && window->isAncestorOf(field)) field = nullptr;
}

static Form* FormOf(QWidget* control) {
  for (; control; control = control->isWindow() ? nullptr : control->parentWidget()) {
    if (auto* form = qobject_cast<Form*>(control)) return form;
  }
  return nullptr;
}

// A desktop repeats a held key as a release and a press of the same moment. Qt marks the two only when the press has
// arrived by the time it reads the release: on a busy PC every fifth pair looks like a new stroke, and a relay
// chatters.
class HeldKey {
 public:
  HeldKey() { wait.setSingleShot(true); }

  // True when the event is kept back: the release of a function key waits for the press that would undo it.
  bool KeepsBack(QWindow* to, const QKeyEvent& event) {
    if (delivering || event.timestamp() == 0) return false;
    if (Repeats(event)) release.reset();
    Deliver();
    if (event.type() != QEvent::KeyRelease || event.isAutoRepeat()) return false;
    key = event.key();
    releasedAt = event.timestamp();
    if (key < Qt::Key_F1 || key > Qt::Key_F12) return false;
    window = to;
    release.reset(event.clone());
    wait.start();
    return true;
  }

  bool Repeats(const QKeyEvent& event) const {
    return event.type() == QEvent::KeyPress && event.key() == key && releasedAt != 0 && event.timestamp() == releasedAt;
  }

 private:
  void Deliver() {
    const QScopedValueRollback passes(delivering, true);
    if (const auto event = std::move(release); event && window) QCoreApplication::sendEvent(window, event.get());
  }

  bool delivering = false;
  int key = 0;
  quint64 releasedAt = 0;
  QPointer<QWindow> window;
  std::unique_ptr<QKeyEvent> release;
  Timer wait{50, [this] { Deliver(); }};
};

class Watcher : public QObject {
 public:
  using QObject::QObject;

  bool eventFilter(QObject* receiver, QEvent* event) override {
    if (receiver->isWindowType() && (event->type() == QEvent::KeyPress || event->type() == QEvent::KeyRelease)) {
      seen = nullptr;  // a new stroke, though its event may lie where the last one lay
      return heldKey.KeepsBack(static_cast<QWindow*>(receiver), *static_cast<QKeyEvent*>(event));
    }
    if (!receiver->isWidgetType()) return false;
    auto* control = static_cast<QWidget*>(receiver);
    switch (event->type()) {
      case QEvent::FocusIn:
        FocusIn(control, static_cast<QFocusEvent*>(event)->reason());
        return false;
      case QEvent::FocusOut:
        FocusOut(control, static_cast<QFocusEvent*>(event)->reason());
        return false;
      case QEvent::Show:
        if (control->isWindow() && control->isModal()) RiseAboveTopmost(control);
        return false;
      case QEvent::Wheel:
        if (!IsDeliberateSlider(control)) return false;
        event->ignore();  // the page scrolls
        return true;
      case QEvent::Shortcut:
        // Alt and the letter of a page give the tabs the keyboard as a click does, also when that page is open already.
        if (qobject_cast<QTabBar*>(control)) control->setFocus(Qt::ShortcutFocusReason);
        return false;
      case QEvent::MouseButtonPress:
      case QEvent::MouseButtonDblClick:
      case QEvent::MouseMove:
      case QEvent::MouseButtonRelease:
        return Mouse(control, static_cast<QMouseEvent*>(event));
      case QEvent::KeyPress:
      case QEvent::KeyRelease:
        return Key(control, static_cast<QKeyEvent*>(event));
      default:
        return false;
    }
  }

 private:
  // A question takes all input: hidden behind a window that stays on top, it would look like a program that hangs.
  static void RiseAboveTopmost(QWidget* question) {
    for (const QWindow* other : QGuiApplication::topLevelWindows()) {
      if (!other->isVisible() || !other->flags().testFlag(Qt::WindowStaysOnTopHint)) continue;
      if (QWindow* own = question->windowHandle()) own->setFlag(Qt::WindowStaysOnTopHint);
      return;
    }
  }

  // Every text is one, with or without a step: Esc brings back what it was.
  static bool IsField(QWidget* control) { return steps.contains(control) || TextOf(control); }

  void Adopt(QWidget* control) {
    field = control;
    KeepConfirmed();
    disconnect(typing);
    if (const QLineEdit* text = TextOf(control)) typing = connect(text, &QLineEdit::textEdited, [] { typed = true; });
  }

  void FocusIn(QWidget* control, Qt::FocusReason reason) {
    if (IsField(control) && !refused) {
      if (field && field != control) CommitField();  // it was left for another window
      Adopt(control);
    }
    // A text is selected when it gets the focus from a click or from code too, as the Tab key does it.
    auto* text = qobject_cast<QLineEdit*>(control);
    if (!text || !FormOf(control)) return;
    if (reason == Qt::OtherFocusReason) text->selectAll();
    if (reason == Qt::MouseFocusReason) entered = text;
  }

  void FocusOut(QWidget* control, Qt::FocusReason reason) {
    // A menu or another window takes the keys, but the field is not left.
    const QWidget* next = QApplication::focusWidget();
    const bool toOtherWindow = reason == Qt::ActiveWindowFocusReason && !(next && next->window() == control->window());
    if (control != field || reason == Qt::PopupFocusReason || reason == Qt::MenuBarFocusReason || toOtherWindow) return;
    if (reason != Qt::TabFocusReason && next && next->property("cancels").toBool()) DropTyping();
    if (CommitField() || !control->isVisible() || !control->isEnabled()) {
      if (field == control) field = nullptr;
      return;
    }
    refused = true;
    QTimer::singleShot(0, qApp, [left = QPointer(control)] {
      refused = false;
      if (left) left->setFocus();
    });
  }

  bool Press(QWidget* control) {
    // These act on the press itself: a field with text that it refuses has to stop that.
    const bool acts = qobject_cast<QTabBar*>(control) || qobject_cast<QMenuBar*>(control);
    return refused || (acts && !CommitField());
  }

  static bool IsDeliberateSlider(QWidget* control) {
    return qobject_cast<QAbstractSlider*>(control) && control->property("deliberate").toBool();
  }

  static bool HoldsNumber(const QLineEdit* text) {
    bool isNumber = false;
    if (text) text->text().replace(',', '.').toDouble(&isNumber);
    return isNumber;
  }

  // A hand trembles: only one that drags marks a part of a text.
  bool Trembles(const QMouseEvent& event) {
    const bool isStill = pressedAt && event.buttons() != Qt::NoButton &&
                         (event.globalPosition() - *pressedAt).manhattanLength() < QApplication::startDragDistance();
    if (!isStill) pressedAt.reset();
    return isStill;
  }

  bool Mouse(QWidget* control, QMouseEvent* event) {
    auto* text = qobject_cast<QLineEdit*>(control);
    // The pressed wheel would move the one, and insert into the other what was marked elsewhere.
    if (event->button() == Qt::MiddleButton && (IsDeliberateSlider(control) || HoldsNumber(text))) return true;
    if (event->type() == QEvent::MouseMove) return text && Trembles(*event);
    if (event->type() == QEvent::MouseButtonRelease || marking) return false;
    pressedAt = event->globalPosition();
    const bool isDouble = event->type() == QEvent::MouseButtonDblClick;
    const bool enters = std::exchange(entered, nullptr) == control;
    if (!isDouble && Press(control)) return true;
    // A click that enters a text marks all of it, as the Tab key does, and so does a double click in a number, of which
    // Qt marks what lies between two points.
    if (!text || !(isDouble ? HoldsNumber(text) : enters)) return false;
    const QPointer<QLineEdit> self = text;
    const QScopedValueRollback once(marking, true);
    QCoreApplication::sendEvent(text, event);  // it places the caret
    if (self) self->selectAll();
    return true;
  }

  void BeforeTyping(QWidget* control, const QKeyEvent& event) {
    if (event.key() == Qt::Key_Escape) return;
    if (!field && IsField(control)) Adopt(control);  // typing goes on after an Esc
    if (!typed) KeepConfirmed();
  }

  static void DropOnEscape(const QWidget* control, int key) {
    if (key == keys::Escape && control == field) DropTyping();
  }

  // In a text of several lines these keys only page.
  static bool IsPaging(const QWidget* control, const QKeyEvent& event) {
    return qobject_cast<const QPlainTextEdit*>(control) &&
           (event.key() == Qt::Key_PageUp || event.key() == Qt::Key_PageDown);
  }

  bool IsSeenFirst(const QKeyEvent& event) const {
    const bool repeats = event.isAutoRepeat() || heldKey.Repeats(event);
    return seeFirst && !repeats && seeFirst(KeyCode(event), ShiftBits(event.modifiers()));
  }

  bool Key(QWidget* control, QKeyEvent* event) {
    // What a control does not take goes on to its container; the window has seen it then.
    const bool passedOn = event == seen && seenBy && control == seenBy->parentWidget();
    const QPointer<QWidget> target = control;
    const auto remember = qScopeGuard([&] {  // now: a box that opens meanwhile has strokes of its own
      seen = event;
      seenBy = target;
    });
    const QPointer<Form> form = FormOf(control);
    if (!passedOn && event->type() == QEvent::KeyPress) {
      BeforeTyping(control, *event);
      // A box has the key as well: it closes.
      if (IsSeenFirst(*event) && form && !form->isModal()) return true;
      if (!target) return true;
      if (!form || !form->keyPreview) DropOnEscape(control, KeyCode(*event));
    }
    if (passedOn || replacing || !form || !form->keyPreview || event->key() == Qt::Key_Tab ||
        event->key() == Qt::Key_Backtab || IsPaging(control, *event)) {
      return false;
    }
    int key = KeyCode(*event);
    const bool hasCode = key != 0;  // most signs and accented letters have none, and are still typed
    const int shift = ShiftBits(event->modifiers());
    const QScopedValueRollback repeats(keyRepeats, event->isAutoRepeat() || heldKey.Repeats(*event));
    if (event->type() == QEvent::KeyRelease) {
      if (keyRepeats) return false;  // the key is still down
      form->KeyUp(key, shift);
      return !target || (hasCode && key == 0);
    }
    Q_EMIT form->KeyComes(key, shift);
    DropOnEscape(target, key);  // unless it has closed something else
    if (form && key != 0) form->KeyDown(key, shift);
    if (form && form->IsLoaded() && key != 0) form->AfterKeyDown(key, shift);
    if (!form || !form->IsLoaded() || !target || (hasCode && key == 0)) return true;
    if (auto* button = qobject_cast<QPushButton*>(control); button && key == keys::Enter) {
      // Enter also walks from field to field: once too often, or held down, it must not set anything going.
      if (keyRepeats) return true;
      if (!button->property("deliberate").toBool()) return button->click(), true;
    }
    const int character = event->text().size() == 1 ? event->text()[0].unicode() : 0;
    if (character == 0 || character == 127) return false;
    int changed = character;
    Q_EMIT form->CharacterComes(changed);
    if (form && changed != 0) form->KeyPress(changed);
    if (!form || !form->IsLoaded() || !target || changed == 0) return true;
    if (changed == character) return false;
    const QScopedValueRollback again(replacing, true);
    QKeyEvent other(QEvent::KeyPress, QChar(changed).toUpper().unicode(), event->modifiers(), QChar(changed));
    QCoreApplication::sendEvent(control, &other);
    return true;
  }

  HeldKey heldKey;
  QMetaObject::Connection typing;
  const QEvent* seen = nullptr;
  QPointer<QWidget> seenBy;
  bool replacing = false;
  QPointer<QWidget> entered;         // by the click that is on its way
  std::optional<QPointF> pressedAt;  // until the hand moves
  bool marking = false;
};

void WatchFocusAndKeys() {
  static QPointer<Watcher> watcher;
  if (watcher || !qApp) return;
  watcher = new Watcher(qApp);
  qApp->installEventFilter(watcher);
}

int ShiftBits(Qt::KeyboardModifiers modifiers) {
  return (modifiers & Qt::ShiftModifier ? 1 : 0) + (modifiers & Qt::ControlModifier ? 2 : 0) +
         (modifiers & Qt::AltModifier ? 4 : 0);
}

int ButtonBits(Qt::MouseButtons buttons) {
  return (buttons & Qt::LeftButton ? 1 : 0) + (buttons & Qt::RightButton ? 2 : 0) +
         (buttons & Qt::MiddleButton ? 4 : 0);
}

int KeyCode(const QKeyEvent& event) {
  static const QHash<int, int> codes = {
      {Qt::Key_Backspace, 8},   {Qt::Key_Tab, 9},       {Qt::Key_Backtab, 9},   {Qt::Key_Clear, 12},
      {Qt::Key_Return, 13},     {Qt::Key_Enter, 13},    {Qt::Key_Shift, 16},    {Qt::Key_Control, 17},
      {Qt::Key_Alt, 18},        {Qt::Key_Pause, 19},    {Qt::Key_CapsLock, 20}, {Qt::Key_Escape, 27},
      {Qt::Key_Space, 32},      {Qt::Key_PageUp, 33},   {Qt::Key_PageDown, 34}, {Qt::Key_End, 35},
      {Qt::Key_Home, 36},       {Qt::Key_Left, 37},     {Qt::Key_Up, 38},       {Qt::Key_Right, 39},
      {Qt::Key_Down, 40},       {Qt::Key_Print, 44},    {Qt::Key_Insert, 45},   {Qt::Key_Delete, 46},
      {Qt::Key_Semicolon, 186}, {Qt::Key_Colon, 186},   {Qt::Key_Equal, 187},   {Qt::Key_Plus, 187},
      {Qt::Key_Comma, 188},     {Qt::Key_Less, 188},    {Qt::Key_Minus, 189},   {Qt::Key_Underscore, 189},
      {Qt::Key_Period, 190},    {Qt::Key_Greater, 190}, {Qt::Key_Slash, 191},   {Qt::Key_Question, 191}};
  const int key = event.key();
  if (event.modifiers() & Qt::KeypadModifier) {
    if (key >= Qt::Key_0 && key <= Qt::Key_9) return 96 + key - Qt::Key_0;
    if (key == Qt::Key_Asterisk) return 106;
    if (key == Qt::Key_Plus) return 107;
    if (key == Qt::Key_Minus) return 109;
    if (key == Qt::Key_Period || key == Qt::Key_Comma) return 110;
    if (key == Qt::Key_Slash) return 111;
  }
  if ((key >= Qt::Key_A && key <= Qt::Key_Z) || (key >= Qt::Key_0 && key <= Qt::Key_9)) return key;
  if (key >= Qt::Key_F1 && key <= Qt::Key_F24) return 112 + key - Qt::Key_F1;
  return codes.value(key);
}

}  // namespace platform
