#include <algorithm>
#include <set>
#include <vector>

#include "engine/data/channel_series.h"
#include "engine/data/dyno_test.h"
#include "engine/engine.h"
#include "engine/link/daq_link.h"
#include "engine/power/coast_down.h"
#include "engine/power/losses.h"
#include "shared/bench.h"
#include "shared/channel_keys.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"

namespace engine {

using namespace shared;

namespace {

bool IsEnabled(const DynoTest& test, int roller) {
  return (test.header.rollers_array >> (4 * roller)) & 1;
}

// Several rollers: calculator 0 holds their sum and has no roller of its own.
bool SumsRollers(const DynoTest& test) {
  return test.header._awd_mode != 0 || test.header.rollers_array > 1;
}

// Those that go by the speed of a roller.
std::vector<RollerPowerCalc*> Measured(DynoTest& test) {
  std::vector<RollerPowerCalc*> measured;
  for (int i = SumsRollers(test) ? 1 : 0; i < 5; ++i)
    if (IsEnabled(test, i)) measured.push_back(&test.calculators[i]);
  return measured;
}

void AddOutputChannels(DynoTest& test, int roller) {
  const int32_t count = test.header.testsize;
  if (roller == 0) {
    for (const int key : {CH_POWER, CH_TORQUE, CH_AUX_TQ}) test.AddWithAttributes(key, count);
  } else {
    test.AddWithAttributes(CH_CALC_HP1 + 2 * (roller - 1), count);
    test.AddWithAttributes(CH_CALC_TQ1 + 2 * (roller - 1), count);
  }
}

void StartCalculation(DynoTest& test) {
  TestDataT& header = test.header;
  test.RecomputeDelays();
  test.RecomputeRollers();
  if (header.rollers_array == 0) header.rollers_array = test.DefaultRollersArray();
  if (!test.IsLiveOrSimulation()) test.histogram = {};
  for (int i = 0; i < 5; ++i) {
    if (!IsEnabled(test, i)) continue;
    test.calculators[i].Initialise();
    AddOutputChannels(test, i);
  }
  if (test.FindCh(CH_ENGINE_HP) < 0) test.AddWithAttributes(CH_ENGINE_HP, header.testsize, CH_CALC_RPM);
  for (RollerPowerCalc& calculator : test.calculators) {
    for (ChannelSeries* output : {calculator.powerChannel, calculator.torqueChannel}) {
      if (!output) continue;
      output->Write(0, 0);
      output->minimum = 0;
    }
  }
  const std::vector<RollerPowerCalc*> measured = Measured(test);
  for (RollerPowerCalc* calculator : measured) {
    calculator->addsStaticLosses = calculator == measured.front();  // they are those of the whole bench
    calculator->shareOfEngine = 1 / static_cast<float>(measured.size());
  }
  if (header.test_mode != TM_STEP_TEST) header.pos_negative = header.valid_losses_pos = 0;
  for (const auto& channel : test.channels) channel->CompileFormula();
}

void SumRollers(DynoTest& test, int32_t position) {
  const TestDataT& header = test.header;
  const bool recording = test.engine.link->RecCtrl(CTRL_datarec) != 0;
  RollerPowerCalc& sum = test.calculators[0];
  sum.power = sum.torque = sum.enginePowerSum = 0;
  int32_t reached = 0;
  for (int i = 1; i < 5; ++i) {
    if (!IsEnabled(test, i)) continue;
    RollerPowerCalc& calculator = test.calculators[i];
    calculator.Step(position);
    sum.power += calculator.power;
    if (header.awd_link_corr > 0 && i == header.driven_axle)
      sum.power += calculator.power * header.awd_link_corr * 0.01f;
    if (recording) calculator.enginePowerSum = calculator.power;
    sum.torque += calculator.torque;
    sum.enginePowerSum += calculator.enginePowerSum;
    reached = std::max(reached, calculator.outputPosition);
  }
  sum.outputPosition = reached;
  if (sum.speedChannel) sum.speed = sum.SpeedAt(reached);
  sum.WriteOutputs();
  sum.TrackMaxima();
  PublishValue(test.engine, CH_POWER, sum.power);
  PublishValue(test.engine, CH_TORQUE, sum.torque);
  if ((header.enable_eng_inertia && header.engine_inertia > 0) || recording)
    PublishValue(test.engine, CH_ENGINE_HP, sum.enginePowerSum);
}

// The coast-down starts where the rollers were fastest.
void FindCoastDown(DynoTest& test) {
  TestDataT& header = test.header;
  const RollerPowerCalc& main = test.calculators[0];
  if (test.IsLiveOrSimulation() || header.test_mode == TM_STEP_TEST) return;
  if (!test.engine.options.running && main.speedChannel && main.speedChannel->positionOfMaximum > 0) {
    const int32_t fastest = main.speedChannel->positionOfMaximum;
    if (fastest > header.precount)
      header.pos_negative = fastest;
    else
      header.pos_negative = header.valid_losses_pos = header.testsize - 1;
  }
  if (main.power > 0 && main.powerChannel && header.pos_negative > 0 &&
      header.pos_negative < main.powerChannel->positionOfMaximum)
    header.pos_negative = header.valid_losses_pos = 0;
}

void ProcessSample(DynoTest& test, int32_t position, int option) {
  TestDataT& header = test.header;
  if (test.IsLiveOrSimulation()) test.TakeSwitches();
  if (header.awd_link_corr > 0) header.driven_axle = header.transmission == 0 ? 2 : header.transmission == 1 ? 1 : 0;
  if (SumsRollers(test))
    SumRollers(test, position);
  else if (IsEnabled(test, 0))
    test.calculators[0].Step(position);
  FindCoastDown(test);
  test.UpdateHistogram();
  for (const auto& channel : test.channels) channel->Step(position, option == HPC_CHECK);
  if (test.engine.options.running && test.engine.options.OBDinterpolation) test.InterpolateObd(position);
}

// Where the run ended, and the last samples, which the filters could not reach.
void FinishSamples(DynoTest& test) {
  TestDataT& header = test.header;
  RollerPowerCalc& main = test.calculators[0];
  int32_t end = header.testsize;
  ChannelSeries& speed = *main.speedChannel;
  header.pos_negative = speed.positionOfMaximum > header.precount ? speed.positionOfMaximum : header.testsize - 1;
  if (header.pos_negative <= 1) {
    speed.RescanMaximum();
    header.pos_negative = speed.positionOfMaximum;
  }
  if (header.pos_negative > header.power_pos) {
    header.valid_losses_pos = 0;
    if (header.postcount == 0) header.postcount = 10;
    end = header.testsize - header.postcount;
  }
  if (test.engine.link->RecCtrl(CTRL_filter_end_active) == 0) {
    for (RollerPowerCalc& calculator : test.calculators)
      for (ChannelSeries* output : {calculator.powerChannel, calculator.torqueChannel, calculator.auxTorqueChannel})
        if (output) output->position = header.power_pos;
    return;
  }
  const bool sums = SumsRollers(test);
  const int32_t first = end - header.delay_comp;
  for (int i = sums ? 1 : 0; i < 5; ++i) {
    RollerPowerCalc& calculator = test.calculators[i];
    if (!IsEnabled(test, i) || !calculator.powerChannel || !calculator.torqueChannel) continue;
    calculator.SmoothTail(first, end - 2);
    for (ChannelSeries* output : {calculator.powerChannel, calculator.torqueChannel})
      for (const int32_t last : {end - 2, end - 1}) output->WriteFiltered(last, 0);
  }
  if (!sums) return;
  for (int32_t n = first; n < end - 2; ++n) {
    float power = 0, torque = 0;
    for (int i = 1; i < 5; ++i) {
      const RollerPowerCalc& calculator = test.calculators[i];
      if (calculator.powerChannel) power += calculator.powerChannel->Filtered(n);
      if (calculator.torqueChannel) torque += calculator.torqueChannel->Filtered(n);
    }
    main.powerChannel->WriteFiltered(n, power);
    main.torqueChannel->WriteFiltered(n, torque);
    if (main.enginePowerChannel) main.enginePowerChannel->WriteFiltered(n, 0);
  }
}

void AddPerRollerChannels(DynoTest& test) {
  const TestDataT& header = test.header;
  const DynoTest& live = test.engine.Live();
  int last = header._awd_mode > 1 ? CH_CALC_TQ4 : header._awd_mode > 0 ? CH_CALC_TQ2 : 0;
  const bool onlyListed = header.qvx_device == DEVICE_QV6;
  if (onlyListed) last = std::min<int>(CH_CALC_HP1 + 2 * (header.rollers - 1) - 1, CH_CALC_TQ4);
  for (int key = CH_CALC_HP1; key <= last; ++key) {
    const ChannelSeries* listed = live.ChannelOf(key);
    if (test.FindCh(key) < 0 && (!onlyListed || (listed && listed->available > 1)))
      test.AddWithAttributes(key, header.testsize);
  }
}

void ClearExtremes(RollerPowerCalc& calculator) {
  calculator.speedAtMaximumPower = calculator.speedAtMaximumTorque = 0;
  for (ChannelSeries* output : {calculator.powerChannel, calculator.torqueChannel}) {
    if (!output) continue;
    output->ClearExtremes();
    output->staticLossOffset = 0;
  }
}

// Of a test whose power stays as it was stored.
void FindMaxima(DynoTest& test) {
  for (RollerPowerCalc& calculator : test.calculators) {
    if (!calculator.powerChannel || !calculator.torqueChannel) continue;
    ClearExtremes(calculator);
    for (int32_t n = 0; n < test.header.testsize; ++n) {
      calculator.outputPosition = n;
      calculator.power = calculator.powerChannel->Filtered(n);
      calculator.torque = calculator.torqueChannel->Filtered(n);
      calculator.TrackMaxima();
    }
  }
}

void StepWhole(ChannelSeries& channel, int32_t end, bool skipFormula) {
  if (!skipFormula) channel.CompileFormula();                             // sums and extremes start anew
  if (!channel.IsPower() && !channel.IsAnyTorque()) channel.maximum = 0;  // that of a recording is not smoothed
  for (int32_t n = 0; n < end; ++n) channel.Step(n, skipFormula);
}

// After the channels that its formula reads.
void RecalculateFormula(DynoTest& test, ChannelSeries& channel, std::set<const ChannelSeries*>& done) {
  if (!channel.recalculateAfterTest || !done.insert(&channel).second) return;
  for (const auto& other : test.channels)
    if (channel.formulaEngine.Uses(other->key)) RecalculateFormula(test, *other, done);
  StepWhole(channel, test.header.testsize, false);
}

// Steps may also go down: their end is not where the rollers were fastest. The recording marks it as the place of the
// highest speed, which a file does not keep.
int32_t EndOfSteps(const DynoTest& test, const ChannelSeries& speed) {
  if (test.header.pos_negative > 0) return test.header.pos_negative;
  return speed.positionOfMaximum > 0 ? speed.positionOfMaximum : test.header.testsize - 1;
}

// By which part of itself the speed changes within so many samples before and behind.
float Drift(const ChannelSeries& speed, int32_t position, int32_t reach) {
  constexpr float notHeld = 0.02f;
  float slowest = speed.Filtered(position), fastest = slowest;
  for (int32_t n = position - reach; n <= position + reach && fastest - slowest <= notHeld * slowest; ++n) {
    slowest = std::min(slowest, speed.Filtered(n));
    fastest = std::max(fastest, speed.Filtered(n));
  }
  return slowest > 0 && fastest - slowest <= notHeld * slowest ? fastest / slowest - 1 : 1;
}

// Of each speed that is held, where it has settled: until then the brake takes what the rollers have gained beyond it.
std::vector<int32_t> HeldSamples(const ChannelSeries& speed, int32_t first, int32_t end, int32_t reach) {
  constexpr float settled = 0.003f;
  std::vector<float> drifts;
  std::vector<int32_t> held;
  for (int32_t i = first + reach; i <= end - reach; ++i) {
    const float drift = i < end - reach ? Drift(speed, i, reach) : 1;
    if (drift < 1) {
      drifts.push_back(drift);
    } else if (!drifts.empty()) {
      const float most = std::max(settled, *std::ranges::min_element(drifts));
      const int32_t from = i - static_cast<int32_t>(drifts.size());
      for (int32_t n = from; n < i; ++n)
        if (drifts[n - from] <= most) held.push_back(n);
      drifts.clear();
    }
  }
  return held;
}

// On its way to another speed the brake moves the rollers too: that is no power of the vehicle.
void FindHeldPeaks(DynoTest& test) {
  const TestDataT& header = test.header;
  const ChannelSeries* speed = test.calculators[0].speedChannel;
  if (header.test_mode != TM_STEADY || !speed || test.IsLiveOrSimulation()) return;
  std::vector<int32_t> held;
  constexpr int32_t settling = 50;
  for (int32_t reach = header.delay_comp + settling; reach > 0 && held.empty(); reach /= 2)
    held = HeldSamples(*speed, header.precount, header.testsize - header.postcount, reach);
  if (held.empty()) return;
  for (const auto& channel : test.channels) {
    if (!channel->IsPower() && !channel->IsAnyTorque()) continue;
    channel->SetMaximum(0, 0);
    for (const int32_t i : held)
      if (channel->Filtered(i) > channel->maximum) channel->SetMaximum(channel->Filtered(i), i);
  }
}

void AddTotals(DynoTest& test, int options) {
  CalculateLosses(test);
  if (options != HPC_CHECK) CalculateTotals(test);
  FinaliseOutputs(test);
}

}  // namespace

void DynoTest::TakeSwitches() {
  header.record_accel = engine.Live().header.record_accel;
  header.adds_cell = engine.options.AddLoadCell;
  header.steady_only_cell = engine.link->RecCtrl(CTRL_steady_only_cell) != 0;
  header.static_loss_enabled = engine.options.AddStaticLosses;
  header.algorithm = engine.options.AlgorithmCompatib;
  header.glitch_filter = engine.options.GlitchFilter;
  header.constants = engine.options.constants;
}

bool DynoTest::IsCalculatedFrom(int key) {
  const ChannelSeries* channel = ChannelOf(key);
  if (!channel || key == CH_ROLLER_M) return channel;
  const auto formulaUses = [&](const auto& other) {
    if (other.get() == channel || !other->HasFormula()) return false;
    FormulaEngine formula;
    formula.Bind(*this);
    formula.Compile(other->formula);
    return formula.Uses(key);
  };
  const auto reads = [&](const RollerPowerCalc* calculator) { return calculator->Reads(*channel); };
  return std::ranges::any_of(channels, formulaUses) ||
         (header.recalculable && std::ranges::any_of(Measured(*this), reads));
}

void DynoTest::RecomputeDelays() {
  header.delay_comp = IsLive() ? 0 : std::max<int>(header.LPfilter / 2 + header.HFfilter, header.RollerFilter);
  header.power_pos = header.testsize - (header.UsePolynomHP ? header.postcount : header.delay_comp) - 1;
  for (RollerPowerCalc& calculator : calculators) {
    if (!calculator.speedChannel) continue;
    calculator.speedChannel->filter = header.RollerFilter;
    calculator.speedChannel->hold = 0;
  }
}

void DynoTest::Process(int32_t position, int option) {
  if (position < 0)
    StartCalculation(*this);
  else
    ProcessSample(*this, position, option);
}

void DynoTest::CalculatePower(int options) {
  Recalculate(options);
  FindHeldPeaks(*this);
  UpdateAverages();
  engine.RefreshAvailability();  // it may have its first losses
}

void DynoTest::Recalculate(int options) {
  for (const int key : {CH_POWER, CH_TORQUE}) {
    if (FindCh(key) >= 0) continue;
    AddWithAttributes(key, header.testsize);
    options = HPC_ALL;
  }
  AddPerRollerChannels(*this);
  RecomputeDelays();

  RollerPowerCalc& main = calculators[0];
  const int32_t end = engine.options.running && main.speedChannel ? main.speedChannel->position : header.testsize;
  if (options == HPC_ALL || options == HPC_CHECK) {
    for (const auto& channel : channels) {
      if (!channel->IsPower() && !channel->IsAnyTorque()) continue;
      for (int32_t n = header.precount; n < end; ++n) channel->TrackExtremes(channel->Filtered(n), n);
    }
    if (FindCh(CH_LOSSES_HP) < 0 || FindCh(CH_ENGINE_HP) < 0) AddTotals(*this, options);
    const bool hasSteps = header.test_mode == TM_STEP_TEST && main.speedChannel;
    const int32_t endOfSteps = hasSteps ? EndOfSteps(*this, *main.speedChannel) : 0;
    for (const auto& channel : channels) StepWhole(*channel, end, options == HPC_CHECK);
    if (main.speedChannel && !engine.options.running) {
      // Where the coast-down starts is found by this place.
      main.speedChannel->positionOfMaximum = hasSteps ? endOfSteps : CoastDownStart(*this, Measured(*this));
    }
  }
  if (options == HPC_CHECK) return;
  if (!header.recalculable) {
    FindMaxima(*this);
    return;
  }
  if (!main.speedChannel || !main.powerChannel || !main.torqueChannel) return;

  for (RollerPowerCalc& calculator : calculators) {
    ClearExtremes(calculator);
    for (ChannelSeries* output : {calculator.powerChannel, calculator.torqueChannel})
      if (output) output->Clear();
  }
  if (header.pos_negative <= 0 && main.speedChannel->positionOfMaximum > header.precount)
    header.pos_negative = header.pos_coasting = main.speedChannel->positionOfMaximum;

  Process(PROC_INIT, options);
  for (int32_t n = 0; n < end; ++n) Process(n, options);
  header.pos_coasting = header.pos_negative;
  if (engine.options.OBDinterpolation) InterpolateObd(header.testsize);
  for (RollerPowerCalc& calculator : calculators) {
    for (ChannelSeries* output : {calculator.powerChannel, calculator.torqueChannel}) {
      if (!output) continue;
      output->position = header.power_pos;
      output->Write(0, 0);
    }
  }
  FinishSamples(*this);
  if (header.UsePolynomHP) SmoothPowerCurve(*this);
  AddTotals(*this, options);
  std::set<const ChannelSeries*> done;
  for (const auto& channel : channels) RecalculateFormula(*this, *channel, done);
}

}  // namespace engine
