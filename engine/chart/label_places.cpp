#include "engine/chart/label_places.h"

#include <algorithm>

namespace engine {

std::vector<QRectF> PlaceLabels(const std::vector<QRectF>& wanted, const QRectF& area) {
  std::vector<QRectF> placed;
  const auto inside = [&](QRectF label) {
    label.moveLeft(std::clamp(label.left(), area.left(), std::max(area.left(), area.right() - label.width())));
    label.moveTop(std::clamp(label.top(), area.top(), std::max(area.top(), area.bottom() - label.height())));
    return label;
  };
  const auto isFree = [&](const QRectF& label) {
    return std::ranges::none_of(placed, [&](const QRectF& other) { return other.intersects(label); });
  };
  for (const QRectF& label : wanted) {
    QRectF best = inside(label);
    // Rings of places around the wanted one, above before below and beside.
    for (int ring = 1; ring < 12 && !isFree(best); ++ring) {
      const double right = label.width() * 0.55 * ring, down = label.height() * 0.55 * ring;
      for (const auto& [x, y] : {std::pair(0.0, -down),
                                 {right, 0.0},
                                 {-right, 0.0},
                                 {right, -down},
                                 {-right, -down},
                                 {0.0, down},
                                 {right, down},
                                 {-right, down}}) {
        const QRectF place = inside(label.translated(x, y));
        if (isFree(place)) {
          best = place;
          break;
        }
      }
    }
    placed.push_back(best);
  }
  return placed;
}

}  // namespace engine
