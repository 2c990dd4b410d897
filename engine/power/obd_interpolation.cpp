// Smooth curves for channels whose source sends a new value only now and then.
#include "engine/data/dyno_test.h"
#include "engine/link/numbers.h"
#include "engine/power/catmull_rom.h"
#include "shared/channel_keys.h"

namespace engine {

using namespace shared;

namespace {

bool IsNew(float sample, float before) {
  return sample == Marked(sample) || Marked(sample) != Marked(before);
}

// A source that is lost leaves 0 without a mark: that is no point of the curve, which ends before it.
bool IsLost(float sample, float before) {
  return sample == 0 && Unmarked(before) != 0;
}

// The last four positions with a new value.
using Points = std::array<int32_t, 4>;

void Shift(Points& points, int32_t next) {
  points = {points[1], points[2], points[3], next};
}

constexpr Points none{-1, -1, -1, -1};

void FillBetween(ChannelSeries& channel, const Points& points, bool settled) {
  const auto [p0, p1, p2, p3] = points;
  if (p0 < 0 || p1 < 0) return;
  for (int32_t i = p1 + 1; i < p2; ++i) {
    const float t = static_cast<float>(i - p1) / static_cast<float>(p2 - p1);
    const float x = CatmullRom(channel.Raw(p0), channel.Raw(p1), channel.Raw(p2), channel.Raw(p3), t);
    channel.Write(i, settled ? Marked(x) : x);
    channel.WriteFiltered(i, x);
  }
}

void Interpolate(ChannelSeries& channel, int32_t end) {
  const bool startsWithData = channel.Raw(0) != 0;
  if (startsWithData) channel.Write(0, Marked(channel.Raw(0)));
  if (end == 0) channel.interpolationStart = 0;
  const int32_t start = channel.interpolationStart;
  Points points = none;
  if (start == 0 && startsWithData) points[3] = 0;
  for (int32_t i = start; i < std::min(end, channel.size); ++i) {
    const float sample = channel.Raw(i), before = channel.Raw(i - 1);
    if (!IsNew(sample, before)) continue;
    const bool isLost = IsLost(sample, before);
    Shift(points, isLost ? points[3] : i);
    FillBetween(channel, points, true);
    if (isLost) points = none;
  }
  Shift(points, points[3]);
  FillBetween(channel, points, false);

  // The next call needs the last points again, and looks back four seconds at most for them.
  const int32_t oldest = end - 200 > points[0] ? end - 200 : points[0] - 3;
  channel.interpolationStart = std::max(start, oldest);
}

}  // namespace

void DynoTest::InterpolateObd(int32_t end) {
  for (const auto& channel : channels) {
    if (ComesNowAndThen(channel->key)) Interpolate(*channel, end);
  }
}

}  // namespace engine
