/*
 * Ties each key of the settings files to a default text, to the place where its value lives and,
 * for some, to traits and limits. Small functions return the rows of one subject, and
 * SettingsCatalogue strings them into named blocks, some with a step for loading and one for
 * saving. No setting is stored in the table itself: its rows refer to fields of Config and similar
 * structures, to items of the control record, or to getters and setters of the engine. Load steps
 * correct or use what the rows of their own block have brought in, so they depend on running after
 * them.
 */
#include "app/config/settings_catalogue.h"

#include <QScopedValueRollback>

#include "app/config/config_values.h"
#include "app/config/hooks.h"
#include "app/config/link/connection.h"
#include "app/config/link/port_list.h"
#include "app/config/link/power_supplies.h"
#include "app/config/main_window_layout.h"
#include "app/config/number_text.h"
#include "app/config/ramp_settings.h"
#include "app/config/whole_configuration.h"
#include "app/services/services.h"
#include "shared/bench.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"
#include "shared/chart_options.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"

// Each row: key, default, where the value lives, traits, least, most. Settings files list the keys in this order and
// this spelling.
namespace app {

using namespace shared;
using Rows = std::vector<Setting>;

// References, not copies: rows made from c and next point into the live Config, so what is loaded
// through a row is at once what the rest of the program sees.
static ConfigValues& c = Config;
static NextTest& next = Config.CurrentTestHeader;

// What is kept is the air of the room. The next test has it, too, until a sensor in the intake tells of another.
static Place AirOfRoom(float& ofRoom, float& ofTest) {
  // The place is first bound to the room's field, and then only its way of setting a number is
  // replaced. Reading still goes to the room, so a test with other air from an intake sensor does
  // not change what is saved.
  Place place(ofRoom);
  // Capturing by reference binds to the two fields themselves and not to the parameters, so the
  // function still works after AirOfRoom has returned. The fields must therefore live as long as
  // the catalogue, as those of Config do. Loading 25 writes 25 to both.
  place.setNumber = [&](double number) { ofRoom = ofTest = float(number); };
  return place;
}

// Most rows fill the header of the next test, but wheel_base goes to Config itself and ratio
// through the helper Ratio. Temperature and humidity are set in two fields by AirOfRoom, pressure
// in one. The three numbers after test_num are its traits, least and most: none, 0 and
// lastTestNumber.
static Rows NextTestSettings() {
  return {{"test_name", "TEST", next.test_name},
          {"test_num", "1", next.test_num, 0, 0, lastTestNumber},
          {"customer", "", next.customer},
          {"brand", "", next.brand},
          {"model", "", next.model},
          {"plate", "", next.plate},
          {"year", "", next.year},
          {"engine_type", "0", next.engine_type},
          {"displacement", "-1", next.displacement},
          {"drivetrain_inertia", "0", next.drivetrain_inertia},
          {"weight", "", next.weight},
          {"wheel_base", "2630", c.WheelBaseTarget},
          {"tyre_size", "", next.tyre_size},
          {"tyre_diameter", "", next.tyre_diameter},
          {"comment", "", next.comment},
          {"vehicle_customer_email", "", next.vehicle_customer_email},
          {"vehicle_engine_inertia", "0", next.vehicle_engine_inertia},
          {"generate_testname", "0", next.generate_testname},
          {"add_postfix_testmode", "0", next.add_postfix_testmode},
          {"add_results_testname", "0", next.add_results_testname},
          {"add_time_testname", "0", next.add_time_testname},
          {"use_upper_case", "1", next.use_upper_case},
          {"clear_comment", "0", next.clear_comment},
          {"ratio", "1", Ratio(1)},
          {"auto_update_ratio_on", "1", next.auto_update_ratio_on},
          {"gears_list", "", next.gears_list},
          {"temperature", "25", AirOfRoom(next.room_temperature, next.temperature)},
          {"humidity", "60", AirOfRoom(next.room_humidity, next.humidity)},
          {"pressure", "1000", next.pressure}};
}

// Mind two keys that differ by one letter: max_tests is a field of Config, while max_test is the
// recording length that LimitTestLength cuts down afterwards. The key model also occurs in the
// TestData block, where it belongs to the vehicle; the block name keeps the two apart. simulateRPM
// is only one part of what IsRpmMeasured looks at. The other, ratio_mode, comes with a much later
// block, so that answer holds only once both are loaded.
static Rows MainSettings() {
  return {{"detail_ch", "0", c.detail_ch},
          {"simulateRPM", "0", Item(CTRL_simulateRPM)},
          {"autosave", "1", c.autosave},
          {"backup_files", "1", c.backup_files},
          {"prescaler", "", Bench.Prescaler, NotLoaded},
          {"arrange", "1", c.arrange},
          {"model", "", Item(CTRL_qvx_device), NotLoaded},
          {"keep_gauges_open", "0", c.keep_gauges_open, NotImported | NotSaved},
          {"gauges_always_on_top", "0", c.gauges_always_on_top, NotImported | NotSaved},
          {"max_tests", "15", c.max_tests},
          {"max_speed", "300", c.max_speed},
          {"max_roller", "4000", c.max_roller},
          {"max_engine_rpm", "6000", c.max_engine_rpm},
          {"max_brake_pct", "100", c.max_brake_pct},
          {"max_awd_sync", "30", c.max_awd_sync},
          {"max_load_cell", "1000", c.max_load_cell},
          {"vehicle", "", Item(CTRL_vehicle), NotLoaded},
          {"dyno_type", "", c.DynoType, NotLoaded},
          {"max_test", "5000", Item(CTRL_Max_Test_Length)},
          {"continuous_tests", "0", c.continuous_tests},
          {"group_colours", "0", Property(&QVView41::GroupChannelColors, &QVView41::GroupChannelColors)},
          {"gauge_box_visible", "1", Flag(c.gauge_box_visible)},
          {"PID_control_visible", "1", Flag(c.PID_control_visible)},
          {"gauges_self_update", "1", c.gauges_self_update, NotImported}};
}

// All rows here are NotImported, so a row added to this block most likely needs that trait as
// well. The single number after the traits is a least value: 20 for gauges_updating_freq and 1 for
// gauges_divider, which rules out a divider of zero.
static Rows GaugeSettings() {
  return {{"style", "5", c.style, NotImported},
          {"subtype", "4", c.subtype, NotImported},
          {"ApplyToAll", "1", c.ApplyToAll, NotImported | NotSaved},
          {"gauges_apply_to_drive_label", "1", c.gauges_apply_to_drive_label, NotImported | NotSaved},
          {"gauges_apply_to_main_window", "1", c.gauges_apply_to_main_window, NotImported | NotSaved},
          {"gauges_updating_freq", "35", c.gauges_updating_freq, NotImported, 20},
          {"gauges_divider", "5", c.gauges_divider, NotImported, 1},
          {"peak_wait_time", "30", c.peak_wait_time, NotImported},
          {"peak_decay_pct", "10", c.peak_decay_pct, NotImported},
          {"allow_hide_dataframe", "0", c.allow_hide_dataframe, NotImported}};
}

// These belong to the same "main" section as MainSettings but stand in a block of their own,
// because the gauges come between the two in the file. Joining them would move keys.
static Rows LaterMainSettings() {
  return {{"latest_folder", "1", c.latest_folder},
          {"qv4_checksum", "0", Item(CTRL_qv4_checksum)},
          {"DisableFeedback", "1", c.DisableFeedback},
          {"DisableFeedbackTHR", "0", c.DisableFeedbackTHR, NotSaved},
          {"DisableQV5reconfig", "1", c.DisableQV5reconfig},
          {"record_accel", "1", LiveTest(TD_record_accel)},
          {"algorithm_compatibility", "1", Property(&QVView41::AlgorithmCompatib, &QVView41::AlgorithmCompatib)},
          {"record_all_cells", "0", c.record_all_cells},
          {"show_peak_dots", "1", c.show_peak_dots}};
}

// Two kinds of place are mixed here: fields of c, which the program reads, and CTRL items of the
// control record. Moving a setting from one to the other means changing its place in this row; the
// key can stay, so existing files still fit. record_weather is AlwaysDefault, so it is meant to be
// 1 whatever a file says.
static Rows RecordSettings() {
  return {{"recalculate_ratio", "0", c.recalculate_ratio},
          {"record_weather", "1", c.record_weather, AlwaysDefault},
          {"WS_alarm", "1", c.WS_alarm},
          {"disable_cell_coasting", "0", Item(CTRL_disable_cell_coasting)},
          {"brake_during_coasting", "0", Item(CTRL_braked_coasting_val)},
          {"disable_inertia_on_steady", "1", Item(CTRL_steady_only_cell)},
          {"steady_show_comments", "1", c.steady_show_comments},
          {"mark_steady_inertia_as_ramp", "1", c.mark_steady_inertia_as_ramp},
          {"post_count", "10", c.post_count},
          {"ramp_off_threshold", "0", Item(CTRL_ramp_OFF_threshold)},
          {"coasting_pct", "30", Item(CTRL_coasting_pct)},
          {"preload_time", "3", c.preload_time},
          {"check_load_cells", "1", c.check_load_cells}};
}

// Property is given the same name twice because the engine's getter and setter are overloads; each
// parameter picks the one that fits its type. Flag is wrapped around the pair for glitch_filter,
// since a place can be built from another place. The filters without Property are kept in Config
// or the control record.
static Rows FilterSettings() {
  return {{"roller_filter", "3", Property(&QVView41::RollerFilter, &QVView41::RollerFilter)},
          {"HF_filter", "7", Property(&QVView41::HFfilter, &QVView41::HFfilter)},
          {"LP_filter", "0.5", Property(&QVView41::LPfilter, &QVView41::LPfilter)},
          {"auto_LP_Filter", "0", c.Auto_LP_Filter},
          {"UpdateTestsFilters", "0", c.UpdateTestsFilters},
          {"glitch_filter", "1", Flag(Property(&QVView41::GlitchFilter, &QVView41::GlitchFilter))},
          {"ThermoFilter", "0", Item(CTRL_Thermo_Filter)},
          {"AnalogFilter", "0", Item(CTRL_Analog_Filter)},
          {"ClutchFilter", "0", c.ClutchFilter},
          {"UsePolynomCoast", "0", c.UsePolynomCoast},
          {"UsePolynomHP", "0", c.UsePolynomHP},
          {"EnhancedFilter", "0", c.EnhancedFilter}};
}

// No row here has a least or a most. A limit would go in as the fifth and sixth members, with a 0
// for the traits before them when there are none.
static Rows ControlKeySettings() {
  return {{"brake_key", "1", c.brake_key},
          {"InvertPgUp", "0", c.InvertPgUp},
          {"pid_rpm_step", "100", c.PidRpmStep},
          {"fixed_brake_Value", "90", c.fixed_brake_Value},
          {"fixed_brake_for_remote", "20", c.fixed_brake_for_remote},
          {"fixed_thr_on_Value", "100", c.fixed_thr_on_Value},
          {"current_thr_on_Value", "100", c.current_thr_on_Value},
          {"fixed_air_speed", "50", c.fixed_air_speed},
          {"air_speed_step", "20", c.air_speed_step}};
}

// Hex rows hold hexadecimal text without a prefix, so the default "41" is 65 and "4A" is 74;
// colours are written with 0x. The numbers in column4 to column7 are the indexes into c.column,
// and LoadPrintColumns runs once this block is in. report_channel2 and report_channel3 have no
// default text and are KeptWhenMissing, so a file without them leaves the fields as they are
// instead of emptying them.
static Rows ReportSettings() {
  return {{"logo", "1", c.logo},
          {"print_dyno_details", "1", c.print_dyno_details},
          {"landscape", "1", c.landscape},
          {"dark_print", "1", c.dark_print},
          {"paper_size", "9", c.paper_size},
          {"print_data_page", "0", c.print_data_page},
          {"5252_rpm", "0", c.print_5252_rpm},
          {"group_tests", "1", c.group_tests},
          {"torque_dash", "1", c.torque_dash},
          {"thick_line", "0", c.thick_line},
          {"report_type", "2", c.report_type},
          {"min_Values_zero", "0", c.min_Values_zero},
          {"rpm_starts_0", "0", c.rpm_starts_0},
          {"report_scales_shadow", "1", c.report_scales_shadow},
          {"report_invert_hp_tq_sides", "0", c.report_invert_hp_tq_sides},
          {"report_show_peak_Values", "1", c.report_show_peak_Values},
          {"report_line_thickness", "1", c.report_line_thickness},
          {"report_show_legend", "1", c.report_show_legend},
          {"report_legend_position", "8;4", c.report_legend_position},
          {"report_colorful_text", "1", c.report_colorful_text},
          {"report_show_hp_kw", "0", c.report_show_hp_kw},
          {"print_bg_type", "2", c.print_bg_type},
          {"print_StretchWaterMark", "1", c.print_StretchWaterMark},
          {"print_bg_col0", "0xFFFFFF", Colour(c.print_bg_col0)},
          {"print_bg_col1", "0xF0F0F0", Colour(c.print_bg_col1)},
          {"column4", "41", Hex(c.column[4])},
          {"column5", "41", Hex(c.column[5])},
          {"column6", "41", Hex(c.column[6])},
          {"column7", "41", Hex(c.column[7])},
          {"rpm_step", "1", c.rpm_step},
          {"enable_second_chart", "1", c.enable_second_chart},
          {"show_also_at_first_graph", "1", c.show_also_at_first_graph},
          {"show_wheel_hp_chart", "1", c.show_wheel_hp_chart},
          {"show_tq_chart", "1", c.show_tq_chart},
          {"show_engine_hp_chart", "1", c.show_engine_hp_chart},
          {"show_losses_chart", "1", c.show_losses_chart},
          {"show_aux_tq_chart", "0", c.show_aux_tq_chart},
          {"report_channel0", "4A", Hex(c.report_channel[0])},
          {"report_channel1", "4B", Hex(c.report_channel[1])},
          {"report_channel2", "", Hex(c.report_channel[2]), KeptWhenMissing},
          {"report_channel3", "", Hex(c.report_channel[3]), KeptWhenMissing}};
}

// The filters count from 1, so FTDI_filter1 goes to element 1 and element 0 has no row. The port
// lives in the engine, and its setter turns anything below 1 into 31099: a 0 in the file gives
// 31099, 5000 stays 5000. That number stands both in the row's default and in the setter, so
// change the two together. The block's load step then hands the loaded host to SetTcpRemoteHost.
static Rows LinkSettings() {
  return {{"Main_COMM", "1002", c.MainPort},
          {"reconnect", "1", Flag(c.reconnect)},
          {"disable_connection_window", "0", c.disable_connection_window},
          {"FTDI_filter1", "MIRELCO USB", c.FTDI_filter[1], NotImported},
          {"FTDI_filter2", "FT232R USB UART", c.FTDI_filter[2], NotImported},
          {"FTDI_filter3", "USB Serial Converter", c.FTDI_filter[3], NotImported},
          {"FTDI_filter4", "Olimex OpenOCD JTAG", c.FTDI_filter[4], NotImported},
          {"FTDI_filter5", "FT231X USB UART", c.FTDI_filter[5], NotImported},
          {"new_scales", "1", c.new_scales, NotImported},
          {"TCP_RemoteHost", "192.168.1.99", c.TcpRemoteHost},
          {"TCP_port", "31099",
           Place([](double port) { EngineControl->TCPport(port < 1 ? 31099 : ToLong(port)); },
                 [] { return QString::number(EngineControl->TCPport()); })}};
}

// Places that need more than a plain field are built first and then named in the rows. Their
// functions look up EngineControl when they are called, not when the table is made, so the engine
// has to exist before these settings are loaded or saved. For percent, a loaded 0.3 becomes 0.5, 0
// becomes 1 and 0.8 stays; there is no upper limit.
static Rows ChartSettings() {
  // The queue is text on both sides, so it is passed to and from the engine unchanged, without a
  // copy in Config.
  const Place scalesQueue([](const QString& keys) { EngineControl->ScalesQueue(keys); },
                          [] { return EngineControl->ScalesQueue(); });
  // How much of the height the curves fill: at least half of it, and 0 stands for all.
  const Place percent([](double part) { EngineControl->offsetY(part == 0 ? 1 : std::max(float(part), 0.5f)); },
                      [] { return PlainNumber(EngineControl->offsetY()); });
  // This place works one way only: the setter passes the value to the engine's view, and the
  // getter answers an empty text. The row is therefore NotSaved; otherwise the empty text would
  // replace the number in the file.
  const Place yRoom(
      [](double pixels) {
        // Both limits are exclusive, and a value outside them is ignored rather than moved to the
        // nearest one. The default of 30 thus sends nothing and the view keeps the room it has,
        // while 31 is passed on and 200 is not.
        if (pixels > 30 && pixels < 200) EngineControl->SetViewOptions(VI_MAIN, VO_Y_ROOM, ToLong(pixels));
      },
      [] { return QString(); });
  // In the row of line_thickness the 0 stands for no traits and is needed to reach the least
  // value, 1. Left out, the 1 would be taken for a trait.
  return {{"auto_scale", "1", Property(&QVView41::AutoScale, &QVView41::AutoScale)},
          {"percent", "1.0", percent},
          {"y_room", "30", yRoom, NotSaved},
          {"line_thickness", "1", c.line_thickness, 0, 1},
          {"BlockScroll", "0", Property(&QVView41::BlockScroll, &QVView41::BlockScroll)},
          {"max_scales_side", "2", c.max_scales_side, NotImported},
          {"grid_font_size", "12", c.grid_font_size, NotImported},
          {"max_sec", "10", Scale(SI_TIME), NotImported},
          {"max_pot", "10", Scale(CH_POWER), NotImported},
          {"max_par", "10", Scale(CH_TORQUE), NotImported},
          {"min_rpm1", "0", Scale(SI_MINRPM1), NotImported},
          {"max_rpm1", "100", Scale(SI_MAXRPM1), NotImported},
          {"min_rpm2", "0", Scale(SI_MINRPM2), NotImported},
          {"max_rpm2", "100", Scale(SI_MAXRPM2), NotImported},
          {"max_rpm_motor", "7000", Scale(CH_ENGINE), NotImported},
          {"scales_queue", "23", scalesQueue, OnlyHere}};
}

// Test_Type_Mode fills only Config.TestTypeMode. The copies for the engine, the live power and the
// mark of a recording are the work of SetTestType, so loading this row alone does not bring them
// into line. decel_ramp is negative by default, -500, whereas ramp_rate is given as a positive
// 100. The step test settings are loaded and saved by the hooks attached to this block.
static Rows RunSettings() {
  return {{"OpenThrottle", "1", c.OpenThrottle},
          {"CloseThrottle", "1", c.CloseThrottle},
          {"steady_rpm_set", "2000", WholeItem(CTRL_steady_rpm_set)},
          {"steady_rol_set", "1000", WholeItem(CTRL_steady_rol_set)},
          {"steady_speed_set", "50", Item(CTRL_steady_speed_set)},
          {"Brake_end_of_test", "0", c.Brake_end_of_test},
          {"manual_brake_Value", "0", c.manual_brake_Value},
          {"keep_brake_after_test", "0", c.keep_brake_after_test},
          {"decel_ramp", "-500", c.decel_ramp},
          {"decel_brake", "20", c.decel_brake},
          {"ramp_rate", "100", c.RampRate},
          {"ramp_time", "10", c.RampTime},
          {"Test_Type_Mode", "0", c.TestTypeMode},
          {"ramp_setting", "0", c.ramp_setting},
          {"DisableInertialMode", "0", c.DisableInertialMode},
          {"OverwriteRPM", "1", Item(CTRL_Overwrite_RPM)},
          {"fixed_load_n", "1000", c.fixed_load_n}};
}

// max_vrx may run from 4 to mostPowerSupplies, and its least is also its default. Some keys differ
// from the field behind them: PasswordLevel is kept in c.UserLevel, and
// do_not_show_rollers_blocked lives outside Config. Calculated is AlwaysDefault, like
// record_weather.
static Rows EnabledFeatures() {
  return {{"enable_max_button", "0", c.enable_max_button},
          {"enable_gps_main_window", "0", c.enable_gps_main_window},
          {"enable_engine_OFF", "0", c.enable_engine_OFF},
          {"enableVFD", "0", c.enableVFD},
          {"enableVESC", "0", c.enableVESC},
          {"check_CAN_brakes", "0", c.check_CAN_brakes},
          {"disable_ballpoint", "0", c.disable_ballpoint},
          {"enable_maintenance_notice", "0", c.enable_maintenance_notice, NotImported},
          {"enable_gears", "0", c.enable_gears, NotImported},
          {"enable_auto_rpm_assign", "0", c.enable_auto_rpm_assign, NotImported},
          {"enable_wheel_base", "0", c.EnableWheelBase},
          {"max_vrx", "4", c.max_vrx, NotImported, 4, mostPowerSupplies},
          {"show_internal_channels", "1", c.show_internal_channels},
          {"enable_direct_ratio_mode", "0", c.enable_direct_ratio_mode},
          {"enable_external_sources", "0", c.enable_external_sources},
          {"show_add_static_losses", "0", c.show_add_static_losses},
          {"enable_inverted_tests", "0", c.enable_inverted_tests},
          {"show_throttle", "0", c.show_throttle},
          {"set_air_speed_on_fan1", "0", c.set_air_speed_on_fan1},
          {"set_air_speed_on_fan2", "0", c.set_air_speed_on_fan2},
          {"last_air_speed", "0", c.last_air_speed},
          {"UseSteadyTimer", "0", c.UseSteadyTimer},
          {"SteadyTimerValue", "0", c.SteadyTimerValue},
          {"Calculated", "1", c.Calculated, AlwaysDefault},
          {"sequencer", "0", c.Sequencer},
          {"Average", "1", c.Average},
          {"show_hidden_controls_message", "1", c.show_hidden_controls_message},
          {"do_not_show_rollers_blocked", "0", DoNotShowRollersBlocked},
          {"ConfigurationPassword", "", c.ConfigurationPassword, OnlyHere},
          {"PasswordLevel", "2", c.UserLevel, OnlyHere},
          {"ManageFolders", "0", c.ManageFolders},
          {"Import_Test_Corrections", "0", c.import_test_corrections}};
}

// Unlike the functions around it, this one is not static and returns a whole block with its
// section name, so it can be used apart from the catalogue. All its values live in the engine,
// which holds the range twice: by speed, 6000 to 12000 by default, and by time, 1 to 5.
SettingsBlock AveragePowerSettings() {
  return {"menu",
          {{"avrpmini", "6000", Property(&QVView41::avRPMini, &QVView41::avRPMini)},
           {"avrpmend", "12000", Property(&QVView41::avRPMend, &QVView41::avRPMend)},
           {"avtimeini", "1", Property(&QVView41::avTimeIni, &QVView41::avTimeIni)},
           {"avtimeend", "5", Property(&QVView41::avTimeEnd, &QVView41::avTimeEnd)},
           {"average_hp", "0", Property(&QVView41::EnableAverageHP, &QVView41::EnableAverageHP)}}};
}

// The two corr_enable keys are written as Y or N, the other switches as 0 or 1, so their rows need
// YesNo. The correction is kept by its name and not by a number. table_compensation_str is one
// text with four pairs by default, divided by "|" and with ";" inside each pair; the row does not
// take it apart.
static Rows CorrectionSettings() {
  return {{"norms", "1", c.norms},
          {"update_engine_inertia_table", "0", c.update_engine_inertia_table},
          {"drivetrain_corr_enable", "N", YesNo(c.drivetrain_corr_enable)},
          {"engine_corr_enable", "N", YesNo(c.engine_corr_enable)},
          {"correction", "ISO 1585", c.correction},
          {"transmission_correction", "0", c.transmission_correction},
          {"use_comp_table", "0", c.use_comp_table},
          {"table_compensation_str", "90;7|150;10|350;12|450;15", c.table_compensation_str},
          {"awd_link_correction", "0", c.AwdLinkCorrection},
          {"update_losses_by_compesation", "0", c.update_losses_by_compesation}};
}

// The block with the language comes before this one, so the language is settled when font and
// charset are read. font_size has no traits and may go from 0 to 72.
static Rows DisplaySettings() {
  return {{"font", "", LanguageSettings.font},
          {"font_size", "8.25", LanguageSettings.fontSize, 0, 0, 72},
          {"charset", "0", LanguageSettings.charset},
          {"allow_resize_controls", "0", allow_resize_controls},
          {"add_losses", "0", Property(&QVView41::AddLosses, &QVView41::AddLosses)},
          {"hide_negative", "0", Flag(Property(&QVView41::HideNegative, &QVView41::HideNegative))},
          {"unit_speed", "0", Bench.unit_speed},
          {"unit_temp", "0", Bench.unit_temp},
          {"unit_pressure", "0", Bench.unit_pressure}};
}

// Makes fifteen rows with the keys "0" to "14", one for each constant that the engine is asked for
// by index. They have no default text and are NotSaved, so this table brings them in but leaves
// them out when writing.
static Rows FormulaConstants() {
  Rows rows;
  for (int i = 0; i < 15; ++i) {
    // Each function copies i. A reference would point to a loop variable that is gone by the time
    // the settings are loaded.
    rows.push_back({QString::number(i), "",
                    Place([i](double value) { EngineControl->Constant(i, float(value)); },
                          [i] { return PlainNumber(EngineControl->Constant(i)); }),
                    NotSaved});
  }
  return rows;
}

// Runs after MainSettings has filled the item from max_test. The limit is the frame rate times the
// longest recording, so the item counts frames. A longer value is cut to the limit, and a shorter
// one is left as it is, even when it is 0.
static void LimitTestLength() {
  const float longest = float(FrameRate * longestRecording);
  if (RecCtrl(CTRL_Max_Test_Length) > longest) RecCtrl(CTRL_Max_Test_Length, longest);
}

// One character for each of 255 channel keys.
static QString VisibleChannels() {
  // Starting with "0" everywhere means that a key without a channel counts as hidden. With no
  // channels at all the text is still 255 characters long.
  QString view(255, '0');
  const int count = EngineControl->Test(TEST_GRD, TD_Channels).toInt();
  for (int i = 0; i < count; ++i) {
    const int key = EngineControl->Gch(i, ch_key).toInt();
    // Key 1 goes to the first character, so key 74 sets index 73. Keys outside 1 to 255 are
    // skipped because they would fall outside the text. If two channels share a key, one visible
    // channel is enough: a hidden one never sets the character back to "0".
    if (key >= 1 && key <= 255 && EngineControl->Gch(i, ch_visible).toInt()) view[key - 1] = '1';
  }
  return view;
}

// The table is built at the first call and kept until the program ends; each later call returns
// the same one, which callers can only read. "main", "menu" and "modes" occur several times
// because a block also fixes the place of its keys in the file. A block has a section name, rows,
// and optionally a step for loading and one for saving, in that order.
const std::vector<SettingsBlock>& SettingsCatalogue() {
  static const std::vector<SettingsBlock> blocks = {
      {"main",
       {{"number_dynos", "1", c.DynoCount},
        {"path", "", Folder(TestFolder)},
        {"default_folder", "", Folder(DefaultFolder)},
        {"save_path", "", Folder(c.save_path)},
        {"firmware_ver", "", Item(CTRL_vFW)},
        {"sw_ver_date", "", Place([] { return ProgramVersion + " / " + ProgramDate; }), NotLoaded},
        {"operators_email", "", c.operators_email}},
       CreateDefaultFolders},
      {"TestData", NextTestSettings(),
       [] {
         // Needs the text of gears_list, which the rows of this block have just brought in.
         hooks::ParseGearList();
         hooks::LoadWeatherSettings();
       },
       [] {
         // Only the weather settings have a counterpart in this block's load step; the other three
         // are just saved along with the next test.
         hooks::SaveWeatherSettings();
         hooks::SaveObdiiSettings();
         hooks::SaveExternalDeviceSettings();
         hooks::SaveKlnSettings();
       }},
      {"main", MainSettings(), LimitTestLength},
      {"gauges", GaugeSettings(), [] { LoadMainWindowGauges(); }, SaveMainWindowGauges},
      {"main", LaterMainSettings()},
      {"record", RecordSettings()},
      {"main", {{"left_remote_button", "0", c.left_remote_button}}},
      {"sequencer", {{"ShowSequencerStatus", "1", c.ShowSequencerStatus, NotImported}}},
      {"main",
       {{"test_comparison", "0", Property(&QVView41::TestComparison, &QVView41::TestComparison)},
        {"DisableLoadCell", "1", c.DisableLoadCell}}},
      {"filter", FilterSettings()},
      {"PID", ControlKeySettings()},
      {"print", ReportSettings(), LoadPrintColumns},
      {"InfoLabel",
       {{"label_type", "2", Property(&QVView41::LabelType, &QVView41::LabelType)},
        {"label_color", "FFFFE0", Hex(c.label_color), NotImported},
        {"label_font_size", "24", c.label_font_size, NotImported},
        {"results_font_size", "25", c.results_font_size, NotImported}}},
      {"COMMS", LinkSettings(), [] { SetTcpRemoteHost(c.TcpRemoteHost); }},
      {"main",
       {{"rpm_for_ratio", "2000", c.rpm_for_ratio}, {"option", "1", c.option}},
       [] {
         // Anything outside 1 to 3 goes back to the default and not to the nearest limit: 4
         // becomes 1, not 3.
         if (c.option < 1 || c.option > 3) c.option = 1;
       }},
      {"scale", ChartSettings(), LoadRampSettings, SaveRampSettings},
      {"modes", RunSettings(), [] { hooks::LoadStepTestSettings(); }, [] { hooks::SaveStepTestSettings(); }},
      {"menu",
       {{"automatic_start", "0", Item(CTRL_AutomaticStart)}, {"automatic_stop", "0", Item(CTRL_AutomaticStop)}}},
      {"modes",
       {{"inertial_auto_start", "0", c.inertial_auto_start},
        {"inertial_auto_stop", "0", c.inertial_auto_stop},
        {"steady_inertia_rpm", "6000", c.steady_inertia_rpm},
        {"steady_inertia_on", "0", c.steady_inertia_on}}},
      {"main", {{"ConfigureSteady", "0", c.ConfigureSteady}, {"RemapRPMChannels", "1", c.RemapRPMChannels}}},
      {"enables", EnabledFeatures()},
      {"PID_control", {{"EnableNewRelays", "0", ConsoleRelayMode, NotImported | NotSaved}}},
      {"rmeas",
       {{"enable_R_meas", "", Item(CTRL_ENABLE_R_MEAS), NotImported | NotSaved},
        {"R_meas_volt_filt", "20", Item(CTRL_RMEAS_VOLT_FILT), NotImported | NotSaved},
        {"R_meas_fifo_size", "200", Item(CTRL_RMEAS_FIFO_SIZE), NotImported | NotSaved}}},
      AveragePowerSettings(),
      {"menu", CorrectionSettings(), ClampAwdLinkCorrection},
      {"slip",
       {{"min_power", "0", LiveTest(TD_Slip_min_power)},
        {"max_power", "0", LiveTest(TD_Slip_max_power)},
        {"min_Value", "1.00", LiveTest(TD_Slip_min_value)},
        {"max_Value", "1.00", LiveTest(TD_Slip_max_value)}}},
      {"popup",
       {{"popup_window_pct", "30", PopupWindowPct},
        {"popup_window_time", "10", c.popup_window_time},
        {"popup_window_background", "0x000000", Colour(c.popup_window_background)},
        {"popup_window_forecolor", "0x00FF00", Colour(c.popup_window_forecolor)}}},
      {"menu",
       {{"ratio_mode", "0", Item(CTRL_RatioMode)},
        {"losses", "0", c.losses},
        {"cell", "1", Flag(Property(&QVView41::AddLoadCell, &QVView41::AddLoadCell))},
        {"channels", "0", c.AvailableChannelKeys},
        {"language", "", LanguageSettings.name}},
       [] {
         // The default is empty on purpose: an empty name shows that no language has been chosen
         // yet, and only then is the operator asked.
         if (LanguageSettings.name.isEmpty()) {
           // The rollback puts the earlier value of the flag back at the closing brace, on
           // whatever way the block is left, so the rest of the loading runs under the flag again.
           const QScopedValueRollback goesOn(SettingsLoading(), false);  // the bench does, while he is asked
           hooks::ChooseLanguage();
         }
         // The choice may end without a language. The name is then filled here, so it is not empty
         // when the display settings follow, and the question does not return once the name is
         // saved.
         if (LanguageSettings.name.isEmpty()) LanguageSettings.name = "English";
       }},
      {"menu", DisplaySettings()},
      {"main",
       {{"unit_hp", "0", Bench.unit_hp},
        {"unit_tq", "0", Bench.unit_tq},
        {"HP_right_side", "0", c.HP_right_side},
        {"TQ_right_side", "1", c.TQ_right_side},
        {"graphs_5252_rpm", "0", c.graphs_5252_rpm},
        {"show_only_whp", "0", c.show_only_whp}},
       [] {
         // These three come last because the units and sides they deal with are set by the rows of
         // this same block.
         UpdatePowerUnitButton();
         hooks::ApplyPowerTorqueSides();
         hooks::ApplyPowerTorqueScaleGroups();
       }},
      {"menu", {{"slip", "1.01", c.slip, AlwaysDefault}}},
      {"constants", FormulaConstants()},
      {"channels",
       {{"view", "", Place(VisibleChannels), NotLoaded}},
       {},
       [] {
         // The empty braces above stand for the missing load step; without them this function
         // would move into its place and save during loading. The view row is likewise for writing
         // only: its place has a getter and no setter, hence NotLoaded.
         SaveGridColumnWidths();
         hooks::SaveRelaySettings();
       }},
      {"output",
       {{"Formula_Output_Enable", "0", c.Formula_Output_Enable}, {"Formula_Output_Str", "", c.Formula_Output_Str}}},
  };
  return blocks;
}

}  // namespace app
