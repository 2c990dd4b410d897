/*
 * Plots up to five values against value 0 and marks the newest point and the highest one. DrawFace
 * fixes the edges and scales by which Pixel places everything, so it has to run before Record.
 * Record adds line segments to a transparent image of their own and collects the touched area for
 * TakeValues; DrawValue lays that image over the face and puts the marks on top. A new size
 * discards the traces, a new face just the points that lead on from them.
 */
#include "gauge/dialix50/xy_plot_gauge.h"

#include <QFontMetrics>
#include <cmath>

#include "gauge/colour.h"
#include "gauge/scale_step.h"
#include "platform/shown_number.h"

namespace gauge {

// An empty, reversed or infinite range counts as 1, which keeps the scales from dividing by zero.
static float SpanOf(float least, float most) {
  return most > least && std::isfinite(most - least) ? most - least : 1;
}

XyPlotGauge::XyPlotGauge(ConfigT& config) : GaugeFace(config) {
  for (GaugeValueSlot& slot : slots) slot.graphColour = 0x00FF00;
  slots[1].graphColour = 0xFF0000;
}

void XyPlotGauge::SetXRange(float least, float most) {
  xMin = least;
  xMax = most;
}

QPoint XyPlotGauge::Pixel(const QPointF& value) const {
  // Keeps points at least one pixel inside the axes, also for what is no number, and bounds the
  // conversion to int. With plotBottom 500 and a scale of 10, a value 20 above the minimum lies at
  // y 300.
  const auto reach = [](double pixels) { return pixels >= 1 ? int(std::min(pixels, 30000.0)) : 1; };
  return {leftEdge + reach((value.x() - xMin) * xScale), plotBottom - reach((value.y() - config.m_min) * yScale)};
}

void XyPlotGauge::DrawFace(QPainter& painter) {
  previous = {};
  peak = {};
  dot = {};
  if (traces.isNull()) {
    const double pixels = painter.device()->devicePixelRatioF();
    traces = QImage(QSize(width, height) * pixels, QImage::Format_ARGB32_Premultiplied);
    traces.setDevicePixelRatio(pixels);
    traces.fill(Qt::transparent);
  }
  font = GaugeFont(*this, std::max(8, height / 30));
  painter.setFont(font);
  const QFontMetrics metrics(font, painter.device());
  leftEdge = metrics.horizontalAdvance(QString::number(config.m_max, 'f', 1) + ' ') + 8;
  plotBottom = height - metrics.height() - 22;
  const float ySpan = SpanOf(config.m_min, config.m_max), xSpan = SpanOf(xMin, xMax);
  yScale = plotBottom / double(ySpan);
  // The 40 pixels stay free to the right of the maximum: width 400 and leftEdge 50 leave 310
  // pixels, 6.2 for each unit of a span of 50.
  xScale = (width - leftEdge - 40) / double(xSpan);

  const QColor ink = ToQColor(Colour(IDC_TEXT));
  painter.setPen(ink);
  painter.drawPolyline(QPolygon{{leftEdge - 1, 0}, {leftEdge - 1, plotBottom}, {width, plotBottom}});
  painter.setPen(QPen(ink, 1, Qt::DotLine));
  const float yStep = ChooseScaleStep(ySpan, true).step, xStep = ChooseScaleStep(xSpan, true).step;
  for (int mark = 0; mark <= CountSteps(ySpan, yStep); ++mark) {
    // Multiplied anew for each mark, so that rounding errors do not add up along the axis.
    const double value = config.m_min + mark * double(yStep);
    const int y = Pixel({0, value}).y();
    DrawText(painter, QPointF(leftEdge - 15, std::max(y - 9, 0)), Qt::AlignRight, ScaleLabel(value), leftEdge - 15);
    if (value > 0) painter.drawLine(leftEdge, y, width - 2, y);
  }
  for (int mark = 0; mark <= CountSteps(xSpan, xStep); ++mark) {
    const double value = xMin + mark * double(xStep);
    const int x = Pixel({value, 0}).x();
    DrawText(painter, QPointF(x - 5, plotBottom + 12), Qt::AlignRight, ScaleLabel(value), xStep * xScale - 4);
    painter.drawLine(x, 0, x, plotBottom);
  }
}

void XyPlotGauge::Record() {
  // Taken before and after the points: the old marks have to be wiped and the new ones drawn.
  changed |= MarksArea();
  for (size_t i = 1; i < slots.size(); ++i) {
    const QPointF value(slots[0].value, slots[i].value);
    // The last point is taken out first, so a value without a key or a finite number leaves a gap,
    // and the trace starts afresh after it.
    const std::optional<QPoint> from = std::exchange(previous[i], std::nullopt);
    if (slots[i].key <= 0 || !std::isfinite(value.x() + value.y())) continue;
    const QPoint to = Pixel(value);
    previous[i] = to;
    // One peak for all traces, counted from the first point on, even before there is a segment. Of
    // equal heights the earlier stays.
    if (!peak || value.y() > peak->y()) peak = value;
    if (!from) continue;
    QPainter painter(&traces);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(ToQColor(slots[i].graphColour), 2, Qt::SolidLine, Qt::RoundCap));
    painter.drawLine(*from, to);
    // The margin covers the pen's width, its round ends and the smoothing.
    changed |= QRect::span(*from, to).adjusted(-3, -3, 3, 3);
    dot = to;
  }
  changed |= MarksArea();
}

// From the two pointers on the axes to the dot and the label of the peak.
QRect XyPlotGauge::MarksArea() const {
  if (!dot) return {};
  const QPoint top = Pixel(Peak());
  // Reaches 32 pixels around the peak, as the arms end at 25 and have a thick pen, and on to the
  // right edge because the label's width is not known here.
  const QRect peakMarks(QPoint(std::min(leftEdge - 14, top.x() - 32), top.y() - 32), QPoint(width, plotBottom + 32));
  return peakMarks | QRect(*dot - QPoint(10, 10), QSize(20, 20));
}

void XyPlotGauge::DrawValue(QPainter& painter, const QRect&) {
  painter.drawImage(0, 0, traces);
  if (!dot) return;
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setPen(QPen(ToQColor(slots[1].graphColour), 3));
  painter.setBrush(ToQColor(slots[1].graphColour));
  painter.drawEllipse(*dot, 6, 6);
  DrawPeak(painter);
}

void XyPlotGauge::DrawPeak(QPainter& painter) const {
  const QColor colour = ToQColor(Colour(IDC_NEEDLE));
  const QPoint at = Pixel(Peak());
  const int x = at.x(), y = at.y();
  painter.setPen(QPen(colour, 2));
  painter.setBrush(colour);
  painter.drawPolygon(QPolygon{{x, plotBottom + 2}, {x + 12, plotBottom + 12}, {x - 12, plotBottom + 12}});
  painter.drawPolygon(QPolygon{{leftEdge - 2, y}, {leftEdge - 12, y - 12}, {leftEdge - 12, y + 12}});
  // A peak at or left of the axis shows only the two pointers.
  if (Peak().x() <= xMin) return;

  painter.setPen(QPen(colour, 3));
  for (const QPoint arm : {QPoint(1, 0), QPoint(-1, 0), QPoint(0, 1), QPoint(0, -1)}) {
    painter.drawLine(at + 8 * arm, at + 25 * arm);
  }
  painter.setPen(colour);
  painter.setBrush(Qt::NoBrush);
  for (const int radius : {15, 21}) painter.drawEllipse(at, radius, radius);
  painter.setFont(font);
  DrawText(painter, QPointF(x + 25, y - 25), Qt::AlignLeft,
           platform::ShownNumber(Peak().y(), 1) + ' ' + config.m_units);
}

}  // namespace gauge
