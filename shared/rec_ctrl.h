#pragma once

namespace shared {

// The engine's settings and states of a run.
enum REC_CTRL_TYPE : int {
  CTRL_interpolation = 0,  // key 48 keeps the average of the rollers
  CTRL_simulateRPM = 1,    // engine speed follows roller and ratio
  CTRL_datarec = 2,        // samples go into a stored test
  CTRL_frmRatio_visible = 3,
  CTRL_AutomaticStart = 4,
  CTRL_AutomaticStop = 5,
  CTRL_waiting = 6,  // the run state, WAIT_STAT_ENUM
  CTRL_frmGauge_visible = 7,
  CTRL_stopmode = 8,      // STOP_MODE_ENUM
  CTRL_qv4_checksum = 9,  // the unit's echoes carry a check byte
  CTRL_vehicle = 10,
  CTRL_qvx_device = 11,       // connected unit model, DeviceModes
  CTRL_last_qvx_device = 12,  // last known unit model
  CTRL_vFW = 13,              // firmware version of the unit
  CTRL_test_mode = 14,        // TestMode
  CTRL_roller_teeth = 15,     // pulses per roller turn
  CTRL_roller_prescaler = 16,
  CTRL_RatioMode = 17,      // RPM_MODE
  CTRL_RatioChanged = 18,   // set by the engine, cleared by its reader
  CTRL_pic_cte = 19,        // counter clock over teeth, prescaled; read only
  CTRL_pic_clk = 20,        // counter clock of the unit in Hz
  CTRL_coef_KMH = 21,       // km/h per speed unit shown
  CTRL_fixed_ratio = 22,    // engine rpm per roller rpm
  CTRL_ramp_rpm_mode = 23,  // AUTO_RPM_MODE: which thresholds lead the other two
  CTRL_auto_rpm_ini = 24,
  CTRL_auto_rpm_end = 25,
  CTRL_auto_speed_ini = 26,
  CTRL_auto_speed_end = 27,
  CTRL_auto_rol_ini = 28,
  CTRL_auto_rol_end = 29,
  CTRL_steady_rpm_set = 30,
  CTRL_steady_speed_set = 31,
  CTRL_steady_rol_set = 32,
  CTRL_coasting_rol_end = 33,  // roller rpm where coasting ends; read only
  CTRL_coasting_pct = 34,      // the same as percentage between start and end
  CTRL_disable_cell_coasting = 35,
  CTRL_braked_coasting_val = 36,  // brake while coasting
  CTRL_steady_only_cell = 37,
  CTRL_calc_rpm = 38,            // engine speed computed from roller and ratio
  CTRL_roller_filt = 39,         // filtered roller speed; read only
  CTRL_current_speed_filt = 40,  // the same in the leading unit; read only
  CTRL_echo_cmd_enabled = 41,    // commands are sent again until the unit echoes them
  CTRL_LoadPostCount = 42,       // a write starts the last frames of a recording
  CTRL_brake_not_stall = 43,
  CTRL_rec_pause = 44,  // frames are not stored
  CTRL_enable_ratio = 45,
  CTRL_ratio_only_on_accel = 46,
  CTRL_get_calc_ratio = 47,         // estimated ratio; read only
  CTRL_get_ratio_status = 48,       // 1 while the estimate is steady; read only
  CTRL_allow_CH30_calculated = 49,  // holds nothing
  CTRL_ramp_transition_time = 50,   // seconds until a new ramp rate is reached
  CTRL_ramp_change_rpm = 51,
  CTRL_ramp_change_slope = 52,
  CTRL_ramp_OFF_threshold = 53,
  CTRL_ramp_brake_decay = 54,
  CTRL_ramp_map_enabled = 55,   // 0 one change point, 1 map, 2 boost pressure
  CTRL_disable_ballpoint = 56,  // start value of the system's serial mouse driver; 4 is disabled
  CTRL_Overwrite_RPM = 57,      // ECU engine speed replaces a missing one
  CTRL_road_A = 58,
  CTRL_road_B = 59,
  CTRL_road_C = 60,
  CTRL_road_Inertia = 61,
  CTRL_road_max_accel = 62,
  CTRL_filter_end_active = 63,
  CTRL_enable_mapped_PID = 64,
  CTRL_enable_brake_map = 65,
  CTRL_enable_brake_time = 66,
  CTRL_enable_airspeed_map = 67,
  CTRL_aux_torque_mode = 68,
  CTRL_aux_friction_ch = 69,
  CTRL_HP_CAN_ID = 70,  // first CAN identifier of the power output; 0 is off
  CTRL_ENABLE_R_MEAS = 71,
  CTRL_RMEAS_VOLT_FILT = 72,
  CTRL_RMEAS_FIFO_SIZE = 73,
  CTRL_NewFrame = 74,      // the unit is sending a block frame; read only
  CTRL_enable_Rmeas = 75,  // holds nothing
  CTRL_has_cells = 76,     // what the connected unit can do; read only
  CTRL_has_prescaler = 77,
  CTRL_has_LPC = 78,
  CTRL_has_commands = 79,
  CTRL_has_brakes = 80,      // number of brake outputs
  CTRL_StartELMserver = 81,  // a write starts the OBD adapter simulator, 0 stops it
  CTRL_base_Kp = 82,
  CTRL_base_Brk = 83,  // percentage of the brake map
  CTRL_target_gear = 84,
  CTRL_Thermo_Filter = 85,
  CTRL_Analog_Filter = 86,
  CTRL_STP_homing_type = 87,     // HOMING_TYPE
  CTRL_STP_homing_channel = 88,  // key of the feedback input
  CTRL_STP_do_homing = 89,       // 1 starts a homing run; back to 0 at its end
  CTRL_STP_min_pos = 90,
  CTRL_STP_pot_target = 91,
  CTRL_Odometer = 92,
  CTRL_Simulation_Type = 93,
  CTRL_CAN_THR_ID = 94,  // CAN node of the throttle; 0 is off
  CTRL_CAN_THR_index = 95,
  CTRL_CAN_THR_subindex = 96,
  CTRL_CAN_THR_scale = 97,
  CTRL_RP_min_rate = 98,  // ramp rate by boost pressure
  CTRL_RP_max_rate = 99,
  CTRL_RP_min_pressure = 100,
  CTRL_RP_max_pressure = 101,
  CTRL_RP_turbo_ch = 102,  // key of the pressure channel
  CTRL_RP_increase_rate_only = 103,
  CTRL_TD_ENABLE_ADV_TD = 104,  // adaptive derivative time of the controller
  CTRL_TD_MIN_TD = 105,
  CTRL_TD_MAX_TD = 106,
  CTRL_TD_ATTENUATION = 107,
  CTRL_TD_THRESHOLD = 108,
  CTRL_CELL_FF_ENABLE = 109,  // controller gain by load
  CTRL_CELL_MIN_KP = 110,
  CTRL_CELL_MAX_KP = 111,
  CTRL_CELL_MIN_TQ = 112,
  CTRL_CELL_MAX_TQ = 113,
  CTRL_Add_Losses_Test = 114,
  CTRL_Record_all_rollers = 115,
  CTRL_Pause_Data = 116,       // the link stands still
  CTRL_Max_Test_Length = 117,  // in samples
};

// Run states, in the order of a run: CTRL_waiting.
enum WAIT_STAT_ENUM : int {
  WM_IDLE = 0,
  WM_MONITOR = 1,
  WM_GAUGES = 2,
  WM_RATIO = 3,
  WM_STEADY = 4,
  WM_START = 5,        // a run was asked for
  WM_RED = 6,          // rollers still above the start speed
  WM_GREEN = 7,        // ready: accelerate
  WM_START_PAUSE = 8,  // the test is being prepared, the link waits
  WM_RECORD = 9,
  WM_COASTING = 10,
  WM_END_NOW = 11,  // the recording is over and waits to be closed
};

// What the second torque, CH_AUX_TQ, is: CTRL_aux_torque_mode.
enum AUX_TORQUE_MODE : int {
  AT_NONE = 0,
  AT_ROLLER = 1,
  AT_WHEEL_FORCE = 2,   // on the surface of the roller
  AT_UNCORRECTED = 3,   // at the engine, by the gear ratio
  AT_ENGINE_SPEED = 4,  // at the engine, by its measured speed
};

// Which speed ends a recording: CTRL_stopmode.
enum STOP_MODE_ENUM : int {
  SM_STOP_LOWER = 0,     // coasting down after the end speed
  SM_STOP_HIGHER = 1,    // above the end speed
  SM_STOP_REVERSED = 2,  // below the end speed
};

// Which thresholds lead the other two: CTRL_ramp_rpm_mode.
enum AUTO_RPM_MODE : int {
  RAM_ENGINE = 0,
  RAM_SPEED = 1,
  RAM_ROLLER = 2,
};

// Where the engine speed for the gear ratio comes from: CTRL_RatioMode.
enum RPM_MODE : int {
  RM_USE_CLAMP = 0,
  RM_OBDII_KLN = 1,  // vehicle ECU
  RM_FIXED_RATIO = 2,
  RM_TEST_RATIO = 3,
};

// How the stepper finds its zero: CTRL_STP_homing_type.
enum HOMING_TYPE : int {
  HT_NONE = 0,
  HT_SWITCH = 1,
  HT_POTENTIOMETER = 2,
};

}  // namespace shared
