#include <QPainter>
#include <algorithm>

#include "engine/chart/chart_view.h"
#include "engine/chart/colours.h"
#include "engine/chart/label_places.h"
#include "engine/data/channel_series.h"
#include "engine/data/dyno_test.h"
#include "engine/engine.h"
#include "platform/shown_number.h"
#include "shared/channel_keys.h"
#include "shared/test_fields.h"

namespace engine {

using namespace shared;

bool ChartView::HasPeakMark(const Curve& curve) const {
  const bool wanted = options.peakValues == 2 || (options.peakValues == 1 && curve.channel.key == SelectedKey()) ||
                      curve.test.header.pos_view >= 0;
  const int32_t position = curve.channel.positionOfMaximum, end = curve.test.header.pos_negative;
  const bool hidden = options.hideNegative && end > 0 && position > end;
  return wanted && position >= samplesBeforeStart && !hidden && curve.channel.HasValue(position);
}

// A test that shows one point instead of its peaks gives the axis the point's value and its own gear ratio.
void ChartView::TakeViewedPositions() {
  for (const DrawnTest& drawn : TestsInOrder()) {
    for (const Curve& curve : CurvesInOrder(drawn)) {
      const int32_t position = curve.test.header.pos_view;
      if (position <= 0 || options.graphMode == GM_MODE_TIME || options.graphMode > GM_MODE_RPM) break;
      if (!HasPeakMark(curve)) continue;
      ChannelSeries& x = *XChannel(curve.test);
      if (x.maximum < x.drawDot) {
        x.SetMaximum(x.drawDot, position);
        if (ChannelSeries* shown = bound->ChannelOf(x.key)) shown->SetMaximum(x.drawDot, position);
      }
      curve.test.xRatio = curve.test.header.ratio_;
      break;
    }
  }
}

std::vector<ChartView::PeakMark> ChartView::PlacePeaks() {
  std::vector<PeakMark> marks;
  std::vector<PointLabel> labels;
  const QFontMetricsF metrics(GridFont());
  const double factor = PixelFactor();
  const std::vector<DrawnTest> tests = TestsInOrder();
  for (auto drawn = tests.rbegin(); drawn != tests.rend(); ++drawn) {  // what lies on top chooses its place first
    const std::vector<Curve> curves = CurvesInOrder(*drawn);
    for (auto curve = curves.rbegin(); curve != curves.rend(); ++curve) {
      const ChannelSeries& channel = curve->channel;
      const ChannelSeries* scale = HasPeakMark(*curve) ? UseScaleOf(channel.key) : nullptr;
      if (!scale || channel.size < 1) continue;
      const TestDataT& header = curve->test.header;
      const PixelsOf xPixels = XPixels(*curve);
      const int32_t at = std::clamp(channel.positionOfMaximum - TimeOffset(channel.key), 0, channel.size - 1);
      if (xPixels.samples && at >= curve->x->size) continue;  // the X axis has no value there
      double x = xPixels(at);
      float y = channel.GraphValue(channel.maximum);
      if (header.pos_view > 0) {
        if (options.graphMode == GM_MODE_TIME) {
          x = xMap.Exact(static_cast<float>(header.pos_view - header.precount) / KnownFrequency(header.freq0));
        } else if (options.graphMode <= GM_MODE_RPM) {
          x = xMap.Exact(curve->x->drawDot * header.ratio_);
        }
        y = channel.GraphValue(channel.drawDot);
      }
      const QPointF point(x, yMap.Exact(y - scale->ScaleBottom()));
      if (!(point.x() >= plotLeft && point.x() <= plotLeft + plotWidth && point.y() >= 0 && point.y() <= PlotFloor()))
        continue;
      const double radius = std::max(curve->penWidth * 1.5, 2.5) * factor;
      const QString text = platform::ShownNumber(y, channel.decimals);
      const QSizeF size(metrics.horizontalAdvance(text) + 4 * factor, metrics.capHeight() + 4 * factor);
      labels.push_back({point, {point - QPointF(size.width() / 2, radius + factor + size.height()), size}});
      marks.push_back({point, radius, curve->colour, text, {}});
    }
  }

  // The labels leave the X axis and its numbers free, unless a point lies below it.
  const bool above = std::ranges::all_of(marks, [this](const PeakMark& mark) { return mark.point.y() <= AxisLine(); });
  const std::vector<QRectF> places = PlaceLabels(labels, QRectF(plotLeft, 0, plotWidth, above ? AxisLine() : height));
  for (size_t i = 0; i < marks.size(); ++i) marks[i].label = places[i];
  return marks;
}

void ChartView::DrawPeaks(QPainter& painter) {
  const std::vector<PeakMark> marks = PlacePeaks();
  const double factor = PixelFactor();
  painter.save();
  painter.setRenderHints(QPainter::Antialiasing | QPainter::TextAntialiasing);
  painter.setFont(GridFont());
  for (const PeakMark& mark : marks) {
    if (mark.label.left() <= mark.point.x() && mark.label.right() >= mark.point.x()) continue;
    const double end = mark.label.left() > mark.point.x() ? mark.label.left() : mark.label.right();
    painter.setPen(QPen(ToColor(mark.colour), factor / 2));
    painter.drawLine(mark.point, QPointF(end, mark.label.center().y()));
  }
  for (auto mark = marks.rbegin(); mark != marks.rend(); ++mark) {
    painter.setPen(QPen(ToColor(options.background), factor));
    painter.setBrush(ToColor(mark->colour));
    painter.drawEllipse(mark->point, mark->radius, mark->radius);
    // The text stands on a ground of its own, so that curves do not run through it.
    QColor ground = ToColor(options.background);
    ground.setAlpha(200);
    painter.fillRect(mark->label, ground);
    painter.setPen(ToColor(ReadableColour(mark->colour, options.background)));
    painter.drawText(QPointF(mark->label.left() + 2 * factor, mark->label.bottom() - 2 * factor), mark->text);
  }
  painter.restore();
}

void ChartView::DrawReferenceLine(QPainter& painter, const Curve& curve) {
  const ChannelSeries* live = engine.Live().ChannelOf(curve.channel.key);
  if (live) curve.channel.referenceLine = live->referenceLine;
  const ChannelSeries* scale = curve.channel.referenceLine != 0 ? UseScaleOf(curve.channel.key) : nullptr;
  if (!scale) return;
  const int y = yMap.ToPixel(curve.channel.referenceLine - scale->ScaleBottom());
  painter.save();
  painter.setRenderHint(QPainter::Antialiasing, false);
  painter.setPen(QPen(ToColor(CurveColour(*scale, curve.number)), PenWidth(false) * PixelFactor(), Qt::DashLine));
  painter.drawLine(plotLeft, y, plotRight, y);
  painter.restore();
}

// The knots of a smoothed power curve, numbered.
void ChartView::DrawLossesDots(QPainter& painter, const Curve& curve) {
  const DynoTest& test = curve.test;
  const bool smoothed = std::ranges::any_of(test.knotSpeed, [](float speed) { return speed != 0; });
  if (curve.channel.key != CH_POWER || !options.lossesDots || options.graphMode < GM_MODE_SPEED || !smoothed) return;
  const ChannelSeries* scale = UseScaleOf(CH_POWER);
  if (!scale) return;
  const double factor = PixelFactor();
  painter.save();
  painter.setPen(ToColor(ReadableColour(curve.colour, options.background)));
  painter.setBrush(ToColor(curve.colour));
  for (size_t i = 0; i < test.knotSpeed.size(); ++i) {
    const QPointF point(xMap.Exact(test.knotSpeed[i] * test.xRatio),
                        yMap.Exact(curve.channel.GraphValue(test.knotPower[i]) - scale->ScaleBottom()));
    painter.drawEllipse(point, 2 * factor, 2 * factor);
    painter.drawText(point + QPointF(2 * factor, 4 * factor + painter.fontMetrics().ascent()), QString::number(i));
  }
  painter.restore();
}

// The average power over a range of engine speeds or of time: a band between the marks of both ends.
void ChartView::DrawAverages(QPainter& painter, const DrawnTest& drawn, int32_t start) {
  DynoTest& test = *engine.Test(drawn.number);
  TestDataT& header = test.header;
  const bool overTime = options.averageMode == 2;
  if (engine.stored.empty() || (!overTime && options.averageMode != 1)) return;
  const float from = overTime ? options.averageTimeStart : options.averageRpmStart;
  const float to = overTime ? options.averageTimeEnd : options.averageRpmEnd;
  const RangeEnds ends = test.RangeAverages(options.averageMode, from, to, start);

  ChannelSeries* power = test.ChannelOf(CH_POWER);
  ChannelSeries* enginePower = test.ChannelOf(CH_ENGINE_HP);
  if (!power || !test.ChannelOf(CH_TORQUE)) return;
  if (!header.visible || !(power->visible || (enginePower && enginePower->visible))) return;
  const bool ofEngine = SelectedKey() == CH_ENGINE_HP && enginePower;
  const ChannelSeries& channel = ofEngine ? *enginePower : *power;
  ChannelSeries* scale = UseScaleOf(channel.key);
  if (!scale) return;
  if (test.EffectiveRatio() == 0) header.ratio_ = 1;

  const uint32_t colour = CurveColour(channel, drawn.number);
  const int factor = PixelFactor(), zero = AxisLine();
  const float average = ofEngine ? header.AverageEHP : header.AverageWHP;  // 0 where nobody knows it
  const int y = yMap.ToPixel(average * channel.graphScale - scale->ScaleBottom());
  painter.save();
  painter.setRenderHint(QPainter::Antialiasing, false);
  painter.setPen(QPen(ToColor(ReadableColour(colour, options.background)), factor, Qt::DotLine, Qt::FlatCap));
  const int textTop = topMargin - 5 * factor;
  const auto mark = [&](float value, float reached, const char* text) {
    if (value == 0) return 0;
    const bool isAxisValue = options.graphMode == (overTime ? GM_MODE_TIME : GM_MODE_RPM);
    float x = isAxisValue ? value : reached;
    if (options.graphMode == GM_MODE_SPEED) x = (overTime ? reached : value) / test.EffectiveRatio() * test.xRatio;
    const int pixel = options.graphMode > GM_MODE_RPM ? 0 : xMap.ToPixel(x);
    if (pixel <= plotLeft || pixel >= plotRight) return pixel;
    painter.drawLine(pixel, topMargin, pixel, zero);
    if (drawn.selected) {
      const QString label = QString::fromLatin1((overTime ? "time " : "rpm ") + QByteArray(text));
      const double width = painter.fontMetrics().horizontalAdvance(label);
      const double left = value == from ? pixel - width - 3 * factor : pixel + 3 * factor;
      painter.drawText(
          QPointF(std::clamp(left, plotLeft + 2.0, plotRight - width), textTop + painter.fontMetrics().ascent()),
          label);
    }
    return pixel;
  };
  const int left = mark(from, ends.first, "start"), right = mark(to, ends.last, "end");
  for (const int line : {y, y + 1})
    if (average != 0) painter.drawLine(left, line, right, line);
  painter.restore();
}

}  // namespace engine
