/*
 * Draws curves with their axes, marks and legend, and lets the user drag dots. Measure works out
 * scales and margins from the curves, the axes and a size. Its result is not stored: drawing,
 * pointing and the public conversions each ask for it, and so agree on where a value lies. The
 * mouse handlers take a drag from None through Pressed to Moving. The curves are not changed
 * meanwhile, so the scales stand still; the new value leaves through `dropped`, and Show brings in
 * new curves.
 */
#include "platform/forms/plot.h"

#include <QMouseEvent>
#include <QPainter>
#include <cmath>

namespace platform {

// A comparison with NaN is false, so NaN fails here just as infinity does.
static bool IsDrawable(QPointF point) {
  return std::abs(point.x()) < 1e30 && std::abs(point.y()) < 1e30;
}

struct Plot::Scale {
  Scale(const Axis& axis, const std::vector<double>& values, double mostSteps) : from(axis.from), to(axis.to) {
    if (!IsDrawable({from, to}) || to < from) from = to = 0;
    for (const double value : values) {
      if (!axis.fixed) from = std::min(from, value), to = std::max(to, value);
    }
    // A range without width would divide by zero in Share and give log10 a zero. From 50 to 50
    // becomes 50 to 55, and 0 to 0 becomes 0 to 1.
    if (to - from <= std::max(1e-9, std::abs(from) * 1e-9)) to = from + std::max(1.0, std::abs(from) / 10);
    const double least = (to - from) / std::clamp(mostSteps, 2.0, 12.0);
    double step = std::pow(10, std::floor(std::log10(least)));
    // Picks the first of 1, 2, 5 and 10 times the power of ten that is not below `least`. For 0 to
    // 87 in 6 steps, `least` is 14.5 and the step 20, so an axis that is not fixed ends at 100.
    step *= least <= step ? 1 : least <= 2 * step ? 2 : least <= 5 * step ? 5 : 10;
    // The 1e-6 absorbs rounding errors: 0.3 / 0.1 comes out just below 3, and a bare floor would
    // begin the axis one step too low. A fixed axis keeps its ends, and its ticks may begin
    // further in.
    if (!axis.fixed) from = std::floor(from / step + 1e-6) * step, to = std::ceil(to / step - 1e-6) * step;
    const int decimals = std::max(0, -int(std::floor(std::log10(step) + 1e-6)));
    for (double i = std::ceil(from / step - 1e-6); i <= to / step + 1e-6; ++i) {
      const double value = i * step + 0.0;  // no -0
      ticks.push_back({value, axis.label ? axis.label(value) : QString::number(value, 'f', decimals)});
    }
  }
  double Share(double value) const { return (value - from) / (to - from); }
  double Value(double share) const { return from + share * (to - from); }
  QSizeF LabelSize(const QFontMetricsF& metrics) const {
    QSizeF size(0, 0);
    for (const Tick& tick : ticks) size = size.expandedTo(metrics.size(0, tick.label));
    return size;
  }

  struct Tick {
    double value;
    QString label;
  };
  double from, to;
  std::vector<Tick> ticks;
};

struct Plot::Geometry {
  // Pixels count downwards and values upwards, so the share is taken off the bottom: 0.25 of an
  // area 200 high is 50 above it. Value undoes this.
  QPointF Pixel(QPointF value, bool onRight) const {
    return {area.left() + x.Share(value.x()) * area.width(),
            area.bottom() - (onRight ? right : y).Share(value.y()) * area.height()};
  }
  QPointF Value(QPointF pixel, bool onRight) const {
    return {x.Value((pixel.x() - area.left()) / area.width()),
            (onRight ? right : y).Value((area.bottom() - pixel.y()) / area.height())};
  }

  Scale x, y, right;
  bool hasRight, isEmpty;
  QRectF whole, area;
};

Plot::Plot(QWidget* parent) : QWidget(parent) {
  setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
  // Without tracking, moves arrive only while a button is held, and no dot would be pointed at
  // before the press.
  setMouseTracking(true);
}

void Plot::Show(std::vector<Curve> newCurves, std::vector<Mark> newMarks) {
  curves = std::move(newCurves);
  marks = std::move(newMarks);
  drag = Drag::None;
  // The pointed dot is known by its indices alone. It stays pointed at if the new curves still
  // have such a dot, and is dropped before anything can index with it.
  if (pointed && (pointed.curve >= int(curves.size()) || pointed.point >= curves[pointed.curve].points.size())) {
    pointed = {};
  }
  update();
}

Plot::Geometry Plot::Measure(const QSizeF& size) const {
  std::vector<double> xs, ys, rights;
  for (const Curve& curve : curves) {
    for (const QPointF& point : curve.points) {
      if (!IsDrawable(point)) continue;
      xs.push_back(point.x());
      (curve.onRight ? rights : ys).push_back(point.y());
    }
  }
  const QFontMetricsF metrics(font());
  const double line = metrics.height(), rows = size.height() / (2.6 * line) - 1;
  // The scales are made from the whole size, since the margins need the labels and the labels need
  // the steps. With a line height of 15, a width of 440 allows 6.7 steps and a height of 260
  // allows 5.7.
  Geometry g{{xAxis, xs, size.width() / (3.8 * line) - 1},
             {yAxis, ys, rows},
             {rightAxis, rights, rows},
             !rights.empty(),
             xs.empty(),
             {{0, 0}, size},
             {}};
  const QSizeF below = g.x.LabelSize(metrics);
  // Labels of the X axis are centred on their ticks, so one at either end reaches out by half its
  // width.
  const double left = std::max(g.y.LabelSize(metrics).width() + 6, below.width() / 2);
  const double right = std::max(g.hasRight ? g.right.LabelSize(metrics).width() + 6 : 0, below.width() / 2);
  const double bottom = below.height() + (xAxis.title.isEmpty() ? 0 : line);
  g.area = g.whole.adjusted(left + 8, 1.6 * line + 6, -right - 8, -bottom - 10);
  // However small the widget, the area stays at least one pixel wide and high, as Geometry::Value
  // divides by both.
  g.area.setSize(g.area.size().expandedTo({1, 1}));
  return g;
}

QPointF Plot::PixelOf(QPointF value, bool onRight) const {
  return Measure(size()).Pixel(value, onRight);
}

QPointF Plot::ValueAt(QPointF pixel, bool onRight) const {
  return Measure(size()).Value(pixel, onRight);
}

// In a rectangle without size the alignment says which part of the text lies on `at`: AlignRight
// with AlignVCenter puts the middle of its right edge there.
static void PlotText(QPainter& painter, QPointF at, int alignment, const QString& text) {
  painter.drawText(QRectF(at, QSizeF(0, 0)), alignment | Qt::TextDontClip, text);
}

void Plot::DrawAxes(QPainter& painter, const Geometry& g) const {
  const QRectF& area = g.area;
  const QPen grid(QColor(0xE3E5F5), 0);
  for (const Scale::Tick& tick : g.x.ticks) {
    const double x = g.Pixel({tick.value, 0}, false).x();
    painter.setPen(grid);
    painter.drawLine(QLineF(x, area.top(), x, area.bottom()));
    painter.setPen(Ink(xAxis.colour));
    PlotText(painter, {x, area.bottom() + 5}, Qt::AlignHCenter | Qt::AlignTop, tick.label);
  }
  for (const Scale::Tick& tick : g.y.ticks) {
    const double y = g.Pixel({0, tick.value}, false).y();
    painter.setPen(grid);
    painter.drawLine(QLineF(area.left(), y, area.right(), y));
    painter.setPen(Ink(yAxis.colour));
    PlotText(painter, {area.left() - 6, y}, Qt::AlignRight | Qt::AlignVCenter, tick.label);
  }
  PlotText(painter, {8, 5}, Qt::AlignLeft | Qt::AlignTop, yAxis.title);
  if (g.hasRight) {
    painter.setPen(Ink(rightAxis.colour));
    for (const Scale::Tick& tick : g.right.ticks) {
      const double y = g.Pixel({0, tick.value}, true).y();
      painter.drawLine(QLineF(area.right(), y, area.right() + 3, y));
      PlotText(painter, {area.right() + 6, y}, Qt::AlignLeft | Qt::AlignVCenter, tick.label);
    }
    PlotText(painter, {g.whole.right() - 8, 5}, Qt::AlignRight | Qt::AlignTop, rightAxis.title);
  }
  painter.setPen(Ink(xAxis.colour));
  PlotText(painter, {area.center().x(), g.whole.bottom() - 4}, Qt::AlignHCenter | Qt::AlignBottom, xAxis.title);
  painter.setPen(QPen(QColor(0x9296B4), 0));
  painter.drawLine(area.topLeft(), area.bottomLeft());
  painter.drawLine(area.bottomLeft(), area.bottomRight());
}

void Plot::DrawCurve(QPainter& painter, const Geometry& g, int index) const {
  const Curve& curve = curves[index];
  // Bars and areas stand on the zero of their own axis, or on the nearer edge if zero is not in
  // range.
  const double base = std::clamp(g.Pixel({0, 0}, curve.onRight).y(), g.area.top(), g.area.bottom());
  std::vector<QPolygonF> pieces(1);
  std::vector<std::pair<int, QPointF>> dots;
  double barWidth = 24;
  for (int i = 0; i < curve.points.size(); ++i) {
    // The dot being dragged is drawn where it would be dropped, while the curve still holds its
    // old value. `dots` keeps the index of each point, since those left out as gaps would shift
    // the count.
    const QPointF value = drag == Drag::Moving && pointed == Dot{index, i} ? draggedTo : curve.points[i];
    if (!IsDrawable(value)) {
      pieces.emplace_back();
      continue;
    }
    const QPointF pixel = g.Pixel(value, curve.onRight);
    // On a fixed axis a point can lie far outside the area. This bounds the coordinates given to
    // the painter, and the clip in Draw cuts off the rest.
    const QPointF at(std::clamp(pixel.x(), -1e6, 1e6), std::clamp(pixel.y(), -1e6, 1e6));
    // Bars take 0.8 of the smallest distance between neighbours, at most 24 pixels: 20 apart gives
    // a width of 16.
    if (!dots.empty()) barWidth = std::min(barWidth, std::abs(at.x() - dots.back().second.x()) * 0.8);
    pieces.back() << at;
    dots.emplace_back(i, at);
  }
  for (const QPolygonF& piece : pieces) {
    if (piece.isEmpty() || curve.style == Bars || curve.style == OnlyDots) continue;
    if (curve.style == Area) {
      QColor fill = Ink(curve.colour);
      fill.setAlpha(50);
      painter.setPen(Qt::NoPen);
      painter.setBrush(fill);
      painter.drawPolygon(QPolygonF(piece) << QPointF(piece.last().x(), base) << QPointF(piece.first().x(), base));
    }
    painter.setPen(
        QPen(Ink(curve.colour), 1.6, curve.style == Dashed ? Qt::DashLine : Qt::SolidLine, Qt::FlatCap, Qt::RoundJoin));
    painter.drawPolyline(piece);
  }
  barWidth = std::max(barWidth, 1.5);
  painter.setPen(Qt::NoPen);
  for (const auto& [i, at] : dots) {
    const bool red = i == curve.marked || pointed == Dot{index, i};
    painter.setBrush(Ink(red ? colours::warning : curve.colour));
    const double radius = (curve.draggable ? 4.5 : 3) + red;
    if (curve.style == Bars) painter.drawRect(QRectF(at.x() - barWidth / 2, at.y(), barWidth, base - at.y()));
    if (curve.style == Dots || curve.style == OnlyDots) painter.drawEllipse(at, radius, radius);
  }
}

// The marks, and the legend between the titles of the axes.
void Plot::DrawWords(QPainter& painter, const Geometry& g) const {
  const QFontMetricsF metrics(font());
  for (const Mark& mark : marks) {
    // Written as a negation so that a mark at NaN is passed over as well.
    if (!(mark.x >= g.x.from && mark.x <= g.x.to)) continue;
    const double x = g.Pixel({mark.x, 0}, false).x();
    painter.setPen(QPen(Ink(mark.colour), 1, Qt::DashLine));
    painter.drawLine(QLineF(x, g.area.top(), x, g.area.bottom()));
    if (mark.text.isEmpty()) continue;
    QRectF flag({x, g.area.top()}, metrics.size(0, mark.text) + QSizeF(10, 4));
    if (flag.right() > g.area.right()) flag.moveRight(x);
    painter.fillRect(flag, Ink(mark.colour));
    painter.setPen(Qt::white);
    painter.drawText(flag, Qt::AlignCenter, mark.text);
  }
  // The title of the Y axis begins at 8, so the legend keeps at least 24 pixels from its end. A
  // name 40 wide ends at 59 and the next entry starts at 73, which leaves 14 between them.
  QPointF at(std::max(g.area.left(), metrics.horizontalAdvance(yAxis.title) + 32), 5 + metrics.height() / 2);
  for (const Curve& curve : curves) {
    if (curve.name.isEmpty()) continue;
    painter.setPen(QPen(Ink(curve.colour), 2, curve.style == Dashed ? Qt::DotLine : Qt::SolidLine));
    painter.drawLine(at, at + QPointF(14, 0));
    PlotText(painter, at + QPointF(19, 0), Qt::AlignLeft | Qt::AlignVCenter, curve.name);
    at.rx() += metrics.horizontalAdvance(curve.name) + 33;
  }
}

void Plot::Draw(QPainter& painter, const QSizeF& size) const {
  const Geometry g = Measure(size);
  painter.save();
  QFont type = font();  // in pixels, so that it scales with the rest on any device
  type.setPixelSize(QFontInfo(type).pixelSize());
  painter.setFont(type);
  painter.fillRect(g.whole, Colour(isEnabled() ? colours::white : colours::paleOffline));
  // Without an `emptyText`, a plot with no points still shows its axes.
  if (g.isEmpty && !emptyText.isEmpty()) {
    painter.setPen(Colour(colours::offline));
    painter.drawText(g.whole.adjusted(12, 12, -12, -12), Qt::AlignCenter | Qt::TextWordWrap, emptyText);
  } else {
    DrawAxes(painter, g);
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    // The 6 pixels around the area leave room for a whole dot on its edge, as the largest radius
    // is 5.5. A clip that the caller has set stays in force.
    painter.setClipRect(g.area.adjusted(-6, -6, 6, 6), painter.hasClipping() ? Qt::IntersectClip : Qt::ReplaceClip);
    for (int i = 0; i < int(curves.size()); ++i) DrawCurve(painter, g, i);
    painter.restore();
    DrawWords(painter, g);
  }
  painter.restore();
}

void Plot::paintEvent(QPaintEvent*) {
  QPainter painter(this);
  Draw(painter, size());
  painter.setPen(palette().color(QPalette::Mid));
  painter.drawRect(rect().adjusted(0, 0, -1, -1));
}

void Plot::PointAt(QPointF pixel) {
  const Geometry g = Measure(size());
  Dot nearest;
  // `reach` shrinks to the best distance so far, so the nearest dot within 10 pixels wins, and the
  // first of equals. A point that is not finite never gets below it.
  double reach = 10;
  for (int c = 0; c < int(curves.size()); ++c) {
    for (int i = 0; curves[c].draggable && i < curves[c].points.size(); ++i) {
      const double distance = QLineF(g.Pixel(curves[c].points[i], curves[c].onRight), pixel).length();
      if (distance < reach) reach = distance, nearest = {c, i};
    }
  }
  if (nearest == pointed) return;
  pointed = nearest;
  setCursor(pointed ? Qt::SizeAllCursor : Qt::ArrowCursor);
  update();
}

void Plot::mousePressEvent(QMouseEvent* event) {
  // Looks again at the press, as Show may have changed the curves since the last move. Other
  // buttons point at a dot too, but start no drag.
  PointAt(event->position());
  pressedAt = event->position();
  drag = pointed && event->button() == Qt::LeftButton ? Drag::Pressed : Drag::None;
  update();
}

void Plot::mouseMoveEvent(QMouseEvent* event) {
  if (drag == Drag::None) return PointAt(event->position());
  const QPointF at = event->position();
  // The distance is the sum of both directions: 1 and 1 is still a click, 2 and 1 is a drag. Once
  // Moving, coming back to the start does not undo it.
  if (drag == Drag::Pressed && (at - pressedAt).manhattanLength() < 3) return;  // a click moves nothing
  drag = Drag::Moving;
  const Geometry g = Measure(size());
  draggedTo =
      g.Value({std::clamp(at.x(), g.area.left(), g.area.right()), std::clamp(at.y(), g.area.top(), g.area.bottom())},
              curves[pointed.curve].onRight);
  update();
}

void Plot::mouseReleaseEvent(QMouseEvent* event) {
  if (drag != Drag::None) mouseMoveEvent(event);
  // The drag is over before `dropped` runs, so the handler may call Show, which replaces the
  // curves. If it does not, the dot is drawn at its old value again.
  const bool moved = std::exchange(drag, Drag::None) == Drag::Moving;
  update();
  if (moved && dropped) dropped(pointed, draggedTo);
}

}  // namespace platform
