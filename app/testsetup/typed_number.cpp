/*
 * Accepts typed text as a number only if it starts like one and lies in range, and ties that test
 * and the engine's items to input fields.
 */
#include "app/testsetup/typed_number.h"

#include <QRegularExpression>

namespace app {

std::optional<float> TypedNumber(const QString& text, double least, double most) {
  static const QRegularExpression number(R"(^\s*[-+]?\s*[.,]?\d)");
  const double value = ParseDecimal(text);
  // Negating the range test refuses a NaN too. The pattern lets ".5" through, but not a lone
  // minus.
  if (!number.match(text).hasMatch() || !(value >= least && value <= most)) return std::nullopt;
  return float(value);
}

void Give(NumberField* field, Plausible range) {
  field->check = {[field, range](double&) { return TypedNumber(field->text(), range.least, range.most).has_value(); }};
}

NumberBinding BoundToItem(int item) {
  return {[item] { return double(RecCtrl(item)); }, [item](double value) { RecCtrl(item, float(value)); }};
}

}  // namespace app
