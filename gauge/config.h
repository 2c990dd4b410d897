#pragma once

#include <QString>
#include <cstdint>

namespace gauge {

enum ControlEnum : int {
  E_GAUGE = 0,  // needle dial
  E_NUMBER = 1,
  E_TERMO = 2,  // thermometer bar
  E_SCROLLER = 3,
  E_STATUS = 4,
  E_VOLTMETER = 5,  // looks like E_STATUS
};

enum GAUGE_STYLE_ENUM : int {
  GS_CYAN = 0,
  GS_GREEN = 1,
  GS_BLUE = 2,
  GS_BLACK = 3,
  GS_RED = 4,
  GS_BLUE_SHORT = 5,
  GS_GREEN_SHORT = 6,
  GS_USER = 7,  // keeps the colours that it finds
};

enum ID_COLOR_ENUM : int {
  IDC_BRIGHT_COL = 0,   // light edge of bevels and rings
  IDC_SHADOW = 1,       // dark edge of bevels and rings
  IDC_BG_CONTROL = 2,   // lower end of the background
  IDC_BG_CONTROL2 = 3,  // upper end of the background
  IDC_BG_NUMBER = 4,
  IDC_TEXT = 5,  // captions, units, scales
  IDC_NUMBER = 6,
  IDC_NEEDLE = 7,     // needle, arc, bar
  IDC_HIGHLIGHT = 8,  // selection frame, peaks
};

// Bits of Subtype.
enum GMASK_ENUM : int {
  GMASK_ARC = 1,
  GMASK_SPHERE = 2,
  GMASK_SHORT_NEEDLE = 4,
  GMASK_LITTLE_LINES = 8,
};

enum CursorEnum : int {
  E_CURSOR_LEFT = 37,
  E_CURSOR_UP = 38,
  E_CURSOR_RIGHT = 39,
  E_CURSOR_DOWN = 40,
};

enum WARNING_ENUM : int {
  W_NONE = 0,
  W_HIGH = 1,
  W_LOW = 2,
};

// What a gauge shows and how. Limits and peak are raw values; the scale is in display units.
struct ConfigT {
  int m_type = E_GAUGE;
  double m_decay_timeout_time = 0;  // moment at which the held peak starts to decay; 0: no peak is held
  float m_maxPeakWaitTime = 30;     // seconds
  float m_maxPeakDecayPct = 1;      // per value, 1 to 100
  float m_max = 1000;
  float m_min = 0;
  float m_current_max = 1000;  // top of the scroller's axis; may grow
  float m_warningMax = 0;      // 0: off
  float m_warningMin = 0;      // 0: off
  float m_warningTime = 0.1f;  // seconds above m_warningMax before it warns
  float m_maxPeak = 0;
  float m_controlScale = 1;  // display value = raw value * scale + offset
  float m_controlOffset = 0;
  int m_decs = 1;
  int m_style = GS_CYAN;
  int m_charset = 0;
  int m_slowDivider = 0;  // 0 to 50: numbers follow every n / 2 values
  // The host's background. Nothing is filled with it: the host's window itself can be seen around a dial.
  int m_bitmap = 0;  // 1: the default one
  uint32_t m_backcolor = 0;
  int fixed_height = 0;  // kept while the mouse resizes; 0: free. Number and status gauges set it
  QString m_units;
  QString m_caption;
  QString m_fontname;  // empty: Arial
};

}  // namespace gauge
