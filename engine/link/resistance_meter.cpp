#include "engine/link/resistance_meter.h"

#include <algorithm>
#include <numeric>

#include "engine/link/daq_link.h"
#include "engine/link/numbers.h"
#include "shared/channel_keys.h"
#include "shared/rec_ctrl.h"

using namespace shared;

namespace engine {

namespace {

constexpr int trustedCount = 50;  // values that make an average, unless the window is smaller

}  // namespace

float RatioAverager::Update(float value, float divisor) {
  if (value <= 10 || divisor < 1) {
    Reset();
    return -1;
  }
  smooth = (weight * smooth + value) / (weight + 1);
  const float ratio = smooth / divisor;
  sum += ratio - ring[next];
  ring[next] = ratio;
  count = std::min(count + 1, window);
  if (++next == window) {
    next = 0;
    sum = std::accumulate(ring.begin(), ring.begin() + window, 0.f);  // rounding must not add up over hours
  }
  full = full || count >= std::min(window, trustedCount);
  return sum / static_cast<float>(count);
}

void RatioAverager::Reset() {
  ring.fill(0);
  next = count = 0;
  full = false;
  sum = smooth = 0;
}

void RatioAverager::Window(int size) {
  window = std::clamp(size, 1, capacity);
  Reset();
}

void ResistanceMeter::Weight(int value) {
  for (RatioAverager& supply : supplies) supply.weight = static_cast<float>(std::max(value, 0));
}

void ResistanceMeter::Window(int size) {
  for (RatioAverager& supply : supplies) supply.Window(size);
}

void ResistanceMeter::Step() {
  if (link.RecCtrl(CTRL_ENABLE_R_MEAS) == 0) return;
  for (int i = 0; i < 4; ++i) {
    const int current = CH_CAN_VRX1 + i, voltage = CH_VRX1_VOLT + i, resistance = CH_VRX1_R + i;
    if (link.Timeout(current) <= 0 || link.Timeout(voltage) <= 0) continue;
    const float value = supplies[i].Update(link.LiveValue(voltage), link.LiveValue(current));
    if (supplies[i].IsValid()) {
      link.SetLiveValue(resistance, static_cast<float>(Whole(value)));
      link.RawValue(resistance, static_cast<uint16_t>(Whole(value * 10)));
    } else {
      link.RawValue(resistance, 0);
      link.Timeout(resistance, DaqLink::frameTimeout);
    }
  }
}

}  // namespace engine
