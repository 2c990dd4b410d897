#include "app/config/ramp_settings.h"

#include <algorithm>

#include "app/config/config_values.h"
#include "app/config/direct_mode.h"
#include "app/config/link/bench_in_use.h"
#include "app/config/link/borrowed.h"
#include "app/config/link/unit_parameters.h"
#include "app/config/number_text.h"
#include "app/config/run_windows.h"
#include "app/config/settings_catalogue.h"
#include "app/config/test_kinds.h"
#include "app/services/services.h"
#include "shared/bench.h"
#include "shared/chart_options.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

namespace app {

using namespace shared;

constexpr int rampPoints = 16;

static float Point(int map, int point) {
  return EngineControl->Map(map, point);
}

// One of the two percentage lists of the advanced ramp. Both end after the point whose time is 0.
static Place Percentages(int map) {
  return {[map](QString text) {
            for (int i = 0; i < rampPoints; ++i) EngineControl->Map(map, i, 0, float(TextValue(PopToken(text, ';'))));
          },
          [map] {
            QString text;
            for (int i = 0; i < rampPoints; ++i) {
              text += SpacedNumber(Point(map, i)) + ';';
              if (i > 0 && Point(MAP_RAMP_TIME_PCT, i) == 0) break;
            }
            return text;
          }};
}

static const Setting& TransitionTime() {
  static const Setting setting = {"TransitionTime", "0.5", Spaced(Item(CTRL_ramp_transition_time))};
  return setting;
}

static const std::vector<Setting>& AutoStartSettings() {
  static const std::vector<Setting> settings = {{"ramp_rpm_mode", "0", Item(CTRL_ramp_rpm_mode)},
                                                {"auto_rpm_ini", "2000", Spaced(Item(CTRL_auto_rpm_ini))},
                                                {"auto_rpm_end", "5000", Spaced(Item(CTRL_auto_rpm_end))},
                                                {"auto_speed_ini", "40", Spaced(Item(CTRL_auto_speed_ini))},
                                                {"auto_speed_end", "150", Spaced(Item(CTRL_auto_speed_end))},
                                                {"auto_rol_ini", "400", Spaced(Item(CTRL_auto_rol_ini))},
                                                {"auto_rol_end", "3000", Spaced(Item(CTRL_auto_rol_end))}};
  return settings;
}

static const std::vector<Setting>& RampSettings() {
  static const std::vector<Setting> settings = {{"max_ramp", "2000", Spaced(Config.MaxRampRate)},
                                                {"auto_rpm_threshold", "100", Spaced(Config.AutoRpmThreshold)},
                                                {"auto_rpm_counter", "3", Spaced(Config.AutoRpmCounter)},
                                                {"do_not_hold_at_max_rpm", "1", Spaced(Config.DoNotHoldAtMaxRpm)},
                                                {"stopmode", "0", Item(CTRL_stopmode)},
                                                {"keep_last_coasting_data", "0", Config.KeepLastCoastingData},
                                                {"last_coasting_data", "", Config.LastCoastingData},
                                                TransitionTime(),
                                                {"ramp_brake_decay", "0", Spaced(Item(CTRL_ramp_brake_decay))},
                                                {"ramp_advanced_r1", "0;80;95;100;", Percentages(MAP_RAMP_TIME_PCT)},
                                                {"ramp_advanced_r2", "0;60;95;100;", Percentages(MAP_RAMP_RPM_PCT)},
                                                {"ramp_advanced_enable", "0", Item(CTRL_ramp_map_enabled)},
                                                {"ramp_RP_min_pressure", "1.1", Spaced(Item(CTRL_RP_min_pressure))},
                                                {"ramp_RP_max_pressure", "2.0", Spaced(Item(CTRL_RP_max_pressure))},
                                                {"ramp_RP_min_rate", "100", Spaced(Item(CTRL_RP_min_rate))},
                                                {"ramp_RP_max_rate", "500", Spaced(Item(CTRL_RP_max_rate))},
                                                {"ramp_RP_turbo_ch", "94", HexItem(CTRL_RP_turbo_ch)},
                                                {"ramp_RP_increase_rate_only", "1", Item(CTRL_RP_increase_rate_only)}};
  return settings;
}

void LoadAutoStartSettings() {
  for (const Setting& setting : AutoStartSettings()) LoadSetting("modes", setting);
  LoadSetting("modes", TransitionTime());
}

void SaveAutoStartSettings() {
  for (const Setting& setting : AutoStartSettings()) SaveSetting("modes", setting);
}

void LoadRampSettings() {
  LoadAutoStartSettings();
  for (const Setting& setting : RampSettings()) LoadSetting("modes", setting);
}

void SaveRampSettings() {
  SaveAutoStartSettings();
  for (const Setting& setting : RampSettings()) SaveSetting("modes", setting);
}

static Borrowed lentSpeedLimits;

void LendSpeedLimit(int parameter, float value) {
  lentSpeedLimits.Parameter(parameter, value);
}

float BuildRampMap() {
  constexpr int bySpeed = 1;
  const int source = RecCtrlInt(CTRL_ramp_map_enabled);
  if (source == 0) return Config.RampRate;
  const float start = RecCtrl(CTRL_auto_rpm_ini);
  const float span = RecCtrl(CTRL_auto_rpm_end) - start;
  const auto seconds = [](int point) { return Point(MAP_RAMP_TIME_PCT, point) / 100 * Config.RampTime; };
  const auto rpm = [&](int point) { return Point(MAP_RAMP_RPM_PCT, point) / 100 * span + start; };

  float slope = 0;
  for (int i = 0; i < rampPoints; ++i) {
    const float duration = seconds(i + 1) - seconds(i);
    if (duration > 0.1f) slope = (rpm(i + 1) - rpm(i)) / duration;
    EngineControl->Map(MAP_RAMP_RPM, i, 0, rpm(i));
    EngineControl->Map(MAP_RAMP_SLOPE, i, 0, slope);
  }
  return source == bySpeed ? Point(MAP_RAMP_SLOPE, 0) : Config.RampRate;
}

bool ProgramFillsSetup() {
  const platform::Form* setup = OpenForm<TestSetupWindow>();
  return setup && setup->cargando;
}

bool SteersHeldDriver() {
  return IsDirectMode() && BrakeMode() == TM_STEADY && !RunHasBench() && !ProgramFillsSetup();
}

void SendOfSetup(int key, float value) {
  const bool isSpeed = key == CMD_PID_TARGET || key == CMD_MIN_RPM || key == CMD_MAX_RPM || key == CMD_RAMP_RATE;
  if (isSpeed && SteersHeldDriver()) return SendByProgram(key, value);
  SendUnlessTaken(key, value);
}

void SendRampToUnit(UnitSender send) {
  const bool reversed = RecCtrlInt(CTRL_stopmode) == SM_STOP_REVERSED;
  send(CMD_MIN_RPM, float(reversed ? Config.RampEndRpm : Config.RampStartRpm));
  send(CMD_MAX_RPM, float(reversed ? Config.RampStartRpm : Config.RampEndRpm));
  send(CMD_RAMP_RATE, BuildRampMap());
}

void SetTestType(int type) {
  Config.TestTypeMode = Config.ActiveTestType = int16_t(type);
  RecCtrl(CTRL_test_mode, float(type));
  EngineControl->Test(TEST_GRD, TD_Test_Mode, type);
}

void SendTestModeToUnit(UnitSender send) {
  const TestKind& kind = KindOfTest(Config.TestTypeMode);
  if (kind.type != TM_STEP_TEST) lentSpeedLimits.GiveBack();
  if (Config.SteadyTarget == 0) {  // told to hold 0, the brake would stall the engine
    send(CMD_MODE, TM_INERTIAL);
    return;
  }
  if (kind.measuresSteps && Config.ConfigureSteady) {
    send(CMD_MIN_RPM, 0);
    send(CMD_MAX_RPM, 0);
  }
  if (kind.brake.goesOn) SendRampToUnit(send);
  send(CMD_RAMP_OFF_THRES, 0);
  send(CMD_PID_TARGET, float(Config.SteadyTarget));
  send(CMD_MODE, TM_STEADY);
}

}  // namespace app
