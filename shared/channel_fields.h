#pragma once

namespace shared {

// The attributes of a channel.
enum CH_ENUM : int {
  ch_visible = 0,
  ch_changed = 1,    // to be saved with the changed channels
  ch_available = 2,  // CH_AVAIL
  ch_hide = 3,
  ch_record = 4,
  ch_key = 5,
  ch_debug = 6,  // read only
  ch_name = 7,
  ch_unit = 8,
  ch_min = 9,
  ch_max = 10,
  ch_max_wheel_ = 11,   // holds nothing
  ch_max_engine_ = 12,  // holds nothing
  ch_losses_ = 13,      // holds nothing
  ch_alarm_min = 14,
  ch_alarm_max = 15,
  ch_raw_scale = 16,
  ch_raw_offset = 17,
  ch_user_scale = 18,
  ch_user_offset = 19,
  ch_user_type = 20,
  ch_maxv = 21,   // values above it are cut to it; 0 is no limit
  ch_uppb = 22,   // fixed top of the chart scale; 0 is automatic
  ch_lowb = 23,   // fixed bottom of the chart scale
  ch_minzv = 24,  // smallest span of the chart scale
  ch_maxAT = 25,  // sample position of the maximum
  ch_graph_scale = 26,
  ch_graph_offset = 27,
  ch_x1 = 28,
  ch_x2 = 29,
  ch_y1 = 30,
  ch_y2 = 31,
  ch_filter = 32,
  ch_decs = 33,
  ch_add_calc = 34,    // add this calculated channel to every new test
  ch_graph_side = 35,  // 0 left, 1 right
  ch_formula = 36,
  ch_reserved = 37,
  ch_interpolate = 38,
  ch_recalculate_after_test = 39,
  ch_freq = 40,
  ch_linethickness = 41,
  ch_chtype = 42,  // ChannelType
  ch_preset = 43,  // holds nothing
  ch_size = 44,    // number of samples
  ch_pos = 45,     // current sample position
  ch_group = 46,   // 1 to 9: shares its scale with the channels of that group

  // What the key and the type say; read only.
  ch_IsInternal = 47,
  ch_IsCalculated = 48,
  ch_IsPower = 49,
  ch_IsTorque = 50,
  ch_IsAnyTorque = 51,  // the second torque too
  ch_IsRoller = 52,
  ch_IsEngine = 53,

  ch_timeoffset = 54,
  ch_signed = 55,  // raw values are signed
  ch_color = 56,
  ch_ref_line = 57,
  ch_draw_dot = 58,  // value at which the chart draws the live marker
};

}  // namespace shared
