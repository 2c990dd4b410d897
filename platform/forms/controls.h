#pragma once

#include <QAction>
#include <QApplication>
#include <QButtonGroup>
#include <QCheckBox>
#include <QComboBox>
#include <QCursor>
#include <QDir>
#include <QFileInfo>
#include <QFrame>
#include <QGroupBox>
#include <QHeaderView>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QMenu>
#include <QMenuBar>
#include <QMouseEvent>
#include <QPainter>
#include <QPlainTextEdit>
#include <QProgressBar>
#include <QPushButton>
#include <QRadioButton>
#include <QScrollArea>
#include <QScrollBar>
#include <QSlider>
#include <QSpinBox>
#include <QSplitter>
#include <QStatusBar>
#include <QStyle>
#include <QTabBar>
#include <QTabWidget>
#include <QTimer>
#include <QToolBar>
#include <QToolButton>
#include <QToolTip>
#include <QTreeWidget>
#include <concepts>
#include <functional>

#include "platform/forms/bars.h"
#include "platform/forms/colours.h"
#include "platform/forms/flex_grid.h"
#include "platform/forms/form.h"
#include "platform/forms/layout.h"

// A window is written as a picture of itself:
//
//   Content(Column{
//       Fields{{"Customer", txtCustomer = Text("txtCustomer")},
//              {"Weight", txtWeight = Text("txtWeight", Chars{6}, Validate{[this] { StoreWeight(); }}), "kg"}},
//       Row{Spring, Button("cmdAceptar", "OK", 79, [this] { close(); })},
//   });
//
// One call makes a control: its name, its caption, then whatever else it needs, in any order.
namespace platform {

// What a control may be given. A number or a text is its Tag, a function is what it does when it is used, a layout is
// what it holds.
// clang-format off
struct Tip { QString text; };
struct Width { int pixels; };
struct Height { int pixels; };
struct Chars { int count; };            // room for so many characters, in any font
struct FontSize { double points; };
struct Back { int colour; };            // 0x00BBGGRR
struct Fore { int colour; };
struct Range { int from, to; };
struct Entries { QStringList texts; };  // of a list
struct Shortcut { QString keys; };      // of a menu entry: "Ctrl+S"
struct ScrollSteps { int small, large; };  // of a slider or scroll bar: an arrow key, a page
struct RightClick { QMenu* menu; };     // also opened by the menu key; QMenu::aboutToShow is the moment to prepare it
struct GridColumn { QString heading; double twips = 1200; Qt::Alignment alignment = Qt::AlignRight; };
struct GridColumns { std::vector<GridColumn> columns; };  // of a grid that has one row of headings, and no other yet
enum Trait {
  Hidden, Disabled, Checked, ReadOnly, Bold, Centred, RightAligned, Wrapped, Vertical, Editable, Growing,
  LiveValue,  // the large type of a measured value, right-aligned; give it Chars too, so that it keeps its width
  Confirms,   // the button that Enter clicks
  Closes,     // the button that Esc clicks
  Cancels,    // the same, and like Esc it drops what is being typed
  Deliberate,  // moves something or overwrites a calibration: a button that Space presses, not Enter or an Alt key, or
               // a slider that no mouse wheel moves. Enter, which goes on to the next control, passes it by
};
// clang-format on
constexpr double liveValueScale = 1.8;  // times the type of the body
struct Validate {  // what OnValidate runs; a function that answers nothing always lets the focus go
  std::function<bool()> step;
  template <std::invocable F>
  explicit Validate(F f) {
    if constexpr (std::is_void_v<std::invoke_result_t<F>>) {
      step = [f] { return f(), true; };
    } else {
      step = f;
    }
  }
};

void Give(QWidget* control, const Tag& tag);
void Give(QWidget* control, const Tip& tip);
void Give(QWidget* control, Width width);
void Give(QWidget* control, Height height);
void Give(QWidget* control, Chars chars);
void Give(QWidget* control, FontSize size);
void Give(QWidget* control, Back colour);
void Give(QWidget* control, Fore colour);
void Give(QWidget* control, Range range);
void Give(QWidget* control, const Entries& entries);
void Give(QAbstractSlider* control, ScrollSteps steps);
void Give(QWidget* control, RightClick click);
void Give(FlexGrid* grid, const GridColumns& columns);
void Give(QWidget* control, Trait trait);
void Give(QWidget* control, const Validate& validate);
void Give(QWidget* container, const Layout& content);
// Buttons and pictures: a click. Everything else: a change, by the user or by code; an option only when it is chosen.
void Give(QWidget* control, const std::function<void()>& handler);

// The same for entries of menus.
enum EntryTrait { Checkable, HiddenEntry, DisabledEntry };
void Give(QAction* entry, const Tag& tag);
void Give(QAction* entry, const Tip& tip);
void Give(QAction* entry, EntryTrait trait);
void Give(QAction* entry, const Shortcut& keys);
void Give(QAction* entry, const std::function<void()>& handler);

// Any control that has no call of its own below.
template <class T, class... Rest>
T* Named(T* control, const QString& name, const Rest&... rest) {
  control->setObjectName(name);
  (Give(control, rest), ...);
  return control;
}

// Element 3 of a control array: At("cmdButton", 3).
inline QString At(const char* name, int index) {
  return QStringLiteral("%1(%2)").arg(name).arg(index);
}

QLabel* NewLabel(const QString& caption);
QLineEdit* NewText();       // what is pasted into it becomes one line
QComboBox* NewCombo();      // without a selection until there is one
QPlainTextEdit* NewMemo();  // Tab leaves it
QToolButton* NewIconButton(const QString& icon);
QLabel* NewImage(const QString& icon, int width, int height);

// clang-format off
inline QLabel* Caption(const QString& text, const Tag& tag) { return Named(NewLabel(text), {}, tag); }  // no code names it
template <class... R> QLabel* Label(const QString& name, const QString& caption, const R&... rest) { return Named(NewLabel(caption), name, rest...); }
template <class... R> QPushButton* Button(const QString& name, const QString& caption, const R&... rest) { return Named(new QPushButton(caption), name, rest...); }
template <class... R> QToolButton* IconButton(const QString& name, const QString& icon, const R&... rest) { return Named(NewIconButton(icon), name, rest...); }
template <class... R> QLabel* Image(const QString& name, const QString& icon, int width, int height, const R&... rest) { return Named(NewImage(icon, width, height), name, rest...); }
template <class... R> QCheckBox* Check(const QString& name, const QString& caption, const R&... rest) { return Named(new QCheckBox(caption), name, rest...); }
template <class... R> QRadioButton* Option(const QString& name, const QString& caption, const R&... rest) { return Named(new QRadioButton(caption), name, rest...); }
template <class... R> QLineEdit* Text(const QString& name, const R&... rest) { return Named(NewText(), name, rest...); }
template <class... R> QPlainTextEdit* Memo(const QString& name, const R&... rest) { return Named(NewMemo(), name, rest...); }
template <class... R> QComboBox* Combo(const QString& name, const R&... rest) { return Named(NewCombo(), name, rest...); }
template <class... R> QListWidget* List(const QString& name, const R&... rest) { return Named(new QListWidget, name, rest...); }
template <class... R> QSlider* Slider(const QString& name, const R&... rest) { return Named(new QSlider(Qt::Horizontal), name, rest...); }
template <class... R> QScrollBar* ScrollBar(const QString& name, const R&... rest) { return Named(new QScrollBar(Qt::Horizontal), name, rest...); }
template <class... R> QProgressBar* Progress(const QString& name, const R&... rest) { return Named(new QProgressBar, name, rest...); }
template <class... R> FlexGrid* Grid(const QString& name, const R&... rest) { return Named(new FlexGrid, name, rest...); }
template <class... R> PictureBox* Picture(const QString& name, const R&... rest) { return Named(new PictureBox, name, rest...); }
template <class... R> StatusBar* Status(const QString& name, const R&... rest) { return Named(new StatusBar, name, rest...); }
template <class... R> QToolBar* ToolBar(const QString& name, const R&... rest) { return Named(new QToolBar, name, rest...); }
// With a border and, unless it is empty, a caption; its content is a layout: Frame("fraMisc", "Misc", 414, Column{...}).
template <class... R> QGroupBox* Frame(const QString& name, const QString& caption, const R&... rest) { return Named(new QGroupBox(caption), name, rest...); }
// The same without a border.
template <class... R> QWidget* Panel(const QString& name, const R&... rest) { return Named(new QWidget, name, rest...); }
// clang-format on

// For content that may be larger than its room: it gets scroll bars then.
QScrollArea* ScrollPanel(const QString& name, const Layout& content);

// Options of which one is chosen, known by their index. A member of the window:
//   Frame("fraUnits", "Units", Column{optUnit.Options("optUnit", {{"HP", 21}, {"kW"}}, [this](int i) { Use(i); })})
class OptionGroup {
 public:
  struct Choice {
    QString caption;
    Tag tag = {};
  };
  OptionGroup();

  std::function<void(int index)> chosen;  // by the user or by code

  // Named "optUnit(0)", "optUnit(1)", ...
  Item Options(const char* name, const std::vector<Choice>& choices, std::function<void(int index)> handler = {});
  QRadioButton* Add(int index, QRadioButton* option);  // for one with a name, an index or a place of its own
  int Index() const { return group.checkedId(); }      // -1 while none is chosen
  void Index(int index);                               // one that no option has chooses none
  QRadioButton* operator[](int index) const { return static_cast<QRadioButton*>(group.button(index)); }

 private:
  QButtonGroup group;
};

struct Page {
  QString caption;
  Tag tag;
  Layout content;
};
QTabWidget* NewTabs(const std::vector<Page>& pages);
template <class... R>
QTabWidget* Tabs(const QString& name, const std::vector<Page>& pages, const R&... rest) {
  return Named(NewTabs(pages), name, rest...);
}

// Menus: Menu("mnFile", "File", 22, {Entry("mnImport", "Import", 625, [this] { Import(); }), Separator, ...}).
struct MenuItem {
  MenuItem(QAction* entry) : entry(entry) {}
  MenuItem(QMenu* menu) : entry(menu->menuAction()) {}
  QAction* entry;
};
constexpr QAction* Separator = nullptr;
QMenu* Menu(const QString& name, const QString& caption, const Tag& tag, const std::vector<MenuItem>& items);

// A menu outside the menu bar; its window owns and translates it. Opened by RightClick{menu}, or at the pointer by
// ShowPopupMenu, which returns at once.
QMenu* PopupMenu(QWidget* window, const QString& name, const std::vector<MenuItem>& items);
void ShowPopupMenu(QMenu* menu);

template <class... R>
QAction* Entry(const QString& name, const QString& caption, const R&... rest) {
  return Named(new QAction(caption), name, rest...);
}

// The text that a button, label, frame, page, menu entry or window shows; false when it has none.
bool SetCaption(QObject* control, const QString& caption);
QString TagOf(const QObject* control);

}  // namespace platform
