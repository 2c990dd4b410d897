#include "app/runcontrol/run_ratio.h"

#include <cmath>

#include "app/config/config.h"
#include "app/testfiles/testfiles.h"
#include "engine/engine.h"
#include "engine/link/gear_ratio.h"
#include "shared/bench.h"
#include "shared/channel_keys.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

namespace app {

using namespace shared;

// The values of a channel of test 0, by sample.
static auto Samples(int key) {
  return [channel = EngineControl->FindCh(0, key)](int at) { return EngineControl->DataMatrix(0, at, channel); };
}

// The longest stretch in one gear. Those in the gear that was found during the run go first: against a strong brake, a
// clutch may slip for longer than that.
static engine::GearStretch GearOfRun(double known) {
  const auto roller = Samples(CH_ROLLER_M), engine = Samples(ToLong(TestValue(0, TD_histo_ch)));
  engine::GearFinder gears;
  for (int at = 0; at < EngineControl->testsize(0); ++at)
    gears.Add(at / FrameRate, engine(at), roller(at), IsRpmLate());
  engine::GearStretch found;
  std::tuple<bool, bool, float> most;
  for (int end = gears.Size(); end > samplesBeforeStart;) {
    // Without a clamp no sample has an engine speed. To look for a stretch from each would take minutes in a long test.
    if (engine(end - 1) <= 0) {
      --end;
      continue;
    }
    const engine::GearStretch one = gears.Before(end);
    // On heavy rollers that coast down, an idling engine goes together with them for seconds, too.
    const bool keepsSpeed = !engine::IsMore(roller(one.first), roller(end - 1));
    const std::tuple counts(!engine::Differs(one.ratio, known), keepsSpeed, one.seconds);
    if (one.isGear && counts > most) found = one, most = counts;
    end = one.first;
  }
  return found;
}

static void ListRatio(float ratio) {
  Tests.Text(0, column::Ratio, PlainNumber(ratio));
  EngineControl->Test(0, TD_Ratio, ratio);  // without it there is no torque
}

void FollowRunRatio() {
  if (!IsRecording() || RunState() != WM_RECORD || !HasTests()) return;
  if (!IsRpmMeasured() || !engine::Differs(Bench.GearRatio, Tests.Number(0, column::Ratio))) return;
  ListRatio(Bench.GearRatio);
  ApplyTestGridValues(0);
  EngineControl->ScaleAdjust();
}

// The unit has worked the engine speed out by the ratio that it had at the time.
static void RecalculateEngineSpeed(float ratio) {
  const int roller = EngineControl->FindCh(0, CH_ROLLER_M), calculated = EngineControl->FindCh(0, CH_CALC_RPM);
  if (roller < 0 || calculated < 0) return;
  for (int i = 1; i < EngineControl->testsize(0); ++i) {
    const float speed = EngineControl->DataMatrix(0, i, roller) * ratio;
    if (engine::Differs(speed, EngineControl->DataMatrix(0, i, calculated)))
      EngineControl->DataMatrix(0, i, calculated, speed);
  }
}

// The first sample in the gear of the run. Before it the driver passes lower gears, where the torque is that of other
// ratios, and closes the clutch, which adds the torque of the engine's own mass. Both are over where the rollers have
// pulled the engine down to their speed. An automatic start may also have begun to record below the start speed, by the
// ratio of the former vehicle.
static int FirstOfRun(const engine::GearStretch& gear) {
  const int closing = ToLong(engine::gearChange * FrameRate), size = EngineControl->testsize(0);
  const auto roller = Samples(CH_ROLLER_M), engine = Samples(ToLong(TestValue(0, TD_histo_ch)));
  int first = samplesBeforeStart;
  for (int before = first, at = first + closing; before < gear.first && at < size; ++before, ++at) {
    const bool wasAhead = engine::IsMore(engine(before), roller(before) * gear.ratio);
    const bool isPulledDown = engine::IsMore(engine(before), engine(at)) && !engine::IsMore(roller(before), roller(at));
    if (wasAhead && isPulledDown && engine(at) > 0) first = at;
  }
  const float start = RecCtrl(CTRL_AutomaticStart) != 0 ? RecCtrl(CTRL_auto_rol_ini) : 0;
  while (first < size && roller(first) < start) ++first;
  return first + closing < size ? first : samplesBeforeStart;
}

void SettleRunRatio() {
  if (RecCtrlInt(CTRL_RatioMode) == RM_FIXED_RATIO) return;
  const double listed = Tests.Number(0, column::Ratio);
  const engine::GearStretch gear = GearOfRun(listed);
  const bool isUnknown = std::min(double(Bench.GearRatio), listed) <= unknownRatio;
  // The small units tell late how fast the rollers turn: in a pull the ratio comes out too high, by less than tyres
  // slip.
  const int unit = RecCtrlInt(CTRL_qvx_device);
  const bool isExact = unit != DEVICE_QV1 && unit != DEVICE_QV3;
  const bool isOther = IsRpmMeasured() && (isExact || engine::Differs(gear.ratio, listed));
  const bool isSure = std::abs(gear.ratio - listed) >= gear.ratio * gear.uncertain;
  if (gear.isGear && isSure && (isUnknown || isOther || Config.recalculate_ratio)) {
    ListRatio(std::round(gear.ratio * 1000) / 1000);
  } else if (const float mostFrequent = EngineControl->GetHisto(0); !gear.isGear && isUnknown && mostFrequent > 0) {
    ListRatio(mostFrequent);
  }
  const auto taken = float(Tests.Number(0, column::Ratio));
  if (!IsRpmMeasured() || taken <= unknownRatio) return;
  RecalculateEngineSpeed(taken);
  const int type = Config.TestTypeMode;
  if (KindOfTest(type).hasSpeedRange && type != TM_ROAD_SIMUL) EngineControl->Test(0, TD_PreCount, FirstOfRun(gear));
}

}  // namespace app
