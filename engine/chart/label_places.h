#pragma once

#include <QRectF>
#include <vector>

namespace engine {

struct PointLabel {
  QPointF point;
  QRectF wanted;  // where it stands when it is alone
};

// Where the labels of points stand without touching each other, inside the area: those that would touch form a column
// beside their points, in the same order.
std::vector<QRectF> PlaceLabels(const std::vector<PointLabel>& labels, const QRectF& area);

}  // namespace engine
