/*
 * Works out what friction and transmission took from a run, adds it to the wheel power to get
 * engine power and torque, and rebuilds those curves for a stored test that lacks some. All steps
 * share calculator 0's channels and the test's header, so their order matters: losses are written
 * first, the totals read them, then the channels are finalised and searched for peaks. For a
 * stored test the direction turns round, and wheel power is restored before the losses or engine
 * power that are derived from it.
 */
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
#include "shared/bench.h"
#include "shared/channel_keys.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"

namespace engine {

using namespace shared;

namespace {

constexpr int32_t settled = samplesPerSecond;  // after a second
// rpm. Smoothed power and speed do not reach 0 together: any slower, their quotient is no torque.
constexpr float standstill = 10;

// Overwrites the losses of the whole test with the fitted curve. The fit wants rad/s, so the rpm
// are converted. Callers must have checked the speed and losses channels.
void ApplyFit(const DynoTest& test) {
  const ChannelSeries& speed = *test.calculators[0].speedChannel;
  for (int32_t i = 0; i < test.header.testsize; ++i)
    test.calculators[0].lossesChannel->Write(i, test.lossesFit.Power(speed.Filtered(i) * radPerSecond));
}

void FitLosses(DynoTest& test) {
  constexpr float fitRadPerSecond = 0.104716666f;  // the other steps use radPerSecond
  const TestDataT& header = test.header;
  const ChannelSeries& speed = *test.calculators[0].speedChannel;
  const ChannelSeries& losses = *test.calculators[0].lossesChannel;
  const int32_t count = header.valid_losses_pos;
  // The start of a run is skipped, but a short run keeps up to 25 samples: with count 60 a start
  // beyond 35 is pulled back to 35, with count 20 to 0.
  int32_t first = std::max(header.start_valid, settled);
  if (first > count - 25) first = std::max(count - 25, 0);
  while (first < count - 10 && losses.Filtered(first) / (speed.Filtered(first) * fitRadPerSecond) <= 0.001f) ++first;

  float fastest = 0, slowest = speed.Filtered(first);
  for (int32_t i = first; i < count - 10; ++i) {
    fastest = std::max(fastest, speed.Filtered(i));
    slowest = std::min(slowest, speed.Filtered(i));
  }
  std::vector<LossesFit::Sample> samples;
  for (int32_t i = first; i < count - 10; ++i) {
    // Only the upper half of the speed range counts: between 1000 and 5000 rpm, samples above
    // 3000. The negated test also drops samples at constant speed, where 0 / 0 gives NaN.
    if (!((speed.Filtered(i) - slowest) / (fastest - slowest) > 0.5f)) continue;
    const float w = speed.Filtered(i) * fitRadPerSecond;
    samples.push_back({w, losses.Filtered(i) / w});
  }
  // Without samples the fit becomes e^-100, practically no losses.
  test.lossesFit.Fit(samples);
}

}  // namespace

void CalculateLosses(DynoTest& test) {
  TestDataT& header = test.header;
  const RollerPowerCalc& main = test.calculators[0];
  if (!main.speedChannel || !main.powerChannel || !main.torqueChannel) return;
  header.start_valid = 0;
  const int32_t end = test.parts.end;
  // Both conditions must hold. With 3000 samples the limit is 300, so a run ending at 250 loses
  // its channels if its power peaks at 400, but keeps them if it peaks at 200.
  if (header.RecalculateCoast && end < std::max(header.testsize / 10, 100) &&
      end < main.powerChannel->positionOfMaximum) {  // no usable coast-down
    for (const int key : {CH_LOSSES_HP, CH_ENGINE_HP})
      if (const int index = test.FindCh(key); index >= 0) test.RemoveCh(index);
    return;
  }
  test.AddWithAttributes(CH_ENGINE_HP, header.testsize, CH_CALC_RPM);
  test.AddWithAttributes(CH_LOSSES_HP, header.testsize, CH_CALC_RPM);
  if (int(test.engine.link->RecCtrl(CTRL_aux_torque_mode)) != AT_NONE)
    test.AddWithAttributes(CH_AUX_TQ, header.testsize, CH_CALC_RPM);
  if (!main.lossesChannel) return;
  // Several returns below write nothing, and must not leave the losses of an earlier calculation
  // behind.
  main.lossesChannel->Clear();
  if (header.dyno_type == DT_ENGINE) return;  // its shaft turns the rollers: nothing lies between that takes power
  // Here the coefficients that the test already holds are used, without a new fit.
  if (!header.RecalculateCoast) return ApplyFit(test);
  if (header.pos_negative == 0 || !test.parts.Coasts() || !header.add_losses_test) return;
  MatchCoastDown(test);
  // Reads the losses and the valid range that MatchCoastDown has just written, so it cannot come
  // first.
  FitLosses(test);  // for the runs that keep these losses
  if (header.UsePolynomCoast) ApplyFit(test);
}

void CalculateTotals(DynoTest& test) {
  TestDataT& header = test.header;
  const RollerPowerCalc& main = test.calculators[0];
  if (!main.speedChannel || !main.powerChannel || !main.torqueChannel) return;
  const ChannelSeries &speed = *main.speedChannel, &power = *main.powerChannel;
  ChannelSeries& torque = *main.torqueChannel;
  ChannelSeries *losses = main.lossesChannel, *enginePower = main.enginePowerChannel,
                *auxTorque = main.auxTorqueChannel;

  // The limited value stays in the header, where TransmissionFactor reads it later. The factor
  // lies between 0.9 and 1.3.
  header.trans_corr = std::clamp(header.trans_corr, -10.0f, 30.0f);
  const float transmission = 1 + header.trans_corr * 0.01f;

  if (auxTorque) {
    const ChannelSeries* engineSpeed = header.hasAuxTorqueOfEngine ? test.ChannelOf(CH_ENGINE) : nullptr;
    for (int32_t i = 0; i < header.testsize; ++i) {
      const bool engineTurns = engineSpeed && engineSpeed->Filtered(i) > standstill;
      const float turns = engineTurns ? engineSpeed->Filtered(i) : speed.Filtered(i);
      // Power over angular speed, before losses are added: 31416 W at 3000 rpm gives about 100 Nm.
      // Each sample without a turning engine falls back to the roller speed.
      auxTorque->Write(i, turns > standstill ? power.Filtered(i) / (turns * 0.033333335f * 3.141592653f) : 0);
    }
  }
  if (enginePower) enginePower->Clear();

  int32_t last = header.power_pos + 1;
  if (header.RecalculateCoast && header.pos_negative != 0) last = header.pos_negative;
  for (int32_t i = 0; i <= last; ++i) {
    const float wheel = power.Filtered(i), loss = losses ? losses->Filtered(i) : 0;
    const float total = (wheel + loss) * transmission;
    if (enginePower) enginePower->Write(i, total);
    // Moves the transmission's share into the losses: wheel 100, loss 10 and 10 % give a total of
    // 121 and losses of 21. A second pass over these losses would add the share again, so
    // CalculateLosses has to refill them first.
    if (header.update_losses_by_comp && losses && total - wheel > loss) losses->Write(i, total - wheel);
    const float v = speed.Filtered(i);
    torque.Write(i, v > standstill && header.ratio_ > 0.001f ? total / (v * radPerSecond) : 0);
  }
}

// What the transmission takes beside the losses.
static float TransmissionFactor(const TestDataT& header) {
  // Once CalculateTotals has raised the losses, wheel and losses already make up the total (100 +
  // 21 = 121), and a factor would count the transmission twice. A negative correction never raises
  // them, so it stays a factor: -5 gives 0.95.
  const bool isInLosses = header.update_losses_by_comp && header.trans_corr > 0;
  return isInLosses ? 1 : 1 + header.trans_corr * 0.01f;
}

void RestoreWheelPower(DynoTest& test) {
  const RollerPowerCalc& main = test.calculators[0];
  if (!main.speedChannel || !main.powerChannel || !main.torqueChannel) return;
  const ChannelSeries *total = test.ChannelOf(CH_ENGINE_HP), *losses = test.ChannelOf(CH_LOSSES_HP);
  for (int32_t i = 0; i < test.header.testsize; ++i) {
    // Turns the sum in CalculateTotals round: 121 / 1.1 - 10 = 100. Without engine power, torque
    // times angular speed stands in for it.
    const float engine =
        total ? total->Filtered(i) : main.torqueChannel->Filtered(i) * main.speedChannel->Filtered(i) * radPerSecond;
    const float loss = losses ? losses->Filtered(i) : 0;
    main.powerChannel->Write(i, std::max(engine / TransmissionFactor(test.header) - loss, 0.0f));
  }
  main.powerChannel->position = test.header.power_pos;  // as far as it is drawn
}

void RestoreTorque(DynoTest& test) {
  const RollerPowerCalc& main = test.calculators[0];
  const ChannelSeries* total = test.ChannelOf(CH_ENGINE_HP);
  // The torque comes from engine power alone, so CompleteTotals has to run before this.
  if (!main.speedChannel || !main.torqueChannel || !total) return;
  for (int32_t i = 0; i < test.header.testsize; ++i) {
    const float speed = main.speedChannel->Filtered(i);
    main.torqueChannel->Write(i, speed > standstill ? total->Filtered(i) / (speed * radPerSecond) : 0);
  }
  main.torqueChannel->position = test.header.power_pos;
}

void CompleteTotals(DynoTest& test) {
  const TestDataT& header = test.header;
  const bool hasLosses = test.FindCh(CH_LOSSES_HP) >= 0, hasTotal = test.FindCh(CH_ENGINE_HP) >= 0;
  if (hasLosses && hasTotal) return;
  // With neither curve there is nothing to derive the other from, so both are calculated anew,
  // which also rewrites the torque.
  if (!hasLosses && !hasTotal) {
    if (!header.recalculable) return;
    CalculateLosses(test);
    CalculateTotals(test);
    return FinaliseOutputs(test);
  }
  test.AddWithAttributes(hasTotal ? CH_LOSSES_HP : CH_ENGINE_HP, header.testsize, CH_CALC_RPM);
  const RollerPowerCalc& main = test.calculators[0];
  if (!main.powerChannel || !main.lossesChannel || !main.enginePowerChannel) return;
  const float transmission = TransmissionFactor(header);
  // The run's end may lie behind the last sample, hence the limit.
  for (int32_t i = 0; i <= std::min(test.parts.end, header.testsize - 1); ++i) {
    const float wheel = main.powerChannel->Filtered(i);
    if (hasTotal)
      main.lossesChannel->Write(i, std::max(main.enginePowerChannel->Filtered(i) / transmission - wheel, 0.0f));
    else
      main.enginePowerChannel->Write(i, (wheel + main.lossesChannel->Filtered(i)) * transmission);
  }
  for (ChannelSeries* channel : {main.lossesChannel, main.enginePowerChannel}) channel->position = header.power_pos;
}

void FinaliseOutputs(DynoTest& test) {
  for (const auto& channel : test.channels) {
    // Recorded channels keep their values and position.
    if (!channel->IsWorkedOut()) continue;
    channel->Finalise();
    channel->position = test.header.power_pos;
  }
}

void FindPeaks(DynoTest& test) {
  // After the coast-down somebody may give gas once more.
  const int32_t end = test.parts.Coasts() ? std::min(test.parts.coastEnd, test.header.testsize) : test.header.testsize;
  for (const auto& channel : test.channels) {
    if (!channel->IsWorkedOut()) continue;
    // Forgets the peak found during calculation. A channel that never exceeds 0 keeps 0 at
    // position 0, and of equal peaks the first one wins.
    channel->SetMaximum(0, 0);
    const auto count = [&channel](int32_t i) {
      if (channel->Filtered(i) > channel->maximum) channel->SetMaximum(channel->Filtered(i), i);
    };
    for (const int32_t i : test.parts.held) count(i);
    // Runs only when no speed was held; otherwise the held positions alone decide, and peaks
    // between them do not count.
    for (int32_t i = test.header.precount + 1; test.parts.held.empty() && i < end; ++i) count(i);
  }
}

}  // namespace engine
