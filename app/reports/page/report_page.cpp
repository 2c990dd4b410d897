/*
 * Holds the measures of a page and the text printing on which the header and the charts build,
 * together with the choice of tests and result rows. Text passes through TakeLine, which cuts one
 * line at a time off a string; PrintTextCell and CommentLines repeat that until nothing is left.
 * Cells of a row share their top through currentY and report their depth in CellBottomY. A page
 * for several tests is marked by allPrintableTests, which TestsOfPage and TestsOfBlocks turn into
 * real test numbers.
 */
#include "app/reports/page/report_page.h"

#include <cmath>

#include "app/config/config.h"
#include "app/services/services.h"
#include "app/testfiles/testfiles.h"
#include "engine/data/run_parts.h"
#include "shared/channel_fields.h"
#include "shared/test_fields.h"

namespace app {

using namespace shared;

// The measures are computed from one another and from the sheet. Members are initialised in the
// order of their declaration, so that order has to match this one.
ReportPage::ReportPage(const QPageLayout& paper)
    : sheet(paper),
      PageWidth(sheet.ScaleWidth()),
      PageHeight(sheet.ScaleHeight()),
      DrawWidth(ToLong(PageWidth - SurfaceTwipsPerPixel * platform::twipsPerPixel)),
      DrawHeight(ToLong(PageHeight - SurfaceTwipsPerPixel * platform::twipsPerPixel)),
      LeftMargin(ToLong(DrawWidth * 0.019)) {
  if (!LanguageSettings.font.isEmpty()) sheet.fontName = LanguageSettings.font;
  sheet.fontSize = LanguageSettings.fontSize;
}

void ReportPage::WriteAt(double x, const QString& text) {
  sheet.currentX = x;
  sheet.Write(text);
}

void ReportPage::PrintAt(double x, const QString& text) {
  WriteAt(x, text);
  sheet.Print();
}

void ReportPage::WriteEndingAt(double right, const QString& text) {
  WriteAt(right - sheet.TextWidth(text), text);
}

void ReportPage::Rule(double left, double right) {
  sheet.Line(left, sheet.currentY, right, sheet.currentY);
}

// Four characters are taken even where they do not fit. A line ends at a blank if it can. No number is cut.
QString ReportPage::TakeLine(QString& text, double room) const {
  // A carriage return ends the line whatever room is left.
  const qsizetype end = text.contains('\r') ? text.indexOf('\r') : text.size();
  const bool fits = end <= 1000 && sheet.TextWidth(text.left(end)) < room;  // as nearly all do: measuring takes time
  qsizetype length = fits ? end : std::min<qsizetype>(end, 4);
  // Halves the range between a length that is taken and one that is too long. If 37 of 60
  // characters fit, it tries 32, 46, 39, 35, 37 and 38 and stays at 37. When the whole line fits,
  // the range is already closed and nothing is measured again.
  for (qsizetype tooLong = std::min<qsizetype>(end, 1000) + 1; length + 1 < tooLong;) {
    const qsizetype middle = (length + tooLong) / 2;
    (sheet.TextWidth(text.left(middle)) < room ? length : tooLong) = middle;
  }
  // Looks from `length` itself, so a blank just behind the fitting part counts too. One at the
  // very start does not, as it would give an empty line.
  const qsizetype blank = length < end ? text.lastIndexOf(' ', length) : -1;
  if (blank > 0) length = blank;
  const auto inNumber = [&](qsizetype at) { return text[at].isDigit() || text[at] == '.'; };
  const auto isCut = [&](qsizetype at) { return at > 0 && at < end && inNumber(at - 1) && inNumber(at); };
  qsizetype before = length;
  while (isCut(before)) --before;
  // Going back before the number is preferred if four characters remain. With "12345678 Nm" and
  // room for 5 nothing would remain, so the line grows to 8 instead.
  if (before >= 4) length = before;
  while (isCut(length)) ++length;  // it rather sticks out
  const QString line = text.left(length);
  // The blank or line end at the cut goes as well. At least one character is removed from a text
  // that is not empty, which is what ends the callers' loops.
  text.remove(0, length + (length == end || text[length] == ' ' ? 1 : 0));
  return line;
}

void ReportPage::PrintTextCell(double left, double right, QString text, bool right_aligned) {
  const double top = sheet.currentY;
  while (!text.isEmpty()) {
    const QString line = TakeLine(text, right - left);
    PrintAt(right_aligned ? right - sheet.TextWidth(line) : left, line);
  }
  CellBottomY = std::max(CellBottomY, sheet.currentY);
  // Back to the top for the next cell of the row; the caller moves on to CellBottomY when the row
  // is done.
  sheet.currentY = top;
}

void ReportPage::PrintWrapped(double left, double right, const QString& text) {
  // Starts anew from one line, so that an empty text still takes its line and no earlier cell
  // counts.
  CellBottomY = sheet.currentY + sheet.TextHeight();
  PrintTextCell(left, right, text);
  sheet.currentY = CellBottomY;
}

QStringList ReportPage::CommentLines(int test, double room) const {
  QString comments = Tests.Text(test, column::Comments);
  QStringList lines;
  for (QString paragraph : comments.replace("[]", "#").split('|')) {
    // Runs at least once, so an empty paragraph stays as an empty line: "a||b" gives three.
    do {
      lines << TakeLine(paragraph, room);
    } while (!paragraph.isEmpty());
  }
  while (lines.size() > 1 && lines.back().trimmed().isEmpty()) lines.removeLast();
  return lines;
}

void ReportPage::PrintLines(const QStringList& lines, double left, double bottom) {
  for (qsizetype i = 0; i < lines.size(); ++i) {
    // The line just past the limit is still printed if it is the last one; otherwise the mark
    // takes its place.
    if (sheet.currentY > bottom && i + 1 < lines.size()) return PrintAt(left, moreMark);
    PrintAt(left, lines[i]);
  }
}

std::vector<int> PrintableTests() {
  std::vector<int> tests;
  for (int test = 0; test < EngineControl->TestCount(); ++test) {
    if (EngineControl->Test(test, TD_Visible).toBool()) tests.push_back(test);
  }
  return tests;
}

std::vector<int> TestsOfPage(int test) {
  return test == allPrintableTests ? PrintableTests() : std::vector{test};
}

std::vector<int> TestsOfBlocks(int test) {
  if (test != allPrintableTests) return {test};
  std::vector<int> tests = PrintableTests();
  if (tests.size() > 2) tests.resize(2);
  return tests;
}

int PrintColour(int colour) {
  return Config.dark_print ? DarkenColour(colour) : colour;
}

int TextColour(int colour) {
  constexpr int readable = 95;  // a brighter one has less than 4.5 to 1 on white
  while (ColourBrightness(colour) > readable) colour = DarkenColour(colour);
  return colour;
}

QString WheelPowerLabel(int test) {
  return LangText(IsOfVehicle(test) ? texts::WheelPower : texts::Power);
}

QString PowerUnitName() {
  return ChosenPowerUnit().Name() + ChosenPowerUnit().kind;
}

int KeyDecimals(int key) {
  return EngineControl->GchKey(key, ch_decs).toInt();
}

int PeakPosition(int test, int channel) {
  return EngineControl->Info(test, channel, ch_maxAT).toInt();
}

int RpmStep() {
  return Config.rpm_step == 1 ? 250 : Config.rpm_step == 2 ? 500 : Config.rpm_step == 3 ? 1000 : 100;
}

std::vector<int> AdditionalColumns() {
  std::vector<int> keys;
  // A repeated key becomes 0 instead of being dropped, so that the columns keep their places: 7,
  // 9, 7 gives 7, 9, 0.
  for (const int key : std::span(Config.column).subspan(4)) keys.push_back(std::ranges::count(keys, key) ? 0 : key);
  return keys;
}

std::vector<StepRow> StepRows(int test, double step, const std::function<double(int)>& x, bool overTime) {
  const engine::RunParts& parts = EngineControl->Parts(test);
  const bool holds = !parts.held.empty();
  std::vector<int> samples = CurveSamples(test);
  if (overTime && !holds) samples = parts.Counted(SamplesWithValue(test, EngineControl->FindCh(test, CH_POWER)));
  std::vector<StepRow> rows;
  // Written this way round so that a step that is not a number is refused along with zero and
  // negative ones.
  if (samples.empty() || !(step > 0)) return rows;
  int before = samples.front();
  double previous = x(before);
  const double direction = x(samples.back()) < previous ? -1 : 1;
  // The next multiple of the step beyond `at` in the direction of the run. With steps of 500, 1200
  // leads to 1500 when rising and to 1000 when falling; exactly 1500 leads on to 2000 when rising.
  const auto stepBehind = [&](double at) { return direction * (std::floor(direction * at / step) + 1) * step; };
  double next = stepBehind(previous);
  for (const int position : samples) {
    const double at = x(position);
    const bool isFirstHeld = parts.course == engine::RunParts::Holds && rows.empty();
    // After a jump wider than a step the sample itself becomes the row, with nothing interpolated
    // across the gap, and the steps count on from it.
    if (holds || isFirstHeld || direction * (at - previous) > step) {  // it was not passed
      rows.push_back({position, at});
      next = stepBehind(at);
    }
    if (direction * at > direction * next) {
      // The row lies between two samples, and the last value says how far: from 1480 to 1520 the
      // step 1500 is at (1500 - 1480) / 40 = 0.5.
      rows.push_back({position, next, before, (next - previous) / (at - previous)});
      next += direction * step;
    }
    before = position;
    previous = at;
  }
  return rows;
}

}  // namespace app
