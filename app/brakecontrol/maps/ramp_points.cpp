/*
 * Keeps the ramp's points as pairs of entries in two engine maps, under one index. No count is
 * stored: the list runs up to the first later time of 0, so points are added and removed by
 * shifting.
 */
#include "app/brakecontrol/maps/ramp_points.h"

#include "app/services/services.h"
#include "shared/chart_options.h"

namespace app {

using namespace shared;

int RampPointCount() {
  int count = 1;
  while (count < mostRampPoints && GetRampPoint(count).time != 0) ++count;
  return count;
}

RampPoint GetRampPoint(int index) {
  return {EngineControl->Map(MAP_RAMP_TIME_PCT, index), EngineControl->Map(MAP_RAMP_RPM_PCT, index)};
}

void SetRampPoint(int index, RampPoint point) {
  if (index >= mostRampPoints) return;
  EngineControl->Map(MAP_RAMP_TIME_PCT, index, 0, point.time);
  EngineControl->Map(MAP_RAMP_RPM_PCT, index, 0, point.speed);
}

void AddRampPoint(int after) {
  const RampPoint from = GetRampPoint(after), to = GetRampPoint(after + 1);
  // From the top down, so that each point is copied before its place is overwritten; a fifteenth
  // point drops out.
  for (int i = mostRampPoints - 1; i > after; --i) SetRampPoint(i, GetRampPoint(i - 1));
  const RampPoint halfway{(from.time + to.time) / 2, (from.speed + to.speed) / 2};
  // With (0, 0) at both ends the halfway time would be 0 and end the list, so the new point
  // becomes (100, 100).
  SetRampPoint(after + 1, halfway.time == 0 && after == 0 ? RampPoint{100, 100} : halfway);
}

void RemoveRampPoint(int index) {
  for (int i = index; i < mostRampPoints; ++i) SetRampPoint(i, GetRampPoint(i + 1));
}

}  // namespace app
