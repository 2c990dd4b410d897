#pragma once

#include <QImage>
#include <optional>

#include "gauge/drawing.h"

namespace gauge {

// Values 1 to 5 over value 0, with marks at the newest point and at the highest one.
class XyPlotGauge : public GaugeFace {
 public:
  explicit XyPlotGauge(ConfigT& config);

  void SetXRange(float least, float most);
  QPointF Peak() const { return peak.value_or(QPointF()); }

  void OnResize() override { traces = {}; }
  void DrawFace(QPainter& painter) override;  // the peak and the traces start anew; what is drawn of those stays
  void Record() override;
  QRect TakeValues() override { return std::exchange(changed, {}); }
  void DrawValue(QPainter& painter, const QRect& area) override;

 private:
  QPoint Pixel(const QPointF& value) const;
  QRect MarksArea() const;
  void DrawPeak(QPainter& painter) const;

  float xMin = 0, xMax = 50;
  int leftEdge = 50, plotBottom = 50;
  double xScale = 1, yScale = 1;
  QFont font;

  QImage traces;
  std::array<std::optional<QPoint>, kSlots> previous;
  std::optional<QPointF> peak;
  std::optional<QPoint> dot;  // from the first segment on
  QRect changed;
};

}  // namespace gauge
