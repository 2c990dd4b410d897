/*
 * Turns each raw word of a frame into a live value: Process renews the channel's timeout, feeds
 * the roller counters, scales, corrects, filters and caps, then stores the result in DaqLink. The
 * main roller's word has to come before the engine's in a frame, because EngineSpeed uses the
 * roller speed and calculated rpm that it leaves behind. CountDistance runs on elapsed time and
 * relies on whether the last roller computation found them turning.
 */
#include "engine/link/channel_intake.h"

#include <algorithm>
#include <numbers>
#include <numeric>
#include <utility>

#include "engine/data/channel_series.h"
#include "engine/data/dyno_test.h"
#include "engine/engine.h"
#include "engine/link/daq_link.h"
#include "engine/link/numbers.h"
#include "engine/link/unit_identity.h"
#include "shared/channel_keys.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

using namespace shared;

namespace engine {

namespace {

constexpr int oldestFirmware = 1;
constexpr float fineThermocouple = 0.1f;
constexpr float fineAnalogue = 5.f / 32767;

bool IsThermocouple(int key) {
  return key >= CH_TERMO1 && key <= CH_TERMO8;
}
bool IsAnalogue(int key) {
  return key >= CH_ANA1 && key <= CH_ANA8;
}

}  // namespace

bool ChannelIntake::Process(int key, uint16_t raw, bool fine) {
  if (key < 1 || key > 255) return false;
  // Has to be read before the next line renews the timeout.
  const bool isFirst = link.Timeout(key) <= 0;  // after it was missing
  link.Timeout(key, DaqLink::frameTimeout);
  link.RawValue(key, raw);
  const UnitIdentity& unit = link.Unit();
  const bool oldest = unit.firmware == oldestFirmware;
  if (oldest && key == CH_CALC_TQ1) {
    // The oldest units send their cold junction under this key, in half kelvins: a raw 590 is 22
    // °C and moves a stored 16 to 17. It corrects CH_TERMO1 below and gets no live value of its
    // own.
    coldJunction = std::max((static_cast<float>(raw) * 0.5f - 273 + coldJunction * 5) / 6, 0.f);
    return false;
  }
  // Old keys are translated before the counters are taken, so that RollerSpeeds sees the newer
  // keys.
  if (unit.SendsBareRecords() && key == CH_OLD_INT_DT) key = CH_INTERP0_DT;
  if (unit.SendsBareRecords() && key == CH_OLD_INT_PUL) key = CH_INTERP0_PUL;
  rollers.TakeCounter(key, raw);
  // Stands before the channel lookup, so the rollers are computed even if the live test lacks this
  // channel.
  if (key == CH_ROLLER_M) TakeRollers();

  ChannelSeries* channel = engine.Live().ChannelOf(key);
  if (!channel) return false;
  float value = Scaled(*channel, raw, fine);
  const int32_t last = link.LastSample();
  if ((key == CH_ROLLER_M || key == CH_ENGINE) && channel->formula.size() > 1) {
    value = channel->formulaEngine.Compute(last);
  }
  if (key == CH_ROLLER_M) {
    // Leaves early: the main roller skips the channel's evaluation, filter and upper limit.
    TakeMainRoller(value);
    return true;
  }
  if (key == CH_ENGINE) value = EngineSpeed(value);

  if (oldest && key == CH_TERMO1) value += coldJunction;
  if (IsThermocouple(key) && channel->userScale == 0.1f && unit.firmware < 3) value *= 10;
  value = channel->Evaluate(value, last);
  const float weight = IsThermocouple(key) ? link.RecCtrl(CTRL_Thermo_Filter)
                       : IsAnalogue(key)   ? link.RecCtrl(CTRL_Analog_Filter)
                                           : 0;
  // A weight of 3 turns an old 20 and a new 24 into 21. After a gap the live value has been
  // cleared to 0, so the first one is taken unfiltered instead of being dragged down.
  if (weight > 0 && !isFirst) value = (link.LiveValue(key) * weight + value) / (weight + 1);
  // A limit of 0 means that there is none.
  if (channel->maxv != 0) value = std::min(value, channel->maxv);
  link.SetLiveValue(key, value);
  return true;
}

float ChannelIntake::Scaled(ChannelSeries& channel, uint16_t raw, bool fine) const {
  const float value = channel.isSigned ? static_cast<float>(static_cast<int16_t>(raw)) : static_cast<float>(raw);
  if (!channel.IsLoadCell()) {
    // Missing scales are replaced in the channel itself, so they stay set; load cells keep a 0.
    if (channel.rawScale == 0) channel.rawScale = 1;
    if (channel.userScale == 0) channel.userScale = 0.1f;
  }
  float scale = channel.rawScale;
  // Fine steps replace the raw scale alone; the user's scale and both offsets still apply.
  if (fine && IsThermocouple(channel.key)) scale = fineThermocouple;
  if (fine && IsAnalogue(channel.key)) scale = fineAnalogue;
  return scale * channel.userScale * (value - channel.rawOffset) + channel.userOffset;
}

void ChannelIntake::TakeRollers() {
  const float ratio = link.RecCtrl(CTRL_fixed_ratio);
  turning = rollers.Compute();
  if (turning) {
    link.SetLiveValue(CH_ROLLER_M, rollers.Average());
    if (!link.Unit().HasLpc()) link.SetKeyValue(CH_CALC_RPM, rollers.Average() * ratio);
  }
  calculatedRpm = link.LiveValue(CH_CALC_RPM);
  link.SetKeyValue(CH_RATIO, ratio);
  const float outside = link.LiveValue(CH_OBD_ENGINE);
  // A speed from OBD stands in while the engine channel shows 0.
  if (link.RecCtrl(CTRL_Overwrite_RPM) != 0 && link.LiveValue(CH_ENGINE) == 0 && outside > 0) {
    link.SetLiveValue(CH_ENGINE, outside);
  }
}

void ChannelIntake::TakeMainRoller(float value) {
  if (value == 0) rollers.ForgetAccelerations();
  const UnitIdentity& unit = link.Unit();
  // Here the value passed in is not stored, since TakeRollers has already set the average from the
  // intervals.
  if (link.RecCtrl(CTRL_interpolation) != 0 && unit.firmware >= 3) {
    // Rollers that stand send no more intervals: the average goes with their own values.
    float sum = 0;
    for (int i = 0; i < 4; ++i) sum += link.LiveValue(CH_ROLLER1 + i);
    if (sum == 0) link.SetLiveValue(CH_ROLLER_M, 0);
  } else {
    if (unit.firmware == oldestFirmware) {
      // The oldest units send a period instead of a speed; one above 65530 counts as standing, and
      // 0 must not reach the division.
      const auto period = static_cast<float>(value > 65530 ? 0 : Whole(value));
      value = period == 0 ? 0 : link.RecCtrl(CTRL_pic_cte) / period * 2;
    }
    link.SetLiveValue(CH_ROLLER_M, value);
  }
  rollerSpeed = link.LiveValue(CH_ROLLER_M);
}

float ChannelIntake::EngineSpeed(float value) {
  const bool oldest = link.Unit().firmware == oldestFirmware;
  if (oldest) value *= 10;
  // During a recording a measured 0 is kept rather than simulated from the rollers.
  const bool keepsZero = link.RecCtrl(CTRL_datarec) != 0 && value == 0;
  if (link.RecCtrl(CTRL_simulateRPM) != 0 && !keepsZero) value = link.RecCtrl(CTRL_fixed_ratio) * rollerSpeed;
  link.Item(CTRL_calc_rpm) = calculatedRpm;
  const bool smooth = link.Choice(CTRL_waiting) > WM_GAUGES && link.LastSent(CMD_MODE) != float(TM_INERTIAL);
  // A filtered 1000 with rollers at 1160 becomes 1010. Without smoothing it follows directly, so
  // the filter later starts from the present speed.
  filteredSpeed = smooth ? (filteredSpeed * 15 + rollerSpeed) / 16 : rollerSpeed;
  if (oldest) {  // the roller speed of the oldest units jitters
    // The mean of the last four replaces rollerSpeed after filteredSpeed has taken the unaveraged
    // one.
    recentSpeeds[nextRecent++ % recentSpeeds.size()] = rollerSpeed;
    rollerSpeed = std::accumulate(recentSpeeds.begin(), recentSpeeds.end(), 0.f) / recentSpeeds.size();
  }
  return value;
}

void ChannelIntake::CountDistance(float seconds) {
  const float metresPerTurn = link.RollerDiameter() / 1000 * std::numbers::pi_v<float>;
  constexpr float longestPause = 1;  // between two teeth, before rollers count as standing
  sinceTooth = std::min(sinceTooth + seconds, longestPause);
  // Time gathered since the last tooth is used up here: 0.1 s at 600 rpm is one turn. The cap
  // above keeps a long standstill from counting as distance.
  if (turning) link.Item(CTRL_Odometer) += rollers.Average() / 60 * std::exchange(sinceTooth, 0.f) * metresPerTurn;
  link.SetLiveValue(CH_ODOMETER_M, link.RecCtrl(CTRL_Odometer));
}

}  // namespace engine
