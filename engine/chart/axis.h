#pragma once

#include <QString>
#include <vector>

namespace engine {

// Where the values of one axis lie on the surface, in pixels.
class AxisMap {
 public:
  // A negative length lets values grow towards smaller pixels.
  void Set(float valueOrigin, float valueRange, float pixelOrigin, float pixelLength, float zoom);
  float Exact(float value) const { return (value - valueOrigin) * factor + pixelOrigin; }
  int ToPixel(float value) const;
  float ToValue(float pixel) const;
  float Factor() const { return factor; }
  AxisMap From(float value) const;  // the same axis, which begins with this value in place of 0

 private:
  float valueOrigin = 0, pixelOrigin = 0, factor = 1;
};

// The distance of two labelled grid lines on an axis of this span.
float NiceStep(float span);
float RoundDownToStep(float value, float step);

// Seconds as " 1m15.50" or "1h02m5.00".
QString FormatTimeLabel(float seconds);

// With how many decimals the multiples of a step are written.
int LabelDecimals(float step);

// What a scale's labels are divided by, so that they stay short.
int LabelDivisor(float top);

struct GridLine {
  float value;
  int pixel;
  int number;  // of lines since the beginning of the axis: each fifth has a label

  bool IsLabelled(int stride = 1) const { return number % (5 * stride) == 0; }
};

// The grid of a horizontal axis, fifths of a step apart, between two pixels.
std::vector<GridLine> HorizontalGrid(const AxisMap& axis, float step, int left, int right);

// The grid of a vertical scale that begins at the value `lowest`, from `bottom` upwards.
std::vector<GridLine> VerticalGrid(const AxisMap& axis, float lowest, float step, int bottom);

struct Band {
  int top, bottom;
};

// Every other band between lines this far apart is darker, from the first line above and below the axis on.
std::vector<Band> GridBands(const AxisMap& axis, float distance, int bottom);

// Every how many labels one is written, so that labels of this width do not touch.
int LabelStride(double labelWidth, double distance);

}  // namespace engine
