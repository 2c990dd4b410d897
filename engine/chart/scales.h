#pragma once

#include <QByteArray>
#include <vector>

namespace engine {

constexpr int scaleWidth = 42;  // pixels

// A channel that asks for a scale beside the plot.
struct ScaleRequest {
  int key;
  bool right;
  int group;  // ch_group
};

struct ScalePlace {
  int key;
  int x, width;
  bool right;
  bool main;      // the grid follows this one
  bool labelled;  // the others only name a channel that shares the next scale
};

struct ScaleLayout {
  std::vector<ScalePlace> scales;
  int plotLeft, plotRight;
};

// Puts the scales side by side, the main one next to the plot. A side without any keeps the room for one.
ScaleLayout PlaceScales(const std::vector<ScaleRequest>& queue, int mainKey, int width, int room);

// What the order of the scales needs to know of a channel.
struct QueueChannel {
  int key;
  bool shown;     // visible and not hidden
  bool internal;  // gets a scale only when there is nothing else
  bool right;
};

// The keys that keep their scales when `selectedKey` (0: none) becomes the main one, last in the queue. On each side
// the latest `perSide` stay.
QByteArray NextScalesQueue(const QByteArray& queue, int selectedKey, const std::vector<QueueChannel>& channels,
                           int perSide);

}  // namespace engine
