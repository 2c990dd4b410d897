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
  QStringList texts;
  for (const int shown : TestsOfPage(test)) {
    const QString text = Tests.Text(shown, column).trimmed();
    if (!texts.contains(text)) texts << text;
  }
  if (texts.size() < 2) return texts.join("");
  return texts.replaceInStrings(QRegularExpression("^$"), missingValue).join(" / ") + " (tests differ)";
}

static void PrintDynoDetails(ReportPage& page, int test) {
  platform::Sheet& sheet = page.sheet;
  const double x = page.HeaderX + ToLong(page.DrawWidth * 0.017), right = page.DrawWidth * 0.99;
  sheet.currentY = HeaderTop(page);
  sheet.fontBold = true;
  page.PrintAt(x, platform::ProgramName() + "-Ver " + VersionString());
  page.WriteAt(x, LangText(texts::Dyno));
  sheet.fontBold = false;
  page.PrintWrapped(sheet.currentX, page.DrawWidth * 0.9,
                    OfTests(test, column::DynoName));  // clear of the program's name
  const QString drivetrain = OfTests(test, column::DrivetrainCorrected);
  if (drivetrain == "Y") page.PrintAt(x, LangText(texts::DrivetrainInertia));
  if (drivetrain.size() > 1) page.PrintWrapped(x, right, LangText(texts::DrivetrainInertia) + ": " + drivetrain);
  const QString correction = OfTests(test, column::CorrectionStandard);
  if (!correction.isEmpty()) page.PrintWrapped(x, right, LangText(texts::CorrectionFactor) + ": " + correction);
  if (Config.report_type != SummaryReport) page.PrintAt(x, LangText(texts::Power) + ": " + PowerUnitName());
  const auto hasNoCell = [](int shown) { return TestValue(shown, shared::TD_Adds_Cell) == 0; };
  if (std::ranges::any_of(TestsOfPage(test), hasNoCell)) page.PrintAt(x, LangText(texts::WithoutLoadCells));
  sheet.Print();
}

static void PrintIdentification(ReportPage& page, int test, double left, double right) {
  static constexpr std::pair<int, int> lines[] = {{164, column::Name},  {584, column::Customer}, {585, column::Brand},
                                                  {586, column::Model}, {587, column::Plate},    {4, column::DateTime}};
  for (const auto& [label, cell] : lines) {
    page.sheet.fontBold = cell == column::Name || cell == column::DateTime;
    page.WriteAt(left, LangText(label));
    page.PrintWrapped(left + ToLong(page.DrawWidth * 0.17), right, Tests.Text(test, cell));
  }
  page.sheet.fontBold = false;
}

// All of them: the chart gets the rest. Those of a lone test have the free half, too, before they take room from it.
static void PrintComments(ReportPage& page, int test, double left, double right, bool isAlone) {
  if (Tests.Text(test, column::Comments).isEmpty()) return;
  platform::Sheet& sheet = page.sheet;
  const QStringList lines = page.CommentLines(test, right - left);
  const double top = sheet.currentY, height = sheet.TextHeight();
  const double bottom =
      page.DrawHeight - page.TableReserve - 2 * (height + page.padding);  // the last may begin below it
  const auto linesTo = [&](double y) { return qsizetype(std::max(0.0, (y - top) / height)) + 1; };
  const qsizetype inHalf = std::clamp((lines.size() + 1) / 2, linesTo(page.DrawHeight * 0.4), linesTo(bottom));
  const qsizetype first = isAlone ? inHalf : lines.size();
  page.PrintLines(lines.mid(0, first), left, bottom);
  if (first >= lines.size()) return;
  const double end = std::exchange(sheet.currentY, top);
  page.PrintLines(lines.mid(first), right + 3 * page.padding, bottom);
  sheet.currentY = std::max(sheet.currentY, end);
}

static void PrintTestSummary(ReportPage& page, int test) {
  platform::Sheet& sheet = page.sheet;
  const double edge = page.LeftMargin / 2, middle = ToLong(page.PageWidth / 2);
  if (Config.print_dyno_details || Config.logo) sheet.currentY = std::max(sheet.currentY, page.DrawHeight * 0.09);
  sheet.Box({QPointF(edge, page.DrawHeight * 0.003), QPointF(page.DrawWidth, page.DrawHeight)});
  page.Rule(edge, page.DrawWidth);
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
  const bool isAlone = TestsOfBlocks(test).size() == 1;
  band([&](int shown, double left, double right) { PrintComments(page, shown, left, right, isAlone); });
  sheet.currentY += page.padding;
}

void PrintReportHeader(ReportPage& page, int test) {
  platform::Sheet& sheet = page.sheet;
  page.HeaderX = ToLong(page.PageWidth * 0.58);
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
  page.ReportY = sheet.currentY;
  if (Config.report_type != SummaryReport) PrintTestData(page, test);
  sheet.currentY = page.ReportY;
}

}  // namespace app
