#include "app/config/number_text.h"

#include <cmath>

namespace app {

QString PlainNumber(double value, int mostDigits) {
  if (value == 0 || !std::isfinite(value)) return "0";
  const QString sign = value < 0 ? "-" : "";
  QString digits = QString::number(std::abs(value), 'e', mostDigits - 1);
  const int exponent = digits.mid(digits.indexOf('e') + 1).toInt();
  digits.truncate(digits.indexOf('e'));
  digits.remove('.');
  while (digits.endsWith('0')) digits.chop(1);

  const int count = int(digits.size());
  if (exponent >= mostDigits || exponent < 1 - mostDigits || count - exponent - 1 > mostDigits) {
    if (count > 1) digits.insert(1, '.');
    return sign + digits + (exponent < 0 ? "E-" : "E+") + QString::number(std::abs(exponent)).rightJustified(2, '0');
  }
  if (exponent < 0) return sign + "0." + QString(-exponent - 1, '0') + digits;
  digits = digits.leftJustified(exponent + 1, '0');
  if (count > exponent + 1) digits.insert(exponent + 1, '.');
  return sign + digits;
}

QString SpacedNumber(double value, int digits) {
  QString text = PlainNumber(value, digits);
  const bool negative = text.startsWith('-');
  if (text.mid(negative).startsWith("0.")) text.remove(negative, 1);
  return negative ? text : ' ' + text;
}

}  // namespace app
