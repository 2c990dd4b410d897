/*
 * Turns a seeded stream of random numbers into clicks, keys, typed text and menu choices on the
 * visible Qt windows. Act is the centre: it answers a popup or a modal question first, else picks
 * a window, mostly the one used last, and does one deed there. Controls and menu entries go
 * through Neglected, whose counts in uses favour what was seldom used. The draws share one
 * generator, so an added, dropped or reordered draw changes what follows it for a given seed.
 * Where a deed may destroy a widget or window, a QPointer is tested again between the steps.
 */
#pragma once

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QComboBox>
#include <QFileDialog>
#include <QLineEdit>
#include <QMenuBar>
#include <QMessageBox>
#include <QTabBar>
#include <QToolBar>
#include <QToolButton>
#include <QWindow>
#include <random>

#include "tests/app/mainwindow/whole_program.h"
#include "tests/program/restless/stored_tests.h"

// Does at random what hands can do to the windows that are open. The same seed makes the same choices.
class RestlessOperator {
 public:
  // RestlessRound stores this word, protected, as the configuration password for some seeds, and
  // Act types it where it is asked for; both must use the same one.
  static constexpr char password[] = "abc";

  // Keeps a reference to stored, which must outlive the operator.
  RestlessOperator(StoredTests& stored, unsigned seed) : stored(stored), random(seed) {}

  // Gives 0 to count - 1; count must be above 0, or the modulo divides by zero. The plain modulo
  // keeps a seed's choices the same everywhere, while the results of the standard distributions
  // differ between libraries.
  int Below(qsizetype count) { return int(random() % size_t(count)); }
  bool OneIn(int count) { return Below(count) == 0; }
  // An empty list gives T(), so a null pointer or an empty string, and uses up no draw; callers
  // test for it.
  template <class T>
  T OneOf(const QList<T>& choices) {
    return choices.isEmpty() ? T() : choices[Below(choices.size())];
  }
  // None of them is a path.
  QString AnyText() {
    // Half of the texts are whole numbers, drawn evenly from 0 to 11 or from 0 to 5999, so small
    // values that suit a field come up often.
    if (OneIn(2)) return QString::number(Below(OneIn(2) ? 12 : 6000));
    return OneOf<QString>({"", "0", "-1", "0.001", "1,5", "-32769", "65536", "99999999999", "1e38", "nan", password,
                           "%1", "a'b\"c;", "Größe €", QString(300, 'w')});
  }

  // The last lines tell what led to a crash.
  static void Note(const QString& deed) {
    // stderr is not buffered, so the line is out before the deed it announces can crash; callers
    // therefore note first and act afterwards.
    fprintf(stderr, "%.2f [state %d, %d tests] %s\n", platform::Now(), app::RunState(), int(app::Tests.Count()),
            qPrintable(deed.left(120)));
  }

  // A popup comes before a modal window, as it lies on top and takes the input. Null means that
  // nothing is in front.
  static QWidget* Question() {
    QWidget* popup = QApplication::activePopupWidget();
    return popup ? popup : QApplication::activeModalWidget();
  }

  void Act() {
    if (QWidget* popup = QApplication::activePopupWidget()) return AnswerPopup(popup);
    QWidget* window = QApplication::activeModalWidget();
    if (auto* box = qobject_cast<QMessageBox*>(window)) return AnswerBox(box);
    if (auto* dialog = qobject_cast<QFileDialog*>(window)) return AnswerFiles(dialog);
    if (!window) {
      const QWidgetList open = OpenWindows();
      // In 49 of 64 cases he stays with the last window while it is open, so that deeds build on
      // each other. A destroyed one has made last null, which the list does not contain, and
      // another is drawn.
      window = OneIn(8) ? Main() : OneIn(8) || !open.contains(last) ? OneOf(open) : last.data();
      // Keeps the number of open windows from growing without end; if the main window is drawn,
      // Close leaves it open.
      if (open.size() > 4 && OneIn(8)) return Close(OneOf(open));
    }
    if (!window) return;
    last = window;
    window->activateWindow();
    // One draw is shared out. In the main window 0 to 7 press a hidden key and 8 to 59 choose from
    // the menus; elsewhere 0 to 7 choose from the menus. 70 to 77 turn a page, 84 to 95 press a
    // key, 96 resizes, 97 to 99 close, and the rest use a control. Without a menu entry or a tab
    // bar the deed falls through to a control.
    const int deed = Below(100);
    if (auto* asks = window->findChild<QLineEdit*>("txtPassword"); asks && asks->isVisible() && deed < 30) {
      return Type(asks, password);
    }
    if (window == Main() && deed < 8) return PressHiddenKey();
    if (deed < (window == Main() ? 60 : 8) && ChooseFromMenuBar(window)) return;
    if (deed >= 97) return Close(window);
    if (deed >= 70 && deed < 78 && TurnPage(window)) return;
    if (deed == 96) {
      Note("resize " + window->objectName());
      // Drawn in a statement of its own: C++ leaves the order of arguments open, so two draws in
      // one call could swap between compilers.
      const int width = 200 + Below(1400);
      return window->resize(width, 150 + Below(800));
    }
    if (QWidget* control = Neglected(Controls(window))) deed >= 84 ? PressAnyKey(control) : Use(control);
  }

  // Gets rid of the question in front: as its close button does, and saving nothing where that would only ask again.
  static void WaveAway() {
    // Call it only while Question() gives something, as the last step uses the pointer untested.
    QWidget* question = Question();
    Note("wave away " + Describe(question));
    auto* box = qobject_cast<QMessageBox*>(question);
    if (box && box->button(QMessageBox::No)) return box->button(QMessageBox::No)->click();
    if (auto* saves = dynamic_cast<app::frmMyMsgbox*>(question)) return saves->cmdButton[app::frmMyMsgbox::No]->click();
    if (auto* dialog = qobject_cast<QDialog*>(question)) return dialog->reject();
    question->close();
  }

  void PressEscape() {
    QWidget* window = Question() ? Question() : OneOf(OpenWindows());
    Note("Esc in " + Describe(window));
    if (window) Key(window->windowHandle(), Qt::Key_Escape);
  }

  // Of the starter, a fan or the bed; it is let go with the next key.
  void HoldRelayKey() {
    QWidget* window = OneOf(OpenWindows());
    // Keys listed twice are twice as likely: F2 and F3 two times in five each, F7 once.
    const Qt::Key key = OneOf<Qt::Key>({Qt::Key_F2, Qt::Key_F2, Qt::Key_F3, Qt::Key_F3, Qt::Key_F7});
    Note("hold Shift+" + QKeySequence(key).toString() + " in " + Describe(window));
    if (window) QTest::simulateEvent(window->windowHandle(), true, key, Qt::ShiftModifier, {}, false);
  }

  void ChooseTestType(const platform::Form& setup) {
    QWidgetList types;
    for (int type = shared::TM_INERTIAL; type <= shared::TM_TORQUE; ++type) types += setup.Find("optTestType", type);
    // isHidden asks about the option itself, whereas isVisible would also drop those whose parent
    // is not shown at the moment.
    types.removeIf([](QWidget* type) { return type->isHidden() || !type->isEnabled(); });
    if (QWidget* type = Neglected(types)) Use(type);
  }

  // What comes up next is used next.
  void TurnTo(QWidget* window) { last = window; }

  QWidgetList OpenWindows() const {
    QWidgetList open = QApplication::topLevelWidgets();
    open.removeIf([](QWidget* window) { return !window->isVisible() || !qobject_cast<platform::Form*>(window); });
    std::ranges::sort(open, {}, &QObject::objectName);  // they come in the order of their addresses
    return open;
  }

 private:
  static QWidget* Main() { return platform::Loaded<app::frmMain>(); }  // none yet while the language is asked for

  static QString Describe(const QWidget* window) {
    if (auto* box = qobject_cast<const QMessageBox*>(window)) return box->text().simplified();
    return !window ? "" : window->objectName().isEmpty() ? window->metaObject()->className() : window->objectName();
  }

  // The less one was used, the likelier: so a round gets around.
  template <class T>
  T* Neglected(const QList<T*>& choices) {
    // Four draws in all, and a later one wins only if it was used less. Of two choices used 5 and
    // 0 times, the first is kept only when all four draws hit it, once in 16.
    T* choice = OneOf(choices);
    if (!choice) return nullptr;
    for (int draw = 0; draw < 3; ++draw) {
      if (T* other = OneOf(choices); uses[Name(other)] < uses[Name(choice)]) choice = other;
    }
    ++uses[Name(choice)];
    return choice;
  }

  static QString Name(const QAction* entry) { return entry->objectName(); }
  static QString Name(const QWidget* control) {
    if (auto* tool = qobject_cast<const QToolButton*>(control); tool && tool->defaultAction()) {
      return control->window()->objectName() + '.' + Name(tool->defaultAction());
    }
    // Unnamed parts and Qt's inner ones count as the nearest named parent: a table's viewport,
    // qt_scrollarea_viewport, shares the count of its table.
    const QWidget* named = control;
    while (named->parentWidget() && (named->objectName().isEmpty() || named->objectName().startsWith("qt_"))) {
      named = named->parentWidget();
    }
    return control->window()->objectName() + '.' + named->objectName();
  }

  static QWidgetList Controls(QWidget* window) {
    QWidgetList controls = window->findChildren<QWidget*>();
    // Leaves what a hand could hit. Widgets with a layout are taken as mere containers, and a
    // child that is a window of its own is not part of this one. Sizes are not empty, which
    // AnyPoint needs for its draw.
    controls.removeIf([window](QWidget* control) {
      const bool onlyShows = control->layout() || control->inherits("QLabel") || control->inherits("QMenuBar");
      return onlyShows || !control->isVisible() || !control->isEnabled() || control->window() != window ||
             control->size().isEmpty();
    });
    return controls;
  }

  static QList<QAction*> Entries(QWidget* menu) {
    QList<QAction*> entries;
    for (QAction* entry : menu->actions()) {
      // When the program ends, the round says.
      if (!entry->isVisible() || !entry->isEnabled() || entry->isSeparator() || Name(entry) == "mnSalir") continue;
      // The submenu is not really opened, so the signal is sent by hand; entries that are filled
      // in or enabled on it would otherwise be missed.
      if (entry->menu()) Q_EMIT entry->menu()->aboutToShow();
      entries += entry->menu() ? Entries(entry->menu()) : QList{entry};
    }
    return entries;
  }

  // False tells the caller that nothing was done, so that Act can go on to another deed. The entry
  // is not touched after trigger, whose handler may have removed it.
  static bool Choose(QAction* entry) {
    if (!entry) return false;
    Note("menu " + entry->objectName() + ' ' + entry->text());
    entry->trigger();
    return true;
  }

  bool ChooseFromMenuBar(QWidget* window) {
    auto* bar = window->findChild<QMenuBar*>();
    QList<QAction*> entries = bar && bar->isVisible() ? Entries(bar) : QList<QAction*>();
    if (auto* tools = window->findChild<QToolBar*>(); tools && tools->isVisible()) entries += Entries(tools);
    return Choose(Neglected(entries));
  }

  bool TurnPage(QWidget* window) {
    QWidgetList bars = Controls(window);
    bars.removeIf([](QWidget* control) { return !qobject_cast<QTabBar*>(control); });
    // Only tab bars are left in the list, so the cast is right, and null stays null.
    auto* bar = static_cast<QTabBar*>(OneOf(bars));
    if (!bar || bar->count() == 0) return false;
    const int page = Below(bar->count());
    Note("page " + bar->tabText(page) + " of " + Name(bar));
    // Setting the page in code moves no focus, so the field being edited is committed first; the
    // page stays if that returns false. Either way it counts as a deed.
    if (bar->isTabVisible(page) && bar->isTabEnabled(page) && platform::CommitField()) bar->setCurrentIndex(page);
    return true;
  }

  void AnswerPopup(QWidget* popup) {
    // The entry is picked while the menu is open and triggered once it is closed, so that a window
    // it opens does not come up under the popup. A popup that is no menu is just closed.
    QAction* entry = qobject_cast<QMenu*>(popup) ? Neglected(Entries(popup)) : nullptr;
    popup->close();
    Choose(entry);
  }

  void AnswerBox(QMessageBox* box) {
    if (box->text() == app::LangText(app::texts::AskToQuit)) return WaveAway();  // it would end the program
    // The first line of the question is the path. It is given up before the click, whichever
    // button is drawn, as the click may write the file.
    if (box->text().endsWith(app::LangText(app::texts::AskToOverwriteTest)))
      stored.GiveUp(box->text().section("\r\n", 0, 0));
    QAbstractButton* button = OneOf(box->buttons());
    Note("answer " + button->text() + ": " + Describe(box));
    button->click();
  }

  // The name is typed: browsing would lead out of the home, and its list fills in real time.
  void AnswerFiles(QFileDialog* dialog) {
    if (OneIn(4)) return WaveAway();
    const bool saves = dialog->acceptMode() == QFileDialog::AcceptSave;
    const QDir home(platform::DataFolder());
    QString path = home.filePath("chosen");
    // Folders are asked for with the home or its DynoTests. A dialog that opens files other than
    // tests gets a chosen* file, since OneIn(1) is always true; one for tests does so once in 8
    // and else gets a stored test. Saving goes to "chosen", or once in 6 over a stored test.
    if (dialog->fileMode() == QFileDialog::Directory) {
      path = home.filePath(OneIn(2) ? "DynoTests" : "");
    } else if (!saves && OneIn(dialog->nameFilters().join("").contains("qvx") ? 8 : 1)) {
      path = home.filePath(OneOf(home.entryList({"chosen*"}, QDir::Files)));  // of the right kind, or not
    } else if (!saves || OneIn(6)) {
      path = OneOf(StoredTests::Paths());
    }
    // Also catches an empty list of chosen* files: the path is then the home folder itself, which
    // is no file to open.
    if (!saves && QFileInfo(path).isDir() != (dialog->fileMode() == QFileDialog::Directory)) return WaveAway();
    if (saves && path.endsWith(".qvx") && !dialog->nameFilters().join("").contains("qvx")) path.chop(4);
    // Must come before accept, which may overwrite the file. The suffix is added for the record:
    // "chosen" is given up as "chosen.qvx".
    if (saves) stored.GiveUp(path.endsWith(".qvx") ? path : path + ".qvx");
    Note("file " + dialog->windowTitle() + ": " + home.relativeFilePath(path));
    // Qt's dialog copies selected entries into its name field, so the selection is cleared before
    // the path is set.
    for (QAbstractItemView* list : dialog->findChildren<QAbstractItemView*>()) list->clearSelection();
    dialog->findChild<QLineEdit*>("fileNameEdit")->setText(path);
    // QFileDialog makes accept protected; through the base class it can be called, and the virtual
    // call still runs the dialog's own version.
    static_cast<QDialog*>(dialog)->accept();
  }

  void Close(QWidget* window) {
    if (window == Main()) return;
    Note("close " + window->objectName());
    window->close();
  }

  // The press may destroy the window, so the pointer is tested again before the release; a null
  // window is allowed.
  static void Key(QPointer<QWindow> window, Qt::Key key, const QString& text = {}, Qt::KeyboardModifiers held = {}) {
    for (const QTest::KeyAction action : {QTest::Press, QTest::Release}) {
      if (window) QTest::simulateEvent(window, action == QTest::Press, key, held, text, false);
    }
  }

  // These lead to windows that no menu offers.
  void PressHiddenKey() {
    const QKeySequence keys(
        OneOf<QString>({"Ctrl+F1", "Ctrl+F2", "Ctrl+F3", "Ctrl+F4", "Ctrl+Shift+R", "Ctrl+Shift+C"}));
    Note("key " + keys.toString());
    Key(Main()->windowHandle(), keys[0].key(), {}, keys[0].keyboardModifiers());
  }

  void PressAnyKey(QWidget* control) {
    using namespace Qt;
    const QPointer<QWindow> window = control->window()->windowHandle();
    // Half of the keys come from the list, a quarter are F1 to F12, one in 12 is a digit and one
    // in 6 a letter.
    const Qt::Key key = OneIn(2)   ? OneOf<Qt::Key>({Key_Return, Key_Escape, Key_Space, Key_Tab, Key_Delete, Key_Insert,
                                                     Key_Up, Key_Down, Key_Left, Key_Right, Key_PageUp, Key_PageDown,
                                                     Key_Home, Key_End, Key_Plus, Key_Minus, Key_Backspace})
                        : OneIn(2) ? Qt::Key(Key_F1 + Below(12))
                        : OneIn(3) ? Qt::Key(Key_0 + Below(10))
                                   : Qt::Key(Key_A + Below(26));
    const KeyboardModifiers held =
        OneOf<KeyboardModifiers>({{}, {}, {}, ControlModifier, ShiftModifier, ControlModifier | ShiftModifier});
    Note("key " + QKeySequence(int(key) | int(held)).toString() + " in " + Name(control));
    if (control->focusPolicy() != NoFocus) control->setFocus();
    // Keys below 128 have the code of their character, so Key_A sends "A"; arrows and function
    // keys lie far above and send no text.
    const QString text = key == Key_Return ? "\r" : key < 128 ? QString(QChar(int(key))) : QString();
    Key(window, key, text, held);
  }

  void Type(QPointer<QWidget> control, const QString& text) {
    const QPointer<QWindow> window = control->window()->windowHandle();
    Note("type into " + Name(control) + ": " + text);
    control->setFocus();
    if (auto* field = qobject_cast<QLineEdit*>(control)) field->selectAll();
    // The old text of a line edit is selected, so letters replace it; an empty text needs a
    // Backspace to clear it.
    if (text.isEmpty()) Key(window, Qt::Key_Backspace);
    for (const QChar letter : text.left(40)) Key(window, Qt::Key(letter.toUpper().unicode()), letter);
    // A quarter end with Return and a quarter with Tab; the other half leave the entry unfinished
    // for the next deed.
    if (OneIn(2)) OneIn(2) ? Key(window, Qt::Key_Return, "\r") : Key(window, Qt::Key_Tab, "\t");
  }

  QPoint AnyPoint(const QWidget* control) {
    const int x = Below(control->width());
    // Half of the points lie in the top quarter, where a table has its first rows: a height of 400
    // gives 0 to 400 or 0 to 100. The 1 keeps the count above zero for very low controls.
    return control->mapTo(control->window(), QPoint(x, Below(control->height() / (OneIn(2) ? 1 : 4) + 1)));
  }

  void Use(QPointer<QWidget> control) {
    if (qobject_cast<QLineEdit*>(control)) return Type(control, AnyText());
    if (auto* button = qobject_cast<QAbstractButton*>(control)) {
      Note("click " + Name(button) + ' ' + button->text());
      if (button->focusPolicy() & Qt::ClickFocus) button->setFocus();
      // Taking the focus can run the handlers of the field that loses it, and these may destroy
      // the button.
      if (control) button->click();
      return;
    }
    if (auto* list = qobject_cast<QComboBox*>(control); list && list->count() > 0) {
      const int index = Below(list->count());
      Note("pick " + Name(list) + ' ' + list->itemText(index));
      list->setCurrentIndex(index);
      // setCurrentIndex does not send activated, which Qt keeps for a choice by the user, so it is
      // sent here if the list still exists.
      if (control) Q_EMIT list->activated(index);
      return;
    }
    // Through the window, as the desktop sends it: focus, double clicks and pop-up menus follow.
    const QPointer<QWindow> window = control->window()->windowHandle();
    // Asked before the mouse events, after which the control may be gone.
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
    if (isTable && control && control->isVisible() && OneIn(2)) Type(control->parentWidget(), AnyText());
  }

  StoredTests& stored;
  std::mt19937 random;
  // Uses by Name, not by pointer, so they hold on when a window is destroyed and built again.
  QHash<QString, int> uses;
  QPointer<QWidget> last;
};
