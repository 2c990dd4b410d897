#pragma once

#include <QImage>

#include "gauge/drawing.h"
#include "gauge/scale_step.h"

namespace gauge {

// A strip chart that moves two pixels to the left with every sample. It keeps the last samples, so that it can be drawn
// again in another size or other colours.
class ScrollerGauge : public GaugeFace {
 public:
  explicit ScrollerGauge(ConfigT& config);
  void DrawFace(QPainter& painter) override;
  void Record() override;
  QRect TakeValues() override;
  void DrawValue(QPainter& painter, const QRect& area) override;
  bool HidesFace(const QRect& area) const override { return active && StripArea().contains(area); }

 private:
  static constexpr int kHistory = 1500;
  struct Sample {
    float values[kSlots];
    int tick;  // its running number
  };

  QRect StripArea() const;
  void DrawPlot(QPainter& painter) const;
  void DrawPanel(QPainter& painter);
  double Y(double value) const;
  const Sample& At(int age) const;  // 0 is the newest
  void ScrollStrip(int samples);
  void DrawSamples(int count);

  int plotLeft = 50;
  int plotBottom = 50;
  int baseline = 50;
  double pixelScale = 1;
  double pixelsPerSample = 2;
  float step = 1;  // between two lines of the scale
  int marks = 0;
  QFont font;
  std::array<NumberWindow, kSlots> numbers;

  std::array<Sample, kHistory> history{};
  int next = 0;
  int count = 0;
  int tick = 0;
  int recorded = 0;  // samples since the values were taken last
  int taken = 0;     // samples that the strip lacks

  QImage strip;  // the plot with its traces and time marks
  QImage blank;  // a column of it without them
};

}  // namespace gauge
