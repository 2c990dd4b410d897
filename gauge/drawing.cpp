/*
 * Holds the drawing tools that gauge faces share: fonts, bevelled boxes, text fitted to its room
 * and the window with the number. The text functions take the painter's current font as the
 * largest size and shrink from there. A NumberWindow is placed first, which fixes its font; then
 * TakeValue turns a slot into text and colours and tells whether they differ from before, and Draw
 * paints what it kept.
 */
#include "gauge/drawing.h"

#include <QFontMetricsF>
#include <QPainterPath>
#include <cmath>

#include "gauge/colour.h"
#include "platform/shown_number.h"

namespace gauge {

QFont GaugeFont(const GaugeFace& face, int height) {
  QFont font(face.config.m_fontname.isEmpty() ? QStringLiteral("Arial") : face.config.m_fontname);
  // Qt takes no pixel size below 1, and a very small gauge may ask for 0.
  font.setPixelSize(std::max(height, 1));
  font.setWeight(QFont::Bold);
  return font;
}

QString CaptionWithUnits(const GaugeFace& face) {
  const ConfigT& config = face.config;
  return config.m_units.isEmpty() ? config.m_caption : config.m_caption + " (" + config.m_units + ")";
}

// Half the edge of a box: from the lower left over the upper left to the upper right corner.
static QPainterPath UpperEdge(const QRectF& box, double corner) {
  const QSizeF size(2 * corner, 2 * corner);
  const QRectF lowerLeft(box.bottomLeft() - QPointF(0, size.height()), size), upperLeft(box.topLeft(), size),
      upperRight(box.topRight() - QPointF(size.width(), 0), size);
  QPainterPath edge;
  // Qt counts angles counterclockwise from the right, so 225 degrees is the middle of the lower
  // left corner and a negative sweep runs clockwise. Starting and ending halfway round a corner
  // lets the turned copy join without a gap.
  edge.arcMoveTo(lowerLeft, 225);
  edge.arcTo(lowerLeft, 225, -45);
  edge.arcTo(upperLeft, 180, -90);
  edge.arcTo(upperRight, 90, -45);
  return edge;
}

void DrawBevelBox(QPainter& painter, const GaugeFace& face, const QRectF& box, uint32_t a, uint32_t b, bool sunken) {
  if (box.width() <= 4 || box.height() <= 4) return;
  constexpr double kCorner = 3;
  const QRectF middle = box.adjusted(1, 1, -1, -1);
  QLinearGradient fill(box.topLeft(), box.bottomLeft());
  fill.setColorAt(0, ToQColor(b));
  fill.setColorAt(1, ToQColor(a));
  painter.setPen(Qt::NoPen);
  painter.setBrush(fill);
  painter.drawRoundedRect(middle, kCorner, kCorner);

  const QPainterPath edge = UpperEdge(middle, kCorner);
  // Maps x to twice the centre less x, and y likewise: around 50, 20 the point 10, 5 goes to 90,
  // 35. The upper edge thus becomes the lower one.
  const QTransform halfTurn(-1, 0, 0, -1, 2 * middle.center().x(), 2 * middle.center().y());
  const auto draw = [&](const QPainterPath& path, int id) {
    QColor colour = ToQColor(face.Colour(id));
    colour.setAlphaF(0.6f);
    painter.setPen(QPen(colour, 2, Qt::SolidLine, Qt::FlatCap));
    painter.drawPath(path);
  };
  painter.setBrush(Qt::NoBrush);
  // Light falls from the upper left: a sunken box is dark there and bright at the lower right, a
  // raised one the reverse.
  draw(edge, sunken ? IDC_SHADOW : IDC_BRIGHT_COL);
  draw(halfTurn.map(edge), sunken ? IDC_BRIGHT_COL : IDC_SHADOW);
}

static QFont Smaller(QFont font, double factor) {
  // Cutting the fraction rounds towards the smaller font, so the text does not outgrow its room by
  // rounding.
  font.setPixelSize(std::max(1, int(font.pixelSize() * factor)));
  return font;
}

// The point is the top of the line, at its left end, right end or middle depending on side. A room
// of 0 or less sets no limit. Text that is too wide shrinks to 8 pixels at the least and is then
// shortened: at 20 pixels, 200 wide in a room of 50, the factor is 0.4 and not 0.25, and the rest
// is elided. The painter gets its font back.
void DrawText(QPainter& painter, const QPointF& top, Qt::Alignment side, QString text, double room) {
  const QFont font = painter.font();
  QFontMetricsF metrics(font, painter.device());
  double width = metrics.horizontalAdvance(text);
  const double ascent = metrics.ascent();
  if (room > 0 && width > room) {
    painter.setFont(Smaller(font, std::max(room / width, 8.0 / font.pixelSize())));
    metrics = QFontMetricsF(painter.font(), painter.device());
    text = metrics.elidedText(text, Qt::ElideMiddle, room);  // a caption ends in its number and its units
    width = metrics.horizontalAdvance(text);
  }
  const double left = side == Qt::AlignLeft ? 0 : side == Qt::AlignRight ? width : width / 2;
  painter.drawText(top + QPointF(-left, ascent), text);
  painter.setFont(font);
}

void DrawLarge(QPainter& painter, const QRectF& box, Qt::Alignment side, const QString& text, bool hasHalo) {
  // The largest font stands 2 pixels below the top; a smaller one is centred on the same line.
  const QFont largest = painter.font();
  QFontMetricsF metrics(largest, painter.device());
  // Scales the metrics of the painter's font to one of 80% of the box height: a height of 50 and a
  // font of 20 pixels give 40 / 20 = 2.
  const double fullSize = std::trunc(box.height() * 0.8) / largest.pixelSize();
  const double middle = box.top() + 2 + (metrics.ascent() - metrics.capHeight() / 2) * fullSize;
  const double margin = std::min(4.0, box.height() / 10), room = box.width() - 2 * margin;
  // A number that lost its first digit would be a wrong one.
  if (metrics.horizontalAdvance(text) > room) {
    // Shrinks without a lower limit of legibility and without eliding. The smaller font stays in
    // the painter afterwards.
    painter.setFont(Smaller(largest, room / metrics.horizontalAdvance(text)));
    metrics = QFontMetricsF(painter.font(), painter.device());
  }
  const double free = room - metrics.horizontalAdvance(text);
  const double left = side == Qt::AlignLeft ? 0 : side == Qt::AlignRight ? free : free / 2;
  const QPointF start(box.left() + margin + left, middle + metrics.capHeight() / 2);
  if (hasHalo) {
    // The white outline goes first and the text over it, so only its outer half remains visible:
    // 2.5 of 5 pixels at a font of 40.
    QPainterPath outline;
    outline.addText(start, painter.font(), text);
    const double width = std::max(2.0, painter.font().pixelSize() / 8.0);
    painter.strokePath(outline, QPen(Qt::white, width, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
  }
  painter.drawText(start, text);
}

void NumberWindow::Place(const GaugeFace& face, const QRect& place) {
  area = place;
  // A third of the width or 80% of the height, whichever is less: 90 by 50 gives 30 pixels.
  font = GaugeFont(face, std::min(area.width() / 3, int(area.height() * 0.8)));
  isCentred = face.mask & GMASK_SHORT_NEEDLE;
  // Read here and not in Draw, so a change of the warning shows in the halo after the next Place.
  hasHalo = face.warning == W_LOW;  // black on blue
}

void NumberWindow::DrawBackground(QPainter& painter, const GaugeFace& face) const {
  const uint32_t colour = face.Colour(IDC_BG_NUMBER);
  DrawBevelBox(painter, face, QRectF(area).adjusted(-1, -1, 1, 1), colour, colour, true);
}

// Compares what would be seen and not the number, so a change too small to alter the text needs no
// repaint. An inactive face or a value that is not finite shows a grey dash, also in place of a
// peak. An invalid caret colour means that there is no caret.
bool NumberWindow::TakeValue(const GaugeFace& face, int slot) {
  const GaugeValueSlot& value = face.slots[slot];
  const double number = face.Display(value.showPeak ? value.peak : value.shownValue, slot);
  const bool hasNumber = face.active && std::isfinite(number);
  QString newText = hasNumber ? platform::ShownNumber(number, face.config.m_decs) : QStringLiteral("-");
  QColor newColour = ToQColor(face.warning == W_NONE ? face.Colour(IDC_NUMBER) : 0x000000);
  QColor newCaret;
  if (!hasNumber) {
    newColour = ToQColor(0x606060);
  } else if (value.showPeak) {
    newColour = newCaret = ToQColor(face.Colour(IDC_HIGHLIGHT));
  }
  if (text == newText && colour == newColour && caret == newCaret) return false;
  text = newText;
  colour = newColour;
  caret = newCaret;
  return true;
}

void NumberWindow::Draw(QPainter& painter) const {
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setFont(font);
  painter.setPen(colour);
  DrawLarge(painter, area, isCentred ? Qt::AlignHCenter : Qt::AlignRight, text, hasHalo && !caret.isValid());

  if (!caret.isValid()) return;
  const double pen = std::max(font.pixelSize() / 30, 2), middle = area.top() + area.height() / 2.0;
  const double side = area.height() / 7.0, left = area.left() + pen;
  painter.setPen(QPen(caret, pen, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
  painter.setBrush(Qt::NoBrush);
  // A hat pointing up, as y grows downwards: an area 70 high has a side of 10, so it is 20 wide
  // and 20 high.
  const QPointF points[] = {{left, middle + side}, {left + side, middle - side}, {left + 2 * side, middle + side}};
  painter.drawPolyline(points, 3);
}

}  // namespace gauge
