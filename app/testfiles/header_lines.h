#pragma once

#include <QSet>
#include <QString>
#include <span>

// The lines of a test file's header, each described once for writer and reader.
namespace app {

// What the lines read so far leave for the lines and steps after them.
struct HeaderReading {
  bool isOldFile = false;   // by its name
  double lastDiameter = 0;  // of a roller
  float slip = 0, slipCompensation = 0;
  QString channels;  // their keys, one character each
  int lineThickness = 0;
  int length = 0;
  QSet<int> channelSizes;  // in a whole file there is one, its length
};

// How a number is written: " .5", "0.5", "0.5", "1".
enum class Form { Text, Spaced, Plain, OneDecimal, Flag };

struct HeaderLine {
  const char* key;
  int column = -1;            // the cell that takes the value, and with it the engine's item that is the same
  Form inCell = Form::Text;   // and what becomes of it there
  int item = -1;              // the engine's item (TD_ENUM) of a number that has no cell
  Form written = Form::Text;  // the text of the cell; in every other form the engine's item
  const char* aliases = "";   // keys of older programs

  const char* usual = nullptr;  // the value that is not written, and holds where the line is missing

  QString (*lines)(int test) = nullptr;                                  // written instead: none, one or several lines
  void (*read)(HeaderReading& reading, const QString& value) = nullptr;  // after cell and item
};

QString FormattedAs(Form form, double number);

std::span<const HeaderLine> HeaderLines();
const HeaderLine* FindHeaderLine(const QString& key);  // in any case; null when there is none

}  // namespace app
