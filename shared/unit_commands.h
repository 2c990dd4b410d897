#pragma once

namespace shared {

// Keys of the commands and parameters that go to and from the unit.
enum CMD_CONF : int {
  // Keys of the remote console.
  CMD_CONS_BUTTONS = 128,
  CMD_CONS_RAMP = 129,
  CMD_CONS_BRAKE1 = 130,
  CMD_CONS_MODE = 141,
  CMD_CONS_RPM = 146,
  CMD_CONS_RELAY = 147,
  CMD_CONS_THR1 = 148,

  // Parameters and outputs of the unit.
  CMD_MIN_KEY = 160,
  CMD_BRAKE3 = 160,
  CMD_BRAKE4 = 161,
  CMD_LC3_ZERO = 162,  // load cells 3 and 4
  CMD_LC3_SCALE = 163,
  CMD_LC4_ZERO = 164,
  CMD_LC4_SCALE = 165,
  CMD_AWD_KP_LR = 166,  // left to right synchronisation of a four-hub bench
  CMD_AWD_TI_LR = 167,
  CMD_PGA = 175,
  CMD_RPM_INCREMENT = 176,
  CMD_TC1 = 177,  // thermocouple compensation
  CMD_TC2 = 178,
  CMD_PID_TARGET2 = 180,
  CMD_OVERLAPPED_BRK = 184,
  CMD_STP1_MAX_POS = 185,  // stepper motors
  CMD_STP2_MAX_POS = 186,
  CMD_STP_FREQ = 187,
  CMD_QVX_OPTIONS2 = 188,
  CMD_RAMP_OFF_THRES = 190,
  CMD_VARIABLE_PID = 191,
  CMD_CONFIG_ID = 192,
  CMD_RAMP_RATE = 193,
  CMD_BRAKE1 = 194,
  CMD_THR1_OPR = 195,  // opening rate of the throttle
  CMD_TD = 196,        // derivative time of the brake controller
  CMD_PRESCALER = 197,
  CMD_RATIO = 198,  // engine rpm per roller rpm
  CMD_MIN_RPM = 199,
  CMD_MAX_RPM = 200,
  CMD_TI = 201,        // integral time of the brake controller
  CMD_THR1_CLR = 202,  // closing rate of the throttle
  CMD_MODE = 205,      // control mode: 0 free, 1 steady, 2 ramp, 4 brake
  CMD_TEETH = 206,     // rollers 1 and 3
  CMD_BRAKE_OFFSET = 207,
  CMD_KP = 208,          // gain of the brake controller
  CMD_RDS_KP = 209,      // road simulation
  CMD_PID_TARGET = 210,  // target engine speed
  CMD_RELAYS = 211,      // one bit for each relay
  CMD_THR1 = 212,
  CMD_THR1_MIN = 213,
  CMD_THR1_MAX = 214,
  CMD_THR2 = 215,
  CMD_THR2_MIN = 216,
  CMD_THR2_MAX = 217,
  CMD_LC_ZERO = 218,  // load cell 1
  CMD_LC_SCALE = 219,
  CMD_CONSOLE = 220,
  CMD_RDS_TI = 223,
  CMD_APPROX = 224,
  CMD_AIR_SPEED_MIN = 225,
  CMD_AIR_SPEED_MAX = 226,
  CMD_DERIVATE_TIME = 227,  // filter of the acceleration
  CMD_RDS_TD = 228,
  CMD_BRAKE2 = 229,
  CMD_RATIO_ROL1_ROL2 = 230,  // roller 1 to roller 2
  CMD_AWD_TD = 231,           // synchronisation of the axles
  CMD_RAMP_THRESHOLD = 232,
  CMD_AWD_TI = 233,
  CMD_ABS_MAX_ROLLER = 234,
  CMD_AIR_SPEED_TEST = 235,  // fan output
  CMD_ABS_MIN_ROLLER = 236,
  CMD_DRIVE_MODE = 237,  // driven axles, WD_MODES
  CMD_TEETH2 = 238,      // rollers 2 and 4
  CMD_BRAKE_PANIC = 239,
  CMD_AWD_KP = 240,
  CMD_AWD_ROL_THRES = 241,
  CMD_PID_RATE = 242,
  CMD_AWD_FILT = 243,
  CMD_RPM_FILTER = 244,    // silent time of the engine speed
  CMD_BRAKE_TORQUE = 245,  // nominal torque of the brake
  CMD_TQ_KP = 246,         // torque controller
  CMD_TQ_TI = 247,
  CMD_TQ_DEMAND = 248,
  CMD_LC_FILTER = 249,
  CMD_LC2_ZERO = 250,
  CMD_LC2_SCALE = 251,
  CMD_QVX_OPTIONS = 252,
  CMD_CONFIG_CRC = 253,
  CMD_MAX_KEY = 253,
};

// Of load cells 1 to 4.
inline constexpr int loadCellZeros[] = {CMD_LC_ZERO, CMD_LC2_ZERO, CMD_LC3_ZERO, CMD_LC4_ZERO};
inline constexpr int loadCellScales[] = {CMD_LC_SCALE, CMD_LC2_SCALE, CMD_LC3_SCALE, CMD_LC4_SCALE};

}  // namespace shared
