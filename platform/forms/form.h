#pragma once

#include <QEventLoop>
#include <QMenu>
#include <QPointer>
#include <QRectF>
#include <QWidget>
#include <functional>
#include <typeinfo>

#include "platform/forms/keys.h"
#include "platform/forms/surface.h"
#include "platform/timer.h"

namespace platform {

class Layout;

// The language text that a window or control shows: "12" its caption, "~394" its tooltip, "*" or none leaves it alone.
struct Tag {
  Tag() = default;
  Tag(int number) : text(QString::number(number)) {}
  Tag(const char* text) : text(text) {}
  QString text;
};

enum class Border { Sizable, Fixed, None };

// The base of every window. Its constructor lays it out, Load fills it. The first show() loads it, close() unloads it.
class Form : public QWidget {
  Q_OBJECT
 public:
  explicit Form(const QString& name, const QString& caption = {}, const Tag& tag = {}, Border border = Border::Sizable);
  ~Form() override;

  bool cargando = false;   // code is filling the controls: their handlers do nothing
  bool keyPreview = true;  // KeyDown, KeyPress and KeyUp see a key before the control that has the focus

  // The steps of a window's life.
  virtual void Load() {}
  virtual void Activate() {}  // another window of the program was active before
  virtual void Deactivate() {}
  virtual void Resize() {}                     // size or state of the window changed
  virtual bool QueryUnload() { return true; }  // false keeps the window open
  virtual void Unload() {}

  // Keys and the bits of `shift` are those of keys.h.
  // A key set to 0 is swallowed; a character may be replaced by another.
  virtual void KeyDown(int& /*key*/, int /*shift*/) {}
  virtual void KeyPress(int& /*character*/) {}
  virtual void KeyUp(int& /*key*/, int /*shift*/) {}

  // Returns when the window is closed or hidden. Timers and events go on.
  void ShowModal();

  bool IsLoaded() const { return stage == Stage::Loaded; }
  void EnsureLoaded();
  Border BorderStyle() const { return border; }
  void BorderStyle(Border border);
  void Topmost(bool on);  // above all other windows, without taking the focus

  // Makes this window the frame of another, which lies in it without a border, where TwipRect or a layout puts it:
  //   Adopt(Get<frmGauge>())->show();
  // The child keeps its own steps and keys. It closes with the frame, and may refuse that.
  template <class F>
  F* Adopt(F* child) {
    child->setParent(this, Qt::Widget);
    child->setAutoFillBackground(true);
    return child;
  }

  // A control by name; of an array by its number too.
  template <class T = QWidget>
  T* Find(const QString& name, int index = -1) const {
    return findChild<T*>(index < 0 ? name : QStringLiteral("%1(%2)").arg(name).arg(index));
  }
  // All controls and menu entries that have a name or a tag, in the order they were laid out.
  QObjectList Controls() const;

  Surface& Background() { return background; }  // what is drawn here stays behind the controls

  void setVisible(bool visible) override;

  // For a base class that does something for all its windows, whatever steps they override.
  virtual void BeforeLoad() {}
  virtual void AfterKeyDown(int& /*key*/, int /*shift*/) {}  // of a key that KeyDown has left

 Q_SIGNALS:
  // For helpers that attach themselves to a window: they see its keys before it does, and its end after it did.
  void KeyComes(int& key, int shift);
  void CharacterComes(int& character);
  void Unloaded();

 protected:
  void Content(const Layout& content);              // the picture of the window
  void Menus(std::initializer_list<QMenu*> menus);  // the menu bar above it
  static Form* Existing(const std::type_info& type);

  bool ClickButtonFor(int key);  // the one that Confirms for Enter, that Closes for Esc; false when none can be used

  void keyPressEvent(QKeyEvent* event) override;
  void closeEvent(QCloseEvent* event) override;
  void hideEvent(QHideEvent* event) override;
  void resizeEvent(QResizeEvent* event) override;
  void paintEvent(QPaintEvent* event) override;
  bool event(QEvent* event) override;

 private:
  enum class Stage { New, Loading, Loaded, Unloaded };
  void ApplyBorder();
  void JoinModalWindow();
  bool CloseChildren();

  Stage stage = Stage::New;
  Border border;
  bool topmost = false;
  QEventLoop* modalLoop = nullptr;
  Surface background;

  template <class F>
  friend F* Get();
  template <class F>
  friend F* Loaded();
  friend QList<Form*> OpenForms();
};

// The one window of a class, created and loaded when it is not there yet. After close() the next call starts afresh.
// A window whose answer is read after ShowModal() is a local variable instead.
template <class F>
F* Get() {
  Form* form = Form::Existing(typeid(F));
  if (!form) {
    form = new F;
    form->setAttribute(Qt::WA_DeleteOnClose);
    form->EnsureLoaded();
  }
  return static_cast<F*>(form);
}

// The same window, or null while it is not loaded.
template <class F>
F* Loaded() {
  Form* form = Form::Existing(typeid(F));
  return form && form->IsLoaded() ? static_cast<F*>(form) : nullptr;
}

QList<Form*> Forms();      // all loaded windows, the oldest first
QList<Form*> OpenForms();  // and those that are in their load step

// The active window, or the one that is about to be: a question belongs to it, and comes back to it.
QWidget* FrontWindow();

// Keeps a window above its owner. Never in a circle: Qt would follow it for ever.
void SetOwner(QWindow* window, QWindow* owner);

// For those who may not know its class. It counts from its load step on, so that what it asks for there reaches it.
Form* LoadedForm(const QString& name);

// Sets `cargando` for as long as it lives.
class Loading {
 public:
  explicit Loading(Form* form) : form(form), before(form->cargando) { form->cargando = true; }
  ~Loading() {
    if (form) form->cargando = before;
  }
  Loading(const Loading&) = delete;
  Loading& operator=(const Loading&) = delete;

 private:
  QPointer<Form> form;
  bool before;
};

// The validate step of a field runs whenever it loses the focus, and before a button, a menu, the toolbar or the close
// of the window acts. Answering false keeps the focus in the field and stops the action.
void OnValidate(QWidget* field, std::function<bool()> step);
bool CommitField();  // runs it now for the field that has the focus; false when it refuses
void DropTyping();   // the field shows what it held before, as after Esc

// Positions in twips, 15 to the pixel: of a control within its container; of a window on the screen, where its frame
// starts, while its size is that of its content: before it is shown nobody knows how wide the frame will be.
constexpr int twipsPerPixel = 15;
double BoundedTwips(double twips);  // for a stored position or size: no more than any screen has
QRectF TwipRect(const QWidget* widget);
void TwipRect(QWidget* widget, const QRectF& rect);

// 0 normal, 1 minimised, 2 maximised.
int WindowState(const QWidget* window);
void WindowState(QWidget* window, int state);

int KeyCode(const QKeyEvent& event);  // the stored number of a key
int ShiftBits(Qt::KeyboardModifiers modifiers);
int ButtonBits(Qt::MouseButtons buttons);  // 1 left, 2 right, 4 middle

}  // namespace platform
