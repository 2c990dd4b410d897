#include "app/config/whole_configuration.h"

#include <QDir>
#include <set>

#include "app/config/config_exchange.h"
#include "app/config/config_values.h"
#include "app/config/connection.h"
#include "app/config/first_run.h"
#include "app/config/hooks.h"
#include "app/config/main_window_layout.h"
#include "app/config/number_text.h"
#include "app/config/ramp_settings.h"
#include "app/config/settings_catalogue.h"
#include "app/config/stepper_settings.h"
#include "app/config/unit_parameters.h"
#include "app/services/services.h"
#include "platform/forms/colours.h"
#include "platform/forms/form.h"
#include "platform/named_list.h"
#include "platform/places.h"
#include "shared/channel_keys.h"
#include "shared/chart_options.h"
#include "shared/rec_ctrl.h"

namespace app {

using namespace shared;

void StartConfiguration() {
  Bench.GetUnitParameter = GetUnitParameter;
  Bench.EffectivePrescaler = [](int32_t teeth) { return ToInteger(EffectivePrescaler(teeth)); };
  OpenConfigTrace();
  LoadAllSettings();
  hooks::LoadRelaySettings();
  UpdateRecentFilesMenu();
  hooks::LoadAlarms();
}

bool& MainWindowLoading() {
  static bool withoutWindow = false;
  auto* form = qobject_cast<platform::Form*>(MainWindow.window.data());
  return form ? form->cargando : withoutWindow;
}

void LoadAllSettings() {
  if (!SettingsRedirected) ReadInstallationPreset();
  struct Loading {
    Loading() { MainWindowLoading() = true; }
    ~Loading() { MainWindowLoading() = false; }
  } const loading;

  for (const SettingsBlock& block : SettingsCatalogue()) LoadBlock(block);
  LoadGridColumnWidths();
  LoadStepperSettings();
  if (!SettingsRedirected) LoadUnitParameterCache();  // a file's belong to its bench
  hooks::ApplyChartViewOptions();
  UpdateManualScaleButton();
  hooks::FollowConfiguration();
}

void LoadAverageSettings() {
  LoadBlock(AveragePowerSettings());
}

static const Setting& Catalogued(const QString& name) {
  static const auto settings = [] {
    platform::NamedList<const Setting*> found;
    for (const SettingsBlock& block : SettingsCatalogue()) {
      for (const Setting& setting : block.settings) found[block.section + '/' + setting.key] = &setting;
    }
    return found;
  }();
  const Setting* const* setting = settings.Find(name);
  if (!setting) qFatal("%s is no setting", qPrintable(name));
  return **setting;
}

NumberBinding BoundToCatalogue(const QString& name) {
  const Setting* setting = &Catalogued(name);
  return {[setting] { return TextValue(setting->place.text()); },
          [setting](double value) { setting->place.setNumber(std::clamp(value, setting->least, setting->most)); }};
}

// Settings files list them in this order and this spelling, then those that it does not name.
void SaveAllSettings() {
  if (MainWindowLoading()) return;
  std::set<const Setting*> saved;
  const auto Save = [&saved](const QString& section, const char* keys) {
    for (const QString& key : QString(keys).split(' ')) {
      const Setting& setting = Catalogued(section + '/' + key);
      SaveSetting(section, setting, key);
      saved.insert(&setting);
    }
  };
  Save("main", "number_dynos path default_folder save_path firmware_ver sw_ver_date operators_email");
  Save("TestData",
       "test_name test_num customer brand model plate year engine_type displacement drivetrain_inertia weight "
       "wheel_base tyre_size tyre_diameter comment vehicle_customer_email vehicle_engine_inertia generate_testname "
       "add_postfix_testmode add_results_testname add_time_testname use_upper_case clear_comment ratio "
       "auto_update_ratio_on gears_list temperature humidity pressure");
  hooks::SaveWeatherSettings();
  hooks::SaveObdiiSettings();
  hooks::SaveExternalDeviceSettings();
  hooks::SaveKlnSettings();
  Save("main",
       "detail_ch simulateRPM autosave backup_files prescaler arrange model max_tests max_speed max_roller "
       "max_engine_rpm max_brake_pct max_awd_sync max_load_cell vehicle dyno_type max_test continuous_tests "
       "group_colours gauge_box_visible PID_control_visible gauges_self_update");
  SaveMainWindowGauges();
  Save("gauges",
       "style subtype gauges_updating_freq gauges_divider peak_wait_time peak_decay_pct allow_hide_dataframe");
  Save("main",
       "latest_folder qv4_checksum DisableFeedback DisableQV5reconfig record_accel algorithm_compatibility "
       "record_all_cells show_peak_dots");
  Save("record",
       "recalculate_ratio record_weather WS_alarm disable_cell_coasting brake_during_coasting "
       "disable_inertia_on_steady steady_show_comments mark_steady_inertia_as_ramp post_count ramp_off_threshold "
       "coasting_pct preload_time check_load_cells");
  Save("main", "left_remote_button");
  Save("sequencer", "ShowSequencerStatus");
  Save("main", "test_comparison DisableLoadCell");
  Save("filter",
       "roller_filter HF_filter LP_filter auto_LP_Filter UpdateTestsFilters glitch_filter ThermoFilter AnalogFilter "
       "ClutchFilter UsePolynomCoast UsePolynomHP EnhancedFilter");
  Save("PID",
       "brake_key InvertPgUp pid_rpm_step fixed_brake_Value fixed_brake_for_remote fixed_thr_on_Value "
       "current_thr_on_Value fixed_air_speed air_speed_step");
  Save("print",
       "logo print_dyno_details landscape dark_print paper_size print_data_page 5252_rpm group_tests torque_dash "
       "thick_line report_type min_Values_zero rpm_starts_0 report_scales_shadow report_invert_hp_tq_sides "
       "report_show_peak_Values report_line_thickness report_show_legend report_legend_position report_colorful_text "
       "report_show_hp_kw print_bg_type print_StretchWaterMark print_bg_col0 print_bg_col1 column4 column5 column6 "
       "column7 rpm_step enable_second_chart show_also_at_first_graph show_wheel_hp_chart show_tq_chart "
       "show_engine_hp_chart show_losses_chart show_aux_tq_chart report_channel0 report_channel1 report_channel2 "
       "report_channel3");
  Save("InfoLabel", "label_type label_color label_font_size results_font_size");
  Save("COMMS",
       "Main_COMM reconnect disable_connection_window FTDI_filter1 FTDI_filter2 FTDI_filter3 FTDI_filter4 FTDI_filter5 "
       "new_scales TCP_RemoteHost TCP_port");
  Save("main", "rpm_for_ratio option");
  Save("scale",
       "auto_scale percent line_thickness BlockScroll max_scales_side grid_font_size max_sec max_pot max_par min_rpm1 "
       "max_rpm1 min_rpm2 max_rpm2 max_rpm_motor scales_queue");
  SaveRampSettings();
  Save("modes",
       "OpenThrottle CloseThrottle steady_rpm_set steady_rol_set steady_speed_set Brake_end_of_test manual_brake_Value "
       "keep_brake_after_test decel_ramp decel_brake ramp_rate ramp_time Test_Type_Mode ramp_setting "
       "DisableInertialMode OverwriteRPM fixed_load_n");
  hooks::SaveStepTestSettings();
  Save("menu", "automatic_start automatic_stop");
  Save("modes", "inertial_auto_start inertial_auto_stop steady_inertia_rpm steady_inertia_on");
  Save("main", "ConfigureSteady RemapRPMChannels");
  Save("enables",
       "enable_max_button enable_gps_main_window enable_engine_OFF enableVFD enableVESC check_CAN_brakes "
       "disable_ballpoint "
       "enable_maintenance_notice enable_gears enable_auto_rpm_assign enable_wheel_base max_vrx show_internal_channels "
       "enable_direct_ratio_mode enable_external_sources show_add_static_losses enable_inverted_tests show_throttle "
       "set_air_speed_on_fan1 set_air_speed_on_fan2 last_air_speed UseSteadyTimer SteadyTimerValue Calculated "
       "sequencer Average show_hidden_controls_message do_not_show_rollers_blocked ConfigurationPassword PasswordLevel "
       "ManageFolders Import_Test_Corrections");
  Save("menu",
       "avrpmini avrpmend avtimeini avtimeend average_hp norms update_engine_inertia_table drivetrain_corr_enable "
       "engine_corr_enable correction transmission_correction use_comp_table table_compensation_str "
       "awd_link_correction update_losses_by_compesation");
  Save("slip", "min_power max_power min_Value max_Value");
  Save("popup", "popup_window_pct popup_window_time popup_window_background popup_window_forecolor");
  Save("menu",
       "ratio_mode losses cell channels language font font_size charset allow_resize_controls add_losses hide_negative "
       "unit_speed unit_temp unit_pressure");
  Save("main", "unit_hp unit_tq HP_right_side TQ_right_side graphs_5252_rpm show_only_whp");
  Save("menu", "slip");
  Save("channels", "view");
  SaveGridColumnWidths();
  hooks::SaveRelaySettings();
  Save("output", "Formula_Output_Enable Formula_Output_Str");
  SaveUnitParameterCache();
  hooks::SaveAlarms();
  SaveStepperSettings();
  for (const SettingsBlock& block : SettingsCatalogue()) {
    for (const Setting& setting : block.settings) {
      if (!saved.contains(&setting)) SaveSetting(block.section, setting);
    }
  }
}

void CreateDefaultFolders() {
  if (DefaultFolder.isEmpty()) DefaultFolder = platform::HomeFolder() + "DynoTests/";
  for (QString* folder : {&TestFolder, &Config.save_path}) {
    if (folder->isEmpty()) *folder = DefaultFolder;
  }
  QDir().mkdir(DefaultFolder);
}

void ConvertSettings(const UnitChange& units) {
  const auto speed = [&](int item) { RecCtrl(item, units.Speed(RecCtrl(item))); };
  if (RecCtrlInt(CTRL_ramp_rpm_mode) == RAM_SPEED) {
    for (const int item : {CTRL_auto_speed_ini, CTRL_auto_speed_end, CTRL_steady_speed_set}) speed(item);
  } else {
    RecCtrl(CTRL_auto_rol_ini, RecCtrl(CTRL_auto_rol_ini));  // the engine works the speeds out anew
  }
  if (RecCtrlInt(CTRL_vehicle) != 0) {
    Config.max_speed = units.Speed(Config.max_speed);
    for (const int item : {SI_MINRPM1, SI_MAXRPM1}) {
      EngineControl->ScaleInfo(item, units.Speed(EngineControl->ScaleInfo(item)));
    }
  }
  QStringList table = Config.table_compensation_str.split('|');
  for (QString& entry : table) {
    const QString power = entry.section(';', 0, 0);
    if (!power.isEmpty())
      entry.replace(0, power.size(), PlainNumber(units.Limit(CH_POWER, float(ParseDecimal(power)))));
  }
  Config.table_compensation_str = table.join('|');
}

void UpdatePowerUnitButton() {
  const char* icon = Bench.unit_hp == 1 ? "kw" : Bench.unit_hp == 2 ? "ps" : "hp";
  if (MainWindow.hp) MainWindow.hp->setIcon(platform::Icon(icon));
}

void ClampAwdLinkCorrection() {
  Config.AwdLinkCorrection = std::clamp(Config.AwdLinkCorrection, 0.1f, 20.f);
}

bool IsAutoSaveOrManagedFolders() {
  return Config.ManageFolders == 1 || Config.autosave == 1;
}

}  // namespace app
