#pragma once

#include <QRectF>
#include <vector>

namespace engine {

// Where labels of points can stand without touching each other: each as near to its wanted place as the earlier ones
// allow, and inside the area.
std::vector<QRectF> PlaceLabels(const std::vector<QRectF>& wanted, const QRectF& area);

}  // namespace engine
