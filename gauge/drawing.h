#pragma once

#include <QFont>
#include <QImage>
#include <QPainter>
#include <QString>
#include <algorithm>
#include <utility>

#include "gauge/gauge_face.h"

namespace gauge {

// The bold font of a gauge, by its height in pixels.
QFont GaugeFont(const GaugeFace& face, int height);

QString CaptionWithUnits(const GaugeFace& face);

// A box with a bevelled edge, filled from colour b at the top to colour a at the bottom.
void DrawBevelBox(QPainter& painter, const GaugeFace& face, const QRectF& box, uint32_t a, uint32_t b, bool sunken);

// Text with its upper left, upper middle or upper right corner at `top`; made smaller and cut when it needs more than
// `room`.
void DrawText(QPainter& painter, const QPointF& top, Qt::Alignment side, QString text, double room = 0);

// Text that fills a box, in the painter's font or as much smaller as it must be to fit. A halo sets it off from its
// background.
void DrawLarge(QPainter& painter, const QRectF& box, Qt::Alignment side, const QString& text, bool hasHalo = false);

// How much of a pixel lies inside an edge that is `distance` pixels away.
inline float Coverage(float distance) {
  return std::clamp(distance + 0.5f, 0.0f, 1.0f);
}

// Paints pixel by pixel what moves with the values: `shade` answers the colour at a point, premultiplied, given how
// many pixels of the screen are one; `reach` answers between which x it need be asked in a row. Qt's own smooth fills
// go through its threads, which costs more than a needle is worth.
template <class Reach, class Shade>
void PaintPixels(QPainter& painter, const QRect& area, Reach reach, Shade shade) {
  if (area.isEmpty()) return;
  const float pixels = float(painter.device()->devicePixelRatioF());
  QImage image(area.size() * double(pixels), QImage::Format_ARGB32_Premultiplied);
  image.setDevicePixelRatio(pixels);
  image.fill(Qt::transparent);
  const float left = float(area.left()), columns = float(image.width());
  for (int row = 0; row < image.height(); ++row) {
    QRgb* line = reinterpret_cast<QRgb*>(image.scanLine(row));
    const float y = float(area.top()) + (float(row) + 0.5f) / pixels;
    const std::pair<float, float> range = reach(y);
    const int first = int(std::clamp((range.first - left) * pixels, 0.0f, columns));
    const int last = int(std::clamp((range.second - left) * pixels + 1, 0.0f, columns));
    for (int column = first; column < last; ++column) {
      line[column] = shade(left + (float(column) + 0.5f) / pixels, y, pixels);
    }
  }
  painter.drawImage(area.topLeft(), image);
}

template <class Shade>
void PaintPixels(QPainter& painter, const QRect& area, Shade shade) {
  const std::pair<float, float> wholeRow(area.left(), area.right() + 1);
  PaintPixels(
      painter, area, [=](float) { return wholeRow; }, shade);
}

// A colour (0x00BBGGRR) of which a part falls on a pixel; `light` 0 is black, 1 the colour, 2 would be white.
inline QRgb Ink(uint32_t colour, float coverage, float light = 1) {
  const float white = light > 1 ? (light - 1) * 255 : 0, own = light > 1 ? 2 - light : light;
  const auto channel = [&](int shift) { return int((float(colour >> shift & 0xFF) * own + white) * coverage); };
  return qRgba(channel(0), channel(8), channel(16), int(255 * coverage));
}

// The window in which a gauge shows the number of a slot: the live value, the held peak, or "-" when there is none.
class NumberWindow {
 public:
  void Place(const GaugeFace& face, const QRect& place);
  void DrawBackground(QPainter& painter, const GaugeFace& face) const;
  bool TakeValue(const GaugeFace& face, int slot);  // answers whether it looks different from then on
  void Draw(QPainter& painter) const;
  const QRect& Area() const { return area; }

 private:
  QRect area;
  QFont font;
  bool isCentred = false;
  bool hasHalo = false;
  QString text;
  QColor colour;
  QColor caret;  // valid while the number is a peak
};

}  // namespace gauge
