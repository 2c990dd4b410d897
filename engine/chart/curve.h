#pragma once

#include <QPointF>
#include <vector>

class QPainter;

namespace engine {

// The points of a curve that can be seen at this size of pixels: the extremes of each column of pixels, so that no peak
// is lost, and of what then runs straight only the ends. Drawing costs what the curve looks like, not its samples.
std::vector<QPointF> ReduceCurve(const std::vector<QPointF>& points, double pixel);

// Device pixels per pixel of the painter.
double PixelScale(const QPainter& painter);

// Draws a curve with the painter's pen.
void DrawCurveLine(QPainter& painter, const std::vector<QPointF>& points);

}  // namespace engine
