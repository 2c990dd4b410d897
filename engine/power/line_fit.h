#pragma once

#include <algorithm>
#include <cmath>
#include <optional>

namespace engine {

// The straight line that lies nearest to some points.
class LineFit {
 public:
  void Add(double x, double y) {
    if (!origin) origin = x;  // near the points, so that equal ones cancel exactly
    x -= *origin;
    ++n, sumX += x, sumY += y, sumXX += x * x, sumXY += x * y, sumYY += y * y;
  }
  double Count() const { return n; }
  double Slope() const {  // 0 for points that tell none
    const double spread = n * sumXX - sumX * sumX;
    return spread > 0 ? (n * sumXY - sumX * sumY) / spread : 0;
  }
  double SlopeError() const {  // the standard error, by how far the points lie off the line
    const double spread = sumXX - sumX * sumX / n, scatter = sumYY - sumY * sumY / n - Slope() * Slope() * spread;
    return n > 2 && spread > 0 ? std::sqrt(std::max(scatter, 0.0) / (n - 2) / spread) : 0;
  }
  // On the line with this slope through their middle.
  double At(double x, double slope) const { return (sumY - slope * sumX) / n + slope * (x - origin.value_or(0)); }

 private:
  std::optional<double> origin;
  double n = 0, sumX = 0, sumY = 0, sumXX = 0, sumXY = 0, sumYY = 0;
};

}  // namespace engine
