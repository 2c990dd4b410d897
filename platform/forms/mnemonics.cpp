#include "platform/forms/mnemonics.h"

#include <QAbstractButton>
#include <QEvent>
#include <QGroupBox>
#include <QLabel>
#include <QMenu>
#include <QMenuBar>
#include <QPushButton>
#include <QRegularExpression>
#include <QScopedValueRollback>
#include <QTabBar>
#include <QTabWidget>

namespace platform {

namespace {

// Takes the mark out of the caption, and answers where a new one may stand, the best place first.
QList<qsizetype> MnemonicPlaces(QString& caption, bool& wasMarked) {
  QList<qsizetype> marked, initials, others;
  for (qsizetype at = 0; at < caption.size() && caption[at] != '\t'; ++at) {
    const bool isMark = caption[at] == '&' && caption.mid(at + 1, 1) != "&";
    if (isMark && at + 1 < caption.size() && caption[at + 1].isLetterOrNumber()) {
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
    for (const qsizetype i : markedOnes) TakeFree(i, 1);
    for (const qsizetype choices : {1, 1000}) {
      for (qsizetype i = 0; i < captions.size(); ++i) TakeFree(i, choices);
    }
    for (qsizetype i = 0; i < captions.size(); ++i) {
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
    if (TakeFirstFree(i, places[i].size())) return true;
    for (const qsizetype at : places[i]) {
      const QChar letter = Letter(i, at);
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

QString LettersOf(const QStringList& captions) {
  QString letters;
  for (const QString& caption : captions) letters += QKeySequence::mnemonic(caption).toString().right(1);
  return letters;
}

// Alt and these reach the controls of the window: its menu bar must leave them alone.
QString LettersOfControls(const QWidget* window) {
  QStringList captions;
  for (const QWidget* control : window->findChildren<QWidget*>()) {
    if (const auto* button = qobject_cast<const QAbstractButton*>(control)) captions << MarkedCaption(button);
    if (const auto* frame = qobject_cast<const QGroupBox*>(control)) captions << frame->title();
    if (const auto* label = qobject_cast<const QLabel*>(control); label && label->buddy()) captions << label->text();
    const auto* tabs = qobject_cast<const QTabBar*>(control);
    for (int i = 0; tabs && i < tabs->count(); ++i) captions << tabs->tabText(i);
  }
  return LettersOf(captions);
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
    if (isMarking) return;
    const QScopedValueRollback once(isMarking, true);
    QList<QAction*> entries = menu->actions();
    entries.removeIf([](const QAction* entry) { return entry->isSeparator() || !entry->isVisible(); });
    QStringList captions;
    for (const QAction* entry : entries) captions << entry->text();
    if (captions == marked) return;
    marked = WithMnemonics(captions, qobject_cast<QMenuBar*>(menu) ? LettersOfControls(menu->window()) : QString());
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
    const QList<QTabWidget*> books = window->findChildren<QTabWidget*>();
    for (QTabWidget* tabs : books) MarkTabs(tabs);
    // Only one page is in front, so the pages share their letters.
    MarkButtons(window);
    for (const QTabWidget* tabs : books) {
      for (int page = 0; page < tabs->count(); ++page) MarkButtons(tabs->widget(page));
    }
    return false;
  }

 private:
  const QWidget* PageOf(const QWidget* control) const {
    while (control != window && !control->parentWidget()->inherits("QStackedWidget")) control = control->parentWidget();
    return control;
  }

  // In use while that page is in front; with the window for a page, on any.
  QString Taken(const QWidget* page, const QTabWidget* except = nullptr) const {
    QStringList captions;
    for (const QWidget* control : window->findChildren<QWidget*>()) {
      if (page != window && PageOf(control) != page && PageOf(control) != window) continue;
      if (const auto* button = qobject_cast<const QAbstractButton*>(control)) captions << MarkedCaption(button);
      const auto* tabs = qobject_cast<const QTabWidget*>(control);
      for (int i = 0; tabs && tabs != except && i < tabs->count(); ++i) captions << tabs->tabText(i);
      if (!qobject_cast<const QMenuBar*>(control)) continue;
      for (const QAction* menu : control->actions()) captions << menu->text();
    }
    return LettersOf(captions);
  }

  void MarkTabs(QTabWidget* tabs) const {
    QStringList captions;
    for (int i = 0; i < tabs->count(); ++i) captions << tabs->tabText(i);
    captions = WithMnemonics(captions, Taken(window, tabs));
    for (int i = 0; i < tabs->count(); ++i) tabs->setTabText(i, captions[i]);
  }

  void MarkButtons(const QWidget* page) const {
    static const QRegularExpression word(R"(\p{L}{2})"), functionKey(R"(\bF\d)");
    QList<QPushButton*> buttons = page->findChildren<QPushButton*>();
    buttons.removeIf([&](const QPushButton* button) {
      const bool hasKey = button->property("confirms").toBool() || button->property("cancels").toBool() ||
                          (button->text() + ' ' + button->toolTip()).contains(functionKey);
      return hasKey || !button->shortcut().isEmpty() || !button->text().contains(word) || PageOf(button) != page;
    });
    QStringList captions;
    for (const QPushButton* button : buttons) captions << button->text();
    captions = WithMnemonics(captions, Taken(page));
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

QString MarkedCaption(const QAbstractButton* button) {
  QString caption = button->text();
  if (button->shortcut().isEmpty() || !QKeySequence::mnemonic(caption).isEmpty()) return caption;
  const QChar letter = button->shortcut().toString().back();
  bool wasMarked = false;
  for (const qsizetype at : MnemonicPlaces(caption, wasMarked)) {
    if (caption[at].toUpper() == letter) return caption.insert(at, '&');
  }
  return caption;
}

}  // namespace platform
