/*
 * Shows up to two colour charts in windows of the caller and converts colours between RGB and HSL.
 * DD_DrawColour computes a picture pixel by pixel with DD_HSLtoRGB, and an event filter paints the
 * window from it until the chart is released or another window takes its place. The target is
 * painted over the window and not into the picture, so DD_GetPixel reads the plain colour beneath
 * it.
 */
#include <QEvent>
#include <QPainter>
#include <optional>

#include "gauge/dialix50/bound_gauge.h"
#include "gauge/dialix50/dialix50.h"
#include "platform/forms/colours.h"

using gauge::WholePart;

namespace {

// Paints its window from its picture, with the target over it.
class ColourChart : public QObject {
 public:
  ColourChart(QWidget* window, const QSize& size) : window(window), picture(size, QImage::Format_RGB32) {
    picture.fill(Qt::black);
    window->installEventFilter(this);
  }

  bool eventFilter(QObject*, QEvent* event) override {
    if (event->type() != QEvent::Paint) return false;
    QPainter painter(window);
    painter.drawImage(0, 0, picture);
    if (!target) return true;
    // Four bars around an open centre: a target at 100, 40 has its left bar at x 89 to 96 and its
    // right one at 105 to 112.
    for (const QRect& bar : {QRect(-11, 0, 8, 3), QRect(5, 0, 8, 3), QRect(0, -11, 3, 8), QRect(0, 5, 3, 8)}) {
      painter.fillRect(bar.translated(*target), Qt::black);
    }
    return true;
  }

  const QPointer<QWidget> window;
  QImage picture;
  std::optional<QPoint> target;
};

std::unique_ptr<ColourChart> colourCharts[2];

bool IsChart(int chart) {
  return chart == 0 || chart == 1;
}

// The repaint is only queued by update(), so it comes when the filter is already gone and the
// window paints itself. A window destroyed earlier reads as null here.
void Release(std::unique_ptr<ColourChart>& chart) {
  if (chart && chart->window) chart->window->update();
  chart.reset();
}

}  // namespace

int16_t DD_DrawColour(QWidget* window, int32_t chart, int32_t width, int32_t height, float hue, float saturation,
                      float lightness) {
  if (!IsChart(chart) || !window || width <= 0 || height <= 0) return 0;
  std::unique_ptr<ColourChart>& drawn = colourCharts[chart];
  // A new window gets a new picture without a target. Further calls for the same window keep the
  // target and the size of the first call, which is why the loops below stop at the smaller of the
  // two sizes.
  if (!drawn || drawn->window != window) {
    Release(drawn);
    drawn = std::make_unique<ColourChart>(window, QSize(width, height).boundedTo(QSize(8192, 8192)));
  }
  for (int y = 0; y < std::min(height, drawn->picture.height()); ++y) {
    QRgb* line = reinterpret_cast<QRgb*>(drawn->picture.scanLine(y));
    for (int x = 0; x < std::min(width, drawn->picture.width()); ++x) {
      // Divided by the requested size, so a picture cut to 8192 pixels shows a part of the chart
      // and not a squeezed whole. At width 360, column 90 has hue 90; the top row has saturation
      // 1.
      const int32_t colour = height > 50
                                 ? DD_HSLtoRGB(float(360.0 * x / width), float(1 - double(y) / height), lightness)
                                 : DD_HSLtoRGB(hue, saturation, float(double(x) / width));
      line[x] = qRgb(colour, colour >> 8, colour >> 16);
    }
  }
  window->update();
  return 0;
}

int32_t DD_GetPixel(int32_t chart, int32_t x, int32_t y) {
  if (!IsChart(chart)) return 0;
  const ColourChart* drawn = colourCharts[chart].get();
  return drawn && drawn->picture.valid(x, y) ? platform::ColourNumber(drawn->picture.pixelColor(x, y)) : -1;
}

int16_t DD_DrawTarget(QWidget* window, int16_t chart, int32_t x, int32_t y) {
  if (!IsChart(chart) || !window || !colourCharts[chart] || colourCharts[chart]->window != window) return 0;
  // Keeps the low 16 bits as a signed number: 65535 becomes -1.
  colourCharts[chart]->target = QPoint(int16_t(x), int16_t(y));
  window->update();
  return 0;
}

int16_t DD_ColorChartExit() {
  for (std::unique_ptr<ColourChart>& chart : colourCharts) Release(chart);
  return 0;
}

// Stored colours came out of exactly these roundings.
int32_t DD_HSLtoRGB(float hue, float saturation, float lightness) {
  // The float quotient is a hair above a sixtieth: hue 60 gives 1.00000005 and so falls into
  // sector 1. A double quotient would change the roundings.
  constexpr double perDegree = 1.0f / 60;
  const float c = float((1 - std::abs(2.0 * lightness - 1)) * saturation);
  const float x = float(c * (1 - std::abs(WholePart(hue) % 120 * perDegree - 1)));
  const float sectors[][3] = {{c, x, 0}, {x, c, 0}, {0, c, x}, {0, x, c}, {x, 0, c}, {c, 0, x}, {x, x, x}};
  const int sector = WholePart(hue * perDegree);
  // Hue 90 at saturation 1 and lightness 0.5 takes sector 1 with c 1 and x just under 0.5, which
  // is cut to red 127, green 255, blue 0: 0x00FF7F. A hue of 360 or more takes the last row, whose
  // equal parts make a grey.
  const float* parts = sectors[sector >= 0 && sector < 6 ? sector : 6];
  const double least = lightness - c / 2.0;
  int32_t colour = 0;
  for (int i = 0; i < 3; ++i) colour |= (WholePart((parts[i] + least) * 255) & 0xFF) << 8 * i;
  return colour;
}

int16_t DD_RGBtoHSL(int32_t colour, float* hue, float* saturation, float* lightness) {
  if (!hue || !saturation || !lightness) return 0;
  const auto part = [colour](int shift) { return float(colour >> shift & 0xFF) * (1.0f / 255); };
  const float r = part(0), g = part(8), b = part(16);
  const float most = std::max({r, g, b}), least = std::min({r, g, b}), spread = most - least;
  // Without a spread both divisions below would be by zero, as with black or white. The 6 keeps
  // the hue from going negative: 0xFF00FF gives -1 + 6 = 5, so 300 degrees.
  if (spread > 0) {
    const double d = spread;
    *hue = float(60 * (most == r ? (g - b) / d + (g < b ? 6 : 0) : most == g ? (b - r) / d + 2 : (r - g) / d + 4));
  }
  *lightness = float((double(most) + least) / 2);
  // Rounding may bring it a hair above 1.
  *saturation = spread > 0 ? std::min(float(spread / (1 - std::abs(2.0 * *lightness - 1))), 1.0f) : 0;
  return 0;
}
