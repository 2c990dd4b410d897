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

// The last four positions with a new value.
using Points = std::array<int32_t, 4>;

void Shift(Points& points, int32_t next) {
  points = {points[1], points[2], points[3], next};
}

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
  channel.Write(0, Marked(channel.Raw(0)));
  if (end == 0) channel.interpolationStart = 0;
  const int32_t start = channel.interpolationStart;
  Points points{-1, -1, -1, start == 0 ? 0 : -1};
  for (int32_t i = start; i < std::min(end, channel.size); ++i) {
    if (!IsNew(channel.Raw(i), channel.Raw(i - 1))) continue;
    Shift(points, i);
    FillBetween(channel, points, true);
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
    const int key = channel->key;
    if (key == CH_ENGINE || (key >= CH_OBD_BASE && key <= CH_EXT_ANA_LAST)) Interpolate(*channel, end);
  }
}

}  // namespace engine
