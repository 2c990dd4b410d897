/*
 * Judges a speedometer against the rollers, draws the report on a page and keeps it as text.
 * Record adds one finished row of texts for each target speed, and Finish derives the overall
 * result from the verdicts in those rows. Draw, FileText and FromFileText work on the same rows,
 * so a report that was read from a file is drawn like a fresh one, without being judged again.
 */
#include "app/testsetup/speed_report.h"

#include <algorithm>
#include <cmath>

#include "app/config/config.h"
#include "app/services/services.h"
#include "platform/forms/sheet.h"
#include "platform/places.h"

namespace app {

QStringList SpeedReport::Headings() {
  return {LangText(texts::Speed),      LangText(texts::RealSpeed), LangText(texts::SpeedDifference),
          LangText(texts::LowerLimit), LangText(texts::Result),    LangText(texts::Reading)};
}

// At a target of 50 and a measured 45 the lower limit is 50 - (4.5 + 4) = 41.5, shown as 41, and
// the reading passes. Both bounds are strict: a measured speed equal to the target fails. The
// verdict uses the unrounded values, and the dither changes nothing but the last column.
void SpeedReport::Record(float target, float measured, float dither) {
  const float lower = target - (measured / 10 + 4);
  const bool passes = measured > lower && measured < target;
  readings.append({PlainNumber(target), NumberOrDash(measured, 1), NumberOrDash(target - measured, 1),
                   FormatDecimals(std::floor(lower), 0), passes ? "OK" : "NOK",
                   FormatDecimals(std::floor(measured + dither), 0)});
}

void SpeedReport::Finish() {
  if (readings.isEmpty()) return;
  const auto passes = [](const QStringList& reading) { return reading[Verdict] == "OK"; };
  result = std::all_of(readings.begin(), readings.end(), passes) ? "OK" : "NOK";
}

// A result other than "OK" counts as failed, also one that came from a file.
QString SpeedReport::ResultText() const {
  return result.isEmpty() ? QString() : LangText(result == "OK" ? texts::Passed : texts::Failed);
}

void SpeedReport::Draw(platform::Sheet& sheet, const QString& title) const {
  constexpr double air = 100;  // between a text and its frame
  const double width = sheet.ScaleWidth(), margin = std::round(0.1 * width);
  // The colour goes back to 0 after each text, so that it holds for that text alone.
  const auto write = [&sheet](double x, const QString& text, int colour = 0) {
    sheet.currentX = x;
    sheet.foreColour = colour;
    sheet.Write(text);
    sheet.foreColour = 0;
  };
  // Takes the bottom edge from where the sheet stands now, so it is called after its block has
  // been written.
  const auto frame = [&](double top, double right) {
    sheet.Box({QPointF(margin - air, top - air), QPointF(right, sheet.currentY + air)});
  };
  const auto colourOf = [](const QString& verdict) {
    return verdict == "OK" ? platform::colours::ready : platform::colours::warning;
  };

  const QString maker = platform::ProgramName() + ' ' + ProgramVersion;
  write(width - 200 - sheet.TextWidth(maker), maker);
  sheet.Print("\n");
  sheet.fontBold = true;
  write(0.6 * width, LangText(texts::Dyno));
  sheet.fontBold = false;
  sheet.Print(Config.DynoName);

  sheet.currentY = 2000;
  sheet.fontSize = 25;
  sheet.fontBold = true;
  write(margin, title);
  sheet.Print("\n");
  sheet.fontSize = 15;
  sheet.fontBold = false;
  const std::pair<QString, QString> fields[] = {
      {"Brand / Model:", brandModel},
      {LangText(texts::Plate) + ':', plate},
      {"Tires:", tires},
      {LangText(texts::Date), date},
      {LangText(texts::Units), unit.isEmpty() ? MeasurementUnits.SpeedUnitText : unit}};
  for (const auto& [caption, value] : fields) {
    const double left = std::round(0.3 * width), top = sheet.currentY;
    write(margin, caption);
    write(left, value);
    // Read before the line ends: the box reaches to 0.6 of the width, or further round a longer
    // value.
    const double right = std::max(0.6 * width, sheet.currentX + air);
    sheet.Print();
    sheet.Box({QPointF(left - air, top), QPointF(right, sheet.currentY)});
    sheet.currentY += air;
  }
  sheet.Print("\n");

  // The table shrinks until its headings fit their columns, and its rows the page.
  const double column = std::round((width - 2 * margin) / int(ColumnCount));
  // Ten lines at the present size stay free for the result and the signature below the table.
  const double room = sheet.ScaleHeight() - sheet.currentY - 10 * sheet.TextHeight();
  // One row more than the readings, for the headings: 39 readings where 20 lines fit give a scale
  // of 0.5. The table is never enlarged.
  double scale = std::min(1.0, room / (double(readings.size() + 1) * sheet.TextHeight()));
  // Measured at the font size that is still in force, so the size may change only after this loop.
  for (const QString& heading : Headings()) scale = std::min(scale, column / (sheet.TextWidth(heading) + 2 * air));
  sheet.fontSize *= scale;
  double top = sheet.currentY;
  for (int i = 0; i < ColumnCount; ++i) write(margin + i * column, Headings()[i]);
  sheet.Print();
  sheet.Line(margin - air, sheet.currentY, width - margin, sheet.currentY);
  sheet.currentY += air;
  for (const QStringList& reading : readings) {
    for (int i = 0; i < ColumnCount; ++i)
      write(margin + i * column, reading[i], i == Verdict ? colourOf(reading[i]) : 0);
    sheet.Print();
  }
  frame(top, width - margin);

  // Back from the table's size, which may have shrunk.
  sheet.fontSize = 15;
  sheet.Print();
  top = sheet.currentY;
  write(margin, LangText(texts::Results) + ' ');
  write(sheet.currentX, ResultText(), colourOf(result));
  sheet.Print();
  frame(top, width - margin);

  sheet.Print("\n");
  top = sheet.currentY;
  write(margin, LangText(texts::Signature));
  sheet.Print("\n\n\n");
  frame(top, width / 2);
}

// Slashes would act as folder separators in a path. A plate "AB 12/3" becomes "AB_12-3", and an
// empty field leaves two underscores side by side.
QString SpeedReport::ProposedFileName() const {
  QString name = QStringList{"Speed_Cal_Report", brandModel, plate, tires, date}.join('_');
  return name.replace('/', '-').replace('\\', '-').replace(' ', '_');
}

// Lines that begin with "#" are for the reader only: their keys match none of those that
// FromFileText looks for.
QString SpeedReport::FileText(const QString& title) const {
  QStringList lines = {'#' + title,
                       "#-------------------------",
                       "Brand_Model=" + brandModel,
                       "Plate=" + plate,
                       "Tires=" + tires,
                       "Date=" + date,
                       "",
                       '#' + Headings().join('\t') + '\t'};
  for (const QStringList& reading : readings) lines << "Speed=" + reading.join('\t') + '\t';
  // A report from a file without a unit is written without one again, rather than with a guess.
  if (!unit.isEmpty()) lines << "Unit=" + unit;
  lines << "Result=" + result;
  return lines.join("\r\n") + "\r\n";
}

std::optional<SpeedReport> SpeedReport::FromFileText(const QString& text) {
  constexpr qsizetype mostReadings = 1000;
  SpeedReport report;
  bool isReport = false;
  // A copy of each line, as PopToken cuts the key off it. Where a key comes twice, the last one
  // counts, except that each "Speed" adds a row.
  for (QString value : QString(text).remove('\r').split('\n')) {
    const QString key = PopToken(value, '=');
    if (key == "Brand_Model") report.brandModel = value;
    if (key == "Plate") report.plate = value;
    if (key == "Tires") report.tires = value;
    if (key == "Date") report.date = value;
    if (key == "Result") report.result = value;
    if (key == "Unit") report.unit = value;
    if (key == "Speed" && report.readings.size() < mostReadings) {
      report.readings.append(value.split('\t'));
      // The tab at the end of a written row yields a seventh, empty piece, which is dropped here.
      // A row that is too short is filled with empty texts, so that Draw can index each column.
      report.readings.last().resize(ColumnCount);
    }
    // One line with a speed or a result is enough; the other fields may be missing and stay empty.
    isReport = isReport || key == "Speed" || key == "Result";
  }
  return isReport ? std::optional(report) : std::nullopt;
}

}  // namespace app
