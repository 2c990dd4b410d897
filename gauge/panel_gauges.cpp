/*
 * Paints three upright panel gauges: a captioned number, a thermometer and a large caption.
 * DrawFace lays out the parts and paints what stands still, and it has to run first, because the
 * areas it stores are what the other methods report and paint. TakeValues then returns the
 * rectangle that changed, empty if nothing did, and DrawValue repaints the parts that a given area
 * touches.
 */
#include "gauge/panel_gauges.h"

#include <QFontMetricsF>
#include <cmath>

#include "gauge/colour.h"

namespace gauge {

void PanelGauge::OnResize() {
  // Integer division cuts half the width down to a multiple of 20: a width of 250 gives 125, then
  // 120. Below a width of 120 the lower bound of 60 holds.
  config.fixed_height = std::max(60, width / 2 / 20 * 20);
}

// --- Number ----------------------------------------------------------------------------------------------------------

void NumberGauge::DrawFace(QPainter& painter) {
  const int bottom = std::min(config.fixed_height, height);
  const int edge = std::max(4, std::min(width / 50, bottom / 20));  // a wide, low box keeps room for its number
  DrawBevelBox(painter, *this, QRectF(1, 1, width - 2, bottom - 1), Colour(IDC_BG_CONTROL), Colour(IDC_BG_CONTROL2),
               false);

  // The number window begins at 5 * edge, so this leaves 5 pixels in all around the caption. A
  // width of 300 and a bottom of 140 give an edge of 6 and a line of 25.
  const int line = 5 * edge - 5;  // above the number
  painter.setFont(GaugeFont(*this, std::clamp(width / 14, 10, std::max(line, 10))));
  painter.setPen(ToQColor(Colour(IDC_TEXT)));
  const double spare = line - QFontMetricsF(painter.font(), painter.device()).height();
  DrawText(painter, QPointF(5, 2 + std::max(0.0, spare / 2)), Qt::AlignLeft, CaptionWithUnits(*this), width - 10);

  number.Place(*this, QRect(QPoint(edge, 5 * edge), QPoint(width - edge - 2, bottom - edge - 2)));
  number.DrawBackground(painter, *this);
}

QRect NumberGauge::TakeValues() {
  return number.TakeValue(*this, 0) ? number.Area() : QRect();
}

void NumberGauge::DrawValue(QPainter& painter, const QRect&) {
  number.Draw(painter);
}

// --- Thermometer -----------------------------------------------------------------------------------------------------

void ThermoGauge::DrawFace(QPainter& painter) {
  const int tubeWidth = std::max(13, int(width * 0.3)), windowHeight = std::max(10, int(width * 0.44));
  const uint32_t background = Colour(IDC_BG_CONTROL);
  const QColor ink = ToQColor(Colour(IDC_TEXT));
  DrawBevelBox(painter, *this, QRectF(2, 2, width - 4, height - 4), background, Colour(IDC_BG_CONTROL2), false);
  painter.setFont(GaugeFont(*this, std::max(10, windowHeight / 7)));
  painter.setPen(ink);
  DrawText(painter, QPointF(5, 4), Qt::AlignLeft, config.m_caption, width - 10);

  // The window is placed before the tube, whose height is worked out from the top of the window's
  // area.
  number.Place(*this, QRect(6, height - windowHeight - 8, width - 12, windowHeight + 2));
  number.DrawBackground(painter, *this);

  tube = QRect(width / 8 + 8, 20, tubeWidth, number.Area().top() - 8 - 20);
  DrawBevelBox(painter, *this, tube, background, Colour(IDC_SHADOW), true);

  RepairRange();
  const float range = config.m_max - config.m_min, step = isPlain ? range / 10 : ChooseScaleStep(range).step;
  // The full range takes 8 pixels less than the tube. With a height of 108 and a range of 50 the
  // scale is 2, and Y puts the maximum 6 pixels below the tube's top.
  pixelScale = std::max(tube.height() - 8, 1) / double(range);
  const int decimals = step >= 1 ? 0 : isPlain || config.m_decs < 2 ? 1 : 2;
  // A plain scale has eleven marks for ten equal steps. Otherwise the marks go on past the maximum
  // until Y reaches its upper limit, where further ones would pile up on each other.
  for (int mark = 0; mark < (isPlain ? 11 : 17); ++mark) {
    const double value = config.m_min + mark * double(step), y = Y(value);
    if (y <= tube.top() + 2 && !isPlain) break;
    painter.setPen(QPen(ToQColor(DarkenColour(background, 0x18)), 2));
    painter.drawLine(QPointF(tube.left() + 2, y), QPointF(tube.right() - 1, y));
    painter.setPen(QPen(ink, 2));
    painter.drawLine(QPointF(tube.right() + 2, y), QPointF(tube.right() + 6, y));
    const double left = tube.right() + 9;
    DrawText(painter, QPointF(left, y - 8), Qt::AlignLeft, ScaleLabel(value, decimals), width - 4 - left);
  }
}

double ThermoGauge::Y(double value) const {
  const double top = tube.top() + 2, bottom = tube.top() + tube.height() - 2;
  // In a tube less than 4 pixels high top lies below bottom, and std::clamp needs its bounds in
  // order.
  return std::clamp(bottom - (value - config.m_min) * pixelScale, std::min(top, bottom), bottom);
}

QRect ThermoGauge::TakeValues() {
  QRect changed = number.TakeValue(*this, 0) ? number.Area() : QRect();
  const double value = active ? Display(slots[0].value) : 0;
  // A value that is not finite counts as 0. The limit of 22 is the tube's top of 20 plus the 2
  // pixels that Y keeps free; as barTop starts at 0, the first call always reports the tube.
  const double top = std::max(Y(std::isfinite(value) ? value : 0), 22.0);
  if (std::abs(top - barTop) >= 0.05) {
    barTop = top;
    changed |= tube;
  }
  return changed;
}

void ThermoGauge::DrawValue(QPainter& painter, const QRect& area) {
  if (tube.intersects(area)) DrawBar(painter);
  if (number.Area().intersects(area)) number.Draw(painter);
}

// Bright at its top, in the needle's colour at the bottom, and round like the column of a thermometer.
void ThermoGauge::DrawBar(QPainter& painter) const {
  // Cutting barTop to a whole pixel takes in the row that the bar covers only in part; Coverage
  // below then gets the distance from the exact top.
  const QRect bar(QPoint(tube.left() + 3, int(barTop)), QPoint(tube.right() - 2, tube.bottom() - 1));
  const uint32_t needle = Colour(IDC_NEEDLE), bright = Colour(IDC_BRIGHT_COL);
  const float top = float(barTop), length = float(std::max(bar.bottom() + 1 - barTop, 1.0));
  const float left = float(bar.left()), width = float(bar.width());
  float row = -1;
  uint32_t colour = 0;
  PaintPixels(painter, bar, [=](float x, float y, float pixels) mutable {
    // The blend depends on the row alone, so it is worked out anew only when y changes.
    if (y != row) colour = BlendColour(bright, needle, (y - top) / length);
    row = y;
    // The column is brightest 35% of the way across. The factor below falls to about 0.88 at the
    // left edge and 0.58 at the right, which makes it look round.
    const float across = (x - left) / width - 0.35f;
    return Ink(colour, Coverage((y - top) * pixels), 1 - across * across);
  });
}

// --- Status ----------------------------------------------------------------------------------------------------------

void StatusGauge::DrawFace(QPainter& painter) {
  const QRectF box(1, 1, width - 2, std::min(config.fixed_height, height) - 1);
  const uint32_t background = Colour(IDC_BG_NUMBER);
  DrawBevelBox(painter, *this, box, background, background, false);
  painter.setFont(GaugeFont(*this, std::min(int(box.width()) / 3, int(box.height() * 0.8))));
  painter.setPen(ToQColor(Colour(IDC_TEXT)));
  DrawLarge(painter, box, Qt::AlignLeft, config.m_caption);
}

}  // namespace gauge
