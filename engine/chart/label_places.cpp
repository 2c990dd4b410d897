/*
 * Finds places for labels in two rounds over columns, a column being one or more labels stacked in
 * one rectangle. The first round groups labels whose wanted places or points collide; then single
 * ones take their wanted place and groups are stacked beside their points. The second round joins
 * what still touches, placing each joined column anew. The result is in the order of the labels
 * given.
 */
#include "engine/chart/label_places.h"

#include <algorithm>
#include <limits>
#include <tuple>

namespace engine {

namespace {

struct Column {
  std::vector<size_t> labels;  // from top to bottom
  QRectF rect;
};

QRectF Inside(QRectF rect, const QRectF& area) {
  // The inner max keeps the upper bound from falling below the lower one: a rectangle wider than
  // the area starts at its left edge.
  rect.moveLeft(std::clamp(rect.left(), area.left(), std::max(area.left(), area.right() - rect.width())));
  rect.moveTop(std::clamp(rect.top(), area.top(), std::max(area.top(), area.bottom() - rect.height())));
  return rect;
}

// Right of its points, or left of them where it would hide less.
void PlaceBeside(Column& column, const std::vector<Column>& others, const std::vector<PointLabel>& labels,
                 const QRectF& area) {
  std::ranges::sort(column.labels, {}, [&](size_t i) { return std::tuple(labels[i].point.y(), labels[i].point.x()); });
  double width = 0, height = 0, middle = 0;
  double left = area.right(), right = area.left();
  for (const size_t i : column.labels) {
    const auto& [point, wanted] = labels[i];
    width = std::max(width, wanted.width());
    height += wanted.height();
    middle += point.y() / static_cast<double>(column.labels.size());
    left = std::min(left, point.x());
    right = std::max(right, point.x());
  }
  const double gap = labels[column.labels[0]].wanted.height();
  // An empty rectangle intersects nothing, so the column's old place does not count against its
  // new one.
  column.rect = {};  // it may be one of the others
  std::ptrdiff_t fewest = std::numeric_limits<std::ptrdiff_t>::max();
  // With points from x 80 to 100, a gap of 15 and a width of 40, the places tried start at 115 and
  // at 25. On a tie the first, on the right, stays.
  for (const double x : {right + gap, left - gap - width}) {
    const QRectF place = Inside({x, middle - height / 2, width, height}, area);
    const auto hidden =
        std::ranges::count_if(others, [&](const Column& other) { return other.rect.intersects(place); }) +
        std::ranges::count_if(labels, [&](const PointLabel& label) { return place.contains(label.point); });
    if (hidden >= fewest) continue;
    fewest = hidden;
    column.rect = place;
  }
}

// Joins columns until none touches another.
void Join(std::vector<Column>& columns, const auto& place) {
  for (size_t i = 0; i < columns.size();) {
    // Columns before this one have already been compared with it, so the search starts behind it.
    const auto touched = std::find_if(columns.begin() + i + 1, columns.end(),
                                      [&](const Column& other) { return other.rect.intersects(columns[i].rect); });
    if (touched == columns.end()) {
      ++i;
      continue;
    }
    Column joined = std::move(columns[i]);
    joined.labels.insert(joined.labels.end(), touched->labels.begin(), touched->labels.end());
    joined.rect |= touched->rect;
    // The touched column stands later, so erasing it first leaves index i valid.
    columns.erase(touched);
    columns.erase(columns.begin() + i);
    place(joined);
    columns.insert(columns.begin(), std::move(joined));
    // The new place may touch columns that were clear before, so the search starts again. It ends
    // because each joining leaves one column less.
    i = 0;
  }
}

}  // namespace

std::vector<QRectF> PlaceLabels(const std::vector<PointLabel>& labels, const QRectF& area) {
  std::vector<Column> columns;
  for (size_t i = 0; i < labels.size(); ++i) {
    columns.push_back({{i}, Inside(labels[i].wanted, area) | QRectF(labels[i].point, QSizeF(1, 1))});
  }
  Join(columns, [](const Column&) {});  // those that would hide each other or their points
  const auto place = [&](Column& column) { PlaceBeside(column, columns, labels, area); };
  for (Column& column : columns) {
    if (column.labels.size() == 1) column.rect = Inside(labels[column.labels[0]].wanted, area);
  }
  // Groups come after the single labels, so that they are weighed against the places where those
  // really stand.
  for (Column& column : columns) {
    if (column.labels.size() > 1) place(column);
  }
  Join(columns, place);

  std::vector<QRectF> places(labels.size());
  for (const Column& column : columns) {
    QPointF corner = column.rect.topLeft();
    for (const size_t i : column.labels) {
      places[i] = {corner, labels[i].wanted.size()};
      corner.ry() += labels[i].wanted.height();
    }
  }
  return places;
}

}  // namespace engine
