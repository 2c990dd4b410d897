#pragma once

#include <QList>
#include <QWidget>
#include <functional>
#include <vector>

#include "platform/forms/colours.h"

namespace platform {

// A small chart with axes and curves, for maps, ramps, losses and histograms, so that they look alike:
//   picGraph = Named(new Plot, "picGraph");
//   picGraph->xAxis.title = "RPM";
//   picGraph->Show({{.points = points, .style = Plot::Dots, .marked = row - 1}});
// It draws itself again at every size. Disabled, it is grey and can not be edited. Colours are 0x00BBGGRR.
class Plot : public QWidget {
 public:
  struct Axis {
    QString title = {};
    double from = 0, to = 0;  // shown at least; it grows to hold the curves, and ends on a round number
    bool fixed = false;       // it shows exactly from..to
    int colour = colours::text;
    std::function<QString(double)> label = {};  // in place of the plain number; on the X axis it may have two lines
  };
  enum Style { Line, Dashed, Dots /* joined by a line */, OnlyDots, Area, Bars };
  struct Curve {
    QList<QPointF> points = {};  // one that is not finite leaves a gap
    int colour = colours::selected;
    Style style = Line;
    QString name = {};     // for the legend
    bool onRight = false;  // measured on the right axis
    int marked = -1;       // this dot or bar is red
    bool draggable = false;
  };
  struct Mark {  // an upright line with a word at its top
    double x = 0;
    QString text = {};
    int colour = colours::warning;
  };
  struct Dot {
    int curve = -1, point = -1;
    bool operator==(const Dot&) const = default;
    explicit operator bool() const { return point >= 0; }
  };

  explicit Plot(QWidget* parent = nullptr);

  // They take effect with the next Show. The right axis is there when a curve is on it.
  Axis xAxis, yAxis, rightAxis;
  QString emptyText;  // what to do next, while there are no points

  void Show(std::vector<Curve> curves, std::vector<Mark> marks = {});  // ends a drag
  const std::vector<Curve>& Curves() const { return curves; }

  // A dragged dot stays within the axes. The window stores where it was dropped, and calls Show.
  std::function<void(Dot dot, QPointF value)> dropped;
  Dot Pointed() const { return pointed; }  // the draggable dot under the pointer; it stays while a pop-up menu is open

  QPointF PixelOf(QPointF value, bool onRight = false) const;
  QPointF ValueAt(QPointF pixel, bool onRight = false) const;

  void Draw(QPainter& painter, const QSizeF& size) const;  // elsewhere, as it would look at that size in pixels

  QSize sizeHint() const override { return {440, 260}; }
  QSize minimumSizeHint() const override { return {260, 150}; }

 protected:
  void paintEvent(QPaintEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override;
  void mouseReleaseEvent(QMouseEvent* event) override;

 private:
  struct Scale;
  struct Geometry;
  Geometry Measure(const QSizeF& size) const;
  void DrawAxes(QPainter& painter, const Geometry& geometry) const;
  void DrawCurve(QPainter& painter, const Geometry& geometry, int index) const;
  void DrawWords(QPainter& painter, const Geometry& geometry) const;
  QColor Ink(int colour) const { return Colour(isEnabled() ? colour : colours::offline); }
  void PointAt(QPointF pixel);

  std::vector<Curve> curves;
  std::vector<Mark> marks;
  Dot pointed;
  enum class Drag { None, Pressed, Moving } drag = Drag::None;
  QPointF pressedAt, draggedTo;  // pixels; a value
};

}  // namespace platform
