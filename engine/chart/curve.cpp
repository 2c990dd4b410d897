#include "engine/chart/curve.h"

#include <QLineF>
#include <QPaintEngine>
#include <QPainter>
#include <QPainterPath>
#include <algorithm>
#include <cmath>
#include <limits>

namespace engine {

namespace {

std::vector<QPointF> ColumnExtremes(const std::vector<QPointF>& points, double pixel) {
  std::vector<QPointF> reduced;
  reduced.reserve(points.size());
  const double columns = 1 / pixel;
  const auto columnOf = [columns](const QPointF& point) { return static_cast<int>(point.x() * columns); };
  for (size_t begin = 0, end; begin < points.size(); begin = end) {
    const int column = columnOf(points[begin]);
    size_t low = begin, high = begin;
    QPointF sum = points[begin];
    for (end = begin + 1; end < points.size() && columnOf(points[end]) == column; ++end) {
      if (points[end].y() < points[low].y()) low = end;
      if (points[end].y() > points[high].y()) high = end;
      sum += points[end];
    }
    if (points[high].y() - points[low].y() > pixel) {
      reduced.push_back(points[std::min(low, high)]);
      reduced.push_back(points[std::max(low, high)]);
    } else {
      reduced.push_back(sum / static_cast<double>(end - begin));
    }
  }
  return reduced;
}

// Leaves out points that lie on the straight line between their neighbours, but for a part of a pixel: from the last
// kept point on it narrows the slopes at which a line still passes all points since.
std::vector<QPointF> WithoutStraights(const std::vector<QPointF>& points, double tolerance) {
  if (points.size() < 3) return points;
  constexpr double any = std::numeric_limits<double>::infinity();
  std::vector<QPointF> kept{points[0]};
  double lowest = -any, highest = any;
  double direction = 1;  // over a speed, the coast-down runs to the left
  for (size_t i = 1; i < points.size(); ++i) {
    const auto wayThere = [&] {
      return QPointF((points[i].x() - kept.back().x()) * direction, points[i].y() - kept.back().y());
    };
    QPointF way = wayThere();
    const bool goesOn = way.x() > 0 && (points[i].x() - points[i - 1].x()) * direction >= 0;
    if (!(goesOn && way.y() >= lowest * way.x() && way.y() <= highest * way.x())) {
      if (points[i - 1] != kept.back()) kept.push_back(points[i - 1]);
      lowest = -any;
      highest = any;
      direction = points[i].x() < kept.back().x() ? -1 : 1;
      way = wayThere();
    }
    if (way.x() > 0) {
      lowest = std::max(lowest, (way.y() - tolerance) / way.x());
      highest = std::min(highest, (way.y() + tolerance) / way.x());
    } else {  // upright: the next point starts anew
      lowest = any;
      highest = -any;
    }
  }
  kept.push_back(points.back());
  return kept;
}

}  // namespace

std::vector<QPointF> ReduceCurve(const std::vector<QPointF>& points, double pixel) {
  return WithoutStraights(ColumnExtremes(points, pixel), 0.3 * pixel);
}

double PixelScale(const QPainter& painter) {
  const QTransform transform = painter.combinedTransform();
  return std::hypot(transform.m11(), transform.m12());
}

// Wide lines cost a fraction when each segment is drawn for itself. They overlap a little, else the joints look pale.
void DrawCurveLine(QPainter& painter, const std::vector<QPointF>& points) {
  const double width = painter.pen().widthF();
  if (width * PixelScale(painter) <= 1 || painter.pen().style() != Qt::SolidLine || points.size() < 2) {
    painter.drawPolyline(points.data(), static_cast<int>(points.size()));
    return;
  }
  std::vector<QLineF> segments;
  segments.reserve(points.size());
  for (size_t i = 1; i < points.size(); ++i) {
    const QPointF way = points[i] - points[i - 1];
    const double length = std::sqrt(way.x() * way.x() + way.y() * way.y());
    if (length == 0) continue;
    const QPointF overlap = way * (std::min(width / 2, 0.3 * length) / length);
    segments.emplace_back(points[i - 1] - overlap, points[i] + overlap);
  }
  if (painter.paintEngine()->type() != QPaintEngine::Picture) {
    painter.drawLines(segments.data(), static_cast<int>(segments.size()));
    return;
  }
  // A picture would keep each line as a polygon of its own, and play them several times as slowly.
  QPainterPath path;
  path.reserve(2 * static_cast<int>(segments.size()));
  for (const QLineF& segment : segments) {
    path.moveTo(segment.p1());
    path.lineTo(segment.p2());
  }
  painter.strokePath(path, QPen(painter.pen()));
}

}  // namespace engine
