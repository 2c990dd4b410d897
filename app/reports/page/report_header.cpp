// The top of a page: the bench, and who and what was tested.
#include <QRegularExpression>

#include "app/config/config.h"
#include "app/reports/page/report_page.h"
#include "app/services/services.h"
#include "app/testfiles/testfiles.h"
#include "platform/places.h"
#include "shared/test_fields.h"

namespace app {

static double HeaderTop(const ReportPage& page) {
  return page.DrawHeight * 0.00284 + (Config.report_type == SummaryReport ? page.padding : 0);  // clear of the frame
}

// What the tests of the page were made with, and that it was not the same for all.
static QString OfTests(int test, int column) {
  // Collects the different texts in the order of the tests; an empty one counts as a text of its
  // own.
  QStringList texts;
  for (const int shown : TestsOfPage(test)) {
    const QString text = Tests.Text(shown, column).trimmed();
    if (!texts.contains(text)) texts << text;
  }
  // What all tests share comes back bare, so that callers can compare it, as PrintDynoDetails does
  // with "Y".
  if (texts.size() < 2) return texts.join("");
  // The expression matches only texts that are empty, so "Y" and "" become "Y", missingValue and
  // the remark that they differ.
  return texts.replaceInStrings(QRegularExpression("^$"), missingValue).join(" / ") + " (tests differ)";
}

static void PrintDynoDetails(ReportPage& page, int test) {
  platform::Sheet& sheet = page.sheet;
  const double x = page.HeaderX + ToLong(page.DrawWidth * 0.017), right = page.DrawWidth * 0.99;
  sheet.currentY = HeaderTop(page);
  sheet.fontBold = true;
  page.PrintAt(x, platform::ProgramName() + "-Ver " + VersionString());
  // Written without ending the line, so that the name goes on at currentX, right behind this
  // label.
  page.WriteAt(x, LangText(texts::Dyno));
  sheet.fontBold = false;
  page.PrintWrapped(sheet.currentX, page.DrawWidth * 0.9,
                    OfTests(test, column::DynoName));  // clear of the program's name
  const QString drivetrain = OfTests(test, column::DrivetrainCorrected);
  if (drivetrain == "Y") page.PrintAt(x, LangText(texts::DrivetrainInertia));
  // Longer than one character means here that the tests differ, or that the cell holds more than a
  // flag. A lone "N" prints nothing.
  if (drivetrain.size() > 1) page.PrintWrapped(x, right, LangText(texts::DrivetrainInertia) + ": " + drivetrain);
  const QString correction = OfTests(test, column::CorrectionStandard);
  if (!correction.isEmpty()) page.PrintWrapped(x, right, LangText(texts::CorrectionFactor) + ": " + correction);
  if (Config.report_type != SummaryReport) page.PrintAt(x, LangText(texts::Power) + ": " + PowerUnitName());
  const auto hasNoCell = [](int shown) { return TestValue(shown, shared::TD_Adds_Cell) == 0; };
  // One test without the cell is enough for the remark.
  if (std::ranges::any_of(TestsOfPage(test), hasNoCell)) page.PrintAt(x, LangText(texts::WithoutLoadCells));
  sheet.Print();
}

static void PrintIdentification(ReportPage& page, int test, double left, double right) {
  static constexpr std::pair<int, int> lines[] = {{164, column::Name},  {584, column::Customer}, {585, column::Brand},
                                                  {586, column::Model}, {587, column::Plate},    {4, column::DateTime}};
  for (const auto& [label, cell] : lines) {
    // Set before the value is wrapped, as bold text is wider and breaks elsewhere.
    page.sheet.fontBold = cell == column::Name || cell == column::DateTime;
    page.WriteAt(left, LangText(label));
    page.PrintWrapped(left + ToLong(page.DrawWidth * 0.17), right, Tests.Text(test, cell));
  }
  page.sheet.fontBold = false;
}

// The comments of a test between `left` and `right`, those of a lone one also in the free half beside it. Answers
// whether the chart keeps its room: else they are only printed when they may be cut.
static bool PrintInColumns(ReportPage& page, int test, double left, double right, int halves, int columns,
                           bool mayCut) {
  constexpr double chartShare = 0.25;
  constexpr int longLines = 3;  // that a narrow column may break: no results of a step test
  platform::Sheet& sheet = page.sheet;
  // Columns per half, rounded up: 3 columns over 2 halves give 2, so the third starts the second
  // half.
  const int inHalf = (columns + halves - 1) / halves;
  // One gap is added before dividing because n columns have only n - 1 gaps: 4800 wide with gaps
  // of 200 gives two columns of (4800 + 200) / 2 - 200 = 2300.
  const double gap = 6 * page.padding, width = (right - left + gap) / inHalf - gap;
  const QStringList lines = page.CommentLines(test, width);
  const double top = sheet.currentY, height = sheet.TextHeight();
  const double bottom = page.DrawHeight * (1 - chartShare) - page.TableReserve - 2 * page.padding;
  // At least one row, even if the header already reaches below the limit.
  const auto room = std::max<qsizetype>(qsizetype((bottom - top) / height), 1);
  // Rounded up, so 10 lines in 3 columns take 4 rows and fill them 4, 4 and 2.
  const qsizetype rows = std::min((lines.size() + columns - 1) / columns, room);
  // If the full width needs 10 lines, up to 13 are accepted in narrow columns; 14 count as broken.
  const bool isBroken = lines.size() > page.CommentLines(test, right - left).size() + longLines;
  if ((isBroken || lines.size() > rows * columns) && !mayCut) return false;
  double lowest = top;
  for (int i = 0; i < columns; ++i) {
    sheet.currentY = top;
    // The remainder picks the column within a half and the quotient the half. The offset of three
    // paddings leads to where PrintTestSummary starts its right block: its left one ends a padding
    // before the middle, the right one begins two after it.
    const double x = left + i % inHalf * (width + gap) + i / inHalf * (right - left + 3 * page.padding);
    // The last column is given all remaining lines, so that PrintLines notices those beyond the
    // rows and marks the cut. The limit lies half a line off, which keeps small differences in
    // height from dropping a row.
    page.PrintLines(lines.mid(i * rows, i + 1 < columns ? rows : -1), x, top + (double(rows) - 0.5) * height);
    lowest = std::max(lowest, sheet.currentY);
  }
  sheet.currentY = lowest;
  return true;
}

// All of them, where need be in more columns and smaller text.
static void PrintComments(ReportPage& page, int test, double left, double right, int halves) {
  constexpr double textSizes[] = {1, 0.95, 0.9, 0.85, 0.8, 0.75};
  if (Tests.Text(test, column::Comments).isEmpty()) return;
  const double fontSize = page.sheet.fontSize;
  // Tries and prints in one: a true answer means the comments are already on the page, at the
  // largest size that fits and in the fewest columns for it.
  const auto fitsWith = [&](double textSize) {
    page.sheet.fontSize = fontSize * textSize;
    for (int columns = 1; columns <= 2 * halves; ++columns) {
      if (PrintInColumns(page, test, left, right, halves, columns, false)) return true;
    }
    return false;
  };
  // `none_of` stops at the first size that fits. If none does, the smallest is still set, and the
  // comments are cut with one column in each half.
  if (std::ranges::none_of(textSizes, fitsWith)) PrintInColumns(page, test, left, right, halves, halves, true);
  page.sheet.fontSize = fontSize;
}

static void PrintTestSummary(ReportPage& page, int test) {
  platform::Sheet& sheet = page.sheet;
  const double edge = page.LeftMargin / 2, middle = ToLong(page.PageWidth / 2);
  if (Config.print_dyno_details || Config.logo) sheet.currentY = std::max(sheet.currentY, page.DrawHeight * 0.09);
  sheet.Box({QPointF(edge, page.DrawHeight * 0.003), QPointF(page.DrawWidth, page.DrawHeight)});
  page.Rule(edge, page.DrawWidth);
  // Prints one block for each of at most two tests side by side, both from the same top, and
  // closes the band below the taller one.
  const auto band = [&](const auto& block) {
    const double top = sheet.currentY;
    double bottom = top, left = page.DrawWidth * 0.017, right = middle;
    for (const int shown : TestsOfBlocks(test)) {
      sheet.currentY = top + page.padding;
      block(shown, left, right - page.padding);
      bottom = std::max(bottom, sheet.currentY);
      left = middle + 2 * page.padding;
      right = page.DrawWidth;
    }
    sheet.currentY = bottom + page.padding;
    sheet.Line(middle, top, middle, sheet.currentY);
    page.Rule(edge, page.DrawWidth);
  };
  band([&](int shown, double left, double right) { PrintIdentification(page, shown, left, right); });
  const int halves = TestsOfBlocks(test).size() == 1 ? 2 : 1;  // that each test has
  band([&](int shown, double left, double right) { PrintComments(page, shown, left, right, halves); });
  sheet.currentY += page.padding;
}

void PrintReportHeader(ReportPage& page, int test) {
  platform::Sheet& sheet = page.sheet;
  page.HeaderX = ToLong(page.PageWidth * 0.58);
  // A short side of 11400 twips gives a size of 6 here and about 8 for the text below.
  sheet.fontSize = page.ShortSide() / 1900;
  sheet.currentY = HeaderTop(page);
  for (const QString& line :
       {GetSettingValue(settingsOwner, "print", "web_address", {}), platform::ProgramName() + ' ' + ProgramVersion}) {
    page.WriteEndingAt(page.DrawWidth * (1 - 0.0043), line);
    sheet.Print();
  }
  sheet.fontSize = page.ShortSide() / 1424;
  if (Config.print_dyno_details) PrintDynoDetails(page, test);

  Config.report_type == SummaryReport ? PrintTestSummary(page, test) : PrintResultsTable(page, test);
  // The table's end is kept in ReportY, and currentY returns to ReportY after the test data, so
  // the charts do not start wherever those data stopped.
  page.ReportY = sheet.currentY;
  if (Config.report_type != SummaryReport) PrintTestData(page, test);
  sheet.currentY = page.ReportY;
}

}  // namespace app
