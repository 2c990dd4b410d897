#include "tests/program/windows/family_looks.h"

#include "platform/forms/controls.h"

namespace {

QString NameOf(const QWidget* control) {
  return QString("%1 \"%2\"").arg(control->objectName(), control->property("text").toString());
}

// Shown, or on a tab that is not in front.
bool IsThere(const QWidget* control, const QWidget* window) {
  for (; control != window; control = control->parentWidget()) {
    if (control->isWindow() || (control->isHidden() && !control->parentWidget()->inherits("QStackedWidget"))) return false;
  }
  return true;
}

double Luminance(const QColor& colour) {
  const auto linear = [](double part) { return part <= 0.03928 ? part / 12.92 : std::pow((part + 0.055) / 1.055, 2.4); };
  return 0.2126 * linear(colour.redF()) + 0.7152 * linear(colour.greenF()) + 0.0722 * linear(colour.blueF());
}

double Contrast(const QWidget* control) {
  const double back = Luminance(platform::Colour(platform::BackColour(control))) + 0.05;
  const double fore = Luminance(platform::Colour(platform::ForeColour(control))) + 0.05;
  return std::max(back / fore, fore / back);
}

QStringList FaultsOfControl(const QWidget* control) {
  static const QRegularExpression minusZero(R"((^|[ =(])-0(\.0+)?($|[^\d.]))");
  QStringList faults;
  const QString text = control->property("text").toString();
  if (text.contains(minusZero)) faults << "shows -0";
  if (!text.isEmpty() && control->isEnabled() && Contrast(control) < 4.5) faults << QString("is hard to read %1 on %2").arg(platform::ForeColour(control),0,16).arg(platform::BackColour(control),0,16);
  const auto* button = qobject_cast<const QAbstractButton*>(control);
  const bool isOurs = button && !button->objectName().startsWith("qt_") && !button->parent()->inherits("QTabBar") && !button->inherits("QTableCornerButton");
  if (isOurs && !text.contains(QRegularExpression(R"(\w)")) && button->toolTip().isEmpty()) {
    faults << "has neither words nor a tooltip";
  }
  for (const QWidget* around = control->parentWidget(); around && control->inherits("QGroupBox"); around = around->parentWidget()) {
    if (around->inherits("QGroupBox")) faults << "lies in another frame";
  }
  return faults;
}

}  // namespace

testing::AssertionResult IsOfTheFamily(platform::Form& window) {
  QStringList faults;
  QStringList all;
  for (const QWidget* control : window.findChildren<QWidget*>()) {
    if (!IsThere(control, &window)) continue;
    for (const QString& fault : FaultsOfControl(control)) faults << NameOf(control) + ' ' + fault;
    if (control->inherits("QPushButton")) all << control->property("text").toString() + (control->property("confirms").toBool() ? "[*]" : "")+ (control->property("cancels").toBool() ? "[x]" : "");
  }
  printf("BUTTONS %s: %s\n", qPrintable(window.objectName()), qPrintable(all.join(" | ").simplified()));
  if (faults.isEmpty()) return testing::AssertionSuccess();
  return testing::AssertionFailure() << qPrintable(window.objectName() + ":\n  " + faults.join("\n  "));
}
