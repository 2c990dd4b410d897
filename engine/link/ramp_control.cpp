#include "engine/link/ramp_control.h"

#include <algorithm>

#include "engine/link/controller_maps.h"
#include "engine/link/daq_link.h"
#include "engine/link/numbers.h"
#include "engine/trace.h"
#include "platform/clock.h"
#include "shared/channel_keys.h"
#include "shared/chart_options.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

using namespace shared;

namespace engine {

namespace {

constexpr float noBrake = 0.000001f;
enum RateSource { NoMap, BySpeed, ByPressure };  // CTRL_ramp_map_enabled

}  // namespace

// The boost pressure rises gradually by itself: its next rate would come before the last one is reached.
bool RampControl::IsGradual() const {
  return link.RecCtrl(CTRL_ramp_transition_time) > 0 && link.Choice(CTRL_ramp_map_enabled) != ByPressure;
}

float RampControl::TakeCommand(int key, float value) {
  if (key == CMD_RAMP_RATE) from = target = value;
  if (!IsGradual()) return value;
  if (key == CMD_MODE) {
    const int64_t mode = Whole(value);
    if (mode == TM_INERTIAL || mode == TM_STEADY) {
      link.LastSent(CMD_RAMP_RATE, 0);
      start = -1;
    } else if (mode == TM_RAMP) {
      start = platform::Now();
      brake = link.BrakeOutput();
    }
  }
  if (key == CMD_RAMP_RATE) {
    const bool isRamping = link.LastSent(CMD_MODE) == float(TM_RAMP);
    from = isRamping ? link.LastSent(CMD_RAMP_RATE) : 0;
    if (from == target) return value;  // without a difference no transition would bring it back from 0
    if (isRamping) start = platform::Now();
    brake = link.BrakeOutput();
    return 0;
  }
  return value;
}

void RampControl::TickStep() {
  if (link.LastSent(CMD_MODE) != float(TM_RAMP)) return;
  if (link.RecCtrl(CTRL_ramp_brake_decay) != 0) {
    FollowBrake();
  } else {
    Transition();
  }
}

// The rate rises as far as the brake takes up load, and dies away without it.
void RampControl::FollowBrake() {
  const float frames = std::max(link.RecCtrl(CTRL_ramp_transition_time) * 50, 50.f);
  const float output = link.BrakeOutput();
  brake = std::max(frames * brake / (frames + 1), 0.f);
  float rate = link.LastSent(CMD_RAMP_RATE);
  if (output > brake && output > 0) {
    rate = std::min((rate * frames + (output - brake) * 50) / (frames + 1), target);
  } else if (output <= noBrake) {
    rate = rate * frames / (frames + 1);
  }
  Send(rate);
}

void RampControl::Transition() {
  if (link.RecCtrl(CTRL_ramp_transition_time) <= 0 || target == from || start < 0) return;
  const float time = std::max(link.RecCtrl(CTRL_ramp_transition_time), 0.1f);
  const auto passed = static_cast<float>(platform::Now() - start);
  float rate = from + passed * (target - from) / time;
  if (passed >= time) {
    rate = from = target;
    start = -1;
  }
  Send(rate);
}

// The rate goes out on every tick, so a lost one needs no repeat.
void RampControl::Send(float rate) {
  link.LastSent(CMD_RAMP_RATE, rate);
  link.SendOnce(CMD_RAMP_RATE, rate);
}

void RampControl::FrameStep() {
  const int source = link.Choice(CTRL_ramp_map_enabled);
  if (source == NoMap) {
    ChangeOnce();
  } else if (link.Choice(CTRL_waiting) < WM_RECORD) {
    lastPressure = lastPressureRate = 0;  // until the recording begins, the rate is the one that the program has set
  } else if (source == BySpeed) {
    FollowMap();
  } else if (source == ByPressure) {
    FollowPressure();
  }
}

void RampControl::Rearm() {
  changed = false;
  if (link.LastSent(CMD_MODE) != float(TM_RAMP)) start = -1;  // a ramp that was started by hand still gets its rate
  mapPoint = 0;
}

void RampControl::ChangeOnce() {
  const float at = link.RecCtrl(CTRL_ramp_change_rpm);
  if (changed || link.Choice(CTRL_waiting) < WM_RECORD || at <= 0 || link.RecCtrl(CTRL_calc_rpm) <= at) return;
  changed = true;
  const float slope = link.RecCtrl(CTRL_ramp_change_slope);
  link.SendCommand(CMD_RAMP_RATE, slope == 0 ? -link.LastSent(CMD_RAMP_RATE) : slope);
}

void RampControl::FollowMap() {
  if (mapPoint + 1 >= ControllerMaps::points) return;
  const float here = link.Map(MAP_RAMP_RPM, mapPoint), next = link.Map(MAP_RAMP_RPM, mapPoint + 1);
  const float rpm = link.RecCtrl(CTRL_calc_rpm);
  if (next == 0 || (next >= here ? rpm <= next : rpm >= next)) return;
  const float slope = link.Map(MAP_RAMP_SLOPE, ++mapPoint);
  qCDebug(trace, "#%d, p: %d, n: %d, c: %d, s: %d", mapPoint, Whole32(here), Whole32(next), Whole32(rpm),
          Whole32(slope));
  link.SendCommand(CMD_RAMP_RATE, slope);
}

void RampControl::FollowPressure() {
  const int key = link.Choice(CTRL_RP_turbo_ch);
  const float unit = key == CH_OBD_INTAKE_AIR_PRES ? 0.01f : 1;  // of a bar: the vehicle tells kPa
  const float pressure = key >= 32 && key <= 255 ? link.LiveValue(key) * unit : 0;
  if (pressure <= lastPressure && link.RecCtrl(CTRL_RP_increase_rate_only) != 0) return;
  lastPressure = pressure;
  const float minRate = link.RecCtrl(CTRL_RP_min_rate), maxRate = link.RecCtrl(CTRL_RP_max_rate);
  const float low = link.RecCtrl(CTRL_RP_min_pressure), high = link.RecCtrl(CTRL_RP_max_pressure);
  const float between = minRate + std::max(maxRate - minRate, 10.f) * (pressure - low) / std::max(high - low, 0.1f);
  const auto rate = static_cast<float>(Whole(pressure <= low ? minRate : pressure >= high ? maxRate : between));
  if (rate == lastPressureRate) return;
  lastPressureRate = rate;
  link.SendCommand(CMD_RAMP_RATE, rate);
}

}  // namespace engine
