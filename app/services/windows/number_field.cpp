#include "app/services/windows/number_field.h"

#include <cmath>

#include "app/services/program.h"
#include "app/services/settings/settings.h"
#include "platform/shown_number.h"

namespace app {

QString NumberOrDash(double value, int decimals) {
  if (!std::isfinite(value)) return QStringLiteral("–");
  return platform::WithoutMinusZero(FormatDecimals(value, decimals));
}

// A fraction has the 7 digits of a float; a whole number keeps all of its own.
static QString ShortestNumber(double value) {
  if (value != std::trunc(value)) value = QString::number(value, 'g', 7).toDouble();
  return QString::number(value + 0.0, 'f', QLocale::FloatingPointShortest);
}

NumberBinding BoundToSetting(const QString& section, const QString& key, double fallback) {
  return {[=] { return ParseDecimal(GetSettingValue(settingsOwner, section, key, ShortestNumber(fallback))); },
          [=](double value) { SaveSettingValue(settingsOwner, section, key, ShortestNumber(value)); }};
}

NumberBinding BoundToItem(int item) {
  return {[item] { return RecCtrl(item); }, [item](double value) { RecCtrl(item, float(value)); }};
}

NumberField::NumberField() {
  setAlignment(Qt::AlignRight | Qt::AlignVCenter);
  setPlaceholderText(NumberOrDash(missingNumber, 0));
  platform::Give(this, platform::Chars{7});
  Give(this, Plausible{});
  platform::OnValidate(this, [this] { return Commit(), true; });
}

void NumberField::Show(double value) {
  shown = value;
  shownText = !std::isfinite(value) ? QString() : decimals < 0 ? ShortestNumber(value) : NumberOrDash(value, decimals);
  if (text() != shownText) {
    const bool selected = hasSelectedText();  // the next key still replaces it
    setText(shownText);
    if (selected) selectAll();
  }
  setModified(false);
}

void NumberField::Echo(double value) {
  if (!hasFocus() || !IsEdited()) Show(value);
}

void NumberField::Refresh() {
  Echo(binding.get ? binding.get() : shown);
}

void NumberField::Commit() {
  if (IsEdited()) Take(Value());
}

void NumberField::Enter(double value) {
  if (std::isnan(value)) return;
  setText(ShortestNumber(value));  // which is what the check reads
  Take(value);
}

void NumberField::Take(double value) {
  const QPointer<NumberField> self = this;  // checking and storing may run events
  const double before = shown;
  value = std::max(limits.least, std::min(value, limits.most));
  const bool accepted = check.accepts(value);
  if (!self) return;
  Show(accepted ? value : before);
  if (accepted && binding.set) binding.set(value);
  if (self) Refresh();
  if (self && accepted && stored) stored();
}

void Give(NumberField* field, const NumberBinding& binding) {
  field->binding = binding;
}

void Give(NumberField* field, NumberLimits limits) {
  field->limits = limits;
}

void Give(NumberField* field, NumberDecimals decimals) {
  field->decimals = decimals.count;
}

void Give(NumberField* field, const NumberCheck& check) {
  field->check = check;
}

void Give(NumberField* field, const Plausible& range) {
  field->check = {[field, range](double&) { return TypedNumber(field->text(), range).has_value(); }};
}

void Give(NumberField* field, Plausible (*range)()) {
  field->check = {[field, range](double&) { return TypedNumber(field->text(), range()).has_value(); }};
}

void Give(NumberField* field, const std::function<void()>& stored) {
  field->stored = stored;
}

void RefreshNumberFields(QWidget* window) {
  for (QLineEdit* box : window->findChildren<QLineEdit*>()) {
    if (auto* field = dynamic_cast<NumberField*>(box)) field->Refresh();
  }
}

}  // namespace app
