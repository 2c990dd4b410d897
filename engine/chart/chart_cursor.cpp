#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/chart/chart_view.h"
#include "engine/data/channel_series.h"
#include "engine/data/dyno_test.h"
#include "engine/engine.h"
#include "shared/test_fields.h"

namespace engine {

using namespace shared;

int32_t ChartView::TimeOffset(int key) const {
  const ChannelSeries* channel = bound->ChannelOf(key);
  return channel ? channel->timeOffset : 0;
}

// As the curve is drawn, moved by the channel's time offset: position 0 stands for nothing.
std::optional<float> ChartView::ValueAt(const DynoTest& test, int key, int32_t position, float fraction) const {
  const ChannelSeries* channel = test.ChannelOf(key);
  const int32_t at = position + TimeOffset(key);
  if (!channel || position <= 0 || at <= 0 || std::max(position, at) >= test.TestSize()) return std::nullopt;
  if (!channel->HasValue(at)) return std::nullopt;
  const float value = channel->GraphValue(channel->Filtered(at));
  if (fraction == 0 || at + 1 >= test.TestSize() || !channel->HasValue(at + 1)) return value;
  return value + (channel->GraphValue(channel->Filtered(at + 1)) - value) * fraction;
}

std::optional<float> ChartView::ValueAtCursor(int key) const {
  const int test = engine.options.TestSelCUR;
  if (test < 0 || test >= static_cast<int>(engine.stored.size())) return std::nullopt;
  return ValueAt(*engine.stored[test], key, cursor.position, cursor.fraction);
}

// The sample of a channel's curve under a point. Over time it follows from x alone; over speed, where a run passes each
// speed twice, the branch nearest to the point counts, or with `runFirst` the run before its coast-down.
ChartView::Sample ChartView::SampleAt(QPoint point, const DynoTest& test, int key, bool runFirst) {
  Sample sample;
  const int channelIndex = test.FindCh(key);
  const ChannelSeries* speed = XChannel(const_cast<DynoTest&>(test));
  const ChannelSeries* scale = channelIndex >= 0 && speed ? UseScaleOf(key) : nullptr;
  if (!scale) return sample;
  const ChannelSeries& channel = *test.channels[channelIndex];
  if (!channel.visible && kind != Bottom) {
    sample.pixel = yMap.ToPixel(0 - scale->ScaleBottom());
    return sample;
  }
  const TestDataT& header = test.header;
  sample.x = xMap.ToValue(point.x());
  if (options.graphMode == GM_MODE_TIME) {
    const double exact = (sample.x - header.timeOffset) * KnownFrequency(channel.frequency);
    const double whole = std::isnan(exact) ? 0 : std::trunc(std::clamp(exact, -1e9, 1e9));
    sample.fraction = static_cast<float>(std::max(exact - whole, 0.0));
    sample.position = static_cast<int32_t>(whole) + header.precount;
    if (sample.position < 0 || sample.position >= channel.position) sample.position = 0;
    if (options.hideNegative && header.pos_negative > 0 && header.pos_negative < sample.position) sample.position = -1;
  } else {
    const float graphValue = yMap.ToValue(point.y()) + scale->ScaleBottom();
    const float value = channel.graphScale != 0 ? (graphValue - channel.graphOffset) / channel.graphScale : graphValue;
    const float x = test.xRatio != 0 ? sample.x / test.xRatio : sample.x;
    sample.position = test.PositionAtSpeed(channelIndex, x, value, runFirst);
    if (sample.position >= 1 && sample.position + 1 < speed->size) {
      const float x0 = speed->Filtered(sample.position), x1 = speed->Filtered(sample.position + 1);
      if (x1 != x0) sample.fraction = (x - x0) / (x1 - x0);
    }
  }
  sample.y = ValueAt(test, key, sample.position, sample.fraction).value_or(0);
  sample.pixel = yMap.ToPixel(sample.y - scale->ScaleBottom());
  return sample;
}

bool ChartView::IsComparing() const {
  const EngineOptions& host = engine.options;
  return (host.TestComparison & 1) && engine.stored.size() > 1 && host.TestSelCUR >= 0 && host.TestSelCUR2 >= 0 &&
         host.TestSelCUR != host.TestSelCUR2;
}

void ChartView::TrackCursor(const QPoint* newPointer) {
  EngineOptions& host = engine.options;
  const int count = static_cast<int>(engine.stored.size()), key = SelectedKey();
  if (newPointer) {
    pointer = {newPointer->x(), std::clamp(newPointer->y() - top, 0, std::max(height, 0))};
    cursorValid = true;
  }
  if (host.TestSelCUR < 0 || host.TestSelCUR >= count) host.TestSelCUR = 0;
  cursor.key = key;
  if (count == 0 || !bound->ChannelOf(key) || !engine.stored[host.TestSelCUR]->ChannelOf(key)) return;
  // The cursor reads the run. Its coast-down passes the same speeds: it counts below the X axis, where its power lies.
  const bool runFirst = std::min(pointer.y(), PlotFloor()) <= AxisLine();
  const Sample sample = SampleAt(pointer, *engine.stored[host.TestSelCUR], key, runFirst);
  cursor.position = sample.position;
  cursor.fraction = sample.fraction;
  cursor.x = sample.x;
  cursor.y = sample.y;
  cursorPoint = {pointer.x(), sample.pixel};

  if (!IsComparing()) return;
  if (host.TestSelCUR2 >= count) {
    host.TestSelCUR2 = -1;
    return;
  }
  const DynoTest& other = *engine.stored[host.TestSelCUR2];
  const Sample sample2 = SampleAt(pointer, other, key, runFirst);
  cursor.position2 = sample2.position;
  cursor.fraction2 = sample2.fraction;
  cursorPoint2 = {pointer.x(), sample2.pixel};
  cursorValid2 = other.FindCh(key) >= 0;
}

// A click selects the nearest curve and its test, or beside the plot the channel of the scale.
void ChartView::SelectAt(QPoint point) {
  point.ry() -= top;
  if (point.x() < plotLeft || point.x() >= plotRight) {
    const auto scale = std::ranges::find_if(
        scales, [&](const ScalePlace& place) { return point.x() >= place.x && point.x() < place.x + place.width; });
    if (scale != scales.end()) SelectKey(scale->key);
    return;
  }
  int nearest = -1, test = -1, key = 0;
  for (int i = 0; i < static_cast<int>(engine.stored.size()); ++i) {
    const DynoTest& candidate = *engine.stored[i];
    if (!candidate.header.visible) continue;
    for (const auto& channel : candidate.channels) {
      if (!IsShown(*channel)) continue;
      const Sample sample = SampleAt(point, candidate, channel->key);
      const int distance = std::abs(sample.pixel - point.y());
      if (nearest >= 0 && distance >= nearest) continue;
      if (!ValueAt(candidate, channel->key, sample.position, sample.fraction)) continue;  // no curve there
      nearest = distance;
      test = i;
      key = channel->key;
    }
  }
  if (test < 0) return;
  if (test != engine.options.TestSelCUR) {
    engine.options.TestSelCUR2 = std::exchange(engine.options.TestSelCUR, static_cast<int16_t>(test));
  }
  SelectKey(key);
}

}  // namespace engine
