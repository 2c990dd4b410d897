#pragma once

#include <QImage>
#include <QPointer>
#include <QWidget>
#include <cmath>
#include <memory>

#include "gauge/box_mover.h"
#include "gauge/gauge_face.h"

namespace gauge {

// Towards zero; 0 for what is no number.
inline int32_t WholePart(double value) {
  return std::isnan(value) ? 0 : int32_t(std::clamp<double>(value, INT32_MIN, INT32_MAX));
}

class XyPlotGauge;

// The gauge of one slot: it keeps a picture, paints its caller's window from it and lets the mouse move that window.
class BoundGauge : public QObject {
 public:
  explicit BoundGauge(int type);

  void Bind(QWidget* to);  // the window that it had before is its owner's again
  QWidget* Window() const { return window; }

  void SetValue(float value, int index);
  void SetProperty(int property, float value);
  float Property(int property) const;
  void SetTexts(const QString& caption, const QString& units);

  const ConfigT& Config() const { return config; }
  const QImage& Picture() const { return composed; }

 private:
  bool eventFilter(QObject*, QEvent* event) override;
  void FollowMouse(const QMouseEvent& event);
  void ApplyStyle(int style);
  void LayOut();
  void Compose(bool withValues);

  ConfigT config;
  std::unique_ptr<GaugeFace> face;
  XyPlotGauge* plot = nullptr;  // the face, when it is one
  QPointer<QWidget> window;
  std::unique_ptr<BoxMover> mover;
  QImage faceImage, composed;
  float xMin = 0, xMax = 50;
  int16_t mainKey = 0, lock = 0;
  bool isFaceOld = true;
  bool isBare = true;  // the picture holds no values
  bool isHighlighted = false, showsHighlight = false;
  platform::Deadline highlightEnd;
};

}  // namespace gauge
