#include <algorithm>
#include <optional>
#include <set>
#include <vector>

#include "engine/data/channel_series.h"
#include "engine/data/dyno_test.h"
#include "engine/engine.h"
#include "engine/link/daq_link.h"
#include "engine/power/losses.h"
#include "shared/bench.h"
#include "shared/channel_keys.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"

namespace engine {

using namespace shared;

namespace {

bool IsEnabled(const DynoTest& test, int roller) {
  return IsInUse(test.header.rollers_array, roller - 1);
}

// Several rollers: calculator 0 holds their sum and has no roller of its own.
bool SumsRollers(const DynoTest& test) {
  return test.header._awd_mode != 0 || test.header.rollers_array > 1;
}

void ChooseRollers(DynoTest& test) {
  test.RecomputeRollers();
  if (test.header.rollers_array == 0) test.header.rollers_array = test.DefaultRollersArray();
}

// The calculators in use that have a roller of their own.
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
  ChooseRollers(test);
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
    calculator->addsStaticLosses = calculator == measured.front();  // static losses are those of the whole bench
    calculator->shareOfEngine = 1 / static_cast<float>(measured.size());
  }
  header.pos_negative = header.pos_coasting = header.valid_losses_pos = 0;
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
  PublishValue(test, CH_POWER, sum.power);
  PublishValue(test, CH_TORQUE, sum.torque);
  if ((header.enable_eng_inertia && header.engine_inertia > 0) || recording)
    PublishValue(test, CH_ENGINE_HP, sum.enginePowerSum);
}

void ProcessSample(DynoTest& test, int32_t position, int option) {
  TestDataT& header = test.header;
  if (test.IsLiveOrSimulation()) test.TakeSwitches();
  if (header.awd_link_corr > 0) header.driven_axle = header.transmission == 0 ? 2 : header.transmission == 1 ? 1 : 0;
  if (SumsRollers(test))
    SumRollers(test, position);
  else if (IsEnabled(test, 0))
    test.calculators[0].Step(position);
  test.UpdateHistogram();
  for (const auto& channel : test.channels) channel->Step(position, option == HPC_CHECK);
  if (test.engine.options.running && test.engine.options.OBDinterpolation) test.InterpolateObd(position);
}

// The last samples, which the filters could not reach.
void FinishSamples(DynoTest& test) {
  TestDataT& header = test.header;
  RollerPowerCalc& main = test.calculators[0];
  int32_t end = header.testsize;
  if (header.pos_negative == 0) end -= header.postcount;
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

// Whether the auxiliary torque is that at the engine, by its measured speed, or that at the rollers: the power and the
// torque at its peak tell the speed. Nothing while there is no torque.
std::optional<bool> IsAuxTorqueOfEngine(const DynoTest& test) {
  const RollerPowerCalc& main = test.calculators[0];
  if (!main.speedChannel || !main.powerChannel || !main.auxTorqueChannel) return {};
  const int32_t peak = main.powerChannel->positionOfMaximum;
  const float torque = main.auxTorqueChannel->Raw(peak), roller = main.speedChannel->Filtered(peak);
  if (torque <= 0) return {};
  const ChannelSeries* engine = test.ChannelOf(CH_ENGINE);
  const float measured = engine ? engine->Filtered(peak) : 0;
  const float atEngine = measured > 0 ? measured : roller * test.EffectiveRatio();
  const float turns = main.powerChannel->Raw(peak) / torque / radPerSecond;
  return std::abs(turns - atEngine) < std::abs(turns - roller);
}

void ClearExtremes(RollerPowerCalc& calculator) {
  calculator.speedAtMaximumPower = calculator.speedAtMaximumTorque = 0;
  for (ChannelSeries* output : {calculator.powerChannel, calculator.torqueChannel}) {
    if (!output) continue;
    output->ClearExtremes();
    output->staticLossOffset = 0;
  }
}

void CalculateSamples(DynoTest& test, int32_t end, int options) {
  TestDataT& header = test.header;
  for (RollerPowerCalc& calculator : test.calculators) {
    ClearExtremes(calculator);
    for (ChannelSeries* output : {calculator.powerChannel, calculator.torqueChannel})
      if (output) output->Clear();
  }
  test.Process(PROC_INIT, options);
  if (test.parts.end < std::min(header.power_pos, header.testsize - header.postcount - 1))
    header.pos_negative = header.pos_coasting = test.parts.end;
  const bool goesOn = test.parts.end == RunParts::open;
  const int32_t behind = goesOn ? 0 : header.delay_comp - test.Unreached();  // samples to empty the low-pass filter
  for (int32_t n = 0; n < end + behind; ++n) test.Process(n, options);
  if (test.engine.options.OBDinterpolation) test.InterpolateObd(header.testsize);
  for (RollerPowerCalc& calculator : test.calculators) {
    for (ChannelSeries* output : {calculator.powerChannel, calculator.torqueChannel}) {
      if (!output) continue;
      output->position = header.power_pos;
      output->Write(0, 0);
    }
  }
}

// A file may have no power where its filter ran out of samples.
void FindPowerEnd(DynoTest& test) {
  int32_t& last = test.header.power_pos;
  const ChannelSeries* power = test.ChannelOf(CH_POWER);
  const int32_t earliest = last - test.header.delay_comp + test.Unreached();
  while (last > earliest && power && power->Filtered(last) == 0) --last;
  for (const auto& channel : test.channels)
    if (channel->IsWorkedOut()) channel->position = std::min(channel->position, last);
}

// The mean over more than a third of a pull, or of the time for which a speed was held, tells nothing of the highest
// power there, whoever chose the width. The test stores the width that it gets here: its parts are found again by it.
void NarrowLowPass(DynoTest& test) {
  constexpr int32_t usual = 20;  // samples
  const auto partsWith = [&test](int32_t width) {
    test.header.LPfilter = static_cast<int16_t>(width);
    test.RecomputeDelays();
    return FindRunParts(test, Measured(test), -1);
  };
  int32_t width = test.header.LPfilter;
  const RunParts parts = partsWith(std::min(width, usual));
  const int32_t smoothed = parts.holds > 0 ? parts.shortestHold : parts.end - parts.first;
  if (smoothed > 0) width = std::min(width, smoothed / 3);
  // The wider it is, the longer a speed has to be held to count.
  while (width > usual && partsWith(width).holds < parts.holds) width = std::max(width * 3 / 4, usual);
  test.header.LPfilter = static_cast<int16_t>(width);
  test.RecomputeDelays();
}

// Formulas lag behind by the filters' delay. In a whole run they go on to its last sample.
void StepWhole(const DynoTest& test, ChannelSeries& channel, int32_t end, bool skipFormula) {
  const int32_t behind = end < test.header.testsize ? 0 : test.header.delay_comp;
  channel.hold = 0;
  if (!skipFormula) channel.CompileFormula();       // sums and extremes start anew
  if (!channel.IsWorkedOut()) channel.maximum = 0;  // that of a recording is not smoothed
  for (int32_t n = 0; n < end + behind; ++n) channel.Step(n, skipFormula);
}

// After the channels that its formula reads.
void RecalculateFormula(DynoTest& test, ChannelSeries& channel, int32_t end, std::set<const ChannelSeries*>& done) {
  if (!channel.recalculateAfterTest || !done.insert(&channel).second) return;
  for (const auto& other : test.channels)
    if (channel.formulaEngine.Uses(other->key)) RecalculateFormula(test, *other, end, done);
  StepWhole(test, channel, end, false);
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
  header.power_pos = header.testsize - (header.UsePolynomHP ? header.postcount : Unreached()) - 1;
  for (RollerPowerCalc& calculator : calculators) {
    if (!calculator.speedChannel) continue;
    calculator.speedChannel->filter = header.RollerFilter;
    calculator.speedChannel->hold = 0;
  }
}

// The low-pass filter does without what lies behind the run.
int32_t DynoTest::Unreached() const {
  return IsLive() ? 0 : std::max(header.HFfilter, header.RollerFilter);
}

void DynoTest::Process(int32_t position, int option) {
  if (position < 0)
    StartCalculation(*this);
  else
    ProcessSample(*this, position, option);
}

void DynoTest::CalculatePower(int options) {
  Recalculate(options);
  FindPeaks(*this);
  header.hasAuxTorqueOfEngine = IsAuxTorqueOfEngine(*this).value_or(false);  // only where its speed was measured
  UpdateAverages();
  engine.RefreshAvailability();  // the test may be the first one with losses
}

void DynoTest::Recalculate(int options) {
  const bool lacksPower = FindCh(CH_POWER) < 0, lacksTorque = FindCh(CH_TORQUE) < 0;
  for (const int key : {CH_POWER, CH_TORQUE}) {
    if (FindCh(key) >= 0) continue;
    AddWithAttributes(key, header.testsize);
    options = HPC_ALL;
  }
  AddPerRollerChannels(*this);
  if (header.postcount == 0) header.postcount = 10;
  RecomputeDelays();

  RollerPowerCalc& main = calculators[0];
  const bool isRecorded = engine.options.running && engine.Test(0) == this;
  const int32_t end = isRecorded && main.speedChannel ? main.speedChannel->position + 1 : header.testsize;
  for (const auto& channel : channels) {
    if (!channel->IsWorkedOut()) continue;
    for (int32_t n = header.precount; n < end; ++n) channel->TrackExtremes(channel->Filtered(n), n);
  }
  for (const auto& channel : channels) StepWhole(*this, *channel, end, options == HPC_CHECK);
  // A test keeps the one that it has. Of a new one the bench's setting decides.
  const auto chosen = static_cast<int>(engine.link->RecCtrl(CTRL_aux_torque_mode));
  header.hasAuxTorqueOfEngine = IsAuxTorqueOfEngine(*this).value_or(chosen == AT_ENGINE_SPEED);
  ChooseRollers(*this);
  const bool keepsPower = options == HPC_CHECK || !header.recalculable;
  if (!isRecorded && !keepsPower) {
    header.countsShortHolds = header.test_mode == TM_STEADY;  // files of former versions lack it: only long holds count
    NarrowLowPass(*this);
  }
  // A test that keeps its power keeps its end too, but for a steady one: former versions ended it where it was fastest,
  // though it held other speeds later. An average keeps that of its tests, for it lacks the samples to find another.
  const bool knowsEnd = keepsPower && (header.test_mode != TM_STEADY || !header.recalculable);
  parts = isRecorded ? RunParts{} : FindRunParts(*this, Measured(*this), knowsEnd ? header.pos_negative : -1);
  if (keepsPower) {
    if (lacksPower) RestoreWheelPower(*this);
    CompleteTotals(*this);
    if (lacksTorque) RestoreTorque(*this);
    FindPowerEnd(*this);
    return;
  }
  if (!main.speedChannel || !main.powerChannel || !main.torqueChannel) return;
  CalculateSamples(*this, end, options);
  FinishSamples(*this);
  if (header.UsePolynomHP) SmoothPowerCurve(*this);
  CalculateLosses(*this);
  CalculateTotals(*this);
  FinaliseOutputs(*this);
  std::set<const ChannelSeries*> done;
  for (const auto& channel : channels) RecalculateFormula(*this, *channel, end, done);
}

}  // namespace engine
