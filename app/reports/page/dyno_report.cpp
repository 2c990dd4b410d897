/*
 * Composes the report as a list of drawn sheets, one per page number. ComposeReportPages settles
 * the options, then keeps a ReportChartState alive over its whole loop, so that the pages are
 * drawn from tests recalculated over engine speed. Each number gets a fresh ReportPage, and the
 * header goes before the graphs, which fill the height it leaves.
 */
#include "app/reports/page/dyno_report.h"

#include "app/config/config.h"
#include "app/reports/page/report_page.h"
#include "app/services/services.h"
#include "app/testfiles/testfiles.h"
#include "shared/chart_options.h"
#include "shared/test_fields.h"

namespace app {

using namespace shared;

namespace {

// While it lives, the tests and their list are as the standard reports show them: over the engine speed.
class ReportChartState {
 public:
  ReportChartState() {
    if (Config.report_type == ScreenshotReport) return;
    Axis(GM_MODE_RPM);
    Losses(Config.show_losses_chart, Config.show_losses_chart);
  }
  ~ReportChartState() {
    ResetReportView();
    Losses(addLosses, hideNegative);
    Axis(mode);
  }
  ReportChartState(const ReportChartState&) = delete;

 private:
  static void Axis(int mode) {
    if (EngineControl->Mode() == mode) return;
    EngineControl->Mode(mode);
    // The tests take their X scale from the tab. Its handler would run events, and the operator see it flicker.
    QTabBar* optX = MainWindow.optX;
    const QSignalBlocker silent(optX);
    // The tab is changed just for the recalculation and put back at once; -1 stands in when there
    // is no tab bar.
    const int tab = optX ? optX->currentIndex() : -1;
    if (optX) optX->setCurrentIndex(mode);
    RecalculateTests(HPC_NONE, -1);
    if (optX) optX->setCurrentIndex(tab);
    NameResultColumns();
    RefreshTestResults(false);
    EngineControl->ScaleAdjust();
  }
  static void Losses(int add, int hide) {
    if (EngineControl->AddLosses() != add) EngineControl->AddLosses(add);
    if (EngineControl->HideNegative() != hide) EngineControl->HideNegative(hide);
  }

  // Default initialisers run before the constructor's body, so these hold the operator's settings,
  // which the destructor needs.
  const int mode = EngineControl->Mode();
  const int addLosses = EngineControl->AddLosses(), hideNegative = EngineControl->HideNegative();
};

int PlaceOfData() {
  return Config.report_type == SummaryReport ? NoData : std::clamp<int>(Config.print_data_page, NoData, DataOnOwnPage);
}

int PagesPerTest() {
  return PlaceOfData() == DataOnOwnPage ? 2 : 1;
}

// And what the page carries of it.
int PageTestNumber(ReportPage& page, int number) {
  // With the data on its own page a test takes two numbers: 3 is odd and carries the charts of
  // PrintableTests()[1], as (3 - 1) / 2 = 1, and 4 carries its data.
  page.ChartsOnPage = PlaceOfData() != DataOnOwnPage || number % 2 == 1;
  page.DataOnPage = PlaceOfData() == DataBesideCharts || !page.ChartsOnPage;
  return Config.group_tests ? allPrintableTests : PrintableTests()[size_t((number - 1) / PagesPerTest())];
}

}  // namespace

int CountReportPages() {
  const int tests = int(PrintableTests().size());
  return PagesPerTest() * (Config.group_tests ? std::min(tests, 1) : tests);
}

ComposedPages ComposeReportPages(const QPageLayout& paper, int first, int last) {
  // Has to precede the state below, whose constructor reads show_losses_chart and report_type.
  if (Config.show_only_whp) Config.show_tq_chart = Config.show_engine_hp_chart = Config.show_losses_chart = 0;
  Config.report_type = std::clamp<int>(Config.report_type, ScreenshotReport, SummaryReport);
  const ReportChartState state;
  ComposedPages pages;
  for (int number = std::max(first, 1); number <= std::min(last, CountReportPages()); ++number) {
    ReportPage page(paper);
    const int test = PageTestNumber(page, number);
    // Set before the header, because both its comments and the graphs keep clear of this quarter.
    if (Config.report_type == SummaryReport) page.TableReserve = ToLong(page.ShortSide() * 0.25);
    PrintLogo(page);
    PrintReportHeader(page, test);
    PrintGraphs(page, test);
    if (Config.report_type == SummaryReport) PrintResultsBlock(page, test);
    pages.sheets.push_back(page.sheet);
    pages.failures += page.failures;
  }
  pages.failures.removeDuplicates();
  return pages;
}

ComposedPages ComposeOwnPage(const QPageLayout& paper, const std::function<void(platform::Sheet&)>& draw) {
  ReportPage page(paper);
  PrintLogo(page);
  draw(page.sheet);
  return {{page.sheet}, page.failures};
}

}  // namespace app
