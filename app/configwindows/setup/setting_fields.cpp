/*
 * Builds the controls for settings pages and moves values between them and their storage. Each
 * numeric control is tied by Bind to a pair of getters and setters, one for the setting and one
 * for the control, while free texts go into a list of their own. Show fills the controls, a change
 * to an atOnce field is stored by its handler straight away, and Apply writes the others if they
 * differ from what was shown. Handlers do nothing while the window's cargando is set, so filling a
 * control stores nothing.
 */
#include "app/configwindows/setup/setting_fields.h"

#include <QPainter>

#include "app/configwindows/typed_numbers.h"

namespace app {

using namespace platform;

// The part after the last slash, so "unit/Port" gives "Port"; a key without a slash is used whole.
static QString ControlName(const SettingFields::Field& field) {
  return field.key.section('/', -1);
}

// What is stored is a whole number. With a factor of 0.1 a stored 25 shows as 2.5, and a typed
// 2.54 gives 25.4 and is stored as 25.
NumberBinding ScaledBy(const NumberBinding& binding, double factor) {
  return {[=] { return binding.get() * factor; }, [=](double value) { binding.set(std::round(value / factor)); }};
}

std::function<void()> SettingFields::Bind(const Field& field, NumberBinding control) {
  fields.push_back({field.binding.get ? field.binding : BoundToCatalogue(field.key), std::move(control), field.atOnce});
  // The handler keeps an index and not a reference, because the vector may move its elements when
  // later fields are added.
  return [this, index = fields.size() - 1] {
    Bound& bound = fields[index];
    if (window->cargando || !bound.atOnce) return;
    bound.setting.set(bound.shown = bound.control.get());
    bound.atOnce();
  };
}

void SettingFields::Show() {
  const Loading loading(window);
  for (Bound& bound : fields) {
    bound.control.set(bound.setting.get());
    // Read back from the control, not from the setting, so that what the control cannot show does
    // not count as a change. A stored 7 that a list does not offer reads back as -1, Apply finds
    // -1 again, and the 7 stays.
    bound.shown = bound.control.get();
  }
  // setText clears the modified flag of a QLineEdit, so Apply saves only texts edited after this.
  for (const auto& [section, box] : texts) box->setText(GetSettingValue(settingsOwner, section, box->objectName(), {}));
}

void SettingFields::ShowImmediate() {
  const Loading loading(window);
  for (Bound& bound : fields) {
    if (bound.atOnce) bound.control.set(bound.setting.get());
  }
}

void SettingFields::Apply() {
  for (Bound& bound : fields) {
    const double value = bound.control.get();
    // Untouched fields are skipped, so a setting changed elsewhere in the meantime is not
    // overwritten with the old value.
    if (!bound.atOnce && value != bound.shown) bound.setting.set(bound.shown = value);
  }
  for (const auto& [section, box] : texts) {
    if (box->isModified()) SaveSettingValue(settingsOwner, section, box->objectName(), box->text().trimmed());
  }
}

SettingFields::Line SettingFields::Switch(const Field& field) {
  QCheckBox* box = Check(ControlName(field), field.caption, field.tag, Tip{field.tip});
  platform::Give(
      box, Bind(field, {[box] { return double(box->isChecked()); }, [box](double on) { box->setChecked(on != 0); }}));
  return {ToEnd(box)};
}

// Replaces any binding of the field by the negated catalogue value: a stored 0 shows a tick, and
// ticking the box writes 0.
SettingFields::Line SettingFields::InvertedSwitch(const Field& field) {
  Field inverted = field;
  const NumberBinding off = BoundToCatalogue(field.key);
  inverted.binding = {[off] { return double(off.get() == 0); }, [off](double on) { off.set(on == 0); }};
  return Switch(inverted);
}

NumberField* SettingFields::NumberOnly(const Field& field, NumberLimits limits, int decimals) {
  NumberField* box = NumberBox(ControlName(field), NumberDecimals{decimals}, Tip{field.tip});
  box->check.accepts = [this, box, limits, decimals, caption = field.caption](double& value) {
    const std::optional<double> typed = TypedNumber(box->text());
    if (typed && *typed >= limits.least && *typed <= limits.most) {
      // Rounds to the decimals on show, so 2.34 with one decimal becomes 2.3. Negative decimals
      // leave the value as it is.
      if (decimals >= 0) value = TextValue(FormatDecimals(value, decimals));
      return true;
    }
    ShowMessage(QString("%1: please enter a number from %2 to %3.").arg(caption).arg(limits.least).arg(limits.most),
                MessageIcon::Warning);
    hasJustRefused = true;
    // The queued call runs only when control is back in the event loop, so code later in the same
    // key or click still finds the flag set.
    QMetaObject::invokeMethod(
        window, [this] { hasJustRefused = false; }, Qt::QueuedConnection);
    return false;
  };
  box->stored = Bind(field, {[box] { return box->Value(); }, [box](double value) { box->Echo(value); }});
  return box;
}

SettingFields::Line SettingFields::Number(const Field& field, NumberLimits limits, const QString& unit, int decimals) {
  return {Label({}, field.caption, Tip{field.tip}), NumberOnly(field, limits, decimals), Label({}, unit)};
}

SettingFields::Line SettingFields::OneOf(const Field& field, const std::vector<Choice>& choices) {
  QComboBox* list = Combo(ControlName(field), Tip{field.tip});
  for (const Choice& choice : choices) list->addItem(choice.text, choice.value);
  platform::Give(list, Bind(field, {[list] { return list->currentIndex() < 0 ? -1. : list->currentData().toDouble(); },
                                    [list](double value) { list->setCurrentIndex(list->findData(int(value))); }}));
  return {Label({}, field.caption, Tip{field.tip}), ToEnd(list)};
}

QWidget* SettingFields::ColourOnly(const Field& field) {
  auto* button = Named(new QToolButton, ControlName(field), Tip{field.tip});
  button->setAccessibleName(field.caption);
  button->setFocusPolicy(Qt::StrongFocus);
  button->setIconSize({36, 16});
  // The button itself holds the colour in a property; paint is the one place that sets it,
  // together with the icon.
  const auto colour = [button] { return button->property("colour").toDouble(); };
  const auto paint = [button](double value) {
    button->setProperty("colour", value);
    QPixmap sample(button->iconSize());
    sample.fill(Colour(int(value)));
    // The outline is one pixel wider and higher than the rectangle given, so 36 by 16 is reduced
    // to 35 by 15 to keep it inside the sample.
    QPainter(&sample).drawRect(sample.rect().adjusted(0, 0, -1, -1));
    button->setIcon(sample);
  };
  platform::Give(button, [colour, paint, changed = Bind(field, {colour, paint})] {
    paint(PickColour(int(colour())));
    // If EngineControl is null once the picker returns, the colour is painted but not stored.
    if (EngineControl) changed();
  });
  return button;
}

SettingFields::Line SettingFields::ColourOf(const Field& field) {
  return {Label({}, field.caption, Tip{field.tip}), ToEnd(Row{ColourOnly(field)})};
}

SettingFields::Line SettingFields::StoredText(const Field& field) {
  QLineEdit* box = Text(ControlName(field), Chars{40}, Tip{field.tip});
  // Not passed to Bind: Show and Apply find the section here and take the key from the object
  // name.
  texts.emplace_back(field.key.section('/', 0, 0), box);
  return {Label({}, field.caption, Tip{field.tip}), box};
}

}  // namespace app
