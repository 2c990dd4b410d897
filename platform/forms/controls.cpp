/*
 * Turns the pieces that describe a form into live Qt widgets, menus and actions. The New functions
 * make controls with common settings, and an overload of Give applies one piece, chosen by its
 * type; many pieces are passed over by a control they do not fit. A handler is tied to the signal
 * that suits the control. Push buttons, menu entries and popup menus ask CommitField first and do
 * nothing when it refuses. Marks such as "closes" are stored as dynamic properties of the control.
 */
#include "platform/forms/controls.h"

#include <QRegularExpression>
#include <QValidator>

#include "platform/forms/form.h"

namespace platform {

// A line break would end the value in a file, and stand in the name of one.
class OneLine : public QValidator {
 public:
  using QValidator::QValidator;

  // Repairs the text instead of refusing it, so the answer is Acceptable in every case. A run of
  // control characters, tabs included, becomes one space together with the blanks around it: "Gas
  // \r\n 2" turns into "Gas 2". At either end it is trimmed away.
  State validate(QString& text, int& caret) const override {
    static const QRegularExpression breaks("\\s*[\\x00-\\x1F\\x{2028}\\x{2029}]+\\s*");
    if (!text.contains(breaks)) return Acceptable;
    // The caret keeps its distance from the end. In "ab\r\ncd" with the caret at 4, 2 characters
    // follow; the new text "ab cd" has 5, so the caret goes to 3, still before the "c". Trimming
    // may leave fewer characters than that distance, hence the lower limit of 0.
    const qsizetype behind = text.size() - caret;
    text = text.replace(breaks, " ").trimmed();
    caret = int(std::max<qsizetype>(text.size() - behind, 0));
    return Acceptable;
  }
};

// No common widget property fits a tag, so it is a dynamic one; TagOf reads it back.
void Give(QWidget* control, const Tag& tag) {
  control->setProperty("tag", tag.text);
}

void Give(QWidget* control, const Tip& tip) {
  control->setToolTip(tip.text);
}

void Give(QWidget* control, Width width) {
  control->setFixedWidth(width.pixels);
  // A text box would still ask for more, and pull its line of fields apart.
  if (qobject_cast<QLineEdit*>(control))
    control->setSizePolicy(QSizePolicy::Fixed, control->sizePolicy().verticalPolicy());
}

void Give(QWidget* control, Height height) {
  control->setFixedHeight(height.pixels);
}

// Follows the font, which translation may change.
class CharsWidth : public QObject {
 public:
  // The control is the parent, so the filter is deleted along with it. The width is set here once,
  // because the font that is already there sends no event.
  CharsWidth(QWidget* control, int count) : QObject(control), count(count) {
    control->installEventFilter(this);
    Set(control);
  }
  bool eventFilter(QObject* control, QEvent* event) override {
    if (event->type() == QEvent::FontChange) Set(static_cast<QWidget*>(control));
    // False lets the event go on to the control itself.
    return false;
  }

 private:
  void Set(QWidget* control) const {
    // Pixels added to the digits. With digits 7 pixels wide, 10 characters make a combo box 7 * 10
    // + 34 = 104 wide, and other controls 86.
    const int frame = qobject_cast<QComboBox*>(control) ? 34 : 16;
    Give(control, Width{control->fontMetrics().horizontalAdvance('0') * count + frame});
  }
  int count;
};

void Give(QWidget* control, Chars chars) {
  // Two filters would both answer a font change, each with its own count.
  delete control->findChild<QObject*>("qt_chars", Qt::FindDirectChildrenOnly);  // the last one given counts
  (new CharsWidth(control, chars.count))->setObjectName("qt_chars");
}

// The change sends a FontChange event, so a width given in characters adapts, whether it was given
// before or after the size.
void Give(QWidget* control, FontSize size) {
  QFont font = control->font();
  font.setPointSizeF(size.points);
  control->setFont(font);
}

void Give(QWidget* control, Back colour) {
  BackColour(control, colour.colour);
}

void Give(QWidget* control, Fore colour) {
  ForeColour(control, colour.colour);
}

void Give(QWidget* control, Range range) {
  if (auto* slider = qobject_cast<QAbstractSlider*>(control)) slider->setRange(range.from, range.to);
  if (auto* progress = qobject_cast<QProgressBar*>(control)) progress->setRange(range.from, range.to);
}

void Give(QWidget* control, const Entries& entries) {
  if (auto* combo = qobject_cast<QComboBox*>(control)) combo->addItems(entries.texts);
  if (auto* list = qobject_cast<QListWidget*>(control)) list->addItems(entries.texts);
}

void Give(QAbstractSlider* control, ScrollSteps steps) {
  control->setSingleStep(steps.small);
  control->setPageStep(steps.large);
}

void Give(QWidget* control, RightClick click) {
  control->setContextMenuPolicy(Qt::CustomContextMenu);
  // The menu is the context of the connection, which therefore ends when the menu is deleted, even
  // if the control lives on.
  QObject::connect(control, &QWidget::customContextMenuRequested, click.menu, [control, click](const QPoint& at) {
    if (CommitField()) click.menu->popup(control->mapToGlobal(at));
  });
}

// Row 0 takes the headings and is fixed, so the rows for data begin at 1.
void Give(FlexGrid* grid, const GridColumns& columns) {
  grid->Cols(int(columns.columns.size()));
  grid->FixedCols(0);
  grid->Rows(1);
  grid->FixedRows(1);
  for (int col = 0; const GridColumn& column : columns.columns) {
    grid->Text(0, col, column.heading);
    grid->ColWidth(col, column.twips);
    // `col` moves on in this call, so it has to stay the last one of the loop.
    grid->ColAlignment(col++, column.alignment);
  }
}

// The casts give null for other kinds of control, and a trait that needs one of them is then
// passed over.
void Give(QWidget* control, Trait trait) {
  auto* button = qobject_cast<QAbstractButton*>(control);
  auto* label = qobject_cast<QLabel*>(control);
  auto* text = qobject_cast<QLineEdit*>(control);
  auto* memo = qobject_cast<QPlainTextEdit*>(control);
  // Setting an alignment replaces both directions, so the vertical centring has to be added each
  // time.
  const auto align = [&](Qt::Alignment alignment) {
    if (label) label->setAlignment(alignment | Qt::AlignVCenter);
    if (text) text->setAlignment(alignment | Qt::AlignVCenter);
  };
  switch (trait) {
    case Hidden:
      control->hide();
      break;
    case Disabled:
      control->setEnabled(false);
      break;
    case Checked:
      if (button) button->setChecked(true);
      break;
    case ReadOnly:
      if (text) text->setReadOnly(true);
      if (memo) memo->setReadOnly(true);
      break;
    case Bold: {
      // Starts from the control's present font, so that a size given before is kept.
      QFont font = control->font();
      font.setBold(true);
      control->setFont(font);
      break;
    }
    case Centred:
      align(Qt::AlignHCenter);
      break;
    case RightAligned:
      align(Qt::AlignRight);
      break;
    case Wrapped:
      if (label) label->setWordWrap(true);
      break;
    case Vertical:
      if (auto* slider = qobject_cast<QAbstractSlider*>(control)) slider->setOrientation(Qt::Vertical);
      break;
    case Editable:
      if (auto* combo = qobject_cast<QComboBox*>(control)) {
        // The validator goes to the edit field, which exists only once the box is editable: these
        // two steps can not change places.
        combo->setEditable(true);
        combo->setValidator(new OneLine(combo));
      }
      break;
    case Growing:
      control->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
      break;
    case LiveValue:
      control->setProperty("liveValue", true);
      // Measured from the application's font and not from the control's, so giving the trait twice
      // does not enlarge it twice.
      Give(control, FontSize{QApplication::font().pointSizeF() * liveValueScale});
      Give(control, Bold);
      align(Qt::AlignRight);
      break;
    case Confirms:
      control->setProperty("confirms", true);
      // In a dialog the default button is the one that Enter presses.
      if (auto* push = qobject_cast<QPushButton*>(control)) push->setDefault(true);
      break;
    case Cancels:
      control->setProperty("cancels", true);
      // Whatever cancels also closes, so it carries both marks.
      [[fallthrough]];
    case Closes:
      control->setProperty("closes", true);
      break;
    case Deliberate:
      control->setProperty("deliberate", true);
      break;
  }
}

void Give(QWidget* control, const Validate& validate) {
  OnValidate(control, validate.step);
}

// The container becomes the owner of the layout. The type is compared exactly: a group box or
// another subclass of QWidget keeps its margins.
void Give(QWidget* container, const Layout& content) {
  container->setLayout(content.layout);
  // A panel has no border to keep clear of: what it holds lines up with what is around it.
  if (typeid(*container) == typeid(QWidget)) content.layout->setContentsMargins({});
}

// Option buttons and check boxes are abstract buttons too, so they have to be tested before these.
// Signals such as toggled, textChanged and valueChanged also come when the program changes the
// value, so a handler that alters its own control can be called again from within itself.
void Give(QWidget* control, const std::function<void()>& handler) {
  if (auto* option = qobject_cast<QRadioButton*>(control)) {
    // The button that goes off when another is chosen sends this signal as well; only the one that
    // goes on counts.
    QObject::connect(option, &QRadioButton::toggled, control, [handler](bool on) {
      if (on) handler();
    });
  } else if (auto* check = qobject_cast<QCheckBox*>(control)) {
    QObject::connect(check, &QCheckBox::toggled, control, handler);
  } else if (auto* button = qobject_cast<QAbstractButton*>(control)) {
    // Setting the checked state from code sends no clicked signal, so such a change does not run
    // the handler.
    QObject::connect(button, &QAbstractButton::clicked, control, [handler] {
      if (CommitField()) handler();
    });
  } else if (auto* text = qobject_cast<QLineEdit*>(control)) {
    QObject::connect(text, &QLineEdit::textChanged, control, handler);
  } else if (auto* memo = qobject_cast<QPlainTextEdit*>(control)) {
    QObject::connect(memo, &QPlainTextEdit::textChanged, control, handler);
  } else if (auto* combo = qobject_cast<QComboBox*>(control)) {
    // An index of -1 means that nothing is selected, as after clearing the box, and is not
    // reported. The same holds for the list below.
    QObject::connect(combo, &QComboBox::currentIndexChanged, control, [handler](int index) {
      if (index >= 0) handler();
    });
  } else if (auto* list = qobject_cast<QListWidget*>(control)) {
    QObject::connect(list, &QListWidget::currentRowChanged, control, [handler](int index) {
      if (index >= 0) handler();
    });
  } else if (auto* slider = qobject_cast<QAbstractSlider*>(control)) {
    QObject::connect(slider, &QAbstractSlider::valueChanged, control, handler);
  } else if (auto* tabs = qobject_cast<QTabWidget*>(control)) {
    QObject::connect(tabs, &QTabWidget::currentChanged, control, handler);
  } else if (auto* grid = qobject_cast<FlexGrid*>(control)) {
    QObject::connect(grid, &FlexGrid::Clicked, control, handler);
  } else if (auto* picture = qobject_cast<PictureBox*>(control)) {
    QObject::connect(picture, &PictureBox::Clicked, control, handler);
  } else {
    // Ends the program: a handler that could never run is a mistake in the form and shows as soon
    // as the control is built.
    qFatal("%s has no handler of its own", control->metaObject()->className());
  }
}

void Give(QAction* entry, const Tag& tag) {
  entry->setProperty("tag", tag.text);
}

void Give(QAction* entry, const Tip& tip) {
  entry->setToolTip(tip.text);
}

void Give(QAction* entry, EntryTrait trait) {
  if (trait == Checkable) entry->setCheckable(true);
  if (trait == HiddenEntry) entry->setVisible(false);
  if (trait == DisabledEntry) entry->setEnabled(false);
}

void Give(QAction* entry, const Shortcut& keys) {
  entry->setShortcut(QKeySequence(keys.keys));
}

void Give(QAction* entry, const std::function<void()>& handler) {
  QObject::connect(entry, &QAction::triggered, entry, [handler] {
    if (CommitField()) handler();
  });
}

QLabel* NewLabel(const QString& caption) {
  auto* label = new QLabel(caption);
  // Otherwise Qt would guess, and a caption that looks like HTML would be shown as formatted text.
  label->setTextFormat(Qt::PlainText);
  return label;
}

QLineEdit* NewText() {
  auto* text = new QLineEdit;
  text->setValidator(new OneLine(text));
  return text;
}

QComboBox* NewCombo() {
  auto* combo = new QComboBox;
  combo->setPlaceholderText(QStringLiteral(" "));  // else the first entry selects itself
  combo->setSizeAdjustPolicy(QComboBox::AdjustToContents);
  return combo;
}

QPlainTextEdit* NewMemo() {
  auto* memo = new QPlainTextEdit;
  // Tab goes on to the next field instead of being written into the text.
  memo->setTabChangesFocus(true);
  return memo;
}

QToolButton* NewIconButton(const QString& icon) {
  auto* button = new QToolButton;
  button->setIcon(Icon(icon));
  button->setIconSize({20, 20});
  button->setAutoRaise(true);
  return button;
}

QLabel* NewImage(const QString& icon, int width, int height) {
  auto* image = new QLabel;
  // The size counts in logical pixels. At a ratio of 2, an image of 32 by 32 is drawn with 64 by
  // 64 pixels and stays sharp.
  image->setPixmap(Icon(icon).pixmap(QSize(width, height), qApp->devicePixelRatio()));
  return image;
}

QScrollArea* ScrollPanel(const QString& name, const Layout& content) {
  auto* area = Named(new QScrollArea, name);
  area->setFrameShape(QFrame::NoFrame);
  // The content follows the width and height of the area and scrolls only where it can not shrink
  // further.
  area->setWidgetResizable(true);
  area->setWidget(Panel({}, content));
  // Back to the margins of the style, whatever the layout had been given before; hence after the
  // panel was made.
  content.layout->unsetContentsMargins();
  return area;
}

// The group reports the button that goes off as well as the one that goes on; only the second is
// passed on. `chosen` is looked at when the signal comes, so Options can supply it later.
OptionGroup::OptionGroup() {
  QObject::connect(&group, &QButtonGroup::idToggled, &group, [this](int index, bool on) {
    if (on && chosen) chosen(index);
  });
}

// The place in `choices` becomes the number of the button and is what the handler receives: three
// choices report 0, 1 or 2. An empty handler leaves an earlier one in place.
Item OptionGroup::Options(const char* name, const std::vector<Choice>& choices, std::function<void(int)> handler) {
  if (handler) chosen = std::move(handler);
  return Many(int(choices.size()),
              [&](int i) { return Add(i, Option(At(name, i), choices[i].caption, choices[i].tag)); });
}

QRadioButton* OptionGroup::Add(int index, QRadioButton* option) {
  group.addButton(option, index);
  return option;
}

// Choosing another button runs the handler, as a click would. An index without a button, such as
// -1, clears the choice, and the handler is not called.
void OptionGroup::Index(int index) {
  if (QAbstractButton* option = group.button(index)) {
    option->setChecked(true);
  } else if (QAbstractButton* before = group.checkedButton()) {
    // An exclusive group does not let its checked button go off, so the rule is lifted for this
    // one step.
    group.setExclusive(false);
    before->setChecked(false);
    group.setExclusive(true);
  }
}

QTabWidget* NewTabs(const std::vector<Page>& pages) {
  auto* tabs = new QTabWidget;
  // A page that is turned takes the keyboard, by a click or an Alt key: a slider beside the pages would keep it, and a
  // page that goes would hand it to any control. A window that only opens has its own first field.
  tabs->tabBar()->setFocusPolicy(Qt::StrongFocus);
  // Adding the first page sends this signal too, but the tabs are not visible at that time, so the
  // focus stays where it is.
  QObject::connect(tabs, &QTabWidget::currentChanged, tabs, [tabs] {
    if (tabs->isVisible()) tabs->tabBar()->setFocus();
  });
  for (const Page& page : pages) {
    auto* content = new QWidget;
    Give(content, page.tag);
    // Set directly and not through Give, which would take the margins from a bare QWidget; a page
    // keeps them.
    content->setLayout(page.content.layout);
    tabs->addTab(content, page.caption);
  }
  return tabs;
}

QMenu* Menu(const QString& name, const QString& caption, const Tag& tag, const std::vector<MenuItem>& items) {
  auto* menu = new QMenu(caption);
  menu->setObjectName(name);
  Give(menu, tag);
  for (const MenuItem& item : items) {
    // An item without an entry stands for a separator line.
    if (!item.entry) {
      menu->addSeparator();
      continue;
    }
    menu->addAction(item.entry);
    // The entry of a submenu belongs to that submenu, so the submenu itself gets the new parent.
    // Its window flags are passed along, because setParent without them would turn the popup into
    // an ordinary child widget.
    if (QMenu* sub = item.entry->menu())
      sub->setParent(menu, sub->windowFlags());
    else
      item.entry->setParent(menu);
  }
  return menu;
}

QMenu* PopupMenu(QWidget* window, const QString& name, const std::vector<MenuItem>& items) {
  QMenu* menu = Menu(name, {}, {}, items);
  // The window now deletes the menu; the flags keep it a popup, as above.
  menu->setParent(window, menu->windowFlags());
  return menu;
}

void ShowPopupMenu(QMenu* menu) {
  if (CommitField()) menu->popup(QCursor::pos());
}

static QString WithoutMnemonic(QString text) {
  // Drops the mark and keeps the character behind it: "Save &as" becomes "Save as", and "R&&D"
  // becomes "R&D", since the second "&" is the character kept.
  static const QRegularExpression mark("&(.)");
  return text.replace(mark, "\\1");
}

// Finds the property that holds the caption for this kind of object and answers false when there
// is none. The widget branch comes last, since labels, buttons, menus and forms would match it
// too.
bool SetCaption(QObject* control, const QString& words) {
  // Of a line break "\r\n" only the "\n" is left.
  const QString caption = QString(words).remove('\r');
  if (auto* label = qobject_cast<QLabel*>(control))
    label->setText(WithoutMnemonic(caption));
  else if (auto* button = qobject_cast<QAbstractButton*>(control))
    button->setText(caption);
  else if (auto* frame = qobject_cast<QGroupBox*>(control))
    frame->setTitle(caption);
  else if (auto* entry = qobject_cast<QAction*>(control))
    entry->setText(caption);
  else if (auto* menu = qobject_cast<QMenu*>(control))
    menu->setTitle(caption);
  else if (auto* form = qobject_cast<Form*>(control))
    form->setWindowTitle(caption);
  else if (auto* page = qobject_cast<QWidget*>(control); page && page->parentWidget()) {
    // The caption of a page stands on its tab. Qt keeps pages in a stack inside the tab widget, so
    // that widget is two parents up; indexOf turns away a widget that is not one of the pages.
    auto* tabs = qobject_cast<QTabWidget*>(page->parentWidget()->parentWidget());
    if (!tabs || tabs->indexOf(page) < 0) return false;
    tabs->setTabText(tabs->indexOf(page), caption);
  } else {
    return false;
  }
  return true;
}

// An object without a tag gives the empty text.
QString TagOf(const QObject* control) {
  return control->property("tag").toString();
}

}  // namespace platform
