#pragma once

namespace shared {

// Names a channel everywhere: in the unit's frames, tests, files, formulas and on gauges.
enum CH_TYPE : int {
  // Throttle box: never channels of a test.
  CH_HID_THR = 1,
  CH_HID_RPM = 2,
  CH_HID_AIR = 3,
  CH_HID_BRAKE = 4,
  CH_HID_MODE = 5,

  // Interval counters of the four rollers, low and high word: never channels of a test.
  CH_INT1_LO = 24,
  CH_INT1_HI = 25,
  CH_INT2_LO = 26,
  CH_INT2_HI = 27,
  CH_INT3_LO = 28,
  CH_INT3_HI = 29,
  CH_INT4_LO = 30,
  CH_INT4_HI = 31,

  // Power and torque of each roller set: 1 front, 2 rear, 3 second front, 4 second rear.
  CH_CALC_HP1 = 32,
  CH_CALC_TQ1 = 33,
  CH_CALC_HP2 = 34,
  CH_CALC_TQ2 = 35,
  CH_CALC_HP3 = 36,
  CH_CALC_TQ3 = 37,
  CH_CALC_HP4 = 38,
  CH_CALC_TQ4 = 39,

  // Roller accelerations and speeds.
  CH_ACCEL1 = 40,
  CH_ACCEL2 = 41,
  CH_ACCEL3 = 42,
  CH_ACCEL4 = 43,
  CH_ROLLER1 = 44,
  CH_ROLLER2 = 45,
  CH_ROLLER3 = 46,
  CH_ROLLER4 = 47,
  CH_ROLLER_M = 48,    // main roller speed, the average of the enabled rollers
  CH_ENGINE = 49,      // engine speed
  CH_POWER = 50,       // wheel power
  CH_TORQUE = 51,      // engine torque
  CH_ENGINE_HP = 52,   // engine power
  CH_CALC_RPM = 53,    // engine speed computed from roller and ratio
  CH_ROLLER_DIF = 54,  // front to rear roller difference
  CH_SERVO_OUT = 55,   // throttle actuator
  CH_AIR_SPEED_OUT = 56,
  CH_IGN_ANGLE = 57,
  CH_LOSSES_HP = 58,    // friction power
  CH_INTERP0_DT = 58,   // older units: interval counter, low word
  CH_AUX_TQ = 59,       // second torque: AUX_TORQUE_MODE
  CH_INTERP0_PUL = 59,  // older units: interval counter, high word
  CH_PID_REF = 60,      // target of the brake controller
  CH_BRAKE1 = 61,
  CH_TQ_TARGET = 62,
  CH_BRAKE2 = 63,
  CH_STEPPER_FB = 63,  // stepper position, in place of brake 2
  CH_RATIO = 64,       // engine rpm per roller rpm

  // Thermocouples 1 to 8.
  CH_TERMO1 = 65,
  CH_OLD_INT_DT = 71,   // oldest framing: stands for key 58
  CH_OLD_INT_PUL = 72,  // oldest framing: stands for key 59
  CH_TERMO8 = 72,
  CH_LCELL1 = 73,
  CH_LAMBDA1 = 74,
  CH_ANA1 = 74,
  CH_LAMBDA2 = 75,
  CH_ANA2 = 75,
  CH_ANA3 = 76,
  CH_ANA4 = 77,
  CH_ANA5 = 78,
  CH_ANA6 = 79,
  CH_ANA7 = 80,
  CH_ANA8 = 81,
  CH_COUNT1 = 82,
  CH_COUNT2 = 83,
  CH_LCELL2 = 84,
  CH_LCELL3 = 85,
  CH_LCELL4 = 86,
  CH_BRAKE3 = 87,
  CH_BRAKE4 = 88,
  CH_SPARE1 = 89,         // torque sensor: torque
  CH_SPARE2 = 90,         // torque sensor: speed
  CH_SPARE3 = 91,         // torque sensor: power
  CH_DEBUG_CHANNEL = 92,  // acceleration seen by the brake controller
  CH_SPARE5 = 93,         // synchronisation of the axles
  CH_STATUS_RELAYS = 94,
  CH_SAMPLE_COUNT = 95,

  // CAN channels reported by the unit; the first sixteen belong to power supplies.
  CH_CAN_BASE = 96,
  CH_CAN_VRX1 = 96,  // supply currents
  CH_CAN_VRX2 = 97,
  CH_CAN_VRX3 = 98,
  CH_CAN_VRX4 = 99,
  CH_CAN_VRX5 = 100,
  CH_CAN_VRX6 = 101,
  CH_CAN_VRX7 = 102,
  CH_CAN_VRX8 = 103,
  CH_VRX1_VOLT = 104,  // supply voltages
  CH_VRX2_VOLT = 105,
  CH_VRX3_VOLT = 106,
  CH_VRX4_VOLT = 107,
  CH_VRX1_TEMP = 108,  // supply temperatures
  CH_VRX2_TEMP = 109,
  CH_VRX3_TEMP = 110,
  CH_VRX4_TEMP = 111,
  CH_CAN_LAST = 127,

  // Calculated by the user's formulas, up to 143.
  CH_CALC_BASE = 128,
  CH_CALC_LAMBDA_CORR = 137,
  CH_CALC_SLIP = 138,
  CH_CALC_TRAVEL = 139,  // distance

  // ECU channels, from one source at a time. From here up to CH_MAX_PEEK keys can be bound to value slots.
  CH_OBD_BASE = 144,
  CH_OBD_DTC = 144,  // number of trouble codes
  CH_OBD_ENGINE = 145,
  CH_OBD_ENGINE_TEMP = 146,
  CH_OBD_THROTTLE = 147,
  CH_OBD_INTAKE_AIR_PRES = 148,
  CH_OBD_INTAKE_AIR_TEMP = 149,
  CH_OBD_BATTERY = 150,
  CH_OBD_GEAR = 151,
  CH_OBD_SPEED_KMH = 152,
  CH_OBD_SEC_THROTTLE = 153,
  CH_OBD_CALC_LOAD = 154,
  CH_OBD_MAF = 155,
  CH_OBD_ADV_TIME_1 = 156,
  CH_OBD_ADV_TIME_2 = 157,
  CH_OBD_ADV_TIME_3 = 158,
  CH_OBD_ADV_TIME_4 = 159,
  CH_OBD_DRIVING_MODE = 160,
  CH_OBD_OTHER = 161,  // barometric pressure
  CH_OBD_O2_SENSOR_1 = 162,
  CH_OBD_O2_SENSOR_2 = 163,
  CH_OBD_O2_SENSOR_3 = 164,
  CH_OBD_O2_SENSOR_4 = 165,
  CH_OBD_LAST = 191,

  // Power supply on its own link.
  CH_VRX_0_TARGET = 192,
  CH_VRX_1_CURRENT = 193,
  CH_VRX_2_VBUS = 194,
  CH_VRX_3_PWM = 195,
  CH_VRX_4_TEMP = 196,

  // Second weather station.
  CH_WS2_BASE = 197,
  CH_WS2_TEMP = 197,
  CH_WS2_HUM = 198,
  CH_WS2_PRESS = 199,
  CH_WS2_END = 199,

  // Exhaust gas analyser.
  CH_EGA_0_CO = 200,
  CH_EGA_1_CO2 = 201,
  CH_EGA_2_HC = 202,  // holds O2, whatever its name says
  CH_EGA_3_O2 = 203,  // holds HC, whatever its name says
  CH_EGA_4_LAMBDA = 204,
  CH_EGA_5_NO = 205,
  CH_EGA_6_SPARE = 206,
  CH_EGA_7_SPARE = 207,

  // Infrared temperature sensors.
  CH_IR_0 = 208,
  CH_IR_1 = 209,
  CH_IR_2 = 210,
  CH_IR_3 = 211,

  // Weather station.
  CH_WS_BASE = 212,
  CH_WS_TEMP = 212,
  CH_WS_HUM = 213,
  CH_WS_PRESS = 214,
  CH_WS_END = 214,
  CH_WS_SPARE = 215,

  // External analogue inputs 1 to 24.
  CH_EXT_ANA_BASE = 216,
  CH_EXT_ANA_LAST = 223,  // the inputs go on to 239; those above 223 count only when marked new

  // Computed by the engine or the program.
  CH_MAX_PEEK = 240,
  CH_VRX1_R = 240,  // measured resistance at each supply
  CH_VRX2_R = 241,
  CH_VRX3_R = 242,
  CH_VRX4_R = 243,
  CH_ODOMETER_M = 244,
  CH_WHP_DIF = 245,  // differences of two tests
  CH_EHP_DIF = 246,
  CH_TQ_DIF = 247,
  CH_KP_FB = 248,         // controller gain in use
  CH_AUX_EIHP = 249,      // power that accelerates the engine itself; nothing fills it
  CH_FRONT_LR_DIF = 250,  // left to right roller differences
  CH_REAR_LR_DIF = 251,
  CH_GPS_LON = 252,
  CH_GPS_LAT = 253,
  CH_RD_COEF_A = 254,  // current road load
  CH_CURRENT_GEAR = 255,
};

// How a channel came to be available.
enum CH_AVAIL : int {
  AVAIL_NONE = 0,
  AVAIL_SW = 1,  // only because a stored test carries it
  AVAIL_HW = 2,  // the bench delivers it
};

// Outside sources, and what tells the engine's speed, send a value now and then: it lives longer, and curves join them.
constexpr bool ComesNowAndThen(int key) {
  return key == CH_ENGINE || (key >= CH_OBD_BASE && key <= CH_EXT_ANA_LAST);
}

// The powers and torques that the engine works out, which are shown in the operator's units. So are the differences of
// two tests; the second torque, CH_AUX_TQ, has units of its own.
constexpr bool IsPowerKey(int key) {
  return (key >= CH_CALC_HP1 && key <= CH_CALC_HP4 && key % 2 == 0) || key == CH_POWER || key == CH_ENGINE_HP ||
         key == CH_LOSSES_HP;
}
constexpr bool IsTorqueKey(int key) {
  return (key >= CH_CALC_TQ1 && key <= CH_CALC_TQ4 && key % 2 == 1) || key == CH_TORQUE;
}

// What kind of source a channel has.
enum ChannelType : int {
  CT_DCH = 0,   // digital
  CT_DCC = 1,   // digital, calculated
  CT_DIC = 2,   // internal
  CT_CHP = 3,   // power
  CT_CTQ = 4,   // torque
  CT_A5V = 5,   // analogue, 0 to 5 V
  CT_ATC = 6,   // thermocouple
  CT_CAN = 7,   // CAN channel of the unit
  CT_UCC = 8,   // calculated by a formula of the user
  CT_OBD = 9,   // vehicle ECU
  CT_VRX = 10,  // power supply
  CT_EGA = 11,  // exhaust gas analyser
  CT_IR = 12,   // infrared sensor
  CT_WS = 13,   // weather station
  CT_EXT = 14,  // external analogue input
};

enum GROUPS : int {
  GROUP_NONE = 0,
  GROUP_HP = 1,
  GROUP_RPM = 2,
};

}  // namespace shared
