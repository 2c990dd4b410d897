#include "engine/chart/axis.h"

#include <algorithm>
#include <cmath>

namespace engine {

namespace {

constexpr int maxGridLines = 1000;

// Cut to a range that drawing can take, so that a value far outside the chart does no harm.
int Truncate(float pixel) {
  return std::isnan(pixel) ? 0 : static_cast<int>(std::clamp(pixel, -1e6f, 1e6f));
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
  if (minutes <= 0) return QString::asprintf("%3.2f", rest);
  if (minutes < 60) return QString::asprintf("%2dm%3.2f", minutes, rest);
  return QString::asprintf("%dh%02dm%3.2f", minutes / 60, minutes % 60, rest);
}

int LabelDecimals(float step) {
  int decimals = 0;
  for (float scaled = step; decimals < 2 && std::abs(scaled - std::round(scaled)) > 0.001f * scaled; scaled *= 10) {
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
  const double first = std::floor(axis.ToValue(static_cast<float>(left)) / fifth) - 1;
  for (int i = 0; i < maxGridLines; ++i) {
    const double index = first + i;
    const auto value = static_cast<float>(index * fifth);
    const int pixel = axis.ToPixel(value);
    if (pixel >= right) break;
    if (pixel > left) lines.push_back({value, pixel, std::fmod(index, 5) == 0});
  }
  return lines;
}

std::vector<GridLine> VerticalGrid(const AxisMap& axis, float lowest, float step, int bottom) {
  std::vector<GridLine> lines;
  const double fifth = 0.2 * step, first = std::ceil(lowest / fifth - 1e-3);
  const auto indexAt = [&](int pixel) { return (axis.ToValue(static_cast<float>(pixel)) + lowest) / fifth; };
  const auto walk = [&](double index, int direction) {
    for (int i = 0; i < maxGridLines; ++i, index += direction) {
      const auto value = static_cast<float>(index * fifth);
      const int pixel = axis.ToPixel(value - lowest);
      if (pixel <= 0 || pixel >= bottom) break;
      lines.push_back({value, pixel, std::fmod(index, 5) == 0});
    }
  };
  // The axis itself may lie outside: then the lines begin where they become visible.
  walk(std::max(first, std::floor(indexAt(bottom)) + 1), 1);
  walk(std::min(first - 1, std::ceil(indexAt(0)) - 1), -1);
  return lines;
}

std::vector<Band> GridBands(const std::vector<GridLine>& lines, bool everyLine, int zero, int bottom) {
  std::vector<Band> bands;
  const auto walk = [&](bool up) {
    int open = -1;
    for (const GridLine& line : lines) {
      if (line.pixel == zero || (line.pixel < zero) != up || !(everyLine || line.labelled)) continue;
      if (open < 0) {
        open = line.pixel;
      } else {
        bands.push_back({std::min(open, line.pixel), std::max(open, line.pixel)});
        open = -1;
      }
    }
    if (open >= 0) bands.push_back(up ? Band{0, open} : Band{open, bottom});
  };
  walk(true);
  walk(false);
  return bands;
}

int LabelStride(double labelWidth, double distance) {
  for (int stride : {1, 2, 5, 10, 20, 50}) {
    if (distance * stride >= labelWidth) return stride;
  }
  return 100;
}

}  // namespace engine
