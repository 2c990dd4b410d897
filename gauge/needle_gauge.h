/*
 * Declares a round dial that shows its state through up to three hands, a number window and an
 * image that lies over the needles. The hands are kept as plain values that compare as a whole,
 * and Change takes a drawn hand and its next state and yields an area. TakeValues returns a
 * rectangle and DrawValue is handed one to paint.
 */
#pragma once

#include <QImage>

#include "gauge/drawing.h"
#include "gauge/scale_step.h"

namespace gauge {

// A round dial. Angles are those of the scale: 0 is straight down, they grow clockwise.
class NeedleGauge : public GaugeFace {
 public:
  using GaugeFace::GaugeFace;

  void DrawFace(QPainter& painter) override;
  QRect TakeValues() override;
  void DrawValue(QPainter& painter, const QRect& area) override;
  void DrawHighlight(QPainter& painter) const override;

  double ScaleAngle(float raw, int slot = 0) const;

 private:
  struct Hand {
    bool isShown = false;
    double angle = 0;
    uint32_t colour = 0;
    // Compares all three members, the angle exactly, so a new colour alone makes two hands differ.
    bool operator==(const Hand&) const = default;
  };

  void Layout();
  void DrawRim(QPainter& painter, double outer) const;
  void DrawDisc(QPainter& painter, double disc) const;
  void DrawScale(QPainter& painter) const;
  void DrawTexts(QPainter& painter) const;
  void DrawHub(QPainter& painter) const;
  void DrawNeedle(QPainter& painter, const Hand& hand, const QRect& area) const;
  void DrawBar(QPainter& painter, const Hand& hand, const QRect& place, double from, double widthThere,
               double widthAtTip) const;
  void DrawArc(QPainter& painter, const Hand& hand, const QRect& place) const;
  void DrawPeak(QPainter& painter) const;

  QPointF At(double angle, double distance) const;
  bool IsSecondAbove() const;
  // Half a turn from straight down is straight up, so a two-sided dial has its origin at the top.
  double Origin() const { return isTwoSided ? M_PI : 0; }
  QRectF ArcArea(double from, double to) const;
  QRectF HandArea(const Hand& hand) const;
  QRectF Change(Hand& drawn, const Hand& next) const;
  QRectF PeakArea(const Hand& hand) const;

  QPointF centre;
  double radius = 0;
  double markRadius = 0;
  double ringWidth = 0;
  double needleUnit = 1;
  int labelHeight = 8;
  ScaleStep scale{1, 1};
  double anglePerStep = 0;
  int divisions = 1;
  bool isTwoSided = false;

  NumberWindow number;
  Hand main, second, peak;
  QImage overlay;  // what lies above the needles
};

}  // namespace gauge
