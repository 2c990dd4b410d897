// The settings and states that the program reads and writes by number.
#include "engine/data/dyno_test.h"
#include "engine/engine.h"
#include "engine/link/daq_link.h"
#include "engine/link/elm_server.h"
#include "engine/link/numbers.h"
#include "engine/link/parts.h"
#include "engine/trace.h"
#include "shared/rec_ctrl.h"
#include "shared/unit_commands.h"

using namespace shared;

namespace engine {

namespace {

// Keeps the numbered settings and states, and derives the speed thresholds from them. A table
// gives items their kind and start value; the constructor fills the array from it, and RecCtrl
// converts written values by kind. Some numbers are not kept in the array but passed to the unit's
// identity, the commands, the recording or the resistance measurement. A write is stored first and
// then sets off its consequences, such as RecomputeThresholds, which brings engine, vehicle and
// roller speeds into line.
constexpr float usualClock = 921600;  // Hz
// Keeps the ratio away from zero, because RecomputeThresholds divides by it.
constexpr float lowestRatio = 0.01f;
constexpr float metresPerMillimetre = 0.001f, kilometresPerMetre = 0.001f, minutesPerHour = 60;

// How a written value is kept.
enum Kind : uint8_t { ReadOnly, Flag, Short, Long, Unsigned, Real };

// The start value goes into the array as it stands, without the conversion that a written value
// gets. This is also how a ReadOnly item gets a value other than 0.
struct ItemRow {
  int item;
  Kind kind;
  float start = 0;
};

// The order of the rows does not matter, since each is placed by its item number. If an item had
// two rows, the later would win.
constexpr ItemRow itemRows[] = {
    {CTRL_interpolation, Flag},
    {CTRL_simulateRPM, Flag},
    {CTRL_datarec, Flag},
    {CTRL_frmRatio_visible, Flag},
    {CTRL_AutomaticStart, Flag},
    {CTRL_AutomaticStop, Flag},
    {CTRL_waiting, Short},
    {CTRL_frmGauge_visible, Flag},
    {CTRL_stopmode, Short, SM_STOP_HIGHER},
    {CTRL_vehicle, Flag, 1},
    {CTRL_test_mode, Short},
    {CTRL_roller_teeth, Short, 1},
    {CTRL_RatioMode, Short},
    {CTRL_RatioChanged, Short},
    {CTRL_pic_clk, Real, usualClock},
    {CTRL_coef_KMH, Real, 1},
    {CTRL_fixed_ratio, Real, 1},
    {CTRL_ramp_rpm_mode, Short},
    {CTRL_auto_rpm_ini, Real, 1000},
    {CTRL_auto_rpm_end, Real, 5000},
    {CTRL_auto_speed_ini, Real, 40},
    {CTRL_auto_speed_end, Real, 150},
    {CTRL_auto_rol_ini, Real, 400},
    {CTRL_auto_rol_end, Real, 3000},
    {CTRL_steady_rpm_set, Real, 1000},
    {CTRL_steady_speed_set, Real, 40},
    {CTRL_steady_rol_set, Real, 400},
    {CTRL_coasting_rol_end, ReadOnly, 1000},
    {CTRL_coasting_pct, Real, 50},
    {CTRL_disable_cell_coasting, Flag},
    {CTRL_braked_coasting_val, Short},
    {CTRL_steady_only_cell, Flag, 1},
    {CTRL_calc_rpm, Real},
    {CTRL_brake_not_stall, Short},
    {CTRL_rec_pause, Real},
    {CTRL_enable_ratio, Short, 1},
    {CTRL_ratio_only_on_accel, Short, 1},
    {CTRL_ramp_transition_time, Real},
    {CTRL_ramp_change_rpm, Real},
    {CTRL_ramp_change_slope, Real},
    {CTRL_ramp_OFF_threshold, Short},
    {CTRL_ramp_brake_decay, Real},
    {CTRL_ramp_map_enabled, Short},
    {CTRL_disable_ballpoint, ReadOnly, 4},  // there is no such driver here
    {CTRL_Overwrite_RPM, Short, 1},
    {CTRL_road_A, Real, 10},
    {CTRL_road_B, Real, 1},
    {CTRL_road_C, Real, 0.1f},
    {CTRL_road_Inertia, Real, 1000},
    {CTRL_road_max_accel, Real},
    {CTRL_filter_end_active, Flag},
    {CTRL_enable_mapped_PID, Short},
    {CTRL_enable_brake_map, Short},
    {CTRL_enable_brake_time, Short},
    {CTRL_enable_airspeed_map, Short},
    {CTRL_aux_torque_mode, Short},
    {CTRL_aux_friction_ch, Short},
    {CTRL_HP_CAN_ID, Unsigned},
    {CTRL_ENABLE_R_MEAS, Flag},
    {CTRL_base_Kp, Real, 1},
    {CTRL_base_Brk, Real, 100},
    {CTRL_target_gear, Short},
    {CTRL_Thermo_Filter, Real},
    {CTRL_Analog_Filter, Real},
    {CTRL_STP_homing_type, Short},
    {CTRL_STP_homing_channel, Short, 76},
    {CTRL_STP_do_homing, Short},
    {CTRL_STP_min_pos, Short},
    {CTRL_STP_pot_target, Real, 0.5f},
    {CTRL_Odometer, Real},
    {CTRL_Simulation_Type, Short},
    {CTRL_CAN_THR_ID, Unsigned},
    {CTRL_CAN_THR_index, Unsigned},
    {CTRL_CAN_THR_subindex, Unsigned, -1},
    {CTRL_CAN_THR_scale, Real, 1},
    {CTRL_RP_min_rate, Real, 100},
    {CTRL_RP_max_rate, Real, 500},
    {CTRL_RP_min_pressure, Real, 1},
    {CTRL_RP_max_pressure, Real, 2},
    {CTRL_RP_turbo_ch, Short, 148},
    {CTRL_RP_increase_rate_only, Short, 1},
    {CTRL_TD_ENABLE_ADV_TD, Real},
    {CTRL_TD_MIN_TD, Real, 0.05f},
    {CTRL_TD_MAX_TD, Real, 1},
    {CTRL_TD_ATTENUATION, Real, 0.02f},
    {CTRL_TD_THRESHOLD, Real, 100},
    {CTRL_CELL_FF_ENABLE, Real},
    {CTRL_CELL_MIN_KP, Real, 3},
    {CTRL_CELL_MAX_KP, Real, 5},
    {CTRL_CELL_MIN_TQ, Real, 1000},
    {CTRL_CELL_MAX_TQ, Real, 3000},
    {CTRL_Add_Losses_Test, Short, 1},
    {CTRL_Record_all_rollers, Short},
    {CTRL_Pause_Data, Short},
    {CTRL_Max_Test_Length, Long, 6000},
};

// An item without a row stays ReadOnly, because that is the enumerator with value 0; it has to
// remain the first. The table must cover every index of items, as RecCtrl checks a number against
// the size of items only.
constexpr auto kinds = [] {
  std::array<Kind, CTRL_Max_Test_Length + 1> result{};
  for (const ItemRow& row : itemRows) result[row.item] = row.kind;
  return result;
}();

// A flag becomes 1 for anything above 0 and otherwise 0, so -1 switches it off. Unsigned items may
// be kept as negative numbers here; reading them turns them back. ReadOnly does not get this far,
// since RecCtrl returns before.
float Kept(Kind kind, float value) {
  switch (kind) {
    case Flag:
      return value > 0;
    case Short:
      return Whole16(value);
    case Long:
    case Unsigned:
      return static_cast<float>(Whole32(value));
    default:
      return value;
  }
}

}  // namespace

// parts is declared before items, live and lastSent, so Parts is built while these are not yet
// initialized. Its constructor may keep the reference to this link but must not read them.
DaqLink::DaqLink(Engine& engine) : engine(engine), parts(std::make_unique<Parts>(engine, *this)), items{} {
  for (const ItemRow& row : itemRows) items[row.item] = row.start;
  // The prescaler is a factor in CTRL_pic_cte, which would read 0 until the first order if this
  // started at 0.
  lastSent[CMD_PRESCALER] = 1;
  parts->fanFormula.Bind(engine.Live());
}

// Numbers that belong to a part of the link are answered first, from that part. The range check
// comes after them, and a number that nobody knows reads as 0.
float DaqLink::RecCtrl(int item) const {
  const UnitIdentity& unit = parts->unit;
  switch (item) {
    case CTRL_qv4_checksum:
      return unit.echoesCarryCheck;
    case CTRL_qvx_device:
      return unit.model;
    case CTRL_last_qvx_device:
      return unit.lastModel;
    case CTRL_vFW:
      return unit.firmware;
    case CTRL_roller_prescaler:
      return static_cast<float>(Whole(LastSent(CMD_PRESCALER)));
    case CTRL_pic_cte:
      // With a clock of 921600 Hz, 60 teeth and prescaler 1 this gives 921600; with one tooth it
      // gives 55296000.
      return CounterClock() / RollerTeeth() * LastSent(CMD_PRESCALER) * 60;
    case CTRL_roller_filt:
      return parts->channels.FilteredSpeed();
    case CTRL_current_speed_filt:
      return LeadingSpeed();
    case CTRL_echo_cmd_enabled:
      return parts->commands.awaitsEchoes;
    case CTRL_RMEAS_VOLT_FILT:
      return static_cast<float>(parts->resistance.Weight());
    case CTRL_RMEAS_FIFO_SIZE:
      return static_cast<float>(parts->resistance.Window());
    case CTRL_NewFrame:
      return parts->parser.ReadsBlocks();
    case CTRL_has_cells:
      return unit.HasCells();
    case CTRL_has_prescaler:
      return unit.HasPrescaler();
    case CTRL_has_LPC:
      return unit.HasLpc();
    case CTRL_has_commands:
      return unit.HasCommands();
    case CTRL_has_brakes:
      return static_cast<float>(unit.BrakeOutputs());
  }
  if (item < 0 || item >= static_cast<int>(items.size())) return 0;
  const float value = items[item];
  // Undoes the sign of a kept 32-bit number: -256 reads as 4294967040. Floats of this size lie 256
  // apart, so -1 reads as 4294967296.
  return kinds[item] == Unsigned && value < 0 ? value + 4294967296.f : value;
}

void DaqLink::RecCtrl(int item, float value) {
  UnitIdentity& unit = parts->unit;
  switch (item) {
    case CTRL_qv4_checksum:
      unit.echoesCarryCheck = value > 0;
      return;
    case CTRL_qvx_device:
      // Has to come before the new model is set, because it asks whether the old one has a
      // prescaler.
      CheckRollerSettings();
      unit.model = Whole16(value);
      // A model of 0 leaves lastModel alone, so the last one known can still be read.
      if (unit.model > 0) unit.lastModel = unit.model;
      return;
    case CTRL_last_qvx_device:
      unit.lastModel = Whole16(value);
      return;
    case CTRL_vFW:
      CheckRollerSettings();
      unit.firmware = Whole16(value);
      return;
    case CTRL_roller_prescaler:
      // Only noted as the last value sent; nothing goes to the unit from here.
      LastSent(CMD_PRESCALER, Whole16(value));
      return;
    case CTRL_echo_cmd_enabled:
      parts->commands.awaitsEchoes = Whole16(value) != 0;
      return;
    case CTRL_LoadPostCount:
      // The written value plays no part; the write itself starts the count.
      parts->recording.BeginPostCount();
      return;
    case CTRL_StartELMserver:
      Whole16(value) != 0 ? engine.elmServer->Start() : engine.elmServer->Stop();
      return;
    case CTRL_RMEAS_VOLT_FILT:
      parts->resistance.Weight(Whole16(value));
      return;
    case CTRL_RMEAS_FIFO_SIZE:
      parts->resistance.Window(Whole16(value));
      return;
  }
  // A write to an unknown or ReadOnly item is ignored without a sign. The range check must stay in
  // front of the look-up in kinds.
  if (item < 0 || item >= static_cast<int>(items.size()) || kinds[item] == ReadOnly) return;
  // Stored before the second switch, whose steps read the new value from items.
  items[item] = Kept(kinds[item], value);

  switch (item) {
    case CTRL_datarec:
      // Only switching off has consequences: the count after the end is cancelled and the state
      // goes to idle. Switching on just stores the flag.
      if (items[item] != 0) break;
      parts->recording.CancelPostCount();
      items[CTRL_waiting] = WM_IDLE;
      break;
    case CTRL_waiting:
      if (Choice(item) == WM_RECORD) qCDebug(trace) << "Record Resumed!";
      // Raised at once, and also when the state is the same as before. States entered within a
      // frame go through EnterState instead and are told later.
      parts->recording.TellProgram();
      break;
    case CTRL_fixed_ratio:
      // Marks the ratio as changed even if the same value is written again. RecomputeThresholds
      // then raises a ratio that is too small to 0.01.
      items[CTRL_RatioChanged] = 1;
      RecomputeThresholds();
      break;
    case CTRL_auto_rpm_ini:
    case CTRL_auto_rpm_end:
    case CTRL_auto_speed_ini:
    case CTRL_auto_speed_end:
    case CTRL_auto_rol_ini:
    case CTRL_auto_rol_end:
    case CTRL_steady_rpm_set:
    case CTRL_steady_speed_set:
    case CTRL_steady_rol_set:
    case CTRL_coasting_pct:
      // Only the leading speed of each three holds a written value. If the engine leads, a written
      // vehicle or roller speed is replaced here at once by the one computed from the engine
      // speed.
      RecomputeThresholds();
      break;
  }
}

// Called before another model or firmware is set.
void DaqLink::CheckRollerSettings() {
  float& prescaler = lastSent[CMD_PRESCALER];
  // The prescaler of a unit that has none says nothing about the next unit, so it goes back to 1.
  // Without a known model it is kept, up to 16.
  if (parts->unit.model > 0 && !parts->unit.HasPrescaler()) prescaler = 1;
  prescaler = std::min(prescaler, 16.f);
  // Writes the usable values back, so a clock of 0 becomes the usual one and the teeth are at
  // least 1.
  items[CTRL_pic_clk] = CounterClock();
  items[CTRL_roller_teeth] = RollerTeeth();
}

float DaqLink::CounterClock() const {
  return items[CTRL_pic_clk] == 0 ? usualClock : items[CTRL_pic_clk];
}

// The speed that is shown for one roller turn per minute.
float DaqLink::SpeedPerRpm() const {
  // A roller of 318.31 mm has a circumference of 1 m, so one turn per minute is 0.06 km/h and 1000
  // turns are 60 km/h. CTRL_coef_KMH divides this and counts as at least 1. The diameter is at
  // least 10 mm, so the result is not 0 and RecomputeThresholds can divide by it.
  const float circumference = RollerDiameter() * metresPerMillimetre * std::numbers::pi_v<float>;
  return circumference * kilometresPerMetre * minutesPerHour / std::max(items[CTRL_coef_KMH], 1.f);
}

// Uses the same factors as RecomputeThresholds, so the result can be compared with the leading
// thresholds. At 1000 roller turns and a ratio of 3, the engine speed is 3000.
float DaqLink::LeadingSpeed() const {
  const float speed = parts->channels.FilteredSpeed();
  switch (Choice(CTRL_ramp_rpm_mode)) {
    case RAM_ENGINE:
      return speed * std::max(items[CTRL_fixed_ratio], lowestRatio);
    case RAM_SPEED:
      return speed * SpeedPerRpm();
    default:
      return speed;
  }
}

// Start, end and steady speed exist as engine, vehicle and roller speed; one of the three leads.
void DaqLink::RecomputeThresholds() {
  float& ratio = items[CTRL_fixed_ratio];
  // ratio refers to the item itself, so the raised value is what the program reads afterwards.
  ratio = std::max(ratio, lowestRatio);
  items[CTRL_coef_KMH] = std::max(items[CTRL_coef_KMH], 1.f);
  const float perRpm = SpeedPerRpm();
  const int leading = Choice(CTRL_ramp_rpm_mode);
  // The roller speed comes first, because the other two are computed from it. If the engine leads
  // with 3000 at ratio 3 and 0.06 km/h per turn, the roller gets 1000 and the vehicle 60. The
  // leading value is not written back, so repeated calls do not make it drift.
  const auto compute = [&](int rpm, int speed, int roller) {
    if (leading == RAM_ENGINE) items[roller] = items[rpm] / ratio;
    if (leading == RAM_SPEED) items[roller] = items[speed] / perRpm;
    if (leading == RAM_ENGINE || leading == RAM_ROLLER) items[speed] = perRpm * items[roller];
    if (leading == RAM_SPEED || leading == RAM_ROLLER) items[rpm] = ratio * items[roller];
  };
  compute(CTRL_auto_rpm_ini, CTRL_auto_speed_ini, CTRL_auto_rol_ini);
  compute(CTRL_auto_rpm_end, CTRL_auto_speed_end, CTRL_auto_rol_end);
  compute(CTRL_steady_rpm_set, CTRL_steady_speed_set, CTRL_steady_rol_set);
  float& percent = items[CTRL_coasting_pct];
  percent = std::clamp(percent, 0.f, 100.f);
  const float start = items[CTRL_auto_rol_ini], end = items[CTRL_auto_rol_end];
  // Lies between start and end by the percentage: from 400 to 3000 at 50 percent gives 1700. It
  // needs the roller speeds computed above, and this is how the item changes although RecCtrl
  // refuses to write it.
  items[CTRL_coasting_rol_end] = start + (end - start) * percent * 0.01f;
}

}  // namespace engine
