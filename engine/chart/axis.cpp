#include "engine/chart/axis.h"

#include <algorithm>
#include <cmath>

#include "platform/shown_number.h"

namespace engine {

namespace {

constexpr int maxGridLines = 1000;

// Cut to a range that drawing can take, so that a value far outside the chart does no harm.
int Truncate(float pixel) {
  return std::isnan(pixel) ? 0 : static_cast<int>(std::clamp(pixel, -1e6f, 1e6f));
}

// Of lines this far apart, numbered from the value 0 on, the last one up to the value at a pixel.
int LineBefore(const AxisMap& axis, double distance, int pixel) {
  return Truncate(static_cast<float>(std::floor(axis.ToValue(static_cast<float>(pixel)) / distance)));
}

}  // namespace

void AxisMap::Set(float newValueOrigin, float valueRange, float newPixelOrigin, float pixelLength, float zoom) {
  valueOrigin = newValueOrigin;
  pixelOrigin = newPixelOrigin;
  if (std::abs(pixelLength) < 1) pixelLength = pixelLength < 0 ? -1 : 1;
  factor = pixelLength / std::max(valueRange, 0.1f) * std::max(zoom, 0.5f);
  if (std::abs(factor) < 0.0001f) factor = factor < 0 ? -0.0001f : 0.0001f;
}

int AxisMap::ToPixel(float value) const {
  return Truncate(Exact(value));
}

float AxisMap::ToValue(float pixel) const {
  const float distance = pixel - pixelOrigin;
  return (factor > 0 && distance < 0 ? 0 : distance) / factor + valueOrigin;
}

AxisMap AxisMap::From(float value) const {
  AxisMap moved = *this;
  moved.valueOrigin += value;
  return moved;
}

float NiceStep(float span) {
  static constexpr float steps[][2] = {{0.1f, 0.01f},   {0.2f, 0.02f},   {0.5f, 0.05f},    {1, 0.1f},     {2, 0.2f},
                                       {5, 0.5f},       {10, 1},         {20, 2},          {50, 5},       {100, 10},
                                       {150, 15},       {220, 20},       {500, 50},        {1200, 100},   {2000, 250},
                                       {7000, 500},     {12000, 1000},   {15000, 2000},    {30000, 3000}, {50000, 5000},
                                       {100000, 10000}, {500000, 50000}, {1000000, 100000}};
  for (const auto& [limit, step] : steps) {
    if (span <= limit) return step;
  }
  return 500000;
}

float RoundDownToStep(float value, float step) {
  return step * std::trunc(value / step);
}

QString FormatTimeLabel(float seconds) {
  const int minutes = Truncate(seconds * 0.016666668f);
  const double rest = seconds - 60.0f * minutes;
  if (minutes <= 0) return platform::ShownNumber(rest, 2);
  if (minutes < 60) return QString::asprintf("%2dm%3.2f", minutes, rest);
  return QString::asprintf("%dh%02dm%3.2f", minutes / 60, minutes % 60, rest);
}

int LabelDecimals(float step) {
  int decimals = 0;
  for (float scaled = std::abs(step); decimals < 2 && std::abs(scaled - std::round(scaled)) > 0.001f * scaled;
       scaled *= 10) {
    ++decimals;
  }
  return decimals;
}

int LabelDivisor(float top) {
  return top > 100000 ? 1000 : top > 1000 ? 100 : 1;
}

std::vector<GridLine> HorizontalGrid(const AxisMap& axis, float step, int left, int right) {
  std::vector<GridLine> lines;
  const double fifth = 0.2 * step;
  // ToValue does not look left of the axis' origin: one line more than needed is left out below.
  const int first = LineBefore(axis, fifth, left) - 1;
  for (int number = first; number < first + maxGridLines; ++number) {
    const auto value = static_cast<float>(number * fifth);
    const int pixel = axis.ToPixel(value);
    if (pixel >= right) break;
    if (pixel > left) lines.push_back({value, pixel, number});
  }
  return lines;
}

std::vector<GridLine> VerticalGrid(const AxisMap& axis, float lowest, float step, int bottom) {
  std::vector<GridLine> lines;
  const double fifth = 0.2 * step;
  const int first = LineBefore(axis, fifth, bottom);
  for (int number = first; number < first + maxGridLines; ++number) {
    const auto distance = static_cast<float>(number * fifth);
    const int pixel = axis.ToPixel(distance);
    if (pixel <= 0) break;
    if (pixel < bottom) lines.push_back({lowest + distance, pixel, number});
  }
  return lines;
}

std::vector<Band> GridBands(const AxisMap& axis, float distance, int bottom) {
  std::vector<Band> bands;
  const int first = LineBefore(axis, distance, bottom);
  for (int number = first; number < first + maxGridLines; ++number) {
    const auto edge = [&](int of) { return std::clamp(axis.ToPixel(static_cast<float>(of) * distance), 0, bottom); };
    const Band band{edge(number + 1), edge(number)};
    if (band.bottom == 0) break;
    const bool dark = number < 0 ? number % 2 == 0 : number % 2 == 1;  // the same on both sides of the zero line
    if (dark && band.top < band.bottom) bands.push_back(band);
  }
  return bands;
}

int LabelStride(double labelWidth, double distance) {
  for (int stride : {1, 2, 5, 10, 20, 50}) {
    if (distance * stride >= labelWidth) return stride;
  }
  return 100;
}

}  // namespace engine
