#include "app/analysis/averaged_test.h"

#include <QScopeGuard>
#include <cmath>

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

constexpr int firstSample = 48;  // the chart draws nothing before it
constexpr int outputKeys[] = {CH_POWER, CH_TORQUE, CH_ENGINE_HP, CH_LOSSES_HP};
constexpr int keysOfEngine[] = {CH_TORQUE, CH_ENGINE_HP, CH_LOSSES_HP};

// By which the run of a test begins later than that of an average.
int Delay(int test) {
  return std::max(ToLong(TestValue(test, TD_PreCount)) - samplesBeforeStart, 0);
}

float OneIfMissing(int test, int column) {
  const auto number = float(Tests.Number(test, column));
  return number > 0 ? number : 1;
}

// Where the points of the new test lie. Over engine speed point j stands for the roller speed start + j / step.
struct AverageAxis {
  bool overTime = false;
  double meanRatio = 0;
  QString standard = {};  // by which all tests are corrected for the weather; none when they differ
  double weather = 1;     // the factor of the new test, which its samples lack
  int points = 0, start = 0;
  float step = 1;

  double RollerSpeed(int point) const { return start + point / double(step); }
};

// What the tests have in common, else nothing.
QString CommonText(const std::vector<int>& tests, int column) {
  const QString text = Tests.Text(tests.front(), column);
  return std::ranges::all_of(tests, [&](int test) { return Tests.Text(test, column) == text; }) ? text : QString();
}

// Corrected by different standards, they have no factor in common: it is in the samples then.
void FindWeather(AverageAxis& axis, const std::vector<int>& tests) {
  axis.standard = CommonText(tests, column::CorrectionStandard);
  if (axis.standard.isEmpty()) return;
  double sum = 0;
  for (const int test : tests) sum += OneIfMissing(test, column::CorrectionFactor);
  axis.weather = TextValue(FormatDecimals(sum / double(tests.size()), 3));
}

AverageAxis FindAverageAxis(const std::vector<SpeedCurve>& curves, bool overTime) {
  AverageAxis axis{.overTime = overTime};
  double lowest = 0, highest = 0;
  int longest = 50;
  for (const SpeedCurve& curve : curves) {
    const float ratio = OneIfMissing(curve.test, column::Ratio);
    axis.meanRatio += ratio;
    longest = std::max(longest, EngineControl->testsize(curve.test));
    if (curve.IsEmpty()) continue;
    highest = std::max(highest, double(curve.Highest()) * ratio);
    if (lowest == 0 || curve.Lowest() * ratio < lowest) lowest = curve.Lowest() * ratio;
  }
  axis.meanRatio /= double(curves.size());
  highest = std::min(highest, 100000.);
  axis.start = ToLong(lowest / axis.meanRatio);
  const double range = std::max((highest - lowest) / axis.meanRatio, 1.);  // a brake may have held one speed alone
  axis.points = overTime ? longest : std::min(std::max(100, ToLong(range)), longest);
  axis.step = std::max(0.05f, float(axis.points / range));
  return axis;
}

struct AveragePoint {
  double sum = 0;
  int tests = 0;
};
using AveragePoints = std::vector<AveragePoint>;

// By what its samples are brought to the ratio and the weather of the new test.
double Factor(const AverageAxis& axis, int test, int key) {
  const double ratio = OneIfMissing(test, column::Ratio) / axis.meanRatio;
  if (key == CH_ROLLER_M) return ratio;
  const double weather =
      std::ranges::count(outputKeys, key) ? OneIfMissing(test, column::CorrectionFactor) / axis.weather : 1;
  return key == CH_TORQUE && !axis.overTime ? weather / ratio : weather;  // it is kept as at the roller
}

AveragePoints Average(const std::vector<SpeedCurve>& curves, const AverageAxis& axis, int key) {
  AveragePoints points(size_t(axis.points));
  // What the engine gave is the mean of the tests that know it. Without losses the torque of a test is that at the
  // wheels: it counts where all are such.
  const auto knows = [](const SpeedCurve& curve) { return IsEnginePowerKnown(curve.test); };
  const bool isOfEngine =
      std::ranges::count(keysOfEngine, key) && (key != CH_TORQUE || std::ranges::any_of(curves, knows));
  for (const SpeedCurve& curve : curves) {
    const int test = curve.test, channel = EngineControl->FindCh(test, key);
    if (channel < 0 || (isOfEngine && !knows(curve))) continue;
    const int end = SamplesWithValue(test, EngineControl->FindCh(test, CH_POWER));
    const int first = firstSample + Delay(test);
    const double factor = Factor(axis, test, key), toRoller = 1 / Factor(axis, test, CH_ROLLER_M);
    for (int i = 0; i < axis.points; ++i) {
      std::optional<float> value;
      if (!axis.overTime)
        value = curve.At(float(axis.RollerSpeed(i) * toRoller), channel);
      else if (first + i < end && EngineControl->HasValue(test, first + i, channel))
        value = EngineControl->DataMatrix(test, first + i, channel);
      if (!value) continue;
      points[size_t(i)].sum += *value * factor;
      ++points[size_t(i)].tests;
    }
  }
  return points;
}

// The bench and the weather of the new test 0. The others have moved on by one.
void TakeMeanCells(const std::vector<int>& tests, const AverageAxis& axis) {
  const bool overTime = axis.overTime;
  // Of the tests that tell it: an empty cell is no 0, and a displacement of -1 is none.
  const auto mean = [&](int column) -> std::optional<float> {
    float sum = 0;
    int told = 0;
    for (const int test : tests) {
      if (Tests.Text(test + 1, column).trimmed().isEmpty()) continue;
      if (column == column::Displacement && Tests.Number(test + 1, column) <= 0) continue;
      sum += float(Tests.Number(test + 1, column));
      ++told;
    }
    return told > 0 ? std::optional(sum / float(told)) : std::nullopt;
  };
  const auto take = [&](int column) {
    const std::optional<float> number = mean(column);
    Tests.Number(0, column, number.value_or(0), number ? PlainNumber(*number) : QString());
  };
  for (int roller = 0; roller < 4; ++roller) {
    take(column::Diameter1 + roller);
    take(column::Inertia1 + roller);
    Tests.Text(0, column::Teeth1 + roller, PlainNumber(std::floor(mean(column::Teeth1 + roller).value_or(0))));
  }
  // Speeds go by the rollers that the tests had.
  for (const int item : {TD_dyno_type, TD_QVx_device, TD_AWD_mode, TD_transmission, TD_rollers_array})
    EngineControl->Test(0, item, EngineControl->Test(tests.front() + 1, item));
  EngineControl->Test(0, TD_PreCount, samplesBeforeStart);
  // Over time its speeds are held as they were. Over speed they rise, and no filter has come between.
  for (const int column :
       {column::TestMode, column::LowPassFilter, column::HighFilter, column::RollerFilter, column::PolynomPower}) {
    Tests.Number(0, column, overTime ? TestValue(tests.front() + 1, ItemOf(column)) : 0);
  }
  IsOfSequence(0) = overTime && IsOfSequence(tests.front() + 1);
  const int first = tests.front() + 1, end = ToLong(TestValue(first, TD_pos_negative));
  EngineControl->Test(0, TD_pos_negative, overTime ? std::max(end - Delay(first), 0) : 0);
  using namespace column;
  for (const int column : {Displacement, DrivetrainInertia, Temperature, Humidity, Pressure}) take(column);
  // The other corrections are in its samples.
  Tests.Number(0, TransmissionCorrection, 0);
  Tests.Text(0, CompensationTable, {});
  Tests.Text(0, CorrectionStandard, axis.standard);
  Tests.Number(0, column::CorrectionFactor, float(axis.weather));
  EngineControl->Test(0, TD_Recalculable, 0);
  LockCorrections(0);
}

// A new test has the customer and the vehicle of the next run. An average has those of its tests.
void TakeCommonCells(const std::vector<int>& tests) {
  std::vector<int> moved;
  for (const int test : tests) moved.push_back(test + 1);
  using namespace column;
  for (const int column : {Customer, Brand, Model, Plate, Year, WheelBase, TyreSize, EngineType, column::EngineInertia,
                           Email, VehicleLink, Comments, GearsList, DynoName, EngineCorrected, DrivetrainCorrected}) {
    Tests.Text(0, column, CommonText(moved, column));
  }
  for (const int column : {Weight, column::TyreDiameter}) Tests.Number(0, column, CommonText(moved, column));
}

int AddAveragedChannel(int key) {
  EngineControl->AddCh(0, key, 0);
  const int channel = CopyChannelToTest(0, key);
  EngineControl->Info(0, channel, ch_graph_scale, EngineControl->GchKey(key, ch_graph_scale));
  EngineControl->Info(0, channel, ch_formula, QString());  // it would replace the means
  return channel;
}

void WriteMeans(int key, const AveragePoints& points, const std::vector<size_t>& reached, double factor = 1) {
  const int channel = EngineControl->FindCh(0, key) >= 0 ? EngineControl->FindCh(0, key) : AddAveragedChannel(key);
  for (size_t i = 0; i < reached.size(); ++i) {
    const auto& [sum, tests] = points[reached[i]];
    if (tests > 0) EngineControl->DataMatrix(0, firstSample + int(i), channel, float(sum / tests * factor));
  }
}

}  // namespace

bool BuildAveragedTest(const AverageRequest& request) {
  std::vector<int> tests;
  for (const TestId id : request.tests) {
    if (Tests.IndexOf(id) >= 0) tests.push_back(Tests.IndexOf(id));
  }
  if (tests.empty() || request.channelKeys.empty() || IsRecording()) return false;
  {
    const auto restore = qScopeGuard([losses = EngineControl->AddLosses(), hide = EngineControl->HideNegative()] {
      EngineControl->AddLosses(losses);
      EngineControl->HideNegative(hide);
    });
    EngineControl->AddLosses(request.addLosses);
    EngineControl->HideNegative(request.addLosses);

    const std::vector<SpeedCurve> curves(tests.begin(), tests.end());
    AverageAxis axis = FindAverageAxis(curves, request.overTime);
    FindWeather(axis, tests);
    std::vector<AveragePoints> channels;
    for (const int key : request.channelKeys) channels.push_back(Average(curves, axis, key));
    const AveragePoints speeds = Average(curves, axis, CH_ROLLER_M);
    std::vector<size_t> reached;
    for (size_t i = 0; i < speeds.size(); ++i) {
      if (channels.front()[i].tests > 0) reached.push_back(i);
    }
    if (reached.empty()) return false;

    AddTestToList(UnusedTestName("Average"));
    const auto ratio = float(axis.meanRatio);
    for (const int column : {column::FirstRatio, column::Ratio}) Tests.Number(0, column, ratio, SpacedNumber(ratio));
    TakeMeanCells(tests, axis);
    TakeCommonCells(tests);
    EngineControl->testsize(0, axis.overTime ? axis.points : firstSample + int(reached.size()));
    WriteMeans(CH_ROLLER_M, speeds, reached);
    WriteMeans(CH_ENGINE, speeds, reached, axis.meanRatio);
    for (const int key : outputKeys) AddAveragedChannel(key);
    for (size_t i = 0; i < channels.size(); ++i) WriteMeans(request.channelKeys[i], channels[i], reached);
    EngineControl->HPcalculate(0, HPC_CHECK);
    Tests.Text(0, column::Channels, platform::FromBytes(GetTestChannelString(0)));
    Tests.Text(0, column::Length, QString::number(EngineControl->testsize(0)));
  }
  EngineControl->TestSelCUR(0);
  EngineControl->SelCh(EngineControl->SelCh());
  hooks::UpdateAll(HPC_NONE, -1);
  return true;
}

}  // namespace app
