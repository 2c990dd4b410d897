/*
 * Lays out the scales beside the plot and decides which channels keep one. The queue runs from the
 * oldest key to the main one at its end; PlaceScales works from the outer edges inwards in that
 * order, and NextScalesQueue builds the next queue with the selected key last.
 */
#include "engine/chart/scales.h"

#include <algorithm>

namespace engine {

namespace {

constexpr int longestNextQueue = 10;

const QueueChannel* Find(const std::vector<QueueChannel>& channels, int key) {
  const auto found = std::ranges::find(channels, key, &QueueChannel::key);
  return found == channels.end() ? nullptr : &*found;
}

}  // namespace

ScaleLayout PlaceScales(const std::vector<ScaleRequest>& queue, int mainKey, int width, int room) {
  ScaleLayout layout{{}, 0, width};
  const auto place = [&](const ScaleRequest& scale, bool labelled) {
    const int taken = labelled ? room : room / 2;
    if (scale.right) layout.plotRight -= taken;
    // On the right the edge moves before the scale is stored, on the left after it, as x is the
    // left side of the scale in both cases.
    layout.scales.push_back({scale.key, scale.right ? layout.plotRight : layout.plotLeft, taken, scale.right,
                             scale.key == mainKey, labelled});
    if (!scale.right) layout.plotLeft += taken;
  };

  for (const bool right : {false, true}) {
    std::vector<ScaleRequest> side;
    std::ranges::copy_if(queue, std::back_inserter(side), [&](const auto& scale) { return scale.right == right; });
    if (side.empty()) (right ? layout.plotRight : layout.plotLeft) += right ? -room : room;
    for (size_t i = 0; i < side.size() && side[i].key != mainKey; ++i) {
      // With a room of 42, a left scale that shares its group with the main one behind it takes 21
      // pixels at 0; the main one follows at 21 and the plot begins at 63.
      place(side[i], i + 1 == side.size() || side[i + 1].group != side[i].group);
    }
  }
  const auto main = std::ranges::find(queue, mainKey, &ScaleRequest::key);
  if (main != queue.end()) place(*main, true);
  return layout;
}

QByteArray NextScalesQueue(const QByteArray& queue, int selectedKey, const std::vector<QueueChannel>& channels,
                           int perSide) {
  const QueueChannel* selected = Find(channels, selectedKey);
  // A hidden or internal channel counts as no selection.
  if (selected && (!selected->shown || selected->internal)) selected = nullptr;

  QByteArray keys;
  for (const char key : queue.isEmpty() ? QByteArray("23") : queue) {
    const QueueChannel* channel = Find(channels, static_cast<uchar>(key));
    // The selected key is left out here and added at the end, so that it appears once.
    if (channel && channel != selected && channel->shown && !channel->internal) keys.append(key);
  }
  if (selected) keys.append(static_cast<char>(selected->key));

  QByteArray kept;
  int count[2] = {0, 0};
  // Walking from the newest key back lets the oldest drop out when a side is full; prepending
  // restores the order.
  for (auto key = keys.crbegin(); key != keys.crend() && kept.size() < longestNextQueue; ++key) {
    if (++count[Find(channels, static_cast<uchar>(*key))->right] <= perSide) kept.prepend(*key);
  }

  const auto addFirstShown = [&](int place) {
    for (const QueueChannel& channel : channels) {
      const char key = static_cast<char>(channel.key);
      if (channel.shown && !kept.contains(key)) {
        kept.insert(place, key);
        return;
      }
    }
  };
  if (kept.isEmpty()) addFirstShown(0);
  // The selected channel stays the main one.
  if (kept.size() == 1) addFirstShown(selected ? 0 : 1);
  return kept;
}

}  // namespace engine
