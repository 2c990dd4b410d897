#include "app/config/number_text.h"

namespace app {

QString PlainNumber(float value) {
  return QString::number(value == 0 ? 0 : value, 'g', 7);  // a zero without its sign
}

QString SpacedNumber(float value) {
  QString text = PlainNumber(value);
  const bool negative = text.startsWith('-');
  if (text.mid(negative).startsWith("0.")) text.remove(negative, 1);
  return negative ? text : ' ' + text;
}

}  // namespace app
