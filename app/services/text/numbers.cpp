/*
 * Reads numbers from text and writes them back, with "." as the decimal mark unless told
 * otherwise. TextValue does most of the reading: it drops blanks, hands &H and &O to Literal and
 * copies what forms a decimal number for from_chars. Other readers first bring a text into that
 * form and then narrow the result with ToInteger or ToLong, which clamp instead of overflowing.
 * Text without a number reads as 0, so TypedNumber checks for a digit separately.
 */
#include "app/services/text/numbers.h"

#include <QLocale>
#include <QRegularExpression>
#include <charconv>
#include <cmath>
#include <limits>

namespace app {

template <class T>
static T Whole(double value) {
  if (std::isnan(value)) return 0;
  using Limits = std::numeric_limits<T>;
  // Clamping comes before the cast, as converting a double that does not fit is undefined: as
  // int16_t 40000 becomes 32767, and 2.5 becomes 2.
  return T(std::clamp(std::nearbyint(value), double(Limits::min()), double(Limits::max())));
}

int16_t ToInteger(double value) {
  return Whole<int16_t>(value);
}
int32_t ToLong(double value) {
  return Whole<int32_t>(value);
}

static double Literal(QStringView digits, int base) {
  uint32_t value = 0;
  qsizetype i = 0;
  for (; i < digits.size(); ++i) {
    const int code = digits[i].toUpper().unicode();
    const int digit = code >= '0' && code <= '9' ? code - '0' : code >= 'A' && code <= 'F' ? code - 'A' + 10 : base;
    // Reading stops at the first digit that the base lacks or that would pass 32 bits; the product
    // is taken in 64 bits to notice this before it wraps.
    if (digit >= base || uint64_t(value) * base + digit > UINT32_MAX) break;
    value = value * base + digit;
  }
  const bool isLong = value > 0xFFFF || (i < digits.size() && digits[i] == '&');
  return isLong ? int32_t(value) : int16_t(value);
}

double TextValue(const QString& text) {
  QVarLengthArray<QChar, 64> kept;  // the text without its blanks
  for (const QChar c : text) {
    if (c != ' ' && c != '\t' && c != '\n') kept.append(c);
  }
  const QStringView all(kept.constData(), kept.size());
  if (all.startsWith(u"&H", Qt::CaseInsensitive)) return Literal(all.mid(2), 16);
  if (all.startsWith(u"&O", Qt::CaseInsensitive)) return Literal(all.mid(2), 8);

  QVarLengthArray<char, 64> number;
  qsizetype i = 0;
  const auto take = [&](bool fits) {
    if (fits) number.append(char(all[i++].unicode()));
    return fits;
  };
  const auto at = [&](const char* characters) {
    // strchr also finds the NUL that ends its list, so a NUL in the text has to be turned away
    // first.
    return i < all.size() && all[i].unicode() < 128 && all[i] != QChar(0) && strchr(characters, all[i].toLatin1());
  };
  const auto digits = [&] {
    const qsizetype start = i;
    while (take(at("0123456789"))) {
    }
    return i > start;
  };
  if (at("+")) {
    // from_chars takes no leading plus, so it is skipped instead of copied.
    ++i;
  } else {
    take(at("-"));
  }
  bool isNumber = digits();
  // digits() stands first because it has to consume the fraction even after whole digits. "5." and
  // ".5" are numbers, "." is not.
  if (take(at("."))) isNumber = digits() || isNumber;
  if (!isNumber) return 0;
  if (at("eE")) {
    const qsizetype end = number.size();
    take(true);
    if (at("+")) {
      ++i;
    } else {
      take(at("-"));
    }
    // An exponent without digits is cut off again: "5e-" reads as 5.
    if (!digits()) number.resize(end);
  }
  double value = 0;
  const auto result = std::from_chars(number.data(), number.data() + number.size(), value);
  // Out of range the value is left as it was: a tiny one is 0, a huge one the largest.
  if (result.ec == std::errc::result_out_of_range &&
      !QByteArray(number.data(), number.size()).toLower().contains("e-")) {
    value = number[0] == '-' ? -std::numeric_limits<double>::max() : std::numeric_limits<double>::max();
  }
  return value;
}

double ParseDecimal(QString text) {
  // Every comma becomes a point and reading stops at the second one, so "1,234.5" gives 1.234.
  return TextValue(text.replace(',', '.'));
}

std::optional<float> TypedNumber(const QString& text, const Plausible& range) {
  static const QRegularExpression number(R"(^\s*[-+]?\s*[.,]?\d)");
  const double value = ParseDecimal(text);
  // ParseDecimal gives 0 for "abc" as well as for "0"; the pattern tells them apart.
  return number.match(text).hasMatch() && range.Allow(value) ? std::optional(float(value)) : std::nullopt;
}

QString FormatDecimals(double value, int decimals, bool keepLocale) {
  decimals = std::clamp(decimals, 0, 15);
  static const std::array<double, 16> powers = {1,   1e1, 1e2,  1e3,  1e4,  1e5,  1e6,  1e7,
                                                1e8, 1e9, 1e10, 1e11, 1e12, 1e13, 1e14, 1e15};
  const double scaled = std::abs(value) * powers[decimals];
  QString text;
  if (scaled < 1e15) {
    // 1.005 is a little less in binary: what looks like a half in 15 digits counts as one.
    text = QString::number(qint64(std::floor(scaled * (1 + 1e-15) + 0.5)));
    if (decimals > 0) {
      // 0.05 with two decimals is "5" here and is padded to "005", so that a digit stands before
      // the point.
      text = text.rightJustified(decimals + 1, '0');
      text.insert(text.size() - decimals, '.');
    }
    if (value < 0) text.prepend('-');
  } else {
    text = QString::number(value, 'f', decimals);
  }
  if (keepLocale) text.replace('.', QLocale().decimalPoint());
  return text;
}

QString PopToken(QString& source, QChar separator) {
  const qsizetype end = source.indexOf(separator);
  if (end < 0) return std::exchange(source, QString());
  const QString token = source.left(end);
  source.remove(0, end + 1);
  return token;
}

static int32_t BitPattern(const QString& text) {
  uint32_t bits = 0;
  for (const QChar c : text) {
    // The first character is the highest bit and "_" merely separates: "10_0X" is 9. Other
    // characters count as clear bits.
    if (c != '_') bits = bits * 2 + (c == '1' || c == 'X');
  }
  return int32_t(bits);
}

QStringList CommaItems(const QString& text) {
  QStringList items{QString()};
  bool quoted = false;
  for (const QChar c : text) {
    if (c == '"') {
      quoted = !quoted;
    } else if (c == '\n' || c == '\r' || (c == ',' && !quoted)) {
      items += QString();
      // A quote left open ends with its line, so it can not swallow the commas of the next one.
      quoted = false;
    } else {
      items.last() += c;
    }
  }
  return items;
}

QString HexText(int64_t value) {
  return QString::number(value, 16).toUpper();
}

int32_t ParseIntegerLiteral(const QString& text) {
  const qsizetype b = text.indexOf('b', 0, Qt::CaseInsensitive);
  if (b >= 0) return BitPattern(text.mid(b + 1).trimmed());
  if (text.contains('x', Qt::CaseInsensitive)) return BitPattern(text);
  return ToLong(ParseDecimal(text));
}

int32_t HexToLong(const QString& text, int count) {
  return ToLong(TextValue("&H" + text.left(count > 0 ? count : text.size()) + "&"));
}

int32_t ParseHexLiteral(const QString& text) {
  return ToLong(TextValue(QString(text).replace("0x", "&H")));
}

int32_t DecimalOrHex(const QString& text) {
  return text.startsWith("0x", Qt::CaseInsensitive) ? HexToLong(text.mid(2)) : ToLong(TextValue(text));
}

int16_t ValToInteger(const QString& text) {
  return ToInteger(std::clamp(float(TextValue(text)), -32767.f, 32767.f));
}

float RoundToStep(float value, float& step) {
  // Written this way round, the test also turns NaN into 1. The caller's step changes with it.
  if (!(step >= 1)) step = 1;
  return std::floor(value / step + 0.5f) * step;
}

float MaxSingle(float a, float b) {
  return a >= b ? a : b;
}

void SplitFolderAndFile(QString& path, QString& folder) {
  qsizetype end = path.indexOf(QChar(0));
  if (end >= 0) {
    folder = path.left(end);
  } else {
    // Without a slash the end is -1: the folder becomes empty and the path stays whole.
    // "C:/d/a.txt" splits into "C:/d/" and "a.txt".
    end = std::max(path.lastIndexOf('/'), path.lastIndexOf('\\'));
    folder = path.left(end + 1);
  }
  path.remove(0, end + 1);
}

}  // namespace app
