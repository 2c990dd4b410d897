#pragma once

namespace shared {

enum VIEW_ITEM : int {
  VI_SIMUL = -2,
  VI_MAIN = 0,
  VI_REPORT = 1,
  VI_BOTTOM = 2,
};

enum VIEW_OPTIONS : int {
  VO_PRINT_MODE = 0,  // GRAPH_MODE, or the key of the channel on the X axis
  VO_DARK = 1,
  VO_FILTER = 2,        // keys of the channels to draw, one character each
  VO_SCALES_QUEUE = 3,  // keys of the channels with a scale, the main one last
  VO_PRINT_PAGE = 4,    // draw this test only; -1 draws all
  VO_MIN_VAL_IS_ZERO = 5,
  VO_5252_RPM = 6,  // power and torque scales that meet at 5252 rpm
  VO_SEL_THICK = 7,
  VO_BACKCOLOR = 8,
  VO_TORQUE_DASH = 9,
  VO_ANTIALIASING = 10,    // draw at this multiple of the final size
  VO_LOGO_WATERMARK = 11,  // no effect
  VO_RPM_START_0 = 12,
  VO_GRID_COLOR = 13,
  VO_GRID_FONT_SIZE = 14,
  VO_LABEL_COLOR = 15,
  VO_LABEL_FONT_SIZE = 16,
  VO_SCALES_BACKGRD = 17,  // -1 is none
  VO_SHOW_LOSSES = 18,
  VO_SHOW_WHEEL_HP = 19,
  VO_SHOW_ENGINE_HP = 20,
  VO_CHART_MODE = 21,  // report layout; 0 is the normal chart
  VO_INVERT_HP_TQ_SIDES = 22,
  VO_HP_TQ_PCT = 23,  // no effect
  VO_SHOW_SUB_GRID = 24,
  VO_GRID_SHADOWS = 25,
  VO_AUTOSCALE = 26,
  VO_MAX_SCALES_SIDE = 27,
  VO_LINE_THICKNESS = 28,
  VO_SHOW_LOSSES_DOTS = 29,
  VO_SHOW_PEAK_VALUES = 30,  // 0 none, 1 selected channel, 2 every channel
  VO_SEL_KEY = 31,           // key of the channel to select
  VO_HIDE_NEGATIVE = 32,
  VO_OFFSET_Y = 33,
  VO_Y_ROOM = 34,  // pixels kept free of the plot height
};

// X axis of a chart; a value above 2 is the key of the channel on it.
enum GRAPH_MODE : int {
  GM_WHATEVER = -1,
  GM_MODE_TIME = 0,
  GM_MODE_SPEED = 1,
  GM_MODE_RPM = 2,
};

// Limits of the chart's scales; from 0 on a channel is meant.
enum SI_ENUM : int {
  SI_TOP = -6,      // split line between main and bottom chart in pixels
  SI_MAXRPM2 = -5,  // rpm axis
  SI_MINRPM2 = -4,
  SI_MAXRPM1 = -3,  // speed axis
  SI_MINRPM1 = -2,
  SI_TIME = -1,  // seconds shown
};

enum GROUP_COLOURS : int {
  GC_GROUP_BY_CHANNEL = 0,
  GC_GROUP_BY_TEST = 1,
};

// How mechanical losses enter the power.
enum ADD_LOSSES_T : int {
  AL_NOT_ADD = 0,
  AL_ADD_LOSSES = 1,
  AL_SUM_METHOD = 2,
};

// Controller maps of 20 points; an X map is followed by its values.
enum MAP_TYPE_ENUM : int {
  MAP_PID_RPM = 0,
  MAP_PID_KP = 1,
  MAP_PID_SP = 2,  // has no points
  MAP_BRK_RPM = 3,
  MAP_BRK_VAL = 4,
  MAP_BRK_TIME = 5,
  MAP_BRK_TVAL = 6,
  MAP_RAMP_TIME_PCT = 7,
  MAP_RAMP_RPM_PCT = 8,
  MAP_RAMP_RPM = 9,
  MAP_RAMP_SLOPE = 10,
  MAP_AIRSPEED_RPM = 11,
  MAP_AIRSPEED_PCT = 12,
};

enum PID_ITEM : int {
  PI_ENABLE = 0,
  PI_KP0 = 1,
  PI_TI0 = 2,
  PI_TD0 = 3,
  PI_KP1 = 4,
  PI_TI1 = 5,
  PI_TD1 = 6,
  PI_ACCEL_REF0 = 7,
  PI_ACCEL_REF1 = 8,
  PI_NUM = 9,
};

}  // namespace shared
