#pragma once

#include <QAbstractScrollArea>
#include <QImage>
#include <QPageLayout>
#include <QPainter>
#include <functional>
#include <span>
#include <vector>

class QPrinter;

namespace platform {

// One page of a report. It keeps what is drawn on it and shows it alike in the preview, on the printer and in a PDF
// file, where text stays text. Lengths are twips (1440 to the inch) from the corner of the printable area; colours are
// 0x00BBGGRR. Text is measured without a device, so a line breaks at the same word everywhere.
class Sheet {
 public:
  static QPageLayout A4(QPageLayout::Orientation orientation = QPageLayout::Portrait);  // with margins of 10 mm
  explicit Sheet(const QPageLayout& paper = A4()) : paper(paper) {}

  const QPageLayout& Paper() const { return paper; }
  double ScaleWidth() const { return paper.paintRect(QPageLayout::Point).width() * 20; }
  double ScaleHeight() const { return paper.paintRect(QPageLayout::Point).height() * 20; }

  // They hold for what is drawn next.
  double currentX = 0, currentY = 0;  // the upper left corner of the next text
  QString fontName = "Arial";
  double fontSize = 9;  // points
  bool fontBold = false, fontItalic = false;
  int foreColour = 0;
  double lineWidth = 10;

  void Write(const QString& text);       // at the current place, which moves behind it
  void Print(const QString& text = {});  // the same, and then to the start of the next line
  void Text(const QRectF& box, const QString& text, int flags = Qt::AlignLeft);  // alignment, Qt::TextWordWrap; clipped
  double TextWidth(const QString& text) const;
  double TextHeight(const QString& text = {}) const;  // of all its lines
  void Line(double x1, double y1, double x2, double y2);
  void Box(const QRectF& box);
  void FilledBox(const QRectF& box, const QBrush& fill);
  void Picture(const QImage& picture, const QRectF& box);
  // For whatever the above lacks: `draw` paints an area of `size` that is scaled into the box. It runs at every
  // showing, so it owns what it needs; its fonts have their size in pixels.
  void Drawing(const QRectF& box, const QSizeF& size, std::function<void(QPainter&)> draw);
  void Clear();  // keeps paper, font and colour

  const QStringList& Texts() const { return texts; }             // all that was written, in order
  void Paint(QPainter& painter, const QRectF& area) const;       // the printable area, scaled into `area`
  void PaintPaper(QPainter& painter, const QRectF& area) const;  // the white paper with its margins
  QImage Image(double dotsPerInch = 192) const;                  // of the paper

 private:
  QFont Font() const;

  QPageLayout paper;
  std::vector<std::function<void(QPainter&)>> steps;
  QStringList texts;
};

// Each sheet is a page. False, with the reason, when not all of it went out; a file that was there is then unchanged.
// Make the sheets for a printer with its pageLayout(); others are scaled to fit.
bool PrintSheets(QPrinter& printer, std::span<const Sheet> sheets, QString* error = nullptr);
bool SaveSheetsAsPdf(const QString& path, std::span<const Sheet> sheets, QString* error = nullptr);

// Shows a sheet, sharp at every zoom. It scrolls by its bars and keys, and by dragging.
class SheetView : public QAbstractScrollArea {
 public:
  explicit SheetView(QWidget* parent = nullptr);

  void Show(const Sheet& sheet);
  const Sheet& Shown() const { return sheet; }
  double Zoom() const;     // 1 is 96 pixels to the inch
  void Zoom(double zoom);  // around the middle of the view; 0, as at first, fits the whole sheet at every size

 protected:
  void paintEvent(QPaintEvent* event) override;
  void resizeEvent(QResizeEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override;
  QSize sizeHint() const override { return {800, 580}; }

 private:
  void PutScrollBars();

  Sheet sheet;
  double zoom = 0;
  QPoint grabbed;
};

}  // namespace platform
