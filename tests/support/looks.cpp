/*
 * Opens a window, lays it out at several sizes and with its tabs one by one, and searches its
 * controls for faults of layout. LooksRight sets the sizes and tabs; for each view the Inspection
 * lets the layouts settle, walks down the tree of widgets and then saves a picture. The faults of
 * all views gather in that one object and decide the result at the end. The window then gets back
 * its tabs and its size.
 */
#include "tests/support/looks.h"

#include <QAbstractButton>
#include <QAbstractScrollArea>
#include <QComboBox>
#include <QGroupBox>
#include <QLabel>
#include <QLayout>
#include <QLineEdit>
#include <QScrollArea>
#include <QTabWidget>
#include <QToolBar>
#include <QToolButton>

#include "tests/support/picture.h"

namespace {

const QSize smallScreen(1366 - 8, 768 - 68);  // less the window's frame and a task bar
const QSize largeWindow(1900, 1040);

QString Describe(const QWidget* control) {
  if (!control->objectName().isEmpty()) return control->objectName();
  return QString("%1 \"%2\"").arg(control->metaObject()->className(), control->property("text").toString());
}

// One missing pixel is tolerated. Widgets of a kind not handled here count as whole.
bool IsCutOff(const QWidget* control) {
  const auto lacks = [control](QSize needed) {
    return needed.width() > control->width() + 1 || needed.height() > control->height() + 1;
  };
  const QFontMetrics metrics = control->fontMetrics();
  if (const auto* label = qobject_cast<const QLabel*>(control)) {
    if (label->text().isEmpty()) return false;
    // Wrapped text trades width for height, so what counts is the height it needs at the present
    // width.
    if (label->wordWrap()) return label->heightForWidth(label->width()) > label->height() + 1;
    return lacks(label->sizeHint());
  }
  if (const auto* button = qobject_cast<const QAbstractButton*>(control)) {
    if (button->text().isEmpty() || qobject_cast<const QToolButton*>(button)) return false;
    // A push button would like more room than its text needs.
    if (button->inherits("QPushButton")) return lacks(metrics.size(Qt::TextShowMnemonic, button->text()) + QSize(6, 2));
    return lacks(button->sizeHint());
  }
  if (const auto* field = qobject_cast<const QLineEdit*>(control)) {
    bool isNumber = false;  // a longer text may scroll, but half a number is another number
    field->text().toDouble(&isNumber);
    // A needed width of 0 leaves only the height to check: "12.5" is measured in full, a name only
    // in height.
    return lacks({isNumber ? metrics.horizontalAdvance(field->text()) + 10 : 0, metrics.height()});
  }
  if (const auto* list = qobject_cast<const QComboBox*>(control)) {
    return !list->isEditable() && lacks({metrics.horizontalAdvance(list->currentText()) + 24, metrics.height()});
  }
  if (const auto* frame = qobject_cast<const QGroupBox*>(control)) {
    return lacks({metrics.size(Qt::TextShowMnemonic, frame->title()).width() + 12, 0});
  }
  return false;
}

class Inspection {
 public:
  explicit Inspection(const QStringList& overlays) : overlays(overlays) {}

  void Look(QWidget& window, const QString& picture) {
    for (int i = 0; i < 3; ++i) QApplication::processEvents();  // each level of layouts asks the one above it
    view = picture;
    Within(&window);
    SavePicture(window, picture);
  }

  QStringList faults;

 private:
  // The same text is kept once, under the view that showed it first, so a fault at all sizes fills
  // one line.
  void Fault(const QString& text) {
    if (!seen.contains(text)) faults << view + ": " + text;
    seen << text;
  }

  void Within(const QWidget* container) {
    // What scrolls may be larger than its viewport, so the contents are measured against their own
    // widget.
    if (const auto* area = qobject_cast<const QScrollArea*>(container); area && area->widget()) {
      return Within(area->widget());
    }
    // How these arrange their own parts is their business.
    if (qobject_cast<const QAbstractScrollArea*>(container) || qobject_cast<const QComboBox*>(container) ||
        qobject_cast<const QToolBar*>(container) || container->inherits("QTabBar") || container->inherits("QMenuBar")) {
      return;
    }
    QWidgetList placed;
    for (QWidget* control : container->findChildren<QWidget*>(Qt::FindDirectChildrenOnly)) {
      if (!control->isVisible() || control->isWindow() || control->inherits("QSplitterHandle")) continue;
      if (IsCutOff(control)) Fault("the text of " + Describe(control) + " is cut off");
      // Goes in before the exceptions below, so the inside of an overlay is still searched.
      Within(control);
      if (overlays.contains(control->objectName()) || control->size().isEmpty()) continue;
      // Leaves out a border of one pixel: a control may begin at x = -1 but not at -2. One less
      // than 3 pixels wide or high has no inside left, and its place is not checked.
      const QRect inner = control->geometry().adjusted(1, 1, -1, -1);
      if (inner.isValid() && !container->rect().contains(inner)) {
        Fault(Describe(control) + " reaches out of " + Describe(container));
      }
      if (qobject_cast<const QTabWidget*>(container)) continue;
      for (const QWidget* other : placed) {
        // Beside a control that covers x = 0 to 99, the next may begin at 99 but not at 98.
        if (inner.isValid() && other->geometry().intersects(inner))
          Fault(Describe(control) + " overlaps " + Describe(other));
      }
      placed << control;
    }
  }

  QStringList overlays, seen;
  QString view;
};

}  // namespace

testing::AssertionResult LooksRight(QWidget& window, const QString& name, const QStringList& overlays) {
  const QString picture = name.isEmpty() ? window.objectName() : name;
  window.show();
  QApplication::processEvents();
  if (!window.isVisible()) return testing::AssertionFailure() << qPrintable(picture) << " does not open";
  Inspection inspection(overlays);
  const auto look = [&](const QString& suffix) {
    inspection.Look(window, picture + suffix);
    for (QTabWidget* tabs : window.findChildren<QTabWidget*>()) {
      const int before = tabs->currentIndex();
      for (int tab = 0; tab < tabs->count(); ++tab) {
        if (tab == before || !tabs->isVisible() || !tabs->isTabVisible(tab) || !tabs->isTabEnabled(tab)) continue;
        tabs->setCurrentIndex(tab);
        inspection.Look(window, QString("%1%2-%3-%4").arg(picture, suffix, tabs->objectName()).arg(tab));
      }
      // Back before the next tab widget has its turn, so that their views do not mix.
      tabs->setCurrentIndex(before);
    }
  };

  look("");
  const QSize opened = window.size();
  // A window that says nothing of its least size is tried no smaller than it opens.
  const QSize least = window.minimumSize().isEmpty() ? opened.boundedTo(smallScreen) : window.minimumSize();
  if (least.width() > smallScreen.width() || least.height() > smallScreen.height()) {
    inspection.faults
        << QString("%1 needs %2 x %3, more than 1366 x 768 leaves").arg(picture).arg(least.width()).arg(least.height());
  }
  if (window.minimumSize() != window.maximumSize()) {
    // The layout may need more than the least size, such as height for wrapped text; this gives
    // the nearest size it accepts.
    window.resize(QLayout::closestAcceptableSize(&window, least));
    look("-small");
    window.resize(largeWindow);
    look("-large");
    window.resize(opened);
    QApplication::processEvents();
  }
  if (inspection.faults.isEmpty()) return testing::AssertionSuccess();
  return testing::AssertionFailure() << '\n' << qPrintable(inspection.faults.join('\n'));
}
