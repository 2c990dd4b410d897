/*
 * Steers the unit's controllers once per sample: Step advances the simulated road speed, then the
 * gains, and last lets the brake tables act unless something else has the brake. Orders leave
 * through DaqLink, which reports brake orders back through HearBrakeOrder, the tables' own among
 * them, so brakeIsOf must tell the two apart. HomingStep runs apart from Step and keeps its
 * progress in a control item.
 */
#include "engine/link/bench_control.h"

#include <algorithm>
#include <numbers>

#include "engine/data/dyno_test.h"
#include "engine/engine.h"
#include "engine/link/daq_link.h"
#include "engine/link/unit_identity.h"
#include "engine/trace.h"
#include "shared/bench.h"
#include "shared/channel_keys.h"
#include "shared/chart_options.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

using namespace shared;

namespace engine {

namespace {

constexpr float leadTime = 2;         // a brake table over time starts this long after the recording
constexpr float switchClosed = 2.5f;  // volts; a closed switch reads less

}  // namespace

void BenchControl::Step(int testMode, float rollerSpeed, float torque, int32_t position, bool brakedCoasting) {
  RoadLoad(rollerSpeed, torque);
  Gains(testMode, rollerSpeed);
  const bool isRun = link.Choice(CTRL_waiting) > WM_GAUGES || link.RecCtrl(CTRL_datarec) != 0;
  // The owner is reset on the edge from no run to run, so an order given during a run keeps the
  // tables off until another run begins.
  if (!std::exchange(wasRun, isRun) && isRun) brakeIsOf = Nobody;
  const bool isTaken = brakeIsOf == SomebodyElse || brakedCoasting || link.IsEmergencyBraked();
  if (testMode == TM_BRAKE && !isTaken) BrakeByMap(rollerSpeed, position);
}

void BenchControl::HearBrakeOrder() {
  // Takes effect once a table has braked: an order that comes while nobody owns the brake leaves
  // the tables free to start.
  if (brakeIsOf == Map) brakeIsOf = SomebodyElse;
}

void BenchControl::BrakeByMap(float rollerSpeed, int32_t position) {
  if (link.RecCtrl(CTRL_enable_brake_map) != 0) {
    // The base is a percentage of the table's value: a base of 50 and a table value of 80 brake
    // with 40.
    const float value = link.RecCtrl(CTRL_base_Brk) * 0.01f * maps.Lookup(MAP_BRK_RPM, MAP_BRK_VAL, rollerSpeed);
    Brake(std::min(value, 100.f), link.Unit().BrakeOutputs() > 0);
  }
  // Comes second, so with both tables enabled the one over time has the last word.
  if (link.RecCtrl(CTRL_enable_brake_time) != 0) {
    const float time = static_cast<float>(position) * sampleTime - leadTime;
    Brake(maps.Lookup(MAP_BRK_TIME, MAP_BRK_TVAL, time), true);
  }
}

void BenchControl::RoadLoad(float rpm, float torque) {
  const bool active = link.LastSent(CMD_MODE) == float(TM_ROAD_SIMUL);
  if (active) {
    roadTarget = std::clamp(roadTarget, 100.f, 32000.f);
    const float diameter = link.RollerDiameter() * 0.001f, turn = std::numbers::pi_v<float> * diameter;
    const float speed = rpm / 60 * turn;
    const float resistance =
        speed * (speed * link.RecCtrl(CTRL_road_C) + link.RecCtrl(CTRL_road_B)) + link.RecCtrl(CTRL_road_A);
    // The bench holds back, but can not push: a vehicle that has braked goes on from the speed that it has now.
    if (rpm < roadTarget && link.BrakeOutput() <= 0) {
      // Goes an eleventh of the way to the real speed: a target of 1000 with rollers at 890 falls
      // to 990.
      roadTarget = (roadTarget * 10 + rpm) / 11;
    } else {
      float& inertia = link.Item(CTRL_road_Inertia);
      if (inertia <= 0) inertia = 1;
      // Force at the rim less resistance, over inertia, is m/s²: 100 Nm on a 0.5 m roller give 400
      // N, and with a resistance of 100 and an inertia of 300 that is 1 m/s², or about 38 rpm/s.
      float acceleration = (torque / (diameter / 2) - resistance) / inertia / turn * 60;  // rpm/s of the rollers
      const float limit = link.RecCtrl(CTRL_road_max_accel);
      if (limit > 0) acceleration = std::min(acceleration, limit);
      roadTarget += acceleration * sampleTime;
    }
  } else {
    // Follows the rollers while the mode is off, so that the simulation starts from their present
    // speed.
    roadTarget = rpm;
  }
  roadTarget = std::clamp(roadTarget, 100.f, 32000.f);
  if (active) link.SendCommand(CMD_PID_TARGET, roadTarget);
}

void BenchControl::Gains(int testMode, float rpm) {
  if (link.RecCtrl(CTRL_CELL_FF_ENABLE) != 0) return GainByLoad();
  if (link.RecCtrl(CTRL_TD_ENABLE_ADV_TD) != 0) DerivativeTime();
  if (link.RecCtrl(CTRL_enable_mapped_PID) != 0 && (testMode == TM_STEADY || testMode == TM_RAMP)) {
    SendGain(link.RecCtrl(CTRL_base_Kp) * maps.Lookup(MAP_PID_RPM, MAP_PID_KP, rpm));
  }
}

void BenchControl::GainByLoad() {
  const float low = link.RecCtrl(CTRL_CELL_MIN_TQ);
  float& high = link.Item(CTRL_CELL_MAX_TQ);
  // Keeps the divisor below positive; the corrected limit stays in the control item.
  if (high <= low) high = low + 1;
  // With limits of 100 and 300, a load of 150 gives 0.25, so gains from 2 to 6 yield 3.
  const float part = std::clamp((Load() - low) / (high - low), 0.f, 1.f);
  const float minimum = link.RecCtrl(CTRL_CELL_MIN_KP);
  SendGain(minimum + (link.RecCtrl(CTRL_CELL_MAX_KP) - minimum) * part);
}

void BenchControl::SendGain(float gain) {
  link.SendCommand(CMD_KP, gain);
  link.SetKeyValue(CH_KP_FB, gain);
}

// The controller's derivative time: damping until the target speed is near, and none from there on.
void BenchControl::DerivativeTime() {
  const float last = link.LastSent(CMD_TD);
  const float missing = link.LastSent(CMD_PID_TARGET) - link.LiveValue(CH_CALC_RPM);
  // Near the target the time steps down from the last one sent: from 10 with an attenuation of 3
  // and a minimum of 2 it goes 7, 4, 2.
  const float time = missing < link.RecCtrl(CTRL_TD_THRESHOLD)
                         ? std::max(last - link.RecCtrl(CTRL_TD_ATTENUATION), link.RecCtrl(CTRL_TD_MIN_TD))
                         : link.RecCtrl(CTRL_TD_MAX_TD);
  if (time == last) return;
  qCDebug(trace, "Td: %f", time);
  link.SendCommand(CMD_TD, time);
}

void BenchControl::Brake(float value, bool sends) {
  if (sends) link.SendBrakes(value);
  // Must follow SendBrakes, whose orders pass through HearBrakeOrder and would otherwise leave the
  // brake marked as somebody else's.
  brakeIsOf = Map;
  link.SetKeyValue(CH_BRAKE1, value);
  link.SetKeyValue(CH_BRAKE2, value);
}

void BenchControl::HomingStep() {
  const int type = link.Choice(CTRL_STP_homing_type);
  float& homing = link.Item(CTRL_STP_do_homing);
  if (type == HT_NONE || homing == 0) return;
  const float reading = link.LiveValue(std::min(link.Choice(CTRL_STP_homing_channel), 127));
  // 1 asks for homing, 2 means under way and 0 done. The first reading seeds the filter, so no
  // value from an earlier homing can end this one.
  if (homing == 1) {
    stepperFeedback = reading;
    homing = 2;
  }
  stepperFeedback = (reading + 2 * stepperFeedback) / 3;
  // The filter delays the end: from 5 V, readings of 0 give 3.33 and then 2.22, which counts as
  // closed on the second frame.
  if (stepperFeedback < (type == HT_POTENTIOMETER ? link.RecCtrl(CTRL_STP_pot_target) : switchClosed)) homing = 0;
}

// The load on the cells of the rollers in use.
float BenchControl::Load() const {
  constexpr std::array keys{CH_LCELL1, CH_LCELL2, CH_LCELL3, CH_LCELL4};
  const DynoTest& live = engine.Live();
  float load = 0;
  bool isNamed = false;
  for (int roller = 0; roller < 4; ++roller) {
    if (!IsInUse(live.header.rollers_array, roller)) continue;
    isNamed = true;
    const ChannelSeries* cell = live.ChannelOf(keys[roller]);
    if (cell && cell->available > 0) load += link.LiveValue(keys[roller]);
  }
  return isNamed ? load : link.LiveValue(CH_LCELL1);
}

}  // namespace engine
