#pragma once

#include <QPicture>
#include <QStringList>
#include <cmath>
#include <functional>
#include <vector>

#include "platform/forms/sheet.h"

// One page of the dyno report while it is composed, and its parts. Lengths are twips. No events run meanwhile.
namespace app {

enum ReportType { ScreenshotReport, StandardReport, SummaryReport };  // Config.report_type
enum DataPlace { NoData, DataBesideCharts, DataOnOwnPage };           // Config.print_data_page
enum ChartBackground { PlainBackground, WatermarkBackground, GradientBackground };
constexpr int allPrintableTests = -1;

struct ReportPage {
  explicit ReportPage(const QPageLayout& paper);

  static constexpr double SurfaceTwipsPerPixel = 7.5;
  static constexpr double padding = 5 * SurfaceTwipsPerPixel;  // between a rule and its text

  platform::Sheet sheet;
  const double PageWidth, PageHeight, DrawWidth, DrawHeight, LeftMargin;
  double TableReserve = 0;  // kept free below the charts for the results block
  bool ChartsOnPage = true, DataOnPage = false;
  double HeaderX = 0;      // where the right-hand column starts
  double ReportY = 0;      // handed on from part to part
  double CellBottomY = 0;  // the lowest that PrintTextCell has reached
  QStringList failures;    // of pictures: the page does without them, and the operator is told afterwards

  double ShortSide() const { return std::min(DrawWidth, DrawHeight); }
  void WriteAt(double x, const QString& text);  // stays on the line
  void PrintAt(double x, const QString& text);  // and ends it
  void WriteEndingAt(double right, const QString& text);
  void Rule(double left, double right);  // at the current height
  // In as many lines as it takes; the next cell starts at the same height.
  void PrintTextCell(double left, double right, QString text, bool right_aligned = false);
  void PrintWrapped(double left, double right, const QString& text);  // and goes on below it
  QStringList CommentLines(int test, double room) const;
  void PrintLines(const QStringList& lines, double left, double bottom);  // as many as begin above that

 private:
  QString TakeLine(QString& text, double room) const;
};

inline const QString moreMark = QStringLiteral("... (more)"), missingValue = QStringLiteral("-");

std::vector<int> PrintableTests();         // those that are shown on the chart
std::vector<int> TestsOfPage(int test);    // all of them or this one
std::vector<int> TestsOfBlocks(int test);  // that stand side by side: this one, or the first two of all
int PrintColour(int colour);
int TextColour(int colour);  // of text on white paper, dark enough to be read
QString WheelPowerLabel(int test);
QString PowerUnitName();   // in words
int KeyDecimals(int key);  // of the live channel
int PeakPosition(int test, int channel);

// The parts, from the top of the page.
void PrintLogo(ReportPage& page);
void PrintReportHeader(ReportPage& page, int test);
void PrintResultsTable(ReportPage& page, int test);
void PrintTestData(ReportPage& page, int test);
void PaintChartBackground(ReportPage& page, const QRectF& box, double twipsPerChartPixel);
void PrintGraphs(ReportPage& page, int test);
void PrintResultsBlock(ReportPage& page, int test);

// The nearest place below or to the right where the legend covers nothing but the grid; its own when there is none.
QRectF ClearOfCurves(const QRectF& legend, const QPicture& strokes, const QRectF& chart, double twipsPerDot);
void ResetReportView();         // of the engine: the chart's picture and the XY graph draw with it too
bool IsTestInverted(int test);  // it ran with falling speed
bool AnyTestNegativeEarly(int test);

int RpmStep();  // of the data table and the power summary
constexpr int timeKey = 1;
std::vector<int> AdditionalColumns();  // of both: keys that the user chose, or 0; none comes twice
// The rows of both: where the run passes the next multiple of the step on the X axis. Of a brake that held, each speed
// that it held.
struct StepRow {
  int position;  // of the sample that has passed it
  double x;
  int before = position;  // the sample before, and how far between both it lies
  double way = 0;

  double Read(const std::function<double(int position)>& value) const {
    return std::lerp(value(before), value(position), way);
  }
};
std::vector<StepRow> StepRows(int test, double step, const std::function<double(int position)>& x,
                              bool overTime = false);

}  // namespace app
