/*
 * Works out the torque and power of a roller frame by frame from its speed, load cell and brake.
 * Step takes the frame n, sums the torques, sends them through the filters and stores the result
 * delay_comp samples earlier, where the filtered value belongs. The torque channel holds two
 * traces: Write stores the output of the first filter stage, WriteFiltered the low-passed torque,
 * and SmoothTail and LowPass read them back. Frames must come in rising order, because load,
 * previousOmega, brakedSamples and the filters carry over from one to the next.
 */
#include "engine/power/roller_power_calc.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "engine/data/channel_series.h"
#include "engine/data/dyno_test.h"
#include "engine/engine.h"
#include "engine/link/daq_link.h"
#include "shared/bench.h"
#include "shared/channel_keys.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"

namespace engine {

using namespace shared;

namespace {

constexpr float brakeOutput = 1;  // percent; less does not brake
constexpr int maxFirstStage = 5;  // stages of the torque filter before the low-pass input is stored

struct RollerKeys {
  int speed, acceleration, load, brake, power, torque;
};
// Indexed by roller, which must therefore lie between 0 and 4. Rows 0 and 1 share acceleration,
// load cell and brake, and differ in speed, power and torque.
constexpr RollerKeys rollerKeys[] = {
    {CH_ROLLER_M, CH_ACCEL1, CH_LCELL1, CH_BRAKE1, CH_POWER, CH_TORQUE},
    {CH_ROLLER1, CH_ACCEL1, CH_LCELL1, CH_BRAKE1, CH_CALC_HP1, CH_CALC_TQ1},
    {CH_ROLLER2, CH_ACCEL2, CH_LCELL2, CH_BRAKE2, CH_CALC_HP2, CH_CALC_TQ2},
    {CH_ROLLER3, CH_ACCEL3, CH_LCELL3, CH_BRAKE3, CH_CALC_HP3, CH_CALC_TQ3},
    {CH_ROLLER4, CH_ACCEL4, CH_LCELL4, CH_BRAKE4, CH_CALC_HP4, CH_CALC_TQ4},
};

// Either direction counts; 0.01 rad/s is just under 0.1 rpm.
bool Turns(float omega) {
  return std::abs(omega) > 0.01f;
}

bool Holds(const ChannelSeries* channel, int32_t position) {
  return channel && position >= 0 && position < channel->size;
}

void SetPosition(ChannelSeries* channel, int32_t position) {
  if (channel) channel->position = position;
}

// The recording of a step test pauses between its steps, and marks their end.
bool IsInSteps(const TestDataT& header, int32_t position) {
  // With no end marked, that is pos_negative at 0 or below, the whole step test counts.
  return header.test_mode == TM_STEP_TEST && (header.pos_negative <= 0 || position <= header.pos_negative);
}

}  // namespace

// A recalculated recording must not overwrite the live values, hence the comparison by address.
void PublishValue(const DynoTest& test, int key, float value) {
  DaqLink& link = *test.engine.link;
  if (&link.ReceivingTest() == &test) link.SetKeyValue(key, value);
}

// Leaves the channel pointers null; until BindChannels has found power and torque, Step returns at
// once.
RollerPowerCalc::RollerPowerCalc(DynoTest& test, int16_t roller) : test(test), roller(roller) {
  Initialise();
}

void RollerPowerCalc::BindChannels() {
  const RollerKeys& keys = rollerKeys[roller];
  speedChannel = test.ChannelOf(keys.speed);
  if (!speedChannel && roller == 1) speedChannel = test.ChannelOf(CH_ROLLER_M);
  accelerationChannel = test.ChannelOf(keys.acceleration);
  loadChannel = test.ChannelOf(keys.load);
  brakeChannel = test.ChannelOf(keys.brake);
  powerChannel = test.ChannelOf(keys.power);
  torqueChannel = test.ChannelOf(keys.torque);
  if (roller == 0) {
    auxTorqueChannel = test.ChannelOf(CH_AUX_TQ);
    lossesChannel = test.ChannelOf(CH_LOSSES_HP);
    enginePowerChannel = test.ChannelOf(CH_ENGINE_HP);
  }
}

// Writes to the test's header as well: a slip of 0 becomes 1 and one of 1.2 becomes 1.05. A factor
// below 1 would shrink the speed.
void RollerPowerCalc::Initialise() {
  outputPosition = 0;
  brakedSamples = 0;
  speed = speedAtMaximumPower = speedAtMaximumTorque = 0;
  power = torque = enginePowerSum = load = newestLoad = previousOmega = acceleration = 0;
  SetUpFilters();
  test.header.slip = std::clamp(test.header.slip, 1.0f, 1.05f);
}

void RollerPowerCalc::SetUpFilters() {
  const TestDataT& header = test.header;
  // An HFfilter of 8 gives 5 stages here and 3 in the second filter. With 5 or fewer the second
  // gets a window of 0 and Step leaves it out.
  const int firstStage = std::min<int>(header.HFfilter, maxFirstStage);
  torqueFilter.SetUp(SampleFilter::Cascade, firstStage, 0);
  torqueSecondFilter.SetUp(SampleFilter::Cascade, header.HFfilter - firstStage, 0);
  torqueLowPass.SetUp(header.EnhancedFilter ? SampleFilter::SineWeighted : SampleFilter::MovingAverage, header.LPfilter,
                      0);
}

void RollerPowerCalc::Step(int32_t n) {
  if (!powerChannel || !torqueChannel) return;
  TestDataT& header = test.header;
  const bool olderAlgorithm = header.algorithm == 2 || (header.algorithm == 1 && header.version < 3.5f);

  // One before the sample this step is to write; WriteOutputs moves the position on once it has
  // written it.
  for (ChannelSeries* output : {powerChannel, torqueChannel, auxTorqueChannel})
    SetPosition(output, n - header.delay_comp - 1);
  if (speedChannel) speed = speedChannel->Raw(n);
  FollowLoad(n);

  float omega = header.slip * speed * radPerSecond;
  // The first frame has no predecessor to give an acceleration. Its load has been taken above, so
  // the next frame can already use it.
  if (n == 0) {
    previousOmega = omega;
    return;
  }
  // When the roller starts or stops, the jump in speed is no real acceleration: with previousOmega
  // set to omega the difference is 0 for this frame. Fresh filters keep the torque from before the
  // change out of what follows.
  if (Turns(omega) != Turns(previousOmega)) {
    previousOmega = omega;
    if (n < header.testsize) SetUpFilters();
  }
  acceleration = (omega - previousOmega) / sampleTime;
  previousOmega = omega;
  if (HasMeasuredAcceleration()) acceleration = accelerationChannel->Raw(n);
  if (olderAlgorithm) acceleration *= 1.0201f;
  if (OnlyLoadCellCounts(n)) acceleration = 0;

  // The sum is worked out in the settling frames too, since TorqueAtRoller counts down
  // brakedSamples, but it does not enter the filter, whose last output stands in for it.
  const bool settling = n <= 2 && !test.IsLive();
  torque = TorqueAtRoller(n);
  torque = settling ? torqueFilter.Output() : torqueFilter.Step(torque);
  // outputPosition is still that of the previous step here. This trace must be stored before the
  // second filter and the low-pass, because SmoothTail averages it anew.
  if (Holds(torqueChannel, outputPosition)) torqueChannel->Write(n - torqueFilter.Window(), torque);
  if (header.HFfilter > maxFirstStage) torque = torqueSecondFilter.Step(torque);

  outputPosition = n - header.delay_comp;
  // The remainder of a negative number is negative in C++, so ringSize is added before the second
  // one: position -7 becomes ringSize - 7.
  if (test.IsLive())
    outputPosition = (outputPosition % ChannelSeries::ringSize + ChannelSeries::ringSize) % ChannelSeries::ringSize;
  if (Holds(torqueChannel, outputPosition)) torque = LowPass(torque);
  if (Holds(speedChannel, outputPosition)) {
    // From here on speed and torque belong to the same, earlier sample. The older algorithm keeps
    // the omega of the newest frame for the power.
    speed = SpeedAt(outputPosition);
    if (!olderAlgorithm) omega = speed * radPerSecond;
  }
  power = omega * torque;
  power = PowerFactor(power) * power;
  WriteOutputs();
  Publish();
}

// Each part of the run is smoothed by itself. Towards its ends the average narrows, but to half its width at most, or
// ripple would pass; behind the last such average the torque goes on as steeply as before it.
float RollerPowerCalc::LowPass(float newest) {
  // The filter must take every value, also where its average is replaced below, or its history
  // would have gaps and the ages used there would be wrong.
  const float smoothed = torqueLowPass.Step(newest);
  if (test.parts.end == RunParts::open) return smoothed;
  const int32_t at = outputPosition, half = torqueLowPass.Window() / 2;
  auto [first, last] = test.parts.Around(at, test.header.testsize - 1);
  // The filters before this one mix the parts where they meet: more samples before that point than behind it. Also
  // without them 6 samples are left out, a tenth of a second in which the throttle opens.
  const int32_t mixed = std::max<int32_t>(test.header.HFfilter, 6);
  first += mixed / 2;
  last -= mixed;
  // The reach to each side is the distance to the nearer end, kept between half / 2 and half. With
  // a window of 40, half is 20: 12 samples after first the reach is 12, at first itself 10. A
  // window below 2 makes both 0 and leaves here, before Average, which needs stored samples.
  const int32_t reach = std::clamp(std::min(at - first, last - at), half / 2, half);
  if (reach == half) return smoothed;
  // The newest value in the filter counts as position at + half, which gives any position its age.
  // At last - 4 with half = 20, reach is 10, middle is last - 10 and age is 26, so ages 16 to 36
  // are averaged.
  const int32_t middle = std::max(std::min(at, last - reach), first + reach), age = at + half - middle;
  const float average = torqueLowPass.Average(age - reach, age + reach);
  const int32_t whole = last - half, before = std::max(whole - half, first + half);  // with the full width
  // Near the start, at does not lie behind middle and the average stays flat. A part too short for
  // a reliable slope gets the flat average too.
  if (at <= middle || whole - before < half / 2) return average;
  // Both positions lie before at, so their values come from earlier steps. In the example at is 6
  // behind middle: with 10 N·m gained over 20 samples, 3 N·m are added.
  const float gained = torqueChannel->Filtered(whole) - torqueChannel->Filtered(before);
  return average + gained * static_cast<float>(at - middle) / static_cast<float>(whole - before);
}

float RollerPowerCalc::SpeedAt(int32_t position) const {
  return speedChannel->Smoothed(position) * test.header.slip;
}

float RollerPowerCalc::Pull(int32_t position) const {
  if (!speedChannel) return 0;
  const float gained =
      IsInSteps(test.header, position) ? 0 : speedChannel->Raw(position) - speedChannel->Raw(position - 1);
  const bool cellCounts = HasTrueCell() && (Brakes(position) || IsCellTrueWithoutBrake());
  return test.header.inertia[roller] * gained * radPerSecond / sampleTime +
         (cellCounts ? (loadChannel->Raw(position - 1) + loadChannel->Raw(position)) / 2 : 0);
}

bool RollerPowerCalc::Brakes(int32_t position) const {
  return brakeChannel && brakeChannel->Raw(position) > brakeOutput;
}

bool RollerPowerCalc::HasBraked() const {
  return brakeChannel && brakeChannel->maximum > brakeOutput;
}

// An operator who lets the cells not count while coasting, or only while the brake is on, has cells that err otherwise.
bool RollerPowerCalc::IsCellTrueWithoutBrake() const {
  const TestDataT& header = test.header;
  return header.test_mode > TM_INERTIAL && !header.disable_cell_coast && header.braked_coasting_val <= 0;
}

// Once this is true loadChannel exists, which Pull relies on when it reads the load.
bool RollerPowerCalc::HasTrueCell() const {
  return loadChannel && test.header.adds_cell && (HasBraked() || IsCellTrueWithoutBrake());
}

float RollerPowerCalc::MeasuredLoad(int32_t n) const {
  const float measured = loadChannel->Raw(n);
  // A lone zero between two other values counts as a dropout: 120, 0, 124 gives 122. Two zeros in
  // a row stay, as a neighbour is then zero too.
  if (measured == 0 && test.header.glitch_filter && speedChannel && n > 0 && n < speedChannel->size - 2) {
    const float before = loadChannel->Raw(n - 1), after = loadChannel->Raw(n + 1);
    if (before != 0 && after != 0) return (before + after) * 0.5f;
  }
  return measured;
}

// The load counts as late as the acceleration, which comes from the speeds of two frames and is smoothed when the unit
// measures it. Else a brake that grips would look like power of the vehicle, and one that lets go like friction.
void RollerPowerCalc::FollowLoad(int32_t n) {
  if (!loadChannel) return;
  // For loads of 0, 100, 100, 100 the delayed load is 0, 0, 100, 100. With measured acceleration
  // it is 0, 0, 50, 75.
  const float before = std::exchange(newestLoad, MeasuredLoad(n));
  if (n == 0)
    load = newestLoad;
  else
    load = HasMeasuredAcceleration() ? (load + before) / 2 : before;
}

bool RollerPowerCalc::HasMeasuredAcceleration() const {
  return test.header.record_accel && accelerationChannel;
}

// The rollers' acceleration is noise while a brake holds their speed. In a run that never held one, the load cell
// alone would miss the torque that accelerates them.
bool RollerPowerCalc::OnlyLoadCellCounts(int32_t n) const {
  const TestDataT& header = test.header;
  // While the end is open it is not yet known whether the run will hold a speed, so it is taken as
  // possible.
  const bool mayHold = test.parts.end == RunParts::open || !test.parts.held.empty();
  const bool steady =
      header.qvx_device > DEVICE_QV3 && header.test_mode == TM_STEADY && header.steady_only_cell != 0 && mayHold;
  // From the end of the run on the acceleration counts again, or coasting would show no torque
  // from the slowing rollers.
  return (steady || IsInSteps(header, n)) && n < test.parts.end;
}

// What accelerates the roller, what the engine needs for itself, what the brake takes and what the rollers lose.
float RollerPowerCalc::TorqueAtRoller(int32_t n) {
  const TestDataT& header = test.header;
  const bool coasting = n > test.parts.end;
  constexpr int32_t brakeDecay = samplesPerSecond;  // for which the load still counts after the brake has let go
  // Counts in frames, so this method must run exactly once for each.
  brakedSamples = Brakes(n) ? brakeDecay : std::max(brakedSamples - 1, 0);
  float sum = header.inertia[roller] * acceleration;
  // Seen from the roller, the engine's inertia grows with the square of the ratio: 0.2 at a ratio
  // of 3 acts like 1.8. While coasting the engine is left out.
  if (header.enable_eng_inertia && header.engine_inertia > 0 && !coasting)
    sum += shareOfEngine * header.ratio_ * header.ratio_ * header.engine_inertia * acceleration;
  // Without a load channel load keeps its 0 and adds nothing.
  if (AddsLoad(n, coasting)) sum += load;
  if (header.static_loss_enabled > 0) {
    const float loss = StaticLoss(speed);
    torqueChannel->staticLossOffset = std::max(torqueChannel->staticLossOffset, loss);
    powerChannel->staticLossOffset = 0;
    sum += loss;
  }
  return sum;
}

// Live, or up to the end of the run, the cell counts if the test adds it and the mode or a recent
// braking allows it. In the coasting part of a recording, a positive braked_coasting_val lets the
// brake alone decide, whatever adds_cell says.
bool RollerPowerCalc::AddsLoad(int32_t n, bool coasting) const {
  const TestDataT& header = test.header;
  const bool brakes = header.test_mode > TM_INERTIAL || brakedSamples > 0;
  const bool addsCell = header.adds_cell && header.qvx_device >= DEVICE_QV1_PLUS && brakes;
  if (test.IsLive() || !coasting) return addsCell;
  if (header.braked_coasting_val > 0) return !brakeChannel || brakeChannel->Raw(n) > 0.000001f;
  return addsCell && (!header.disable_cell_coast || Brakes(n));
}

// Answers by the settings, not by sample: a channel that is bound but has no influence gives
// false. It has to follow the conditions in AddsLoad and HasMeasuredAcceleration when those
// change.
bool RollerPowerCalc::Reads(const ChannelSeries& channel) const {
  const TestDataT& header = test.header;
  if (&channel == speedChannel) return true;
  if (&channel == accelerationChannel) return header.record_accel;
  const bool addsLoad =
      (header.test_mode > TM_INERTIAL || HasBraked()) && (header.adds_cell || header.braked_coasting_val > 0);
  return addsLoad && (&channel == loadChannel || &channel == brakeChannel);
}

// Expects watts. Between the two powers the factor rises in a line: from 1.0 at 100 to 1.1 at 300
// horsepower, 200 gives 1.05. Factors below 1 are raised to 1 in the header itself.
float RollerPowerCalc::PowerFactor(float value) {
  TestDataT& header = test.header;
  if (header.slip_min_power == 0 && header.slip_max_power == 0) return header.slip_comp;
  header.slip_min_value = std::max(header.slip_min_value, 1.0f);
  header.slip_max_value = std::max(header.slip_max_value, 1.0f);
  const float horsepower = value * 0.0013605442f;
  if (horsepower < header.slip_min_power) return header.slip_min_value;
  if (horsepower >= header.slip_max_power) return header.slip_max_value;
  // The two returns above leave this line only powers between the limits, so the divisor is above
  // 0 even if the limits are equal or swapped.
  return header.slip_min_value + (header.slip_max_value - header.slip_min_value) *
                                     (horsepower - header.slip_min_power) /
                                     (header.slip_max_power - header.slip_min_power);
}

// A line from point to point, flat before and behind. The table ends where its speeds stop rising.
float RollerPowerCalc::StaticLoss(float at) const {
  if (!addsStaticLosses) return 0;
  const auto& speeds = test.lossesSpeed;
  const auto& losses = test.lossesValue;
  if (at <= speeds[0]) return losses[0];
  size_t i = 0;
  // With speeds 100, 200, 0 and losses 4, 6, a speed of 150 gives 5. At 250 the 0 ends the table
  // and the last valid loss, 6, holds. Strictly rising speeds also keep the divisor above 0.
  for (; i + 1 < speeds.size(); ++i) {
    if (speeds[i + 1] <= 0 || speeds[i + 1] <= speeds[i]) break;
    if (at <= speeds[i + 1])
      return losses[i] + (losses[i + 1] - losses[i]) * (at - speeds[i]) / (speeds[i + 1] - speeds[i]);
  }
  return losses[i];
}

void RollerPowerCalc::WriteOutputs() {
  const TestDataT& header = test.header;
  const auto reached = [&](const ChannelSeries* channel) {
    return channel && outputPosition >= 0 && outputPosition < channel->size - test.Unreached();
  };
  if (reached(powerChannel)) {
    powerChannel->Write(outputPosition, power);
    powerChannel->position = outputPosition;
  }
  if (reached(enginePowerChannel)) enginePowerChannel->Write(outputPosition, enginePowerSum);
  for (ChannelSeries* channel : {torqueChannel, auxTorqueChannel}) {
    if (!reached(channel)) continue;
    // Goes to the filtered trace, so the first-stage torque that Step stored stays available to
    // SmoothTail.
    channel->WriteFiltered(outputPosition, torque);
    channel->position = outputPosition;
  }
  if (outputPosition > header.precount) TrackMaxima();
}

void RollerPowerCalc::TrackMaxima() {
  if (test.IsLiveOrSimulation() || outputPosition <= samplesBeforeStart) return;
  const float speedThere = speedChannel ? speedChannel->Filtered(outputPosition) : 0;
  // Torque and auxiliary torque get the same value and share speedAtMaximumTorque. A negative
  // value counts only once a maximum has been found and the speed is at least as high as there.
  const auto track = [&](ChannelSeries* channel, float value, float& speedAtMaximum) {
    if (!channel) return;
    if (value > 0 && value > channel->maximum) {
      channel->SetMaximum(value, outputPosition);
      speedAtMaximum = speedThere;
    }
    if (value < 0 && outputPosition <= channel->size - test.Unreached() && speedAtMaximum > 0 &&
        speedThere >= speedAtMaximum)
      channel->minimum = value;
    if (value > 0 && outputPosition <= channel->positionOfMaximum &&
        (channel->smallestPositive == 0 || value < channel->smallestPositive))
      channel->smallestPositive = value;
  };
  track(powerChannel, power, speedAtMaximumPower);
  track(torqueChannel, torque, speedAtMaximumTorque);
  track(auxTorqueChannel, torque, speedAtMaximumTorque);
}

// Needs both channels; Step has checked them before it calls this.
void RollerPowerCalc::Publish() const {
  PublishValue(test, powerChannel->key, power);
  PublishValue(test, torqueChannel->key, torque);
}

// The filters lack the samples behind the end: the average narrows until it reaches the last sample.
void RollerPowerCalc::SmoothTail(int32_t first, int32_t last) {
  // An even window splits into equal halves, n - half to n + half - 1.
  int32_t window = test.header.LPfilter & ~1;
  if (window <= 0 || !powerChannel || !torqueChannel || !speedChannel) return;
  const int32_t powerReached = powerChannel->position, torqueReached = torqueChannel->position;
  first = std::max(first, 0);
  std::vector<float> powers, torques;
  int32_t n = first;
  for (; n <= last; ++n) {
    // With a window of 10 and last = 100, sample 95 averages 8 values, 91 to 98, and sample 100
    // the last two, 99 and 100. The window does not fall below 2, so the divisor stays above 0.
    if (n + window / 2 >= last) window = std::min(window, std::max(2 * (last - n) - 2, 2));
    const int32_t half = window / 2;
    float sum = 0;
    for (int32_t i = n - half; i < n + half; ++i) sum += torqueChannel->Raw(i);
    torque = sum / static_cast<float>(window);
    power = speedChannel->Filtered(n) * radPerSecond * torque;
    outputPosition = powerChannel->position = torqueChannel->position = n;
    if (power > powerChannel->maximum) powerChannel->SetMaximum(power, n);
    if (torque > torqueChannel->maximum) torqueChannel->SetMaximum(torque, n);
    // Collected first and written after the loop, because later averages still read the stored
    // torque of earlier samples.
    powers.push_back(power);
    torques.push_back(torque);
  }
  for (size_t i = 0; i < powers.size(); ++i) {
    powerChannel->Write(first + static_cast<int32_t>(i), powers[i]);
    torqueChannel->Write(first + static_cast<int32_t>(i), torques[i]);
  }
  // The loop moved the positions back to its own samples; they must not end up before what had
  // been reached.
  powerChannel->position = std::max(powerChannel->position, powerReached);
  torqueChannel->position = std::max(torqueChannel->position, torqueReached);
}

// Call it after Initialise, which would wipe what is taken over here. Without previousOmega the
// first frame would see the whole speed as a jump.
void RollerPowerCalc::ContinueFrom(const RollerPowerCalc& live) {
  torqueFilter.ContinueFrom(live.torqueFilter);
  torqueLowPass.ContinueFrom(live.torqueLowPass);
  speed = live.speed;
  previousOmega = live.previousOmega;
  acceleration = live.acceleration;
  load = live.load;
  newestLoad = live.newestLoad;
}

}  // namespace engine
