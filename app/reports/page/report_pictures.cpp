#include "app/reports/page/report_pictures.h"

#include <QImageReader>

#include "app/config/config.h"
#include "app/reports/page/report_page.h"
#include "app/services/services.h"
#include "platform/files.h"
#include "platform/forms/colours.h"
#include "platform/places.h"

namespace app {

static const QString logoFile = "logo.gif", watermarkFile = "watermark.jpg";

// Any kind of picture may stand under the fixed names.
static QImage ReadReportPicture(const QString& path, QString& error) {
  QImageReader reader(path);
  reader.setDecideFormatFromContent(true);
  const QImage picture = reader.read();
  if (picture.isNull()) error = path.isEmpty() ? "File Not Found" : reader.errorString();
  return picture;
}

void PrintLogo(ReportPage& page) {
  if (!Config.logo) return;
  QString error;
  const QImage logo = ReadReportPicture(platform::FindFile(logoFile), error);
  if (logo.isNull()) return page.failures.append("PrintLogo.LoadPicture\n\n" + error);
  // The room is twice as flat on a landscape page, and a logo must not be distorted.
  const QSizeF size = QSizeF(logo.size()).scaled(page.PageWidth * 0.55, page.PageHeight * 0.08, Qt::KeepAspectRatio);
  page.sheet.Picture(logo, {{page.DrawWidth * 0.019, page.DrawHeight * 0.006}, size});
}

static void PaintWatermark(ReportPage& page, const QRectF& box, double twipsPerChartPixel) {
  const QString path = platform::FindFile(watermarkFile);
  QString error;
  const QImage picture = ReadReportPicture(path, error);
  if (picture.isNull()) {
    const QString step = Config.print_StretchWaterMark ? "PrintGraphs.Strecht_Watermark.LoadPicture\n\n"
                                                       : "PrintGraphs.NoStrecht_Watermark.LoadPicture\n\n";
    return page.failures.append(path.isEmpty() ? error : step + error);
  }
  if (Config.print_StretchWaterMark) return page.sheet.Picture(picture, box);
  const QSize seen = picture.size().boundedTo((box.size() / twipsPerChartPixel).toSize());
  page.sheet.Picture(picture.copy({{0, 0}, seen}), {box.topLeft(), QSizeF(seen) * twipsPerChartPixel});
}

void PaintChartBackground(ReportPage& page, const QRectF& box, double twipsPerChartPixel) {
  if (Config.print_bg_type == WatermarkBackground) PaintWatermark(page, box, twipsPerChartPixel);
  if (Config.print_bg_type != GradientBackground) return;
  const QColor edge = platform::Colour(Config.print_bg_col0);
  QLinearGradient gradient(box.topLeft(), box.bottomLeft());
  gradient.setStops({{0, edge}, {0.5, platform::Colour(Config.print_bg_col1)}, {1, edge}});
  page.sheet.FilledBox(box, gradient);
}

static bool UploadPicture(const QString& chosen, const QString& name, const QString& backup,
                          const QString& backupTitle) {
  if (chosen.isEmpty()) return false;
  const auto own = [](const QString& file) { return platform::FindPath(platform::DataFolder() + file); };
  QString error;
  if (!ReadReportPicture(chosen, error).isNull()) {
    const QString present = platform::FindFile(name);
    if (!present.isEmpty() && !QFile::exists(own(backup)) && !platform::CopyFile(present, own(backup), &error)) {
      ShowMessage(error, MessageIcon::Warning, backupTitle);
    }
    if (platform::CopyFile(chosen, own(name), &error)) return true;
  }
  ShowMessage(error, MessageIcon::Warning, "Logo Copying");
  return false;
}

void UploadLogo() {
  const QString chosen = AskOpenFile("Choose a logo file", "GIF Images (*.gif)|*.gif|All Files|*.*|");
  if (!UploadPicture(chosen, logoFile, "logo.bak.gif", "Logo Backup")) return;
  ShowMessage(LangText(texts::LogoInUse), MessageIcon::Information, "Logo Copying");
}

void UploadWatermark() {
  const QString chosen = AskOpenFile("Choose a Watermark file", "JPG Images (*.jpg)|*.jpg|All Files|*.*|");
  if (!UploadPicture(chosen, watermarkFile, "watermark.jpg.bak", "Watermark Backup")) return;
  ShowMessage("OK", MessageIcon::Information, "Logo Copying");
}

}  // namespace app
