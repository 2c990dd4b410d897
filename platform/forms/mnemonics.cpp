/*
 * Hands out Alt letters to menu entries, tabs, buttons and the captions of fields, so that what is
 * seen together shares no letter where that can be helped. Two event filters start the work when a
 * menu or a window is shown. LettersTaken reads the keys in use from the widgets themselves, and
 * LetterSharing divides what is left among a group of captions. No other list of keys is kept, so
 * each step must set its keys before the next one looks.
 */
#include "platform/forms/mnemonics.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QComboBox>
#include <QEvent>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QMenuBar>
#include <QPushButton>
#include <QRadioButton>
#include <QRegularExpression>
#include <QScopedValueRollback>
#include <QShortcut>
#include <QStackedWidget>
#include <QTabBar>
#include <QTabWidget>

namespace platform {

namespace {

// Takes the mark out of the caption, and answers where a new one may stand, the best place first.
QList<qsizetype> MnemonicPlaces(QString& caption, bool& wasMarked) {
  // The indices count in the caption as it is without its marks. A mark is to the right of the
  // places already noted, so taking it out shifts none of them. "Save &As" becomes "Save As" with
  // marked 5, initials 0 and others 1, 2, 3, 6.
  QList<qsizetype> marked, initials, others;
  for (qsizetype at = 0; at < caption.size() && caption[at] != '\t'; ++at) {
    const bool isMark = caption[at] == '&' && caption.mid(at + 1, 1) != "&";
    if (isMark && at + 1 < caption.size() && caption[at + 1].isLetterOrNumber()) {
      // The letter has now moved to `at`, and the loop steps past it, so it is not listed again
      // among the initials.
      caption.remove(at, 1);
      marked << at;
    } else if (caption[at] == '&' && !isMark) {
      ++at;
    } else if (caption[at].isLetterOrNumber()) {
      (at > 0 && caption[at - 1].isLetterOrNumber() ? others : initials) << at;
    }
  }
  wasMarked = !marked.isEmpty();
  return marked + initials + others;
}

// Matches captions to letters, all in the constructor. `chosen` has the index of the letter within
// each caption, or -1; `owners` leads from a lower-case letter back to its caption. Take sets
// both.
class LetterSharing {
 public:
  LetterSharing(QStringList plain, const QString& taken) : captions(std::move(plain)), taken(taken.toLower()) {
    QList<qsizetype> markedOnes;
    for (qsizetype i = 0; i < captions.size(); ++i) {
      bool wasMarked = false;
      places << MnemonicPlaces(captions[i], wasMarked);
      if (wasMarked) markedOnes << i;
    }
    chosen.fill(-1, captions.size());
    // A marked letter stands first in its places, so one choice is enough to keep it. Without this
    // round an unmarked caption earlier in the list could take it.
    for (const qsizetype i : markedOnes) TakeFree(i, 1);
    // First each caption tries its best place alone, then the others, so that no middle letter is
    // used up while a later caption could have it as its initial.
    for (const qsizetype choices : {1, 1000}) {
      for (qsizetype i = 0; i < captions.size(); ++i) TakeFree(i, choices);
    }
    for (qsizetype i = 0; i < captions.size(); ++i) {
      // Taken letters count as asked from the start. They have no owner, and owners.value would
      // answer 0 for them, which is a real caption.
      QString asked = this->taken;
      if (chosen[i] < 0) TakeFromOthers(i, asked);
    }
  }

  QStringList Marked() const {
    QStringList marked = captions;
    for (qsizetype i = 0; i < marked.size(); ++i) {
      if (chosen[i] >= 0) marked[i].insert(chosen[i], '&');
    }
    return marked;
  }

 private:
  QChar Letter(qsizetype i, qsizetype at) const { return captions[i][at].toLower(); }

  void Take(qsizetype i, qsizetype at) {
    chosen[i] = at;
    owners[Letter(i, at)] = i;
  }

  bool TakeFirstFree(qsizetype i, qsizetype choices) {
    for (const qsizetype at : places[i].mid(0, choices)) {
      if (owners.contains(Letter(i, at)) || taken.contains(Letter(i, at))) continue;
      Take(i, at);
      return true;
    }
    return false;
  }

  void TakeFree(qsizetype i, qsizetype choices) {
    if (chosen[i] < 0) TakeFirstFree(i, choices);
  }

  // The owner of one of its letters makes do with another.
  bool TakeFromOthers(qsizetype i, QString& asked) {
    // Past this line each letter of the caption is owned or taken. With "Ab" and "A", the first
    // gets a; the second asks for it, the first moves on to b, and the result is "A&b" and "&A".
    if (TakeFirstFree(i, places[i].size())) return true;
    for (const qsizetype at : places[i]) {
      const QChar letter = Letter(i, at);
      // Each letter is asked for once in a search, so captions that want each other's letters can
      // not recurse for ever.
      if (asked.contains(letter)) continue;
      asked += letter;
      if (!TakeFromOthers(owners.value(letter), asked)) continue;
      Take(i, at);
      return true;
    }
    return false;
  }

  QStringList captions;
  const QString taken;
  QList<QList<qsizetype>> places;
  QList<qsizetype> chosen;
  QHash<QChar, qsizetype> owners;
};

QString LetterOf(const QKeySequence& key) {
  return key.toString().right(1);
}

// Not when they lie on different pages of one book.
bool CanBeSeenTogether(const QWidget* one, const QWidget* other) {
  // Climbs from `one` to its window. At each book that also holds `other`, the page just reached
  // must hold it too. A book is seen together with its own pages.
  for (; !one->isWindow(); one = one->parentWidget()) {
    const auto* book = qobject_cast<const QStackedWidget*>(one->parentWidget());
    if (book && book != other && book->isAncestorOf(other) && !one->isAncestorOf(other)) return false;
  }
  return true;
}

// Alt and these reach something else while `place` is shown.
QString LettersTaken(const QWidget* place, const QWidget* except = nullptr) {
  QString letters;
  for (const QWidget* control : place->window()->findChildren<QWidget*>()) {
    // `except` is the widget about to be marked: its marks from an earlier round must not be
    // barred to it.
    if (control == except || !CanBeSeenTogether(control, place)) continue;
    letters += LetterOf(AltKey(control));
    QStringList captions;
    if (const auto* frame = qobject_cast<const QGroupBox*>(control)) captions << frame->title();
    const auto* tabs = qobject_cast<const QTabBar*>(control);
    for (int i = 0; tabs && i < tabs->count(); ++i) captions << tabs->tabText(i);
    if (qobject_cast<const QMenuBar*>(control)) {
      for (const QAction* menu : control->actions()) captions << menu->text();
    }
    for (const QString& caption : captions) letters += LetterOf(QKeySequence::mnemonic(caption));
  }
  return letters;
}

// The field after a caption that begins a line.
QWidget* FieldAfter(const QLayout* line, int index) {
  const auto* grid = qobject_cast<const QGridLayout*>(line);
  const auto* box = qobject_cast<const QBoxLayout*>(line);
  int row = 0, column = index, rows = 0, columns = 0;
  if (grid) grid->getItemPosition(index, &row, &column, &rows, &columns);
  if (column != 0 || (!grid && (!box || box->direction() != QBoxLayout::LeftToRight))) return nullptr;
  // In a grid the field is in column 1 of the same row, in a box it is the second item. If a
  // layout stands there, its first item is tried, so an edit with a button behind it is found.
  QLayoutItem* next = grid ? grid->itemAtPosition(row, 1) : line->itemAt(1);
  while (next && next->layout()) next = next->layout()->itemAt(0);
  QWidget* field = next ? next->widget() : nullptr;
  const auto* text = qobject_cast<QLineEdit*>(field);
  return (text && !text->isReadOnly()) || qobject_cast<QComboBox*>(field) ? field : nullptr;
}

class MnemonicKeeper : public QObject {
 public:
  explicit MnemonicKeeper(QWidget* menu) : QObject(menu), menu(menu) { menu->installEventFilter(this); }

  bool eventFilter(QObject*, QEvent* event) override {
    if (event->type() == QEvent::Show || (event->type() == QEvent::ActionChanged && menu->isVisible())) Mark();
    return false;
  }

 private:
  void Mark() {
    // setText below makes the menu send ActionChanged, which leads back here while only some of
    // the entries are set.
    if (isMarking) return;
    const QScopedValueRollback once(isMarking, true);
    QList<QAction*> entries = menu->actions();
    entries.removeIf([](const QAction* entry) { return entry->isSeparator() || !entry->isVisible(); });
    QStringList captions;
    for (const QAction* entry : entries) captions << entry->text();
    // The texts are still those of the last round. A new text, as after a change of language,
    // starts another, in which marks still present have the first claim.
    if (captions == marked) return;
    marked = WithMnemonics(captions, qobject_cast<QMenuBar*>(menu) ? LettersTaken(menu, menu) : QString());
    for (qsizetype i = 0; i < entries.size(); ++i) entries[i]->setText(marked[i]);
  }

  QWidget* menu;
  QStringList marked;
  bool isMarking = false;
};

class ControlMnemonics : public QObject {
 public:
  explicit ControlMnemonics(QWidget* window) : QObject(window), window(window) { window->installEventFilter(this); }

  bool eventFilter(QObject*, QEvent* event) override {
    if (event->type() != QEvent::Show || event->spontaneous()) return false;
    for (QTabWidget* tabs : window->findChildren<QTabWidget*>()) MarkTabs(tabs);
    // Only one page is in front, so the pages share their letters.
    QList<const QWidget*> pages = {window};
    for (const QStackedWidget* book : window->findChildren<QStackedWidget*>()) {
      for (int page = 0; page < book->count(); ++page) pages << book->widget(page);
    }
    // Buttons on all pages go before any field, since the fields take what is left. The window
    // comes first in `pages`, so a page already finds the letters of the buttons outside the books
    // in use.
    for (const QWidget* page : pages) MarkButtons(page);
    for (const QWidget* page : pages) MarkFields(page);
    return false;
  }

 private:
  // The innermost page that holds the control, or else the window. The control must lie within the
  // window, or the climb runs past the last parent.
  const QWidget* PageOf(const QWidget* control) const {
    while (control != window && !control->parentWidget()->inherits("QStackedWidget")) control = control->parentWidget();
    return control;
  }

  static void MarkTabs(QTabWidget* tabs) {
    QStringList captions;
    for (int i = 0; i < tabs->count(); ++i) captions << tabs->tabText(i);
    captions = WithMnemonics(captions, LettersTaken(tabs, tabs->tabBar()));
    for (int i = 0; i < tabs->count(); ++i) tabs->setTabText(i, captions[i]);
  }

  void MarkFields(const QWidget* page) const {
    QHash<const QWidget*, QWidget*> fields;  // by their captions
    for (const QLayout* line : page->findChildren<QLayout*>()) {
      for (int i = 0; i < line->count(); ++i) {
        if (qobject_cast<QLabel*>(line->itemAt(i)->widget())) fields[line->itemAt(i)->widget()] = FieldAfter(line, i);
      }
    }
    QString taken = LettersTaken(page);
    for (QWidget* caption : page->findChildren<QWidget*>()) {
      const bool isChoice = qobject_cast<QCheckBox*>(caption) || qobject_cast<QRadioButton*>(caption);
      QWidget* field = isChoice ? caption : fields.value(caption);
      if (!field || field->focusPolicy() == Qt::NoFocus || PageOf(caption) != page) continue;
      // isVisibleTo answers as if the page were in front, so pages behind it are marked too. A
      // caption with a key from an earlier show gets no second shortcut.
      if (!field->isVisibleTo(page) || !AltKey(caption).isEmpty()) continue;
      static const QRegularExpression initial(R"((?:^|\s)(\p{L}))");
      for (const auto& word : initial.globalMatch(caption->property("text").toString())) {
        const QString letter = word.captured(1).toUpper();
        if (taken.contains(letter)) continue;
        taken += letter;
        // The caption owns the shortcut, and AltKey finds it there as a direct child. With `field`
        // as context, the connection ends when the field is destroyed.
        connect(new QShortcut(QKeySequence::mnemonic('&' + letter), caption), &QShortcut::activated, field,
                [field] { field->setFocus(Qt::ShortcutFocusReason); });
        break;
      }
    }
  }

  void MarkButtons(const QWidget* page) const {
    // A word is two letters in a row, so buttons such as "+" or "..." get no key. The other
    // pattern matches "Save (F2)".
    static const QRegularExpression word(R"(\p{L}{2})"), functionKey(R"(\bF\d)");
    QList<QPushButton*> buttons = page->findChildren<QPushButton*>();
    buttons.removeIf([&](const QPushButton* button) {
      const bool hasKey = button->property("confirms").toBool() || button->property("closes").toBool() ||
                          (button->text() + ' ' + button->toolTip()).contains(functionKey);
      if (button->property("deliberate").toBool()) return true;
      return hasKey || !button->shortcut().isEmpty() || !button->text().contains(word) || PageOf(button) != page;
    });
    QStringList captions;
    for (const QPushButton* button : buttons) captions << button->text();
    captions = WithMnemonics(captions, LettersTaken(page));
    for (qsizetype i = 0; i < buttons.size(); ++i) buttons[i]->setShortcut(QKeySequence::mnemonic(captions[i]));
  }

  QWidget* window;
};

}  // namespace

QStringList WithMnemonics(QStringList captions, const QString& taken) {
  return LetterSharing(std::move(captions), taken).Marked();
}

void KeepMnemonics(QWidget* widget) {
  if (!qobject_cast<QMenu*>(widget) && !qobject_cast<QMenuBar*>(widget)) return;
  if (widget->property("keepsMnemonics").toBool()) return;
  widget->setProperty("keepsMnemonics", true);
  new MnemonicKeeper(widget);
}

void KeepControlMnemonics(QWidget* window) {
  new ControlMnemonics(window);
}

QKeySequence AltKey(const QWidget* control) {
  const auto* button = qobject_cast<const QAbstractButton*>(control);
  if (!button && !qobject_cast<const QLabel*>(control)) return {};
  // MarkFields leaves its keys as child shortcuts, while MarkButtons sets the button's own, so
  // both have to be looked at.
  if (const auto* key = control->findChild<QShortcut*>({}, Qt::FindDirectChildrenOnly)) return key->key();
  return button ? button->shortcut() : QKeySequence();
}

QString MarkedCaption(const QWidget* control) {
  QString caption = control->property("text").toString();
  if (qobject_cast<const QLabel*>(control)) caption.replace('&', "&&");
  if (AltKey(control).isEmpty() || !QKeySequence::mnemonic(caption).isEmpty()) return caption;
  const QString letter = LetterOf(AltKey(control));
  bool wasMarked = false;
  for (const qsizetype at : MnemonicPlaces(caption, wasMarked)) {
    // The places come best first, so Alt+M turns "Fuel map" into "Fuel &map".
    if (letter == caption[at].toUpper()) return caption.insert(at, '&');
  }
  return caption;
}

}  // namespace platform
