#pragma once

#include <QByteArray>
#include <QString>
#include <array>
#include <cstdint>

// The settings of the program, each under its own name. LoadAllSettings fills them, SaveAllSettings stores them; until
// the first load they are 0 or empty. Flags are 0 or 1. Colours are 0x00BBGGRR.
//
// Some live with the services, which use them too: Bench (gear ratio, rollers, units of measurement), TestFolder,
// DefaultFolder, LanguageSettings, PopupWindowPct, DoNotShowRollersBlocked and allow_resize_controls.
namespace app {

constexpr int lastTestNumber = 999'999'999;
constexpr int longestRecording = 4 * 3600;  // seconds

// Vehicle, customer and weather of the next test.
struct NextTest {
  QString test_name;
  int32_t test_num = 0;
  QString customer, brand, model, plate, year;
  int32_t engine_type = 0;
  int32_t displacement = 0;  // cc, -1 when not given
  float drivetrain_inertia = 0, vehicle_engine_inertia = 0;
  QString comment, vehicle_customer_email;
  float weight = 0;
  QString tyre_size;
  float tyre_diameter = 0;
  int16_t generate_testname = 0, add_postfix_testmode = 0, add_results_testname = 0, add_time_testname = 0;
  int16_t use_upper_case = 0, clear_comment = 0;  // clear_comment: after each test
  int16_t auto_update_ratio_on = 0;
  QString gears_list;                                 // ratios separated by "-"
  float temperature = 0, pressure = 0, humidity = 0;  // degrees Celsius, mbar, percent
  float room_temperature = 0, room_humidity = 0;      // as typed: the intake may have a sensor, and other air
};

struct ConfigValues {
  NextTest CurrentTestHeader;

  // --- Bench profile that is selected -------------------------------------------------------------------------------
  int16_t DynoCount = 0, SelectedDyno = 0;  // profiles are numbered from 1
  QString DynoName;
  std::array<float, 5> RollerInertia{};  // rollers and load cells 0 to 3
  std::array<float, 5> LoadCellScale{}, LoadCellScaleNew{}, LoadCellZero{};
  float LoadCellLever = 0, LoadCellWeight = 0;  // of the calibration
  int16_t AutoPrescaler = 0;
  int32_t DynoType = 0;  // DYNO_TYPES
  int16_t DynoLinkedType = 0, AwdLinkActive = 0;
  int16_t AutoQvx = 0;  // the unit tells its model
  int16_t AddAuxTorque = 0;
  int16_t DriveMode = -1;  // WD_MODES, -1 when none is stored
  QString LossesFormula;

  // --- Tests and their files ----------------------------------------------------------------------------------------
  QString save_path;  // ends with "/"
  int16_t autosave = 0, backup_files = 0, ManageFolders = 0;
  int16_t latest_folder = 0;  // tests are saved where the last one was opened
  int16_t max_tests = 0;      // kept loaded; below 1 there is no limit
  int16_t import_test_corrections = 0;
  float slip = 0;  // compensation of loaded tests that bring none

  // --- Run ----------------------------------------------------------------------------------------------------------
  int16_t TestTypeMode = 0, ActiveTestType = 0;  // SetTestType tells what each is for
  float SteadyTarget = 0;                        // control target of the next run; 0 for a plain inertial run
  float RampStartRpm = 0, RampEndRpm = 0;
  float RampRate = 0, MaxRampRate = 0;  // rpm per second; a maximum of 0 is none
  float RampTime = 0;                   // seconds
  int32_t AutoRpmThreshold = 0;         // rpm added to the automatic end
  int16_t DoNotHoldAtMaxRpm = 0;
  int16_t KeepLastCoastingData = 0;
  QString LastCoastingData;
  int16_t continuous_tests = 0, steady_inertia_on = 0, steady_inertia_rpm = 0;
  int16_t inertial_auto_start = 0, inertial_auto_stop = 0, DisableInertialMode = 0;
  int16_t ConfigureSteady = 0;  // steady and step tests clear the unit's speed limits first
  int32_t ramp_setting = 0;
  int32_t rpm_for_ratio = 0;
  int16_t recalculate_ratio = 0, enable_direct_ratio_mode = 0, enable_auto_rpm_assign = 0, RemapRPMChannels = 0;
  int16_t enable_inverted_tests = 0, mark_steady_inertia_as_ramp = 0, steady_show_comments = 0;
  int16_t UseSteadyTimer = 0, SteadyTimerValue = 0;
  int16_t check_load_cells = 0, check_CAN_brakes = 0;
  int16_t preload_time = 0, record_all_cells = 0, record_weather = 0;
  int16_t Calculated = 0;  // calculated channels are in use

  // --- Brake, throttle, fan -----------------------------------------------------------------------------------------
  int16_t OpenThrottle = 0, CloseThrottle = 0;  // at the start and the end of a run
  int16_t Brake_end_of_test = 0, keep_brake_after_test = 0;
  float manual_brake_Value = 0, fixed_brake_Value = 0;                // percent
  int16_t decel_ramp = 0, decel_brake = 0;                            // after a test
  float fixed_thr_on_Value = 0, current_thr_on_Value = 0;             // percent
  float fixed_air_speed = 0, air_speed_step = 0, last_air_speed = 0;  // percent
  int16_t set_air_speed_on_fan1 = 0, set_air_speed_on_fan2 = 0;
  int16_t PidRpmStep = 0, InvertPgUp = 0;  // of the page keys
  int16_t DisableFeedback = 0, DisableFeedbackTHR = 0;
  int16_t max_vrx = 0;                           // brake power supplies, 4 to 33
  int16_t enableVFD = 0, enableVESC = 0;         // fan inverter, motor controller
  int16_t StepperEnabled = 0, StepperRange = 0;  // steps
  float StepperMaxPos = 0;
  float WheelBaseTarget = 0;  // mm
  int16_t EnableWheelBase = 0;

  // --- Link to the unit ---------------------------------------------------------------------------------------------
  int16_t MainPort = 0;  // 0 network, 1000 simulation, 1002 the first USB adapter that fits, else a serial port
  QString TcpRemoteHost;
  std::array<QString, 6> FTDI_filter;  // 1 to 5: descriptions of USB adapters that are the unit
  int16_t disable_connection_window = 0, new_scales = 0, DisableQV5reconfig = 0;
  QByteArray AvailableChannelKeys;  // one byte each

  // --- Corrections and filters --------------------------------------------------------------------------------------
  QString correction;  // name of the atmospheric standard
  int16_t drivetrain_corr_enable = 0, engine_corr_enable = 0, update_engine_inertia_table = 0;
  float transmission_correction = 0;  // percent
  int16_t use_comp_table = 0, update_losses_by_compesation = 0;
  QString table_compensation_str;  // "90;7|150;10"
  float AwdLinkCorrection = 0;     // 0.1 to 20
  int16_t losses = 0;
  int16_t Auto_LP_Filter = 0, UsePolynomCoast = 0, UsePolynomHP = 0, EnhancedFilter = 0;
  float ClutchFilter = 0;

  // --- Main window: it follows these when FollowConfiguration is called, and keeps them up to date ------------------
  int16_t gauge_box_visible = 0, PID_control_visible = 0;  // the panels with the gauges and with the relays
  int16_t reconnect = 0;                                   // the menu entry is checked
  int16_t option = 0;                                      // X axis of the chart: tab 1 to 3
  int16_t arrange = 0, left_remote_button = 0;
  int16_t show_only_whp = 0;  // wheel power only
  int16_t enable_max_button = 0, enable_gps_main_window = 0, enable_engine_OFF = 0;
  int32_t enable_maintenance_notice = 0;
  int16_t enable_gears = 0, enable_external_sources = 0, show_add_static_losses = 0, show_throttle = 0;
  int16_t Sequencer = 0, ShowSequencerStatus = 0, Average = 0, show_hidden_controls_message = 0;
  int16_t show_internal_channels = 0;
  QString operators_email;

  // --- Gauges and chart ---------------------------------------------------------------------------------------------
  int16_t keep_gauges_open = 0, gauges_always_on_top = 0, gauges_self_update = 0;
  int16_t style = 0, subtype = 0;  // of new gauges
  int16_t ApplyToAll = 0, gauges_apply_to_drive_label = 0, gauges_apply_to_main_window = 0;
  int16_t gauges_updating_freq = 0, gauges_divider = 0;  // ms, at least 20; at least 1
  float peak_wait_time = 0, peak_decay_pct = 0;
  int16_t allow_hide_dataframe = 0;
  float max_speed = 0;  // full scales
  int32_t max_roller = 0, max_engine_rpm = 0;
  float max_brake_pct = 0, max_load_cell = 0;
  int16_t max_awd_sync = 0;
  int16_t HP_right_side = 0, TQ_right_side = 0, graphs_5252_rpm = 0;
  int16_t line_thickness = 0, max_scales_side = 0, grid_font_size = 0, label_font_size = 0;
  int32_t label_color = 0;
  int16_t show_peak_dots = 0;

  // --- Texts and windows --------------------------------------------------------------------------------------------
  int16_t popup_window_time = 0;  // of the results after a run, in ticks of 0.5 s
  int32_t popup_window_background = 0, popup_window_forecolor = 0;
  int16_t results_font_size = 0;
  QString ConfigurationPassword;  // protected, see password.h; empty when none is set
  int32_t UserLevel = 0;          // below 2 the password is asked for

  // --- Reports ------------------------------------------------------------------------------------------------------
  int32_t report_type = 0;
  int16_t logo = 0, print_dyno_details = 0, landscape = 0, dark_print = 0, paper_size = 0, print_data_page = 0;
  int16_t print_5252_rpm = 0, group_tests = 0, torque_dash = 0, thick_line = 0, min_Values_zero = 0, rpm_starts_0 = 0;
  int16_t report_scales_shadow = 0, report_invert_hp_tq_sides = 0, report_show_peak_Values = 0;
  int16_t report_line_thickness = 0, report_show_legend = 0, report_colorful_text = 0, report_show_hp_kw = 0;
  QString report_legend_position;  // "8;4", percent
  int16_t print_bg_type = 0, print_StretchWaterMark = 0;
  int32_t print_bg_col0 = 0, print_bg_col1 = 0;
  std::array<int32_t, 8> column{};          // 4 to 7: keys of the columns that the user chooses
  std::array<int32_t, 4> report_channel{};  // keys in the second chart
  int16_t rpm_step = 0;
  int16_t enable_second_chart = 0, show_also_at_first_graph = 0;
  int16_t show_wheel_hp_chart = 0, show_tq_chart = 0, show_engine_hp_chart = 0, show_losses_chart = 0;
  int16_t show_aux_tq_chart = 0;

  // Kept for those who read the settings; nothing else uses them.
  int16_t Formula_Output_Enable = 0;
  QString Formula_Output_Str;
  int16_t AutoRpmCounter = 0, DisableLoadCell = 0, UpdateTestsFilters = 0, WS_alarm = 0, brake_key = 0, detail_ch = 0;
  int16_t disable_ballpoint = 0, fixed_load_n = 0, norms = 0, post_count = 0;
  float fixed_brake_for_remote = 0;
};
extern ConfigValues Config;

}  // namespace app
