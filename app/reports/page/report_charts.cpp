// The charts of a page, which the engine's report view draws.
#include <QPicture>

#include "app/channels/channels.h"
#include "app/config/config.h"
#include "app/reports/page/report_page.h"
#include "app/services/services.h"
#include "app/testfiles/testfiles.h"
#include "engine/chart/scales.h"
#include "engine/data/dyno_test.h"
#include "engine/engine.h"
#include "platform/text.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"
#include "shared/chart_options.h"
#include "shared/test_fields.h"

namespace app {

using namespace shared;

namespace {

constexpr float ChartScale = 2;
// A box 10000 twips wide is thus rendered as a chart of 2000 pixels.
constexpr double twipsPerChartPixel = 5;                       // the scales then have the size of the page's text
constexpr double lowestChart = 1200, lowestSecondChart = 100;  // with less nobody could read it

void ReportOption(int option, const QVariant& value) {
  EngineControl->SetViewOptions(VI_REPORT, option, value);
}

// Sent afresh for each page that gets a chart, before PrintGraphs sends what depends on the kind
// of report. The order matters: several options here, such as VO_5252_RPM and the wheel power, are
// defaults that PrintGraphs then overrides, and sending them later would undo its choice.
void SendCommonOptions(int test) {
  const std::vector<int> shown = TestsOfPage(test);
  const bool isScreenshot = Config.report_type == ScreenshotReport;
  const int scalesBackground = Config.print_bg_type == GradientBackground ? 0xFFFFFF : 0xF0F0F0;
  ReportOption(VO_ANTIALIASING, ChartScale);
  const std::pair<int, int> options[] = {
      {VO_CHART_MODE, Config.report_type},
      {VO_DARK, Config.dark_print},
      {VO_BACKCOLOR, 0xFFFFFF},
      {VO_TORQUE_DASH, Config.torque_dash},
      {VO_RPM_START_0, Config.rpm_starts_0},
      {VO_GRID_COLOR, 0},
      {VO_PRINT_PAGE, shown.size() == 1 ? shown.front() : allPrintableTests},
      {VO_SHOW_SUB_GRID, 1},
      {VO_GRID_SHADOWS, 0},
      {VO_LINE_THICKNESS, Config.report_line_thickness},
      {VO_SEL_THICK, Config.thick_line},
      {VO_GRID_FONT_SIZE, ToLong(LanguageSettings.fontSize * ChartScale * 0.9)},
      {VO_SCALES_BACKGRD, Config.report_scales_shadow ? scalesBackground : -1},
      {VO_SHOW_LOSSES, EngineControl->AddLosses() != 0},
      {VO_SHOW_ENGINE_HP, 1},
      {VO_INVERT_HP_TQ_SIDES, Config.report_invert_hp_tq_sides},
      {VO_HIDE_NEGATIVE, isScreenshot ? EngineControl->HideNegative() : !AnyTestNegativeEarly(test)},
      {VO_SHOW_PEAK_VALUES, isScreenshot                     ? Config.show_peak_dots
                            : Config.report_show_peak_Values ? 2
                                                             : 0},
      // What the page before may have left.
      {VO_SHOW_WHEEL_HP, 1},
      {VO_5252_RPM, Config.graphs_5252_rpm},
      {VO_MIN_VAL_IS_ZERO, 0}};
  for (const auto& [option, value] : options) ReportOption(option, value);
}

QString SecondChartKeys() {
  QByteArray keys;
  for (const int key : Config.report_channel) {
    if (key > 0) keys += char(key);
  }
  return platform::FromBytes(keys);
}

// Which powers the chart shows of its tests: without losses that at the engine is unknown, and the one at the wheels
// stands for it.
struct Powers {
  // The flags gather over the tests of the page. If only engine power is asked for, and it is
  // known for one test but not for another, both `engine` and `wheels` become true: one curve for
  // the first test, the substitute for the second.
  explicit Powers(const std::vector<int>& tests) {
    for (const int test : tests) {
      const bool isKnown = IsEnginePowerKnown(test);
      engine |= Config.show_engine_hp_chart && isKnown;
      wheels |= Config.show_wheel_hp_chart || (Config.show_engine_hp_chart && !isKnown);
      losses |= Config.show_losses_chart && isKnown;
    }
  }
  bool engine = false, wheels = false, losses = false;
};

// The tests of a chart share its channels. Each leaves out what only others have.
void LeaveOutUnknownPowers(const Powers& ofPage) {
  // Decides whether CH_POWER may be taken from tests that do not need it. With only engine power
  // asked for, a test that has it loses its wheel curve, although the page shows wheel power for
  // another test. Since `leftOut` belongs to the test and not to a chart, this is not done when
  // the second chart wants CH_POWER itself.
  const bool wheelsStandIn = ofPage.wheels && !SecondChartKeys().contains(QChar(CH_POWER));
  for (const int test : PrintableTests()) {  // the scales are those of all pages
    QByteArray& leftOut = EngineControl->Core().Test(test)->leftOut;
    // The choice made for the page before is still there and has to go first.
    leftOut.clear();
    if (!IsEnginePowerKnown(test)) {
      for (const int key : {CH_ENGINE_HP, CH_LOSSES_HP}) leftOut += char(key);
    } else if (wheelsStandIn && !Powers({test}).wheels) {
      leftOut += char(CH_POWER);
    }
  }
}

// The filter of the main chart, which is never empty: with no curve chosen it falls back to
// CH_POWER. A summary has no second chart, so the channels of that one join here whenever it is
// enabled. For a summary the same string also becomes the scales queue, so the order of the
// additions counts there.
QString MainChartKeys(const Powers& powers) {
  const bool joins = Config.report_type == SummaryReport || Config.show_also_at_first_graph;
  QString keys = Config.enable_second_chart && joins ? SecondChartKeys() : QString();
  if (Config.show_aux_tq_chart) keys += QChar(CH_AUX_TQ);
  if (powers.losses) keys += QChar(CH_LOSSES_HP);
  if (Config.show_tq_chart) keys += QChar(CH_TORQUE);
  if (powers.wheels) keys += QChar(CH_POWER);
  if (powers.engine) keys += QChar(CH_ENGINE_HP);
  return keys.isEmpty() ? QString(QChar(CH_POWER)) : keys;
}

// The page keeps the strokes, not pixels: the chart is sharp on paper and at every zoom.
QPicture PlaceChart(ReportPage& page, int test, const QRectF& box, int trim) {
  // Rounded to whole pixels, and the drawing's box is then computed back from them: 10003 twips
  // give 2001 pixels and a box of 10005 twips, so that the scale is exactly 5 both ways. `trim`
  // lowers the rendered height but not this box.
  const QSize size = (box.size() / twipsPerChartPixel).toSize();
  QPicture strokes;
  QPainter recorder(&strokes);
  EngineControl->Render(test, &recorder, size.width(), size.height() - trim, 0);
  // The recording must be finished before the picture is played. The sheet's callback holds its
  // own copy and does not depend on this function's locals.
  recorder.end();
  // Lines are drawn much faster where both directions have the very same scale.
  page.sheet.Drawing({box.topLeft(), QSizeF(size) * twipsPerChartPixel}, size, [strokes](QPainter& painter) {
    // A picture enlarges itself by the resolution of what it is played on.
    painter.scale(double(strokes.logicalDpiX()) / painter.device()->logicalDpiX(),
                  double(strokes.logicalDpiY()) / painter.device()->logicalDpiY());
    painter.drawPicture(0, 0, strokes);
  });
  return strokes;
}

void PrintChartTitle(ReportPage& page, double widthShare, const QString& title) {
  page.sheet.fontBold = true;
  page.sheet.fontSize = 12;
  const double right = page.DataOnPage ? page.HeaderX - page.LeftMargin : page.DrawWidth;  // clear of the data
  const double width = page.sheet.TextWidth(title);
  // Centres the title on the mean of the chart's width share and half the page. With a share of
  // 0.97, both widths 10000 and a title of 2000 it starts at (9700 + 5000 - 2000) / 2 = 6350. The
  // 1 at the end matters: TakeLine wants the text narrower than its room, so a title pushed to the
  // right edge would otherwise be broken.
  const double x = std::min((widthShare * page.PageWidth + page.DrawWidth * 0.5 - width) / 2, right - width - 1);
  // A title wider than the room starts at the margin and wraps.
  page.PrintWrapped(std::max(x, page.LeftMargin), right, title);
}

QString LiveName(int key) {
  return EngineControl->GchKey(key, ch_name).toString();
}

// At most: the room of two scales for the powers or the torques, and one for every other channel of the second chart.
double LeftScalesWidth() {
  // Three channels on the second chart give 2 + (3 + 1) / 2 = 4 scales; the odd one is rounded up.
  const qsizetype scales = 2 + (Config.enable_second_chart ? (SecondChartKeys().size() + 1) / 2 : 0);
  return double(scales) * engine::scaleWidth * ChartScale * twipsPerChartPixel;
}

// Lists the curves under the same conditions by which MainChartKeys puts the powers and torques on
// the chart, so a change to one needs the other. The box is sized from the labels first, then
// placed, perhaps moved off the curves, and only then filled and written, because its contents
// follow its final position.
void PrintLegend(ReportPage& page, int test, const QPicture& strokes, const QRectF& chart) {
  platform::Sheet& sheet = page.sheet;
  const Powers powers(TestsOfPage(test));
  std::vector<std::pair<int, QString>> curves;
  if (powers.engine) curves.emplace_back(CH_ENGINE_HP, LangText(texts::EnginePower));
  if (Config.show_tq_chart) curves.emplace_back(CH_TORQUE, LangText(texts::Torque));
  if (powers.wheels) curves.emplace_back(CH_POWER, WheelPowerLabel(test));
  if (powers.losses) curves.emplace_back(CH_LOSSES_HP, LangText(texts::EngineLosses));
  if (Config.show_aux_tq_chart) curves.emplace_back(CH_AUX_TQ, LangText(texts::AuxTorque));

  if (curves.empty()) return;

  QString position = Config.report_legend_position;
  // The horizontal percentage is taken off first and the vertical one is what remains in
  // `position`. "8;4" means 8% of the drawing width, but at least clear of the left scales, and 4
  // / 100 / 2 = 2% of the drawing height below ReportY.
  const double x = std::max(TextValue(PopToken(position, ';')) / 100 * page.DrawWidth,
                            page.LeftMargin + LeftScalesWidth() + 2 * page.padding);
  const double y = page.ReportY + TextValue(position) / 100 / 2 * page.DrawHeight;
  const double indent = ToLong(page.DrawWidth * 0.017), gap = page.DrawHeight * 0.003;
  // It may lie on the curves: no larger than its texts, and they shine through.
  QRectF box(0, 0, 0, 2 * gap + sheet.TextHeight() * double(curves.size()));
  for (const auto& [key, label] : curves) box.setWidth(std::max(box.width(), sheet.TextWidth(label) + 2 * indent));
  box.moveTo(std::max(0.0, std::min(x, page.DrawWidth - box.width())),
             std::clamp(y, 0.0, page.DrawHeight - box.height()));
  constexpr char standardPosition[] = "8;4";  // any other is the operator's choice
  if (Config.report_legend_position == standardPosition) {
    // Must lie within the chart before the search, as ClearOfCurves accepts no box that reaches
    // outside.
    box.moveBottom(std::min(box.bottom(), chart.bottom()));
    box = ClearOfCurves(box, strokes, chart, twipsPerChartPixel);
  }
  sheet.FilledBox(box, QColor(255, 255, 255, 215));
  sheet.Box(box);
  sheet.currentY = box.top() + gap;
  // Slots count backwards from the last test: of 5 tests, test 1 has slot 5 - 1 - 1 = 3. On a page
  // of several tests the first one gives the colours. There is one to take, because no page is
  // composed without a shown test.
  const int slot = EngineControl->TestCount() - 1 - TestsOfBlocks(test).front();
  for (const auto& [key, label] : curves) {
    sheet.foreColour = TextColour(PrintColour(int(ChannelColour(slot, key))));
    page.PrintAt(box.left() + indent, label);
  }
  // Otherwise the text printed next would keep the colour of the last curve.
  sheet.foreColour = 0;
}

// Takes the space that PrintGraphs left below the main chart. The common options still hold from
// there, so only those in which this chart differs are sent again.
void PrintSecondChart(ReportPage& page, int test, double widthShare) {
  QStringList names;
  for (const int key : Config.report_channel) {
    if (key == 0) break;
    names << ChannelItem(test, key, ch_name).toString();
  }
  page.sheet.currentY = page.ReportY + page.DrawHeight * 0.006;
  PrintChartTitle(page, widthShare, names.isEmpty() ? "(none)" : names.join(", "));
  page.ReportY = ToLong(page.sheet.currentY + page.DrawHeight * 0.006);
  const double height = page.PageHeight - page.sheet.currentY - page.DrawHeight * 0.03;
  // The title is already on the page by now, and stays there without a chart.
  if (height < lowestSecondChart) return;
  const QString keys = SecondChartKeys().isEmpty() ? " " : SecondChartKeys();
  ReportOption(VO_DARK, Config.dark_print);
  ReportOption(VO_FILTER, keys);
  ReportOption(VO_SCALES_QUEUE, keys);
  // The main chart may have switched this on for the losses, and it would carry over.
  ReportOption(VO_MIN_VAL_IS_ZERO, 0);
  PlaceChart(page, test, {page.LeftMargin, page.ReportY, widthShare * page.DrawWidth, height}, 14);
}

// Nothing of its run comes before its coast-down: without that its curves would be empty.
bool TestNegativeEarly(int test) {
  const engine::RunParts& run = EngineControl->Parts(test);
  return run.end <= run.first;
}

}  // namespace

// Gives the report view fixed values again once the pages are done. ApplyChartViewOptions goes
// first, so that the values sent here have the last word.
void ResetReportView() {
  ApplyChartViewOptions();
  ReportOption(VO_ANTIALIASING, 1.f);
  const std::pair<int, int> options[] = {{VO_CHART_MODE, 0},         {VO_DARK, 0},          {VO_PRINT_PAGE, -1},
                                         {VO_SCALES_BACKGRD, -1},    {VO_TORQUE_DASH, 0},   {VO_RPM_START_0, 0},
                                         {VO_MIN_VAL_IS_ZERO, 0},    {VO_5252_RPM, 0},      {VO_SHOW_SUB_GRID, 0},
                                         {VO_GRID_SHADOWS, 1},       {VO_SEL_THICK, 1},     {VO_SHOW_LOSSES, 1},
                                         {VO_INVERT_HP_TQ_SIDES, 0}, {VO_HIDE_NEGATIVE, 0}, {VO_SHOW_PEAK_VALUES, 0}};
  for (const auto& [option, value] : options) ReportOption(option, value);
  // Goes over all tests, not just the printable ones, since a mark left behind would still keep
  // curves out after the report.
  for (int test = 0; test < Tests.Count(); ++test) EngineControl->Core().Test(test)->leftOut.clear();
}

// On a shared page one such test is enough to make SendCommonOptions keep the negative part for
// the whole page.
bool AnyTestNegativeEarly(int test) {
  if (test != allPrintableTests) return TestNegativeEarly(test);
  return std::ranges::any_of(PrintableTests(), TestNegativeEarly);
}

// Plays the chart into a small image and tries boxes of the legend's size on it: down in steps of
// a quarter of its height, then from the top again half its height further right. The first box
// without ink wins, so a legend that is clear already does not move. If there is none, it comes
// back unchanged and covers some curves.
QRectF ClearOfCurves(const QRectF& legend, const QPicture& strokes, const QRectF& chart, double twipsPerDot) {
  constexpr double scale = 0.5;  // the thinnest curve is still a pixel wide, at a quarter of the cost
  // With 5 twips per dot this becomes 10, and a chart of 10000 by 6000 twips is checked on 1000 by
  // 600 pixels.
  twipsPerDot /= scale;
  QImage image((chart.size() / twipsPerDot).toSize(), QImage::Format_RGB32);
  image.fill(Qt::white);
  QPainter painter(&image);
  painter.scale(scale, scale);
  painter.drawPicture(0, 0, strokes);
  painter.end();
  const auto isClear = [&](const QRectF& box) {
    const QRect pixels = QRectF((box.topLeft() - chart.topLeft()) / twipsPerDot, box.size() / twipsPerDot).toRect();
    // Also keeps the loops below from reading pixels outside the image.
    if (!image.rect().contains(pixels)) return false;
    for (int y = pixels.top(); y <= pixels.bottom(); ++y) {
      for (int x = pixels.left(); x <= pixels.right(); ++x) {
        const QRgb ink = image.pixel(x, y);
        // The darkest of the three parts decides, so pure red (255, 0, 0) counts as ink with its
        // 0, while a light grey of 200 may lie under the legend.
        if (std::min({qRed(ink), qGreen(ink), qBlue(ink)}) < 140) return false;
      }
    }
    return true;
  };
  // Has to be above zero or the search would not end; PrintLegend returns before it when there are
  // no curves.
  const double step = legend.height() / 4;
  for (QRectF column = legend; column.right() < chart.right(); column.translate(2 * step, 0)) {
    for (QRectF box = column; box.bottom() < chart.bottom(); box.translate(0, step)) {
      if (isClear(box)) return box;
    }
  }
  return legend;
}

// Expects the header to be printed, since currentY and ReportY come from it. The options must all
// be sent before PlaceChart renders, and the second chart comes last because it changes the filter
// and scales that the main one used.
void PrintGraphs(ReportPage& page, int test) {
  const int type = Config.report_type;
  const double margin = type == SummaryReport ? page.TableReserve : page.DrawHeight * 0.0363;
  double height = ToLong(page.DrawHeight - page.sheet.currentY - margin);
  // A page that carries only data ends here, as does one whose header left too little height.
  if (!page.ChartsOnPage || height < lowestChart) return;
  SendCommonOptions(test);

  const double widthShare = Config.print_data_page == DataBesideCharts ? 0.5 : 0.97;
  const bool hasSecondChart = type == StandardReport && Config.enable_second_chart;
  if (type == ScreenshotReport) {
    // A screenshot takes its curves and the selected key from the engine's present state instead
    // of the report's choice of channels.
    ReportOption(VO_PRINT_MODE, int(GM_WHATEVER));
    ReportOption(VO_FILTER, EngineControl->ScalesQueue());
    ReportOption(VO_SEL_KEY, EngineControl->SelKey());
  } else {
    if (type == StandardReport) PrintChartTitle(page, widthShare, LiveName(CH_POWER) + " & " + LiveName(CH_TORQUE));
    // The title has moved currentY, and the chart's box starts at ReportY.
    page.ReportY = page.sheet.currentY;
    ReportOption(VO_PRINT_MODE, int(GM_MODE_RPM));
    ReportOption(VO_5252_RPM, Config.print_5252_rpm);
    const Powers powers(TestsOfPage(test));
    LeaveOutUnknownPowers(powers);
    ReportOption(VO_MIN_VAL_IS_ZERO, Config.min_Values_zero || Config.show_losses_chart);  // losses are near zero
    ReportOption(VO_FILTER, MainChartKeys(powers));
    if (type == StandardReport) {
      // The first scale is that of wheel power when no test of the page shows engine power.
      ReportOption(VO_SCALES_QUEUE, QString(QChar(powers.engine ? CH_ENGINE_HP : CH_POWER)) + QChar(CH_TORQUE));
      ReportOption(VO_SHOW_WHEEL_HP, powers.wheels);
      ReportOption(VO_SHOW_ENGINE_HP, powers.engine);
      ReportOption(VO_SHOW_LOSSES, powers.losses);
    } else {
      ReportOption(VO_SCALES_QUEUE, MainChartKeys(powers));
    }
  }
  // Of 9000 twips the main chart keeps 5940; the second gets what is left down to the foot of the
  // page.
  if (hasSecondChart) height *= 0.66;
  const double width =
      type == SummaryReport ? page.DrawWidth - page.LeftMargin - page.padding : widthShare * page.DrawWidth;
  const QRectF box(page.LeftMargin, page.ReportY, width, height);
  PaintChartBackground(page, box, twipsPerChartPixel);
  const QPicture strokes = PlaceChart(page, test, box, type == ScreenshotReport ? 14 : 30);

  if (type == SummaryReport && Config.report_show_legend) PrintLegend(page, test, strokes, box);
  if (!hasSecondChart) return;
  // PrintSecondChart places its title from here.
  page.ReportY = box.bottom();
  PrintSecondChart(page, test, widthShare);
}

}  // namespace app
