#include "app/runcontrol/run_ratio.h"

#include <cmath>

#include "app/config/config.h"
#include "app/runcontrol/run_memory.h"
#include "app/testfiles/testfiles.h"
#include "engine/engine.h"
#include "engine/link/daq_link.h"
#include "shared/channel_keys.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

namespace app {

using namespace shared;

// The histogram finds the gear. It goes by filtered speeds, which lag behind each other: the samples tell the ratio.
static float RatioOfRun() {
  const float found = EngineControl->GetHisto(0);
  const auto channel = [](int key) { return EngineControl->FindCh(0, key); };
  const int roller = channel(CH_ROLLER_M), power = channel(CH_POWER),
            engine = channel(ToLong(TestValue(0, TD_histo_ch)));
  std::vector<float> ratios;
  for (int at = ToLong(TestValue(0, TD_PreCount)) + 1; found > 0 && at < EngineControl->testsize(0); ++at) {
    const float speed = EngineControl->DataMatrix(0, at, roller);
    if (speed <= 0 || EngineControl->DataMatrix(0, at, power) <= 0) continue;
    const float ratio = EngineControl->DataMatrix(0, at, engine) / speed;
    if (std::abs(ratio - found) < found * 0.05F) ratios.push_back(ratio);
  }
  if (ratios.empty()) return found;
  const auto middle = ratios.begin() + std::ptrdiff_t(ratios.size() / 2);
  std::ranges::nth_element(ratios, middle);
  return std::round(*middle * 1000) / 1000;
}

// By more than the tyres slip.
static bool DiffersClearly(float ratio, double other, double margin = 0.03) {
  return std::abs(ratio - other) > ratio * margin;
}

// A clutch that slips passes through many ratios and stays near none.
static bool IsHeld(float ratio) {
  constexpr float halfASecond = 75;  // in the histogram
  float held = 0;
  for (int bin = qRound(ratio * 98); bin <= qRound(ratio * 102); ++bin) held += EngineControl->GetHistoV(0, bin);
  return held >= halfASecond;
}

// By the histogram; whoever asks works out the ratio itself only then.
static bool MayOverrule() {
  const float found = EngineControl->GetHisto(0);
  return IsRpmMeasured() && found > unknownRatio && IsHeld(found) &&
         DiffersClearly(found, Tests.Number(0, column::Ratio), IsRpmLate() ? 0.3 : 0.03);
}

static void ListRatio(float ratio) {
  Tests.Text(0, column::Ratio, PlainNumber(ratio));
  EngineControl->Test(0, TD_Ratio, ratio);  // without it there is no torque
}

void FollowRunRatio() {
  if (!Run.isRecording || RunState() != WM_RECORD || !HasTests()) return;
  if (!IsRpmMeasured() || !DiffersClearly(Bench.GearRatio, Tests.Number(0, column::Ratio))) return;
  ListRatio(Bench.GearRatio);
  ApplyTestGridValues(0);
  EngineControl->ScaleAdjust();
}

// The unit worked it out by the ratio that it had at the time.
static void RecalculateEngineSpeed(float ratio) {
  const int roller = EngineControl->FindCh(0, CH_ROLLER_M), calculated = EngineControl->FindCh(0, CH_CALC_RPM);
  if (roller < 0 || calculated < 0) return;
  for (int i = 1; i < EngineControl->testsize(0); ++i) {
    const float speed = EngineControl->DataMatrix(0, i, roller) * ratio;
    if (DiffersClearly(speed, EngineControl->DataMatrix(0, i, calculated)))
      EngineControl->DataMatrix(0, i, calculated, speed);
  }
}

// On the way up to his gear, and with a slipping clutch, the torque is that of other ratios. With an automatic start,
// that of the former vehicle may have let it record too early.
static int FirstOfRun(float ratio) {
  constexpr int halfASecond = 25, filtered = 15;
  const auto channel = [](int key) { return EngineControl->FindCh(0, key); };
  const int roller = channel(CH_ROLLER_M), engine = channel(ToLong(TestValue(0, TD_histo_ch)));
  const int size = EngineControl->testsize(0);
  const float start = RecCtrl(CTRL_AutomaticStart) != 0 ? RecCtrl(CTRL_auto_rol_ini) * 0.97F : 0;
  int first = samplesBeforeStart;
  for (int at = first; at < std::min(size, first + halfASecond); ++at) {
    const float speed = EngineControl->DataMatrix(0, at, roller);
    if (speed < start) first = std::max(first, at + 1);
    if (EngineControl->DataMatrix(0, at, engine) > speed * ratio * 1.05F) first = at + filtered;
  }
  return first + halfASecond < size ? first : samplesBeforeStart;
}

void SettleRunRatio() {
  if (RecCtrlInt(CTRL_RatioMode) == RM_FIXED_RATIO) return;
  const float ratio = RatioOfRun();
  const double listed = Tests.Number(0, column::Ratio);
  const bool isUnknown = std::min(double(Bench.GearRatio), listed) <= unknownRatio;
  // A higher ratio beside that of a gear in which he has driven is a clutch that slips against the brake.
  const bool slips = !isUnknown && ratio > listed * 1.03 && IsHeld(float(listed));
  const bool isOverruled = (!IsRpmLate() && DiffersClearly(float(listed), Tests.Number(0, column::FirstRatio))) ||
                           (MayOverrule() && DiffersClearly(ratio, listed));
  if (ratio > 0 && !slips && (isUnknown || isOverruled || Config.recalculate_ratio)) ListRatio(ratio);
  const auto taken = float(Tests.Number(0, column::Ratio));
  if (!IsRpmMeasured() || taken <= unknownRatio) return;
  RecalculateEngineSpeed(taken);
  const int type = Config.TestTypeMode;
  if (type == TM_INERTIAL || type == TM_BRAKE || type == TM_TORQUE || type == TM_RAMP)
    EngineControl->Test(0, TD_PreCount, FirstOfRun(taken));
}

}  // namespace app
