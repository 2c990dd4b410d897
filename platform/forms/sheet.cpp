/*
 * Records what is drawn on a page as a list of closures and plays them back in order through
 * whatever painter it is given. Paint maps the twips onto an area, PaintPaper sets that within
 * white paper, Image and SheetView show the result, and PaintSheets sends pages to a printer or a
 * PDF. Write and TextWidth cut text with the same helpers, so a measured width is the width drawn.
 * In the view, a new sheet, zoom or size goes through PutScrollBars, which also asks for the
 * repaint.
 */
#include "platform/forms/sheet.h"

#include <QBuffer>
#include <QLibrary>
#include <QMouseEvent>
#include <QPdfWriter>
#include <QPrinter>
#include <QScrollBar>
#include <cmath>

#include "platform/files.h"
#include "platform/forms/colours.h"

namespace platform {

QPageLayout Sheet::A4(QPageLayout::Orientation orientation) {
  return {QPageSize(QPageSize::A4), orientation, {10, 10, 10, 10}, QPageLayout::Millimeter};
}

// One twip is one of its pixels, so no device rounds its widths.
QFont Sheet::Font() const {
  QFont font(fontName);
  // A point is 20 twips, so 9 points become 180 pixels. Qt refuses a pixel size of 0, hence the
  // lower limit.
  font.setPixelSize(std::max(1, qRound(fontSize * 20)));
  font.setBold(fontBold);
  font.setItalic(fontItalic);
  font.setHintingPreference(QFont::PreferNoHinting);
  return font;
}

// The pair "\r\n" goes first, or it would count as two breaks. An empty text gives one empty line,
// so TextHeight() without a text is the height of one line.
static QStringList SheetLines(const QString& text) {
  return QString(text).replace("\r\n", "\n").replace('\r', '\n').split('\n');
}

// A device has tabs of its own width: here each leads to the next of these places, in twips from the start of a line.
static constexpr double tabStop = 80;

// The parts of a line between its tabs, each with where it begins; the last one is where the line ends.
static std::vector<std::pair<double, QString>> PartsBetweenTabs(const QString& line, const QFont& font) {
  const QFontMetricsF metrics(font);
  std::vector<std::pair<double, QString>> parts;
  double x = 0;
  for (const QString& part : line.split('\t')) {
    // A tab moves on even from a tab place: a part that ends at 100 is followed at 160, and so is
    // one that ends at 80.
    if (!parts.empty()) x = (std::floor(x / tabStop) + 1) * tabStop;
    parts.emplace_back(x, part);
    x += metrics.horizontalAdvance(part);
  }
  parts.emplace_back(x, QString());
  return parts;
}

double Sheet::TextWidth(const QString& text) const {
  double width = 0;
  for (const QString& line : SheetLines(text)) width = std::max(width, PartsBetweenTabs(line, Font()).back().first);
  return width;
}

double Sheet::TextHeight(const QString& text) const {
  return QFontMetricsF(Font()).lineSpacing() * double(SheetLines(text).size());
}

void Sheet::Write(const QString& text) {
  const QStringList lines = SheetLines(text);
  for (int i = 0; i < lines.size(); ++i) {
    // Print() comes back here with an empty text, which has no second line, so this goes one level
    // deep. Lines after the first start at 0, not below the start of the first.
    if (i > 0) Print();
    if (lines[i].isEmpty()) continue;
    // currentY is the top of the text, but drawText wants its baseline.
    const QPointF at(currentX, currentY + QFontMetricsF(Font()).ascent());
    const auto parts = PartsBetweenTabs(lines[i], Font());
    // Steps hold copies and never `this`: later changes of font or colour leave them alone, and a
    // copied sheet can outlive its source.
    steps.push_back([at, parts, font = Font(), colour = Colour(foreColour)](QPainter& painter) {
      painter.setFont(font);
      painter.setPen(colour);
      for (const auto& [x, part] : parts) painter.drawText(at + QPointF(x, 0), part);
    });
    texts << lines[i];
    currentX += parts.back().first;
  }
}

void Sheet::Print(const QString& text) {
  Write(text);
  currentX = 0;
  // Write has already moved down for the breaks within the text, so only its last line is added.
  currentY += TextHeight();
}

void Sheet::Text(const QRectF& box, const QString& text, int flags) {
  steps.push_back(
      [box, flags, lines = SheetLines(text).join('\n'), font = Font(), colour = Colour(foreColour)](QPainter& painter) {
        painter.setFont(font);
        painter.setPen(colour);
        painter.drawText(box, flags, lines);
      });
  texts << text;
}

void Sheet::Line(double x1, double y1, double x2, double y2) {
  // The pen is scaled along with the page, so its width is in twips: 10 are half a point.
  steps.push_back([line = QLineF(x1, y1, x2, y2), pen = QPen(Colour(foreColour), lineWidth)](QPainter& painter) {
    painter.setPen(pen);
    painter.drawLine(line);
  });
}

void Sheet::Box(const QRectF& box) {
  steps.push_back([box, pen = QPen(Colour(foreColour), lineWidth)](QPainter& painter) {
    painter.setPen(pen);
    painter.drawRect(box);
  });
}

void Sheet::FilledBox(const QRectF& box, const QBrush& fill) {
  steps.push_back([box, fill](QPainter& painter) { painter.fillRect(box, fill); });
}

void Sheet::Picture(const QImage& picture, const QRectF& box) {
  steps.push_back([box, picture](QPainter& painter) { painter.drawImage(box, picture); });
}

// Afterwards the area from (0, 0) to `size` covers the box. The shift comes first, or it would be
// scaled too. The painter stays changed, so callers save and restore it.
static void ScaleInto(QPainter& painter, const QRectF& box, const QSizeF& size) {
  painter.translate(box.topLeft());
  painter.scale(box.width() / size.width(), box.height() / size.height());
}

void Sheet::Drawing(const QRectF& box, const QSizeF& size, std::function<void(QPainter&)> draw) {
  // ScaleInto divides by this size.
  if (size.isEmpty()) return;
  steps.push_back([box, size, draw = std::move(draw)](QPainter& painter) {
    // All steps share one painter, so whatever `draw` changes in it must not reach the next step.
    painter.save();
    ScaleInto(painter, box, size);
    draw(painter);
    painter.restore();
  });
}

void Sheet::Clear() {
  steps.clear();
  texts.clear();
  currentX = currentY = 0;
}

void Sheet::Paint(QPainter& painter, const QRectF& area) const {
  painter.save();
  painter.setRenderHints(QPainter::Antialiasing | QPainter::TextAntialiasing | QPainter::SmoothPixmapTransform);
  // Box relies on this: drawRect fills with the painter's brush, and boxes are to be outlines.
  painter.setBrush(Qt::NoBrush);
  ScaleInto(painter, area, {ScaleWidth(), ScaleHeight()});
  for (const auto& step : steps) step(painter);
  painter.restore();
}

void Sheet::PaintPaper(QPainter& painter, const QRectF& area) const {
  painter.save();
  painter.fillRect(area, Qt::white);
  painter.setClipRect(area);
  // From here on the unit is the point, counted from the corner of the paper, which is why Paint
  // gets the printable area in points. The clip is set before, in the caller's units.
  ScaleInto(painter, area, paper.fullRect(QPageLayout::Point).size());
  Paint(painter, paper.paintRect(QPageLayout::Point));
  painter.restore();
}

QImage Sheet::Image(double dotsPerInch) const {
  // A paper of 595 x 842 points at 192 dots becomes 1587 x 2245 pixels. They start out undefined,
  // but PaintPaper fills them all with white.
  QImage image((paper.fullRect(QPageLayout::Point).size() * dotsPerInch / 72).toSize(), QImage::Format_RGB32);
  QPainter painter(&image);
  PaintPaper(painter, image.rect());
  return image;
}

static bool PaintSheets(QPagedPaintDevice& device, std::span<const Sheet> sheets) {
  QPainter painter;
  for (const Sheet& sheet : sheets) {
    // A new orientation holds from the next page on, so it is set before begin or newPage opens
    // that page.
    device.setPageOrientation(sheet.Paper().orientation());
    if (!(painter.isActive() ? device.newPage() : painter.begin(&device))) return false;
    // The sheet keeps its proportions: 10000 x 14000 twips in a room of 5000 x 8000 pixels become
    // 5000 x 7000, from the upper left.
    const QSizeF room = device.pageLayout().paintRectPixels(device.logicalDpiX()).size();
    sheet.Paint(painter, {{0, 0}, QSizeF(sheet.ScaleWidth(), sheet.ScaleHeight()).scaled(room, Qt::KeepAspectRatio)});
  }
  // Without sheets the painter never began, and that counts as failure.
  return painter.isActive() && painter.end();
}

// Qt does not tell that a print queue refuses a job; the library through which it prints knows, for this thread.
static QString QueueRefusal() {
  // Where the library or a function in it is not found, resolve gives null and the answer is
  // empty, which PrintSheets takes as no refusal.
  QLibrary cups("cups", 2);
  const auto status = reinterpret_cast<int (*)()>(cups.resolve("cupsLastError"));
  const auto text = reinterpret_cast<const char* (*)()>(cups.resolve("cupsLastErrorString"));
  constexpr int firstFailure = 0x100;
  return status && text && status() >= firstFailure ? QString::fromUtf8(text()) : QString();
}

bool PrintSheets(QPrinter& printer, std::span<const Sheet> sheets, QString* error) {
  if (printer.outputFormat() == QPrinter::PdfFormat && !printer.outputFileName().isEmpty()) {
    return SaveSheetsAsPdf(printer.outputFileName(), sheets, error);  // the printer would not notice a full disk
  }
  const bool isPainted = PaintSheets(printer, sheets) && printer.printerState() != QPrinter::Error;
  // Asked only after PaintSheets has ended the painter, since that is what hands the job over.
  const QString refusal = isPainted ? QueueRefusal() : "The printer did not take the pages";
  if (error) *error = refusal;
  return refusal.isEmpty();
}

bool SaveSheetsAsPdf(const QString& path, std::span<const Sheet> sheets, QString* error) {
  // The PDF is finished in memory before WriteFile is called, so failed painting never touches the
  // file.
  QBuffer pdf;
  pdf.open(QIODevice::WriteOnly);
  QPdfWriter writer(&pdf);
  // Later pages change only the orientation; a sheet on another paper size is scaled to fit the
  // first one's.
  if (!sheets.empty()) writer.setPageLayout(sheets.front().Paper());
  if (PaintSheets(writer, sheets)) return WriteFile(path, pdf.data(), error);
  if (error) *error = "There is no page to save";
  return false;
}

static constexpr int sheetBorder = 12;  // pixels around the paper

static QSizeF PaperPixels(const Sheet& sheet) {
  return sheet.Paper().fullRect(QPageLayout::Point).size() * 96 / 72;
}

SheetView::SheetView(QWidget* parent) : QAbstractScrollArea(parent) {
  viewport()->setCursor(Qt::OpenHandCursor);
}

void SheetView::Show(const Sheet& shown) {
  sheet = shown;
  PutScrollBars();
}

double SheetView::Zoom() const {
  if (zoom > 0) return zoom;
  // maximumViewportSize leaves the scroll bars out, so the fit does not depend on whether they
  // show. A view of 800 x 580 leaves 776 x 556; for a paper of 793 x 1123 the height decides,
  // giving about 0.495.
  const QSizeF paper = PaperPixels(sheet), room = maximumViewportSize() - QSize(2, 2) * sheetBorder;
  return std::max(0.01, std::min(room.width() / paper.width(), room.height() / paper.height()));
}

void SheetView::Zoom(double value) {
  const auto middle = [](const QScrollBar* bar) {
    return (bar->value() + bar->pageStep() / 2.0) / std::max(1, bar->maximum() + bar->pageStep());
  };
  // Where the middle of the view lies, as a share of the whole length, read before PutScrollBars
  // changes the ranges. Value 100, page 400 and maximum 600 give 300 / 1000 = 0.3; if the length
  // becomes 2000, the new value is 600 - 200 = 400.
  const double x = middle(horizontalScrollBar()), y = middle(verticalScrollBar());
  zoom = std::clamp(value, 0.0, 20.0);
  PutScrollBars();
  for (const auto& [bar, share] : {std::pair(horizontalScrollBar(), x), std::pair(verticalScrollBar(), y)}) {
    bar->setValue(qRound(share * (bar->maximum() + bar->pageStep()) - bar->pageStep() / 2.0));
  }
}

void SheetView::PutScrollBars() {
  const QSize whole = (PaperPixels(sheet) * Zoom()).toSize() + QSize(2, 2) * sheetBorder;
  const auto put = [this](QScrollBar* bar, int length, int room) {
    // A fitted sheet needs no scrolling. A bar that comes or goes resizes the viewport, and
    // resizeEvent then calls this again with the new room.
    bar->setRange(0, zoom > 0 ? std::max(0, length - room) : 0);
    bar->setPageStep(room);
    bar->setSingleStep(40);
  };
  put(horizontalScrollBar(), whole.width(), viewport()->width());
  put(verticalScrollBar(), whole.height(), viewport()->height());
  viewport()->update();
}

void SheetView::resizeEvent(QResizeEvent*) {
  PutScrollBars();
}

void SheetView::paintEvent(QPaintEvent*) {
  QPainter painter(viewport());
  painter.fillRect(viewport()->rect(), palette().color(QPalette::Mid));
  const QSizeF size = PaperPixels(sheet) * Zoom(), spare = (QSizeF(viewport()->size()) - size) / 2;
  // A paper smaller than the view is centred. In a view 800 wide, one of 1000 starts at 12 and
  // scrolls by up to 224, which leaves 12 at its right edge as well.
  const QPointF corner(std::max<int>(spare.width(), sheetBorder) - horizontalScrollBar()->value(),
                       std::max<int>(spare.height(), sheetBorder) - verticalScrollBar()->value());
  sheet.PaintPaper(painter, {corner, size});
}

void SheetView::mousePressEvent(QMouseEvent* event) {
  // The point grabbed, counted from the start of the scrolled area. Pressing at 300 with the bar
  // at 50 keeps 350; dragging to 280 sets the bar to 70, so the point stays under the cursor.
  grabbed = event->pos() + QPoint(horizontalScrollBar()->value(), verticalScrollBar()->value());
}

void SheetView::mouseMoveEvent(QMouseEvent* event) {
  if (event->buttons() != Qt::LeftButton) return;
  horizontalScrollBar()->setValue(grabbed.x() - event->pos().x());
  verticalScrollBar()->setValue(grabbed.y() - event->pos().y());
}

}  // namespace platform
