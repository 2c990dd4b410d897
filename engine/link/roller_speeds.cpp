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
#include "shared/unit_commands.h"

using namespace shared;

namespace engine {

namespace {

constexpr float framesPerSecond = 50;

}  // namespace

void RollerSpeeds::TakeCounter(int key, uint16_t value) {
  if (key == CH_INTERP0_DT) key = CH_INT1_LO;
  if (key == CH_INTERP0_PUL) key = CH_INT1_HI;
  if (key < CH_INT1_LO || key > CH_INT4_HI) return;
  Roller& roller = rollers[(key - CH_INT1_LO) / 2];
  ((key - CH_INT1_LO) % 2 ? roller.high : roller.low) = value;
  roller.isNew = true;
}

// Such a unit knows one roller, unless the bench has both axles linked.
bool RollerSpeeds::HasOneRoller() const {
  return link.Unit().model < (engine.parameters->IsLegacy() ? DEVICE_QV6 : DEVICE_QV5);
}

int RollerSpeeds::Count() const {
  if (engine.Live().header._awd_mode == 0 && HasOneRoller()) return 1;
  return link.Unit().model == DEVICE_QV5 ? 2 : 4;
}

// Bit 0 stands for roller 1.
uint32_t RollerSpeeds::EnabledMask() const {
  const auto groups = static_cast<uint32_t>(engine.Live().header.rollers_array);
  uint32_t mask = 0;
  for (int i = 0; i < 4; ++i) mask |= (groups >> 4 * (i + 1) & 1) << i;
  if (HasOneRoller()) mask |= 1;
  return mask;
}

float RollerSpeeds::Prescaler() {
  float prescaler = link.LastSent(CMD_PRESCALER);
  if (prescaler < 1 || (prescaler > 1 && !link.Unit().HasPrescaler())) link.LastSent(CMD_PRESCALER, prescaler = 1);
  return prescaler;
}

float RollerSpeeds::Teeth(int roller) const {
  const float known = link.Unit().KnowsTeeth() ? link.LastSent(roller % 2 ? CMD_TEETH2 : CMD_TEETH) : 0;
  return known != 0 ? known : link.RollerTeeth();
}

bool RollerSpeeds::Compute() {
  const uint32_t enabled = EnabledMask();
  const bool all = link.RecCtrl(CTRL_Record_all_rollers) != 0;
  const float prescaler = Prescaler();
  float sum = 0;
  int counted = 0;
  for (int i = 0; i < Count(); ++i) {
    Roller& roller = rollers[i];
    const float period = static_cast<float>((roller.high & 0xFF) << 16 | roller.low) / link.CounterClock();
    const auto pulses = static_cast<float>(roller.high >> 8);
    if (period <= 0 || pulses <= 0) continue;

    float rpm = all && i > 0 ? pulses * prescaler / period : pulses * prescaler * 60 / Teeth(i) / period;
    if (all || enabled >> i & 1) {
      sum += rpm;
      ++counted;
    } else {
      rpm = 0;
    }
    link.SetKeyValue(CH_ROLLER1 + i, rpm);
    if (std::exchange(roller.isNew, false) && roller.period > 0) {
      const float time = (period + roller.period) / 2;
      const float weight = time * framesPerSecond;
      const float change = (rpm - roller.rpm) / time * std::numbers::pi_v<float> / 30;
      roller.acceleration = (change * weight + roller.acceleration) / (weight + 1);
    }
    link.SetKeyValue(CH_ACCEL1 + i, roller.acceleration);
    roller.rpm = rpm;
    roller.period = period;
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
