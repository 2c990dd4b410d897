#include "platform/forms/form.h"

#include <QApplication>
#include <QCloseEvent>
#include <QMenuBar>
#include <QPushButton>
#include <QScreen>
#include <QWindow>
#include <algorithm>

#include "platform/forms/final_size.h"
#include "platform/forms/focus.h"
#include "platform/forms/layout.h"
#include "platform/waiting.h"

namespace platform {

static QList<Form*>& AllForms() {  // loading or loaded
  static QList<Form*> forms;
  return forms;
}

static QPointer<Form>& ActiveForm() {
  static QPointer<Form> form;
  return form;
}

static QPointer<QWidget> coming;  // shown, and not active yet: the desktop takes its time

QWidget* FrontWindow() {
  if (coming && coming->isVisible()) return coming;
  if (QWidget* active = QApplication::activeWindow()) return active;
  // When a question has just been answered, none is active yet.
  if (ActiveForm() && ActiveForm()->isVisible()) return ActiveForm();
  const auto shown = std::ranges::find_if(AllForms(), [](Form* form) { return form->isWindow() && form->isVisible(); });
  return shown == AllForms().end() ? nullptr : *shown;
}

Form::Form(const QString& name, const QString& caption, const Tag& tag, Border border)
    : border(border), background(this) {
  setObjectName(name);
  setWindowTitle(caption);
  setProperty("tag", tag.text);
  ApplyBorder();
  WatchFocusAndKeys();
}

Form::~Form() {
  ForgetField(this);
  AllForms().removeOne(this);
}

Form* Form::Existing(const std::type_info& type) {
  for (Form* form : AllForms()) {
    if (typeid(*form) == type) return form;
  }
  return nullptr;
}

QList<Form*> Forms() {
  QList<Form*> loaded;
  for (Form* form : AllForms()) {
    if (form->IsLoaded()) loaded << form;
  }
  return loaded;
}

QList<Form*> OpenForms() {
  QList<Form*> open = AllForms();
  open.removeIf([](const Form* form) { return form->stage == Form::Stage::Unloaded; });
  return open;
}

Form* LoadedForm(const QString& name) {
  for (Form* form : OpenForms()) {
    if (form->objectName() == name) return form;
  }
  return nullptr;
}

void Form::Content(const Layout& content) {
  const QList<QMenuBar*> bars = findChildren<QMenuBar*>(Qt::FindDirectChildrenOnly);
  setLayout(content.layout);
  if (!bars.isEmpty()) layout()->setMenuBar(bars.front());
  if (border == Border::Fixed) layout()->setSizeConstraint(QLayout::SetFixedSize);
}

void Form::Menus(std::initializer_list<QMenu*> menus) {
  auto* bar = new QMenuBar(this);
  for (QMenu* menu : menus) {
    menu->setParent(bar, menu->windowFlags());
    bar->addMenu(menu);
  }
  if (layout()) layout()->setMenuBar(bar);
}

void Form::EnsureLoaded() {
  if (stage == Stage::Loading || stage == Stage::Loaded) return;
  stage = Stage::Loading;
  AllForms() << this;
  const auto designSize = [this] {
    if (!isWindow() || !layout()) return size();
    layout()->activate();  // a window of fixed size changes it only then
    return sizeHint().boundedTo(screen()->availableSize());
  };
  const bool isSized = testAttribute(Qt::WA_Resized);
  if (!isSized) resize(designSize());
  const QSize before = size();
  BeforeLoad();
  Load();
  if (stage != Stage::Loading) return;                     // it closed itself
  if (!isSized && size() == before) resize(designSize());  // translation changes fonts and captions
  stage = Stage::Loaded;
  Resize();
}

void SetOwner(QWindow* window, QWindow* owner) {
  for (QWindow* each = owner; each; each = each->transientParent()) {
    if (each->transientParent() == window) each->setTransientParent(window->transientParent());
  }
  window->setTransientParent(owner);
}

static bool HasOwner(const QWidget* window) {
  return window->windowHandle() && window->windowHandle()->transientParent();
}

void Form::setVisible(bool visible) {
  if (visible) {
    EnsureLoaded();
    if (!IsLoaded()) return;
    if (isHidden() && HasOwner(this)) ApplyBorder();
    if (isHidden() && isWindow() && !testAttribute(Qt::WA_ShowWithoutActivating)) coming = this;
  }
  QWidget::setVisible(visible);
}

void Form::ShowModal() {
  if (modalLoop) {  // who opened it waits already
    raise();
    return;
  }
  if (isVisible()) hide();  // a window becomes modal, and comes to the front, only as it appears
  setWindowModality(Qt::ApplicationModal);
  EnsureLoaded();
  QWidget* owner = FrontWindow();
  if (owner && owner != this) {
    if (!testAttribute(Qt::WA_Moved)) {  // over the middle of its owner, but on the screen
      const QRect room = owner->screen()->availableGeometry();
      const QPoint at = owner->geometry().center() - rect().center();
      move(std::max(room.left(), std::min(at.x(), room.right() - width())),
           std::max(room.top(), std::min(at.y(), room.bottom() - height())));
    }
    if (!windowHandle() && border == Border::Fixed) TakeFinalSize(this);
    create();
    SetOwner(windowHandle(), owner->windowHandle());
  }
  show();
  if (!isVisible()) return;
  QEventLoop loop;
  modalLoop = &loop;
  const QPointer<Form> self = this;  // closing may delete it
  loop.exec();
  if (self) modalLoop = nullptr;
}

void Form::hideEvent(QHideEvent* event) {
  if (modalLoop && !event->spontaneous()) modalLoop->quit();
}

bool Form::ClickButtonFor(int key) {
  for (QObject* control : Controls()) {
    auto* button = qobject_cast<QPushButton*>(control);
    if (!button || !button->isVisible() || !button->isEnabled()) continue;
    if (!button->property(key == keys::Enter ? "confirms" : "closes").toBool()) continue;
    button->click();
    return true;
  }
  return false;
}

// Only what no control has taken comes here: Enter in a memo stays a new line.
void Form::keyPressEvent(QKeyEvent* event) {
  const int key = KeyCode(*event);
  const bool acts = key == keys::Escape || (key == keys::Enter && !event->isAutoRepeat());
  const bool clicked = acts && ClickButtonFor(key);
  if (!clicked) event->ignore();
}

bool Form::CloseChildren() {
  for (Form* form : OpenForms()) {
    if (OpenForms().contains(form) && !form->isWindow() && isAncestorOf(form) && !form->close()) return false;
  }
  return true;
}

void Form::closeEvent(QCloseEvent* event) {
  if (stage != Stage::Loaded && stage != Stage::Loading) return;
  event->setAccepted(CommitFieldWithin(this) && QueryUnload() && CloseChildren());
  if (!event->isAccepted()) return;
  stage = Stage::Unloaded;
  Unload();
  Q_EMIT Unloaded();
  for (Timer* timer : findChildren<Timer*>(Qt::FindDirectChildrenOnly)) timer->stop();
  ForgetField(this);
  AllForms().removeOne(this);
}

void Form::resizeEvent(QResizeEvent*) {
  if (IsLoaded()) Resize();
}

void Form::paintEvent(QPaintEvent*) {
  if (background.IsEmpty()) return;
  QPainter painter(this);
  background.Paint(painter);
}

// A window may be closed while a handler waits that has to return into it: of a control, a menu, a key, a timer or any
// signal. So closed windows are deleted only while none waits, and in the order in which they were closed.
static void DeleteClosedForms(Form* another = nullptr) {
  static QList<QPointer<Form>> closed;
  static bool looksAgain = false;
  if (another) closed += another;
  while (!closed.isEmpty() && !AnyHandlerWaits()) delete closed.takeFirst().data();
  if (closed.isEmpty() || std::exchange(looksAgain, true)) return;
  Timer::singleShot(20, qApp, [] {
    looksAgain = false;
    DeleteClosedForms();
  });
}

// News that appears by itself belongs to the modal window of the moment: it can be answered and closed at once.
void Form::JoinModalWindow() {
  QWindow *own = windowHandle(), *modal = QGuiApplication::modalWindow();
  if (!own || !modal) return;
  SetOwner(own, modal);
  connect(modal, &QObject::destroyed, this, &Form::JoinModalWindow, Qt::UniqueConnection);  // there may be one below
}

bool Form::event(QEvent* event) {
  if (event->type() == QEvent::DeferredDelete) {
    DeleteClosedForms(this);
    return true;
  }
  if (event->type() == QEvent::WindowActivate) coming = nullptr;
  if (event->type() == QEvent::WindowBlocked && testAttribute(Qt::WA_ShowWithoutActivating)) JoinModalWindow();
  // Coming back from a message box or another program is no activation.
  if (event->type() == QEvent::WindowActivate && isWindow() && IsLoaded() && ActiveForm() != this) {
    const QPointer<Form> before = ActiveForm();
    ActiveForm() = this;
    if (before && before->IsLoaded()) before->Deactivate();
    if (IsLoaded()) Activate();
  }
  const bool done = QWidget::event(event);
  if (event->type() == QEvent::WindowStateChange && IsLoaded()) Resize();
  return done;
}

void Form::BorderStyle(Border style) {
  border = style;
  ApplyBorder();
}

void Form::Topmost(bool on) {
  topmost = on;
  ApplyBorder();
  if (on) raise();
}

void Form::ApplyBorder() {
  if (parentWidget()) return;
  Qt::WindowFlags flags = HasOwner(this) ? Qt::Dialog : Qt::Window;  // only a dialog is kept above its owner
  if (border == Border::None) flags |= Qt::FramelessWindowHint;
  if (border == Border::Fixed) {
    flags |= Qt::CustomizeWindowHint | Qt::WindowTitleHint | Qt::WindowSystemMenuHint | Qt::WindowCloseButtonHint;
  }
  if (topmost) flags |= Qt::WindowStaysOnTopHint;
  // setWindowFlags would hide a window that is shown.
  overrideWindowFlags(flags);
  if (windowHandle()) windowHandle()->setFlags(flags);
}

static void Collect(const QObject* parent, QObjectList& controls) {
  for (QObject* child : parent->children()) {
    if (qobject_cast<Form*>(child)) continue;
    const bool named = !child->objectName().isEmpty() && !child->objectName().startsWith("qt_");
    if ((named || child->property("tag").isValid()) && (child->isWidgetType() || qobject_cast<QAction*>(child))) {
      controls << child;
    }
    Collect(child, controls);
  }
}

QObjectList Form::Controls() const {
  QObjectList controls;
  Collect(this, controls);
  return controls;
}

QRectF TwipRect(const QWidget* widget) {
  return QRectF(QPointF(widget->pos()) * twipsPerPixel, QSizeF(widget->size()) * twipsPerPixel);
}

double BoundedTwips(double twips) {
  constexpr double most = 16000 * twipsPerPixel;
  return std::clamp(twips, -most, most);
}

void TwipRect(QWidget* widget, const QRectF& rect) {
  widget->move((rect.topLeft() / twipsPerPixel).toPoint());
  widget->resize((rect.size() / twipsPerPixel).toSize());
}

int WindowState(const QWidget* window) {
  return window->isMinimized() ? 1 : window->isMaximized() ? 2 : 0;
}

void WindowState(QWidget* window, int state) {
  const Qt::WindowStates others = window->windowState() & ~(Qt::WindowMinimized | Qt::WindowMaximized);
  window->setWindowState(others | (state == 1   ? Qt::WindowMinimized
                                   : state == 2 ? Qt::WindowMaximized
                                                : Qt::WindowNoState));
}

}  // namespace platform
