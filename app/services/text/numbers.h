#pragma once

#include <QStringList>
#include <algorithm>
#include <cstdint>
#include <limits>
#include <optional>

namespace app {

// Fractions become whole numbers with halves going to the even one; what does not fit becomes the nearest that does.
int16_t ToInteger(double value);
int32_t ToLong(double value);

// The number at the start of a text, 0 when there is none. Blanks do not count, also between digits; "." is the decimal
// mark. &H and &O start hexadecimal and octal numbers, read as signed 16-bit when they fit and no "&" ends them.
double TextValue(const QString& text);
double ParseDecimal(QString text);  // the same, with "," for "."

// What a number can be at all. Anything else is a slip of the finger, a broken sensor or a damaged file.
struct Plausible {
  double least = std::numeric_limits<float>::lowest(), most = std::numeric_limits<float>::max();
  bool orNone = false;  // which 0 stands for
  constexpr bool Allow(double value) const { return (value >= least && value <= most) || (orNone && value == 0); }
  constexpr float Clamp(float value) const { return std::clamp(value, float(least), float(most)); }
};
// The number at the start of a text, as ParseDecimal reads it; nothing when there is none, or when it can not be. What
// is nothing changes nothing: a cell, a field and a setting keep the value that they have.
std::optional<float> TypedNumber(const QString& text, const Plausible& range);

// With exactly so many decimals and "." whatever the locale, halves rounded away from zero.
QString FormatDecimals(double value, int decimals, bool keepLocale = false);

// Cuts the text before the first separator off the source; all of it when there is no separator.
QString PopToken(QString& source, QChar separator);

// An item ends with its line or at a comma; one in double quotes may hold commas. Empty ones count.
QStringList CommaItems(const QString& text);

QString HexText(int64_t value);  // "4A": how keys, colours and identifiers are shown and stored

// "b0101" and other texts with a "b" or "x" are bit patterns in which "1" and "X" are set; others decimal numbers.
int32_t ParseIntegerLiteral(const QString& text);
int32_t HexToLong(const QString& text, int count = 0);  // the first digits only; 0 takes the whole text
int32_t ParseHexLiteral(const QString& text);           // 0x1F; 0xFFFF is -1
int32_t DecimalOrHex(const QString& text);              // 31 or 0x1F; 0xFFFF is 65535
int16_t ValToInteger(const QString& text);              // held within -32767 and 32767

float RoundToStep(float value, float& step);  // halves go up; a step below 1 becomes 1
inline float RoundToStep(float value, float&& step = 1) {
  return RoundToStep(value, step);
}
float MaxSingle(float a, float b);

// The path becomes the file name, or the NUL-separated names of a multiple selection; the folder keeps its last "/".
void SplitFolderAndFile(QString& path, QString& folder);

}  // namespace app
