#include "app/services/windows/control_resizer.h"

#include <QMenu>
#include <QMenuBar>
#include <QTabBar>
#include <QTabWidget>

#include "app/services/settings/settings.h"
#include "app/services/text/language.h"
#include "app/services/text/numbers.h"
#include "platform/forms/layout.h"

namespace app {

int16_t allow_resize_controls = 0;

// Records of older versions hide the controls of other tab pages this far to the left.
constexpr int hiddenPage = 75000;

static QString Number(double value) {
  return QString::number(float(value), 'g', 7);
}

// "txtPWS(3)" is kept as "txtPWS_3", "stab" as "stab_".
static QString KeyOf(const QWidget* control) {
  const QString name = control->objectName();
  return name.endsWith(')') ? name.chopped(1).replace('(', '_') : name + '_';
}

QString Resize::Get(const QString& key, const QString& fallback) const {
  return platform::Settings().Get(settingsOwner, form->objectName(), key, fallback);
}

void Resize::Set(const QString& key, const QString& value) const {
  platform::Settings().Set(settingsOwner, form->objectName(), key, value);
}

void Resize::Init(platform::Form* window) {
  if (!allow_resize_controls || form) return;
  form = window;
  designSize = platform::TwipRect(window).size();
  for (QObject* object : window->Controls()) {
    auto* widget = qobject_cast<QWidget*>(object);
    if (!widget || widget->objectName().isEmpty() || widget->objectName() == "fraGauges" ||
        widget->inherits("gauge::Dialix41") || qobject_cast<QMenu*>(widget) || qobject_cast<QMenuBar*>(widget)) {
      continue;
    }
    controls.push_back({widget, KeyOf(widget), platform::TwipRect(widget), widget->font().pointSizeF()});
  }
  lastWidth = ToLong(TextValue(Get("__last_width", Number(designSize.width()))));
  lastHeight = ToLong(TextValue(Get("__last_height", Number(designSize.height()))));
}

void Resize::Place(const Control& control, const QRectF& place, double fontSize) const {
  if (platform::IsPlacedByPosition(control.widget)) platform::TwipRect(control.widget, place);
  QFont font = control.widget->font();
  if (!LanguageSettings.font.isEmpty()) font.setFamily(LanguageSettings.font);
  if (fontSize > 0) font.setPointSizeF(fontSize);
  control.widget->setFont(font);
}

void Resize::resize(bool force) {
  if (!allow_resize_controls || !form) return;
  const QSizeF size = platform::TwipRect(form).size();
  const int width = ToLong(size.width()), height = ToLong(size.height());
  if (width < 1000 || height < 1000 || (!force && width == lastWidth && height == lastHeight)) return;
  scale = float(std::max(1.0, std::min(width / designSize.width(), height / designSize.height())));
  for (const Control& control : controls) {
    if (!control.widget) continue;
    const QRectF& design = control.design;
    Place(
        control,
        {double(ToLong(design.left() * scale)), design.top() * scale, design.width() * scale, design.height() * scale},
        control.fontSize * scale);
  }
  lastWidth = width;
  lastHeight = height;
  Set("__last_width", Number(width));
  Set("__last_height", Number(height));
}

void Resize::SaveControls() {
  if (!form) return;
  Set("__scale", Number(scale));
  for (const Control& control : controls) {
    if (!control.widget) continue;
    const QRectF now = platform::TwipRect(control.widget);
    QStringList fields = {Number(control.design.left()),
                          Number(now.top()),
                          Number(now.width()),
                          Number(now.height()),
                          "",
                          Number(control.widget->font().pointSizeF()),
                          ""};
    if (const auto* tabs = qobject_cast<QTabWidget*>(control.widget)) {
      fields.last() = Number(tabs->tabBar()->height() * platform::twipsPerPixel);
      Set(control.key + "_tab", QString::number(tabs->currentIndex()));
    }
    Set(control.key, fields.join(','));
  }
}

void Resize::LoadControls() {
  if (!form) return;
  scale = float(TextValue(Get("__scale")));
  if (scale == 0) scale = 1;
  for (const Control& control : controls) {
    const QStringList fields = Get(control.key).split(',');
    if (!control.widget || fields.size() < 4) continue;
    const auto field = [&fields](int index) { return TextValue(fields.value(index)); };
    const int left = ToLong(field(0));
    Place(control, {double(ToLong((left < 0 ? left + hiddenPage : left) * scale)), field(1), field(2), field(3)},
          field(5) > 6 ? field(5) : 0);
    auto* tabs = qobject_cast<QTabWidget*>(control.widget);
    const int tab = ToLong(TextValue(Get(control.key + "_tab")));
    if (tabs && tab >= 0 && tab < tabs->count()) tabs->setCurrentIndex(tab);
  }
}

}  // namespace app
