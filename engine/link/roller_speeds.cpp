#include "engine/link/roller_speeds.h"

#include <algorithm>
#include <numbers>
#include <utility>

#include "engine/data/dyno_test.h"
#include "engine/engine.h"
#include "engine/link/daq_link.h"
#include "engine/link/unit_identity.h"
#include "engine/link/unit_param_store.h"
#include "shared/bench.h"
#include "shared/channel_keys.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

using namespace shared;

namespace engine {

void RollerSpeeds::TakeCounter(int key, uint16_t value) {
  if (key == CH_INTERP0_DT) key = CH_INT1_LO;
  if (key == CH_INTERP0_PUL) key = CH_INT1_HI;
  if (key < CH_INT1_LO || key > CH_INT4_HI) return;
  Roller& roller = rollers[(key - CH_INT1_LO) / 2];
  ((key - CH_INT1_LO) % 2 ? roller.high : roller.low) = value;
  roller.isNew = true;
}

// An older unit measures one roller, unless the bench has both axles linked.
bool RollerSpeeds::HasOneRoller() const {
  return link.Unit().model < (engine.parameters->IsLegacy() ? DEVICE_QV6 : DEVICE_QV5);
}

int RollerSpeeds::Count() const {
  if (engine.Live().header._awd_mode == 0 && HasOneRoller()) return 1;
  return link.Unit().model == DEVICE_QV5 ? 2 : 4;
}

bool RollerSpeeds::IsEnabled(int roller) const {
  return IsInUse(engine.Live().header.rollers_array, roller) || (roller == 0 && HasOneRoller());
}

float RollerSpeeds::Prescaler() {
  float prescaler = link.LastSent(CMD_PRESCALER);
  if (prescaler < 1 || (prescaler > 1 && !link.Unit().HasPrescaler())) link.LastSent(CMD_PRESCALER, prescaler = 1);
  return prescaler;
}

// The tooth count that the unit reckons with; else the bench's.
float RollerSpeeds::Teeth(int roller) const {
  // In its legacy mode a unit with two axles measures the driven one with its first input.
  const bool isRear = roller % 2 || (link.Unit().model == DEVICE_QV5 && engine.parameters->IsLegacy() &&
                                     engine.Live().header.transmission == WD_REAR);
  const int key = isRear ? CMD_TEETH2 : CMD_TEETH;
  if (link.Unit().KnowsTeeth()) {
    for (const float known : {engine.parameters->Current(key), link.LastSent(key)})
      if (known != 0) return known;
  }
  return link.RollerTeeth();
}

bool RollerSpeeds::Compute() {
  const bool all = link.RecCtrl(CTRL_Record_all_rollers) != 0;
  const float prescaler = Prescaler();
  float sum = 0;
  int counted = 0;
  for (int i = 0; i < Count(); ++i) {
    Roller& roller = rollers[i];
    const float period = static_cast<float>((roller.high & 0xFF) << 16 | roller.low) / link.CounterClock();
    const auto pulses = static_cast<float>(roller.high >> 8);
    if (period <= 0 || pulses <= 0) continue;

    // A roller that is not in use has no known tooth count: the frequency of its pulses is recorded.
    const float frequency = pulses * prescaler / period;
    float rpm = IsEnabled(i) ? frequency * 60 / Teeth(i) : all ? frequency : 0;
    // An older unit sends no check bytes: a speed that jumps within one frame counts when the next reading confirms it.
    const bool isNext = roller.isNew && roller.period == 0;
    const bool jumps = link.Unit().SendsBareRecords() && !isNext && std::abs(rpm - roller.rpm) > roller.rpm / 8;
    if (jumps) rpm = roller.rpm;
    if (IsEnabled(i)) {
      sum += rpm;
      ++counted;
    }
    link.SetKeyValue(CH_ROLLER1 + i, rpm);
    if (std::exchange(roller.isNew, false) && roller.period > 0 && !jumps) {
      const float time = (period + roller.period) / 2;
      const float weight = time * samplesPerSecond;
      const float change = (rpm - roller.rpm) / time * std::numbers::pi_v<float> / 30;
      roller.acceleration = (change * weight + roller.acceleration) / (weight + 1);
    }
    link.SetKeyValue(CH_ACCEL1 + i, roller.acceleration);
    roller.rpm = rpm;
    roller.period = jumps ? 0 : period;
  }
  if (counted > 0) average = sum / static_cast<float>(counted);
  return counted > 0;
}

void RollerSpeeds::ForgetPeriods() {
  for (Roller& roller : rollers) roller.period = 0;
}

void RollerSpeeds::ForgetAccelerations() {
  for (Roller& roller : rollers) roller.acceleration = 0;
}

}  // namespace engine
