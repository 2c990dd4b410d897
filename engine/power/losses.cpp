#include "engine/power/losses.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/data/channel_series.h"
#include "engine/data/dyno_test.h"
#include "engine/engine.h"
#include "engine/link/daq_link.h"
#include "engine/link/numbers.h"
#include "engine/power/coast_down.h"
#include "shared/channel_keys.h"
#include "shared/rec_ctrl.h"

namespace engine {

using namespace shared;

namespace {

constexpr int32_t settled = 50;  // maxima count from here on
// rpm. Smoothed power and speed do not reach 0 together: any slower, their quotient is no torque.
constexpr float standstill = 10;

void Raise(ChannelSeries* channel, float value, int32_t position) {
  if (channel && value > channel->maximum) channel->SetMaximum(value, position);
}

void ResetMaximum(ChannelSeries* channel) {
  if (channel) channel->SetMaximum(0, 0);
}

// Writes the fitted losses to the samples before the end.
void ApplyFit(const DynoTest& test, int32_t end, bool keepPosition) {
  const ChannelSeries& speed = *test.calculators[0].speedChannel;
  ChannelSeries& losses = *test.calculators[0].lossesChannel;
  float largest = 0;
  int32_t at = 0;
  for (int32_t i = 0; i < end; ++i) {
    const float loss = test.lossesFit.Power(speed.Filtered(i) * radPerSecond);
    losses.Write(i, loss);
    if (loss > largest && i <= test.header.power_pos) {  // as in a test that was opened
      largest = loss;
      at = i;
    }
  }
  losses.SetMaximum(largest, keepPosition ? -1 : at);
}

void FitLosses(DynoTest& test) {
  constexpr float fitRadPerSecond = 0.104716666f;  // not the constant of the other steps
  const TestDataT& header = test.header;
  const ChannelSeries& speed = *test.calculators[0].speedChannel;
  const ChannelSeries& losses = *test.calculators[0].lossesChannel;
  const int32_t count = header.valid_losses_pos;
  int32_t first = std::max(header.start_valid, settled);
  if (first > count - 25) first = std::max(count - 25, 0);
  while (first < count - 10 && losses.Filtered(first) / (speed.Filtered(first) * fitRadPerSecond) <= 0.001f) ++first;

  float fastest = 0;
  for (int32_t i = first; i < count - 10; ++i) fastest = std::max(fastest, speed.Filtered(i));
  const float slowest = speed.Filtered(first);
  std::vector<LossesFit::Sample> samples;
  for (int32_t i = first; i < count - 10; ++i) {
    if (!((speed.Filtered(i) - slowest) / (fastest - slowest) > 0.5f)) continue;
    const float w = speed.Filtered(i) * fitRadPerSecond;
    samples.push_back({w, losses.Filtered(i) / w});
  }
  test.lossesFit.Fit(samples);
}

// The loss at a speed is the braking power when the coast-down passes the same speed.
void MatchCoastDown(DynoTest& test, int32_t end) {
  TestDataT& header = test.header;
  const RollerPowerCalc& main = test.calculators[0];
  const ChannelSeries &speed = *main.speedChannel, &power = *main.powerChannel;
  ChannelSeries& losses = *main.lossesChannel;
  const int32_t coastStart = header.pos_negative;

  int32_t last = end - header.delay_comp - 2;
  for (int tries = 0; tries < 10 && power.Filtered(last) == 0; ++tries) --last;
  const float lastSpeed = speed.Filtered(last);
  const float lastLossPerSpeed = lastSpeed > 0 ? power.Filtered(last) / lastSpeed : 0;
  ResetMaximum(&losses);

  int32_t i = 0;
  if (lastSpeed > 0) {  // slower than the coast-down got: with the square of the speed
    for (; i < coastStart && speed.Filtered(i) < lastSpeed; ++i) {
      const float v = speed.Filtered(i);
      const float loss = std::max(-(lastLossPerSpeed * v * v / lastSpeed), 0.0f);
      losses.Write(i, loss);
      if (i > settled) Raise(&losses, loss, i);
    }
  }
  if (!header.add_losses_test) {
    losses.Clear();
    return;
  }
  if (!RisesToItsEnd(test)) {
    MatchLossesBySpeed(test, last);
    return;
  }
  const int32_t clutchOpen =
      int32_t(std::max<int64_t>(std::min<int64_t>(coastStart + Whole(header.clutch_filter * 50), end), 0));
  float loss = 0, largest = 0;
  for (int32_t j = last; i < coastStart - 1 && j > coastStart; ++i) {
    if (power.Filtered(i) <= 0) continue;
    if (header.start_valid == 0) header.start_valid = i;
    while (j > coastStart && speed.Filtered(j) < speed.Filtered(i)) --j;
    if (j > clutchOpen) loss = -power.Filtered(j);
    loss = std::max(loss, 0.0f);
    if (loss > largest) {
      largest = loss;
      header.valid_losses_pos = i;
    }
    if (i >= coastStart / 2) loss = largest;
    losses.Write(i, loss);
    if (i > settled) Raise(&losses, loss, i);
  }
  for (; i < coastStart - 1; ++i) losses.Write(i, loss);
}

}  // namespace

void CalculateLosses(DynoTest& test) {
  TestDataT& header = test.header;
  const RollerPowerCalc& main = test.calculators[0];
  if (!main.speedChannel || !main.powerChannel || !main.torqueChannel) return;
  header.start_valid = 0;
  const int32_t end = header.testsize;
  if (header.RecalculateCoast && header.pos_negative < std::max(end / 10, 100) &&
      header.pos_negative < main.powerChannel->positionOfMaximum) {  // no usable coast-down
    for (const int key : {CH_LOSSES_HP, CH_ENGINE_HP})
      if (const int index = test.FindCh(key); index >= 0) test.RemoveCh(index);
    return;
  }
  test.AddWithAttributes(CH_ENGINE_HP, header.testsize, CH_CALC_RPM);
  test.AddWithAttributes(CH_LOSSES_HP, header.testsize, CH_CALC_RPM);
  if (test.engine.link->RecCtrl(CTRL_aux_torque_mode) != 0)
    test.AddWithAttributes(CH_AUX_TQ, header.testsize, CH_CALC_RPM);
  if (!main.lossesChannel) return;
  // A run that ends under power is fastest in its last measured sample: nothing behind it is a coast-down.
  const int32_t lastMeasured = std::min(header.power_pos, end - header.postcount - 1);
  if (header.pos_negative >= lastMeasured) header.pos_negative = header.valid_losses_pos = 0;
  main.lossesChannel->Clear();
  if (!header.RecalculateCoast) {
    ApplyFit(test, header.testsize, true);
    return;
  }
  if (header.pos_negative == 0) return;
  MatchCoastDown(test, end);
  if (!header.add_losses_test) return;
  FitLosses(test);  // for the runs that keep these losses
  if (header.UsePolynomCoast) ApplyFit(test, header.testsize - 1, false);
}

void CalculateTotals(DynoTest& test) {
  TestDataT& header = test.header;
  const RollerPowerCalc& main = test.calculators[0];
  if (!main.speedChannel || !main.powerChannel || !main.torqueChannel) return;
  const ChannelSeries &speed = *main.speedChannel, &power = *main.powerChannel;
  ChannelSeries& torque = *main.torqueChannel;
  ChannelSeries *losses = main.lossesChannel, *enginePower = main.enginePowerChannel,
                *auxTorque = main.auxTorqueChannel;

  header.trans_corr = std::clamp(header.trans_corr, -10.0f, 30.0f);
  const float transmission = 1 + header.trans_corr * 0.01f;
  for (ChannelSeries* channel : {enginePower, &torque, auxTorque}) ResetMaximum(channel);

  if (auxTorque) {
    const bool atEngine = test.engine.link->RecCtrl(CTRL_aux_torque_mode) == 4;
    const ChannelSeries* engineSpeed = atEngine ? test.ChannelOf(CH_ENGINE) : nullptr;
    for (int32_t i = 0; i < header.testsize; ++i) {
      const bool engineTurns = engineSpeed && engineSpeed->Filtered(i) > standstill;
      const float turns = engineTurns ? engineSpeed->Filtered(i) : speed.Filtered(i);
      const float value = turns > standstill ? power.Filtered(i) / (turns * 0.033333335f * 3.141592653f) : 0;
      auxTorque->Write(i, value);
      if (i > header.precount) Raise(auxTorque, value, i);
    }
  }
  if (enginePower) enginePower->Clear();

  int32_t last = header.testsize - (header.UsePolynomHP ? header.postcount : header.delay_comp);
  if (header.RecalculateCoast && header.pos_negative != 0) last = header.pos_negative;
  for (int32_t i = 0; i <= last; ++i) {
    const float wheel = power.Filtered(i), loss = losses ? losses->Filtered(i) : 0;
    const float total = (wheel + loss) * transmission;
    if (enginePower) enginePower->Write(i, total);
    if (header.update_losses_by_comp && losses && total - wheel > loss) {
      losses->Write(i, total - wheel);
      Raise(losses, total - wheel, i);
    }
    const float v = speed.Filtered(i);
    const float engineTorque = v > standstill && header.ratio_ > 0.001f ? total / (v * radPerSecond) : 0;
    torque.Write(i, engineTorque);
    if (i <= header.precount) continue;
    Raise(enginePower, total, i);
    Raise(&torque, engineTorque, i);
  }
  for (ChannelSeries* channel : {main.powerChannel, losses, enginePower, auxTorque})
    if (channel) channel->position = last;
}

void FinaliseOutputs(DynoTest& test) {
  TestDataT& header = test.header;
  const RollerPowerCalc& main = test.calculators[0];
  if (header.postcount == 0) header.postcount = 10;
  for (ChannelSeries* channel : {main.powerChannel, main.torqueChannel, main.lossesChannel})
    if (channel) channel->Finalise();
  for (ChannelSeries* channel :
       {main.powerChannel, main.torqueChannel, main.lossesChannel, main.enginePowerChannel, main.auxTorqueChannel})
    if (channel) channel->position = header.power_pos;
}

}  // namespace engine
