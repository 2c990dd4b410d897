#pragma once

#include <QPageLayout>
#include <functional>

#include "app/reports/page/dyno_report.h"

// The printer that reports go to. It is the system's default until the operator chooses another one, or a PDF file.
namespace app {

constexpr int ReportPageWidth = 11900, ReportPageHeight = 16800;  // twips that are printed on while there is no printer

QPageLayout PreviewPaper(bool landscape);
bool ShowPrinter(bool landscape);  // the printer dialog; false when it was cancelled
// Asks for the printer and prints what is composed for its paper. False when it was cancelled or failed, which is told.
// Events run meanwhile.
bool PrintComposed(bool landscape, const std::function<ComposedPages(const QPageLayout&)>& compose);
void TellFailures(const ComposedPages& pages);

// For tests: while it is not empty the dialog is answered with this PDF file. A dialog that nobody can see is
// cancelled.
extern QString PrinterAnswer;

}  // namespace app
