#pragma once

#include "gauge/drawing.h"
#include "gauge/scale_step.h"

namespace gauge {

// A gauge whose height follows from its width.
class PanelGauge : public GaugeFace {
 public:
  using GaugeFace::GaugeFace;
  void OnResize() override;
};

// A caption over a large number.
class NumberGauge : public PanelGauge {
 public:
  using PanelGauge::PanelGauge;
  void DrawFace(QPainter& painter) override;
  QRect TakeValues() override;
  void DrawValue(QPainter& painter, const QRect& area) override;

 private:
  NumberWindow number;
};

// A bar in a tube with a scale, and a number below.
class ThermoGauge : public GaugeFace {
 public:
  using GaugeFace::GaugeFace;
  void DrawFace(QPainter& painter) override;
  QRect TakeValues() override;
  void DrawValue(QPainter& painter, const QRect& area) override;

 private:
  double Y(double value) const;
  void DrawBar(QPainter& painter) const;

  NumberWindow number;
  QRect tube;
  double pixelScale = 1;
  double barTop = 0;
};

// Its caption in large letters.
class StatusGauge : public PanelGauge {
 public:
  using PanelGauge::PanelGauge;
  void DrawFace(QPainter& painter) override;
  QRect TakeValues() override { return {}; }
  void DrawValue(QPainter&, const QRect&) override {}
};

}  // namespace gauge
