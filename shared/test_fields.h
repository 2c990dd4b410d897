#pragma once

namespace shared {

constexpr int samplesBeforeStart = 50;  // that every stored test begins with

// A frame of the unit gives one sample of each channel.
constexpr int samplesPerSecond = 50;
constexpr float sampleTime = 1.0f / samplesPerSecond;

// Samples per second of a test or a channel; one that tells none has the usual ones.
constexpr int KnownFrequency(int told) {
  return told > 0 ? told : samplesPerSecond;
}

// Test numbers that are no stored test.
enum TEST_ENUM : int {
  TEST_SIMULATION = -2,
  TEST_GRD = -1,  // the live test
};

enum TestMode : int {
  TM_INERTIAL = 0,
  TM_STEADY = 1,
  TM_RAMP = 2,
  TM_ROAD_SIMUL = 3,
  TM_BRAKE = 4,
  TM_SEQUENCER = 5,
  TM_STEP_TEST = 6,
  TM_TORQUE = 7,
  TM_STEPPER = 8,
  TM_UNKNOWN = 9,
  TM_END  // a new kind takes this place
};

// The properties of a test.
enum TD_ENUM : int {
  TD_Test_Name = 0,
  TD_Full_Path = 1,
  TD_Track = 2,
  TD_MAC = 3,  // address of the unit that recorded it
  TD_Ratio = 4,
  TD_Ratio_Mode = 5,  // holds nothing
  TD_Diameter1 = 6,   // main roller too
  TD_Diameter2 = 7,
  TD_Diameter3 = 8,
  TD_Diameter4 = 9,
  TD_Inertia1 = 10,  // main roller too
  TD_Inertia2 = 11,
  TD_Inertia3 = 12,
  TD_Inertia4 = 13,
  TD_Weight = 14,
  TD_WSCorrFactor = 15,  // atmospheric correction
  TD_AirDensity = 16,
  TD_Version = 17,      // of the test file
  TD_TransCorr = 18,    // transmission correction in percent
  TD_AWDLinkCorr = 19,  // in percent
  TD_UpdateLossesByComp = 20,
  TD_TimeOffset = 21,
  TD_AverageRPM = 22,  // averages over the chosen range; read only
  TD_AverageWHP = 23,
  TD_AverageEHP = 24,
  TD_AverageTQ = 25,
  TD_AvTimeHP = 26,
  TD_AvTimeTQ = 27,
  TD_Channels = 28,
  TD_Teeth = 29,
  TD_PreCount = 30,   // samples before the run starts
  TD_PostCount = 31,  // samples after its end
  TD_PosRecord = 32,  // next sample to be written
  TD_RollerFilter = 33,
  TD_HFfilter = 34,
  TD_LPfilter = 35,
  TD_EnhancedFilter = 36,
  TD_ClutchFilter = 37,
  TD_Visible = 38,
  TD_Freq0 = 39,       // samples per second
  TD_QVx_device = 40,  // DeviceModes
  TD_Test_Mode = 41,   // TestMode
  TD_backup_done = 42,
  TD_AWD_mode = 43,  // AWD_MODE
  TD_transmission = 44,
  TD_record_accel = 45,
  TD_dyno_type = 46,  // DYNO_TYPES
  TD_rollers = 47,
  TD_rollers_array = 48,  // enabled rollers, four bits each
  TD_Recalculable = 49,
  TD_Edited = 50,      // any write sets it
  TD_chk_errors = 51,  // damaged frames while it was recorded
  TD_HP_recorded = 52,
  TD_histo_ch = 53,      // key of the channel in the histogram
  TD_pos_negative = 54,  // where the coast-down starts
  TD_pos_coasting = 55,
  TD_Enable_EngInertia = 56,
  TD_EngineInertia = 57,
  TD_has_corr_channels = 58,
  TD_GPS_valid_data = 59,
  TD_RecalculateCoast = 60,
  TD_UsePolynomCoast = 61,
  TD_UsePolynomHP = 62,
  TD_Losses_A = 63,  // coefficients of the fitted losses
  TD_Losses_B = 64,
  TD_Static_Loss_Enabled = 65,
  TD_disable_cell_coast = 66,
  TD_braked_coasting_val = 67,
  TD_Slip_Comp = 68,  // 1 or more
  TD_pos_view = 69,
  TD_delay_comp = 70,      // filter delay in samples; read only
  TD_power_pos = 71,       // last position where power and torque maxima count; read only
  TD_Slip_min_power = 72,  // slip factor between two powers
  TD_Slip_max_power = 73,
  TD_Slip_min_value = 74,
  TD_Slip_max_value = 75,
  TD_WheelDiameter = 76,
  TD_add_losses_test = 77,
  TD_Copy_Pretime = 78,  // a write copies 50 samples into the live test
  TD_End_Reached = 79,   // the samples are full
  TD_debug_info = 80,
  TD_Adds_Cell = 81,          // the load cells count
  TD_Steady_Only_Cell = 82,   // at a held speed nothing else does
  TD_Compensation_Unit = 83,  // W, one unit of power in its compensation table
  TD_Algorithm = 84,          // as the engine's AlgorithmCompatib
  TD_Glitch_Filter = 85,
  TD_Recorded = 86,  // when, whatever date the operator gives it
};

// How much a power calculation does.
enum HPCalcOptions : int {
  PROC_INIT = -1,  // start anew
  HPC_NONE = 0,
  HPC_ALL = 1,
  HPC_CHECK = 4,  // leave the channels' formulas out
};

}  // namespace shared
