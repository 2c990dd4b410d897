/*
 * Inspects a form for faults of look and keyboard use and returns them in one test result.
 * IsOfTheFamily gathers the controls that can be reached, including those on tabs behind the front
 * one, and passes that list to checks for shared keys, tab order and the text, contrast and kind
 * of each control. Tab order depends on what is visible, so it is checked again with each tab in
 * front, and the former tab is put back.
 */
#include "tests/program/windows/family_looks.h"

#include "platform/forms/controls.h"
#include "platform/forms/mnemonics.h"

namespace {

QString NameOf(const QWidget* control) {
  return QString("%1 \"%2\"").arg(control->objectName(), control->property("text").toString());
}

// Shown, or on a tab that is not in front.
bool IsThere(const QWidget* control, const QWidget* window) {
  for (; control != window; control = control->parentWidget()) {
    // A page behind the front one is hidden too, but its parent is a QStackedWidget, so it still
    // counts. A control inside another top-level window does not.
    if (control->isWindow() || (control->isHidden() && !control->parentWidget()->inherits("QStackedWidget")))
      return false;
  }
  return true;
}

double Luminance(const QColor& colour) {
  const auto linear = [](double part) {
    return part <= 0.03928 ? part / 12.92 : std::pow((part + 0.055) / 1.055, 2.4);
  };
  return 0.2126 * linear(colour.redF()) + 0.7152 * linear(colour.greenF()) + 0.0722 * linear(colour.blueF());
}

// Runs from 1 for equal colours to 1.05 / 0.05 = 21 for black and white; the 0.05 also keeps black
// from dividing by zero.
double Contrast(const QWidget* control) {
  const double back = Luminance(platform::Colour(platform::BackColour(control))) + 0.05;
  const double fore = Luminance(platform::Colour(platform::ForeColour(control))) + 0.05;
  return std::max(back / fore, fore / back);
}

bool IsInFrame(const QWidget* control) {
  const QWidget* around = control->parentWidget();
  return around && (around->inherits("QGroupBox") || IsInFrame(around));
}

QStringList FaultsOfControl(const QWidget* control) {
  // Finds "-0" and "-0.00 Nm", but not "-0.5" or "-0.05", where a digit other than zero follows.
  static const QRegularExpression minusZero(R"((^|[ =(])-0(\.0+)?($|[^\d.]))"), word(R"(\w)");
  QStringList faults;
  const QString text = control->property("text").toString();
  if (text.contains(minusZero)) faults << "shows -0";
  // A font sized in pixels reports -1 points and so gets the stricter 4.5.
  const double leastContrast = control->font().pointSizeF() < 18 ? 4.5 : 3;
  if (!text.isEmpty() && control->isEnabled() && Contrast(control) < leastContrast) faults << "is hard to read";
  const bool isOurButton = control->inherits("QAbstractButton") && !control->objectName().isEmpty() &&
                           !control->objectName().startsWith("qt_") && !control->parent()->inherits("QTabBar");
  if (isOurButton && !text.contains(word) && control->toolTip().isEmpty()) faults << "has neither words nor a tooltip";
  if (control->inherits("QGroupBox") && IsInFrame(control)) faults << "lies in another frame";
  const auto* memo = qobject_cast<const QPlainTextEdit*>(control);
  if (memo && !memo->isReadOnly() && !memo->tabChangesFocus()) faults << "keeps the Tab key";
  if (control->inherits("QPushButton")) {
    // The mnemonic mark is dropped first, so "&OK" counts as "ok".
    const QString words = QString(text).remove('&').toLower();
    const bool confirms = words == "ok" || words == "apply" || words == "yes";
    if (confirms && !control->property("confirms").toBool()) faults << "is not the default button";
  }
  return faults;
}

// Of two tabs only one is in front, so their controls may share a key.
QStringList ClashingKeys(const QWidget& window, const QWidgetList& controls) {
  QList<std::pair<QKeySequence, const QWidget*>> keys;
  for (const QWidget* control : controls) {
    keys.append({platform::AltKey(control), control});
    const auto* tabs = qobject_cast<const QTabBar*>(control);
    for (int i = 0; tabs && i < tabs->count(); ++i) keys.append({QKeySequence::mnemonic(tabs->tabText(i)), control});
    if (!control->inherits("QMenuBar")) continue;
    for (const QAction* menu : control->actions()) keys.append({QKeySequence::mnemonic(menu->text()), control});
  }
  // Gives the innermost tab page around a control, or the window if it is on none.
  const auto pageOf = [&window](const QWidget* control) {
    while (control != &window && !control->parentWidget()->inherits("QStackedWidget"))
      control = control->parentWidget();
    return control;
  };
  QStringList faults;
  for (auto one = keys.begin(); one != keys.end(); ++one) {
    for (auto other = keys.begin(); other != one && !one->first.isEmpty(); ++other) {
      const QWidget *a = pageOf(one->second), *b = pageOf(other->second);
      // Two different pages may share a key, but a control outside the tabs clashes with one on
      // any page.
      if (one->first != other->first || (a != b && a != &window && b != &window)) continue;
      faults << NameOf(one->second) + " shares " + one->first.toString() + " with " + NameOf(other->second);
    }
  }
  return faults;
}

// Needs a Form somewhere above the control, or the climb runs past the last parent.
const QWidget* FormAround(const QWidget* control) {
  return qobject_cast<const platform::Form*>(control) ? control : FormAround(control->parentWidget());
}

// Tab goes on to the right or downwards, and upwards only into a column further right.
QStringList StepsBack(const QWidget& window, const QWidgetList& controls) {
  const auto place = [&window](const QWidget* control) {
    return QRect(control->mapTo(&window, QPoint()), control->size());
  };
  QStringList faults;
  const QWidget* from = nullptr;
  // The focus chain is a ring, so the walk ends when it comes back to the window.
  for (QWidget* to = window.nextInFocusChain(); to != &window; to = to->nextInFocusChain()) {
    const bool isStop = to->focusPolicy() & Qt::TabFocus && !to->focusProxy() && to->isVisible();
    if (!isStop || !controls.contains(to)) continue;
    // A step from a container into its own child, or into another form, is not judged.
    if (from && !from->isAncestorOf(to) && FormAround(from) == FormAround(to)) {
      const QRect a = place(from), b = place(to);
      // From a control at x = 10, a step up to x = 200 is fine and one up to x = 10 is a fault;
      // within a row, landing wholly to the left is one too.
      const bool isBack = b.bottom() < a.top() ? b.left() <= a.left() : b.top() < a.bottom() && b.right() < a.left();
      if (isBack) faults << "Tab goes back from " + NameOf(from) + " to " + NameOf(to);
    }
    from = to;
  }
  return faults;
}

}  // namespace

testing::AssertionResult IsOfTheFamily(platform::Form& window) {
  QWidgetList controls = window.findChildren<QWidget*>();
  controls.removeIf([&window](const QWidget* control) { return !IsThere(control, &window); });
  QStringList faults = ClashingKeys(window, controls);
  faults << StepsBack(window, controls);
  for (QTabWidget* tabs : window.findChildren<QTabWidget*>()) {
    // Listeners to the tab widget do not hear of the switching, nor of the change back.
    const QSignalBlocker unnoticed(tabs);
    const int before = tabs->currentIndex();
    for (int tab = 0; tab < tabs->count(); ++tab) {
      tabs->setCurrentIndex(tab);
      // Handles the pending layout now, so that the positions read next are those of the new page.
      QCoreApplication::sendPostedEvents(nullptr, QEvent::LayoutRequest);
      faults << StepsBack(window, controls);
    }
    tabs->setCurrentIndex(before);
  }
  // A step between controls outside the tabs is found again for each tab.
  faults.removeDuplicates();
  for (const QWidget* control : controls) {
    for (const QString& fault : FaultsOfControl(control)) faults << NameOf(control) + ' ' + fault;
  }
  if (faults.isEmpty()) return testing::AssertionSuccess();
  return testing::AssertionFailure() << qPrintable(window.objectName() + ":\n  " + faults.join("\n  "));
}
