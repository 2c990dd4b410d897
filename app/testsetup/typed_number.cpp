#include "app/testsetup/typed_number.h"

#include <QRegularExpression>

#include "app/services/services.h"

namespace app {

std::optional<float> TypedNumber(const QString& text, double least, double most) {
  static const QRegularExpression number(R"(^\s*[-+]?\s*[.,]?\d)");
  const double value = ParseDecimal(text);
  if (!number.match(text).hasMatch() || !(value >= least && value <= most)) return std::nullopt;
  return float(value);
}

}  // namespace app
