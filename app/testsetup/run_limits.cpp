/*
 * Keeps the start, end and steady limits of a run consistent with its ramp and with what the unit
 * is sent. Limits are read and written through the engine's control items, in the master unit or
 * as engine speed, while the ramp's time, rate and range and the steady target are derived into
 * Config. After a limit changes, RecalcRampTimeRate has to run before those derived values are
 * used. ApplyRampDirection does so itself, once it has put the limits in the order that the test
 * needs.
 */
#include "app/testsetup/run_limits.h"

#include <algorithm>
#include <cmath>

#include "app/config/config.h"
#include "app/services/services.h"
#include "app/testsetup/step_list.h"
#include "app/testsetup/test_types.h"
#include "shared/bench.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

namespace app {

using namespace shared;

static int MasterUnit() {
  return RecCtrlInt(CTRL_ramp_rpm_mode);
}

// Rows follow the unit and columns the order of Limit, so a change to that enum has to be made
// here too. A unit out of range is clamped to the nearest row.
static int LimitItem(int unit, Limit limit) {
  static constexpr int items[3][3] = {{CTRL_auto_rpm_ini, CTRL_auto_rpm_end, CTRL_steady_rpm_set},
                                      {CTRL_auto_speed_ini, CTRL_auto_speed_end, CTRL_steady_speed_set},
                                      {CTRL_auto_rol_ini, CTRL_auto_rol_end, CTRL_steady_rol_set}};
  return items[std::clamp<int>(unit, RAM_ENGINE, RAM_ROLLER)][int(limit)];
}

// LimitIn rounds to hundredths first: 5999.998 becomes 6000 here, where floor alone would give
// 5999.
static float WholeRpm(Limit limit) {
  return std::floor(LimitIn(RAM_ENGINE, limit));
}

static bool IsReversedTest() {
  return RecCtrlInt(CTRL_stopmode) == SM_STOP_REVERSED;
}

int SpeedMasterUnit() {
  return Config.DynoType == DT_ENGINE ? RAM_ROLLER : RAM_SPEED;
}

void SetRampMasterUnit(int unit) {
  if (unit == MasterUnit()) return;
  RecCtrl(CTRL_ramp_rpm_mode, float(unit));
  SaveAutoStartSettings();
}

void ApplyRampUnitMode() {
  if (MasterUnit() != RAM_ENGINE) SetRampMasterUnit(SpeedMasterUnit());
}

float LimitIn(int unit, Limit limit) {
  // What the engine has derived may lie a hair below the whole number that it came from.
  return std::round(RecCtrl(LimitItem(unit, limit)) * 100) / 100;
}

void SetLimit(Limit limit, float value) {
  const int item = LimitItem(MasterUnit(), limit);
  const float before = RecCtrl(item);
  if (value == 0 && limit != Limit::Steady) {
    if (MasterUnit() != RAM_ENGINE) return;
    // The end grows from its own last value: 8000 becomes 12000, which still has to pass the
    // checks below.
    value = limit == Limit::Start ? 6000 : before * 1.5F;
  }
  if (!(value > 0 && value <= highestRpm)) return;  // told to hold 0, no brake would hold
  RecCtrl(item, value);
  const bool hasEngineSpeed = MasterUnit() == RAM_ENGINE || Bench.GearRatio > unknownRatio;
  // The value is written first, because only then can the engine speed that belongs to it be read
  // back. If that can not be held, the old value returns. Without a known ratio a vehicle or
  // roller speed is not checked this way.
  if (hasEngineSpeed && !HeldSpeeds().Allow(LimitIn(RAM_ENGINE, limit))) RecCtrl(item, before);
}

void SetLimitRpm(Limit limit, float rpm) {
  const int master = MasterUnit();
  // The master unit changes only for this one write and is put back afterwards, without saving the
  // settings as SetRampMasterUnit would.
  RecCtrl(CTRL_ramp_rpm_mode, RAM_ENGINE);
  RecCtrl(LimitItem(RAM_ENGINE, limit), rpm);
  RecCtrl(CTRL_ramp_rpm_mode, float(master));
}

void RecalcRampTimeRate() {
  UpdateSteadyTarget();
  const float span = WholeRpm(Limit::End) - WholeRpm(Limit::Start);
  const float steepest = Config.MaxRampRate > 0 ? Config.MaxRampRate : highestRpm;
  float &rate = Config.RampRate, &time = Config.RampTime;
  if (Config.ramp_setting != 0) {
    // The rate leads here: it is held between 10 and the steepest allowed and takes the sign of
    // the span. A span of 6000 at 700 rpm/s gives 8.6 s.
    rate = std::copysign(std::min(std::max(std::abs(rate), 10.F), steepest), span);
    time = std::round(span / rate * 10) / 10;
  } else {
    time = std::clamp(time, 1.F, 100.F);
    // The time leads here: 6000 rpm in 9 s give 666 rpm/s. If only 500 are allowed, the rate
    // becomes 500 and the time grows to 12 s.
    rate = std::floor(span / time);
    if (std::abs(rate) > steepest) {
      rate = std::copysign(steepest, rate);
      time = std::abs(span / rate);
    }
  }
  Config.RampStartRpm = WholeRpm(Limit::Start);
  UpdateRampHighLimit();
}

void UpdateRampHighLimit() {
  if (IsReversedTest()) {
    Config.RampEndRpm = WholeRpm(Limit::End);
  } else {
    // An upward ramp gets the threshold on top of its end speed, or 0 when it is not to be held
    // there; a reversed one ends at its lower limit itself.
    Config.RampEndRpm = Config.DoNotHoldAtMaxRpm ? 0 : RecCtrl(CTRL_auto_rpm_end) + float(Config.AutoRpmThreshold);
  }
}

// A target of 0 means that no speed is held before the run, and StartsDirectly goes by it.
void UpdateSteadyTarget() {
  const TestKind& kind = KindOfTest(Config.TestTypeMode);
  const int type = kind.type;
  const bool beginsAtStart = kind.hasSpeedRange && (!kind.startsDirectly || type == TM_BRAKE);
  if (beginsAtStart || (IsDirectStartTestType() && Config.steady_inertia_on)) {
    Config.SteadyTarget = RecCtrl(CTRL_auto_rpm_ini);
  } else if (type == TM_STEADY) {
    Config.SteadyTarget = RecCtrl(CTRL_steady_rpm_set);
  } else {
    Config.SteadyTarget = type == TM_STEP_TEST ? StepTestSettings.min_RPM : 0;
  }
}

// Has to run while the ramp is still the chosen type, as in ApplyTestType before SetTestType. The
// stop mode changes first, so that ApplyRampDirection sees falling limits as turned round and
// swaps them.
void EndReversedRamp() {
  if (Config.TestTypeMode != TM_RAMP || !IsReversedTest()) return;
  RecCtrl(CTRL_stopmode, SM_STOP_LOWER);
  ApplyRampDirection();
}

bool IsRampTurnedRound() {
  const float span = WholeRpm(Limit::End) - WholeRpm(Limit::Start);
  return Config.TestTypeMode == TM_RAMP && (IsReversedTest() ? span > 0 : span < 0);
}

QString RampCourse() {
  const auto limit = [](Limit limit) { return std::floor(LimitIn(MasterUnit(), limit)); };
  const auto [lowest, highest] = std::minmax({limit(Limit::Start), limit(Limit::End)});
  return IsReversedTest() ? "Falls from " + PlainNumber(highest) + " to " + PlainNumber(lowest)
                          : "Rises from " + PlainNumber(lowest) + " to " + PlainNumber(highest);
}

void ApplyRampDirection() {
  Config.RampTime = std::max(Config.RampTime, 1.F);
  if (IsRampTurnedRound()) {
    const int start = LimitItem(MasterUnit(), Limit::Start), end = LimitItem(MasterUnit(), Limit::End);
    const float lastStart = RecCtrl(start);
    RecCtrl(start, RecCtrl(end));
    RecCtrl(end, lastStart);
  }
  // Follows the swap, so that the rate takes its sign from the new order before it is sent.
  RecalcRampTimeRate();
  if (Config.TestTypeMode == TM_RAMP) {
    SendOfSetup(CMD_PID_TARGET, WholeRpm(Limit::Start));
    SendOfSetup(CMD_RAMP_RATE, BuildRampMap());
  }
  SaveAutoStartSettings();
}

}  // namespace app
