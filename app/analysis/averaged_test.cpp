#include "app/analysis/averaged_test.h"

#include <QScopeGuard>
#include <QScopedValueRollback>
#include <cmath>
#include <numeric>

#include "app/analysis/tool_windows.h"
#include "app/channels/channels.h"
#include "app/config/config.h"
#include "platform/text.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"
#include "shared/test_fields.h"

namespace app {

using namespace shared;

namespace {

constexpr int firstSample = 48;  // what lies before it was recorded before the start
constexpr int outputKeys[] = {CH_POWER, CH_TORQUE, CH_ENGINE_HP, CH_LOSSES_HP};

float OneIfMissing(int test, int column) {
  const auto number = float(Tests.Number(test, column));
  return number > 0 ? number : 1;
}

// Where the points of the new test lie. Over engine speed point j stands for the roller speed start + j / step.
struct AverageAxis {
  bool overTime = false;
  double meanRatio = 0, highest = 0;
  int points = 0, start = 0;
  float step = 1;

  static int Position(int bin) { return bin + firstSample - 1; }  // the chart draws nothing before the start
};

AverageAxis FindAverageAxis(const std::vector<int>& tests, bool overTime) {
  AverageAxis axis{.overTime = overTime};
  double lowest = 0;
  int longest = 50;
  for (const int test : tests) {
    const float ratio = OneIfMissing(test, column::Ratio);
    const int roller = EngineControl->FindCh(test, CH_ROLLER_M), size = EngineControl->testsize(test);
    axis.meanRatio += ratio;
    longest = std::max(longest, size);
    for (int at = firstSample; at < size; ++at) {
      const double speed = EngineControl->DataMatrix(test, at, roller) * ratio;
      if (speed > axis.highest) axis.highest = speed;
      if (speed > 0 && (lowest == 0 || speed < lowest)) lowest = speed;
    }
  }
  axis.meanRatio /= double(tests.size());
  axis.highest = std::min(axis.highest, 100000.);
  axis.start = ToLong(lowest / axis.meanRatio);
  axis.points = overTime ? longest : std::max(100, ToLong((axis.highest - lowest) / axis.meanRatio));
  if (axis.points > longest) {
    axis.step = std::max(0.05f, float(longest) / float(axis.points));
    axis.points = longest;
  }
  return axis;
}

struct AverageBin {
  double value = 0, engineSpeed = 0;  // sums
  int tests = 0;
};
using AverageBins = std::vector<AverageBin>;

// The samples of a test, those of one that falls from high to low speed from its end. That has its power after the
// fastest sample, where others coast down.
std::vector<int> SamplesUpwards(int test, int end) {
  const auto sample = [test, power = EngineControl->FindCh(test, CH_POWER),
                       roller = EngineControl->FindCh(test, CH_ROLLER_M)](int at, bool ofPower) {
    return EngineControl->DataMatrix(test, at, ofPower ? power : roller);
  };
  int fastest = firstSample, before = 0, after = 0, lastWithPower = firstSample;
  for (int at = firstSample; at < end; ++at) {
    if (sample(at, false) > sample(fastest, false)) {
      fastest = at;
      before += std::exchange(after, 0);
    }
    if (sample(at, true) <= 0) continue;
    ++after;
    lastWithPower = at;
  }
  const bool falls = after > before;
  std::vector<int> samples(size_t(std::max(falls ? lastWithPower - fastest + 1 : end - firstSample, 0)));
  std::iota(samples.begin(), samples.end(), falls ? fastest : firstSample);
  if (falls) std::ranges::reverse(samples);
  return samples;
}

// A bin takes the first sample that passes it. It never goes back: a coast-down adds nothing.
void AddToBins(AverageBins& bins, const AverageAxis& axis, int test, int key) {
  const engine::QVView41& engine = *EngineControl;
  const int channel = engine.FindCh(test, key), roller = engine.FindCh(test, CH_ROLLER_M);
  if (channel < 0) return;
  const float ratio = OneIfMissing(test, column::Ratio);
  const float factor = std::ranges::count(outputKeys, key) ? OneIfMissing(test, column::CorrectionFactor) : 1;
  const int end = std::min(engine.Info(test, engine.FindCh(test, CH_POWER), ch_pos).toInt(), engine.testsize(test));
  size_t cursor = 1;
  std::vector<int> samples(size_t(std::max(end - firstSample, 0)));
  std::iota(samples.begin(), samples.end(), firstSample);
  if (!axis.overTime) samples = SamplesUpwards(test, end);
  for (const int at : samples) {
    if (cursor >= bins.size()) break;
    const double speed = engine.DataMatrix(test, at, roller) * ratio;
    const auto add = [&](double value) {
      AverageBin& bin = bins[cursor++];
      bin.value += value;
      bin.engineSpeed += speed;
      ++bin.tests;
    };
    if (axis.overTime) {
      add(engine.DataMatrix(test, at, channel) * factor);
    } else if (speed > 0 && speed < axis.highest) {
      double value = engine.DataMatrixF(test, at, channel) * factor;
      if (key == CH_TORQUE) value = value / ratio * axis.meanRatio;  // it is kept as at the roller
      const double reached = (speed / axis.meanRatio - axis.start) * axis.step;
      while (reached > double(cursor) && cursor < bins.size()) add(value);
    }
  }
}

// The bench and the weather of the new test 0. The others have moved on by one.
void TakeMeanCells(const std::vector<int>& tests) {
  const auto mean = [&](int column) {
    float sum = 0;
    for (const int test : tests) sum += float(Tests.Number(test + 1, column));
    return sum / float(tests.size());
  };
  const auto take = [&](int column) { Tests.Text(0, column, PlainNumber(mean(column))); };
  for (int roller = 0; roller < 4; ++roller) {
    take(column::Diameter1 + roller);
    EngineControl->Test(0, TD_Diameter1 + roller, mean(column::Diameter1 + roller));
    take(column::Inertia1 + roller);
    Tests.Text(0, column::Teeth1 + roller, PlainNumber(std::floor(mean(column::Teeth1 + roller))));
  }
  // Speeds go by the rollers that the tests had.
  for (const int item : {TD_dyno_type, TD_QVx_device, TD_AWD_mode, TD_transmission, TD_rollers_array})
    EngineControl->Test(0, item, EngineControl->Test(tests.front() + 1, item));
  using namespace column;
  for (const int column : {Displacement, DrivetrainInertia, Temperature, Humidity, Pressure}) take(column);
  // The corrections are in its samples.
  Tests.Text(0, TransmissionCorrection, "0");
  Tests.Text(0, CompensationTable, {});
  Tests.Text(0, CorrectionStandard, {});
  Tests.Text(0, column::CorrectionFactor, "1");
  EngineControl->Test(0, TD_TransCorr, 0);
  EngineControl->Test(0, TD_Recalculable, 0);
  LockCorrections(0);
}

int AddAveragedChannel(int key) {
  EngineControl->AddCh(0, key, 0);
  const int channel = CopyChannelToTest(0, key);
  EngineControl->Info(0, channel, ch_graph_scale, EngineControl->GchKey(key, ch_graph_scale));
  EngineControl->Info(0, channel, ch_formula, QString());  // it would replace the means
  return channel;
}

void WriteSpeeds(const AverageAxis& axis, const AverageBins& bins) {
  const int roller = AddAveragedChannel(CH_ROLLER_M), engine = AddAveragedChannel(CH_ENGINE);
  for (int bin = 1; !axis.overTime && axis.Position(bin) < axis.points; ++bin) {
    const double speed = axis.start + bin / double(axis.step);
    const int at = axis.Position(bin);
    EngineControl->DataMatrix(0, at, roller, float(speed));
    EngineControl->DataMatrix(0, at, engine, float(speed * axis.meanRatio));
  }
  for (size_t i = 1; i < bins.size() && bins[i].tests > 0; ++i) {
    const double speed = bins[i].engineSpeed / bins[i].tests;
    EngineControl->DataMatrix(0, axis.Position(int(i)), roller, float(speed / axis.meanRatio));
    if (axis.overTime) EngineControl->DataMatrix(0, axis.Position(int(i)), engine, float(speed));
  }
}

void WriteMeans(const AverageAxis& axis, int key, const AverageBins& bins, const AverageBins& first) {
  const int channel = EngineControl->FindCh(0, key) >= 0 ? EngineControl->FindCh(0, key) : AddAveragedChannel(key);
  float peak = 0;
  int peakAt = 0, at = 0;
  for (size_t i = 1; i < bins.size() && bins[i].tests > 0 && first[i].tests > 0; ++i) {
    const auto mean = float(bins[i].value / bins[i].tests);
    at = axis.Position(int(i));
    EngineControl->DataMatrix(0, at, channel, mean);
    if (mean > peak) peak = mean, peakAt = at;
  }
  EngineControl->Info(0, channel, ch_pos, at);
  EngineControl->Info(0, channel, ch_max, peak);
  EngineControl->Info(0, channel, ch_maxAT, peakAt);
}

}  // namespace

bool BuildAveragedTest(const AverageRequest& request) {
  std::vector<int> tests;
  for (const TestId id : request.tests) {
    if (Tests.IndexOf(id) >= 0) tests.push_back(Tests.IndexOf(id));
  }
  if (tests.empty() || request.channelKeys.empty() || TestIsRecording()) return false;
  {
    const auto restore = qScopeGuard([losses = EngineControl->AddLosses(), hide = EngineControl->HideNegative()] {
      EngineControl->AddLosses(losses);
      EngineControl->HideNegative(hide);
    });
    EngineControl->AddLosses(request.addLosses);
    EngineControl->HideNegative(request.addLosses);

    AverageAxis axis = FindAverageAxis(tests, request.overTime);
    std::vector<AverageBins> channels;
    for (const int key : request.channelKeys) {
      AverageBins& bins = channels.emplace_back(size_t(axis.points - 1));
      for (const int test : tests) AddToBins(bins, axis, test, key);
    }
    const AverageBins& first = channels.front();
    const auto filled = int(std::ranges::count_if(first, &AverageBin::tests));
    if (filled == 0) return false;
    axis.points = axis.Position(axis.overTime ? filled + 1 : axis.points);

    {
      const QScopedValueRollback<float> mean(Bench.GearRatio, float(axis.meanRatio));  // a new test has the bench's
      AddTestToList("Average");
    }
    TakeMeanCells(tests);
    EngineControl->Test(0, TD_PreCount, EngineControl->Test(tests.front() + 1, TD_PreCount));
    EngineControl->testsize(0, axis.points);
    WriteSpeeds(axis, first);
    for (const int key : outputKeys) AddAveragedChannel(key);
    for (size_t i = 0; i < channels.size(); ++i) WriteMeans(axis, request.channelKeys[i], channels[i], first);
    Tests.Text(0, column::Channels, platform::FromBytes(GetTestChannelString(0)));
    Tests.Text(0, column::Length, QString::number(axis.points));
  }
  EngineControl->TestSelCUR(0);
  EngineControl->SelCh(EngineControl->SelCh());
  UpdateTestColours();
  hooks::UpdateAll(HPC_NONE, -1);
  return true;
}

}  // namespace app
