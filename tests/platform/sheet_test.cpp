#include "platform/forms/sheet.h"

#include <QPrinter>
#include <QScrollBar>
#include <QTemporaryDir>

#include "platform/files.h"
#include "platform/forms/plot.h"
#include "tests/support/looks.h"

using namespace platform;

namespace {

QRect InkOf(const QImage& image) {
  QRect ink;
  for (int y = 0; y < image.height(); ++y) {
    for (int x = 0; x < image.width(); ++x) {
      if (qGray(image.pixel(x, y)) < 200) ink |= QRect(x, y, 1, 1);
    }
  }
  return ink;
}

Sheet ReportSheet(QPageLayout::Orientation orientation) {
  Sheet sheet(Sheet::A4(orientation));
  sheet.fontSize = 14;
  sheet.Print("Power and torque");
  sheet.fontSize = 9;
  sheet.Text({0, 0, sheet.ScaleWidth(), 300}, "Page 1", Qt::AlignRight);
  sheet.Box({0, 0, sheet.ScaleWidth(), sheet.ScaleHeight()});
  const auto plot = std::make_shared<Plot>();
  plot->Show({{.points = {{1000, 20}, {4000, 95}, {6000, 110}}, .name = "Power"}});
  sheet.Drawing({150, 600, 9000, 6000}, {600, 400}, [plot](QPainter& painter) { plot->Draw(painter, {600, 400}); });
  return sheet;
}

TEST(Sheet, TextEndsWhereItWasMeasuredAtEveryResolution) {
  Sheet sheet;
  const QString line = "H the quick brown fox jumps over the lazy dog, 0123456789 times and more H";
  sheet.currentX = sheet.ScaleWidth() - sheet.TextWidth(line);
  sheet.Print(line);
  EXPECT_EQ(sheet.currentX, 0);
  EXPECT_EQ(sheet.currentY, sheet.TextHeight());
  for (const double dpi : {60, 110}) EXPECT_NEAR(InkOf(sheet.Image(dpi)).right() / dpi * 25.4, 200, 1) << dpi;
}

// A printer has up to 1200 dots to the inch, and tabs that grow with them.
TEST(Sheet, TabsAreAsWideOnThePrinterAsInThePreview) {
  Sheet sheet;
  sheet.Print("\tTarget: 3000 RPM\t\tActual: 3004 RPM\t\t71.3 HP \t\t169.2 N*m\t\t");
  const QImage preview = sheet.Image(96);
  QImage printed(preview.size(), QImage::Format_RGB32);
  printed.setDotsPerMeterX(47244);
  printed.setDotsPerMeterY(47244);
  QPainter painter(&printed);
  sheet.PaintPaper(painter, printed.rect());
  EXPECT_EQ(InkOf(printed), InkOf(preview));
}

TEST(Sheet, BecomesAPdfWithItsPagesAndItsTextAsText) {
  const QTemporaryDir folder;
  const QString path = qEnvironmentVariable("TORVANE_PICTURES", folder.path()) + "/sheets.pdf";
  const std::vector sheets{ReportSheet(QPageLayout::Portrait), ReportSheet(QPageLayout::Landscape)};
  QPrinter printer;
  printer.setOutputFileName(path);
  ASSERT_TRUE(PrintSheets(printer, sheets));
  const QByteArray pdf = ReadFile(path);
  EXPECT_TRUE(pdf.contains("/MediaBox [0 0 595"));
  EXPECT_TRUE(pdf.contains("/MediaBox [0 0 842"));
  EXPECT_TRUE(pdf.contains("/ToUnicode"));
  EXPECT_FALSE(pdf.contains("/Subtype /Image"));

  QString error;
  EXPECT_FALSE(SaveSheetsAsPdf(path, {}, &error));
  EXPECT_EQ(ReadFile(path), pdf);
  EXPECT_FALSE(SaveSheetsAsPdf(path + "/below a file.pdf", sheets, &error));
}

TEST(Sheet, IsShownWholeUntilItIsZoomed) {
  SheetView view;
  view.Show(ReportSheet(QPageLayout::Landscape));
  EXPECT_TRUE(LooksRight(view, "sheet"));
  const QScrollBar* bar = view.horizontalScrollBar();
  EXPECT_EQ(bar->maximum(), 0);
  view.Zoom(2);
  EXPECT_GT(bar->maximum(), 1000);
  EXPECT_NEAR(bar->value(), bar->maximum() / 2, 10);
}

}  // namespace
