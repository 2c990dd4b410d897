#include "app/reports/preview/printer.h"

#include <QGuiApplication>
#include <QPrintDialog>
#include <QPrinter>
#include <QPrinterInfo>
#include <future>

#include "app/config/config.h"
#include "app/services/services.h"
#include "platform/clock.h"
#include "platform/wait.h"

namespace app {

QString PrinterAnswer;

static bool isPrinterChosen = false;
static std::shared_future<QString> lastJob;  // has the printer until it answers: nothing, or why it has failed

static QPrinter& ReportPrinter() {
  if (lastJob.valid()) lastJob.wait();
  static QPrinter* printer = new QPrinter(QPrinter::HighResolution);  // never deleted: it would outlast the application
  return *printer;
}

static QPageLayout::Orientation Orientation(bool landscape) {
  return landscape ? QPageLayout::Landscape : QPageLayout::Portrait;
}

// What the printer can not do, it leaves.
static QPrinter& PreparedPrinter(bool landscape) {
  QPrinter& printer = ReportPrinter();
  const QPageSize::PageSizeId paper = QPageSize::id(Config.paper_size);
  if (paper != QPageSize::Custom) printer.setPageSize(QPageSize(paper));
  printer.setPageOrientation(Orientation(landscape));
  printer.setResolution(600);
  if (!isPrinterChosen) printer.setPageMargins({10, 10, 10, 10}, QPageLayout::Millimeter);
  return printer;
}

QPageLayout PreviewPaper(bool landscape) {
  static const bool hasPrinter = !QPrinterInfo::availablePrinterNames().isEmpty();
  if (hasPrinter || isPrinterChosen) return PreparedPrinter(landscape).pageLayout();
  constexpr int margin = 20, twipsPerPoint = 20;
  const QSize points(ReportPageWidth / twipsPerPoint + 2 * margin, ReportPageHeight / twipsPerPoint + 2 * margin);
  return {QPageSize(points, {}, QPageSize::ExactMatch), Orientation(landscape), {margin, margin, margin, margin}};
}

bool ShowPrinter(bool landscape) {
  const HoldOffRuns asking;
  QPrinter& printer = PreparedPrinter(landscape);
  if (!PrinterAnswer.isEmpty()) {
    printer.setOutputFileName(PrinterAnswer);
  } else {
    if (QGuiApplication::platformName() == "offscreen") return false;
    QPrintDialog dialog(&printer);
    dialog.setOptions(QPrintDialog::PrintToFile | QPrintDialog::PrintShowPageSize | QPrintDialog::PrintCollateCopies);
    ShowOverActiveWindow(dialog);
    if (dialog.exec() != QDialog::Accepted || ProgramClosing) return false;
  }
  isPrinterChosen = true;
  Config.paper_size = int16_t(printer.pageLayout().pageSize().windowsId());
  return true;
}

void TellFailures(const ComposedPages& pages) {
  for (const QString& failure : pages.failures) ShowMessage(failure, MessageIcon::Warning);
}

// A page takes longer than frames and alarms may wait. Sheets own all that they show, so another thread can print them.
static QString PrintWhileEventsRun(std::vector<platform::Sheet> sheets) {
  const HoldOffRuns untilPrinted;
  const auto job = lastJob = std::async(std::launch::async, [printer = &ReportPrinter(), pages = std::move(sheets)] {
    QString error;
    if (platform::PrintSheets(*printer, pages, &error)) return QString();
    return error.isEmpty() ? QString("The pages were not printed") : error;
  });
  const auto isDone = [&job] { return job.wait_for(std::chrono::seconds(0)) == std::future_status::ready; };
  if (platform::IsClockHeld()) {
    platform::Wait(0.2);  // the machine's load must not decide how much time passes
    job.wait();
  }
  while (!isDone()) platform::WaitUntil(isDone, 1);
  lastJob = {};
  return job.get();
}

bool PrintComposed(bool landscape, const std::function<ComposedPages(const QPageLayout&)>& compose) {
  if (!ShowPrinter(landscape)) return false;
  ComposedPages pages = compose(ReportPrinter().pageLayout());
  const QString error = PrintWhileEventsRun(std::move(pages.sheets));
  if (!error.isEmpty()) pages.failures << error;
  TellFailures(pages);
  return error.isEmpty();
}

}  // namespace app
