#pragma once

#include <cstdint>

class QPaintDevice;
class QWidget;

// The drawing library: it draws gauges and colour charts into windows of its caller and paints those from then on.
// Colours are 0x00BBGGRR. Nothing reports an error: with a wrong or empty slot, or a null pointer, a call does nothing.
namespace gauge {

// Kinds of a slot beyond those of ControlEnum. Status and unknown kinds are drawn as dials.
constexpr int16_t DD_XY_PLOT = 5;  // values 1 to 5 over value 0

constexpr int16_t DD_RESTART = -2;  // in place of a value's index: lays the gauge out anew, which empties a plot

enum DrawingProperty : int16_t {
  DD_KEY = 0,     // to 5: channel of a value; only with one its trace or second needle is drawn
  DD_COLOUR = 6,  // to 11: of a value's trace
  DD_DECIMALS = 12,
  DD_TYPE = 13,
  DD_STYLE = 14,
  DD_MASK = 15,
  DD_OPTION = 16,
  DD_HIGHLIGHT = 17,
  DD_X_MIN = 18,  // these four lay the gauge out and draw at once; the others show with the next value
  DD_X_MAX = 19,
  DD_MIN = 20,
  DD_MAX = 21,
  DD_WARNING_MIN = 22,
  DD_WARNING_MAX = 23,
  DD_PEAK_X = 24,  // of an XY plot; read only
  DD_PEAK_Y = 25,
  DD_LOCK = 26,  // the mouse neither moves nor resizes the window
};

}  // namespace gauge

extern "C" {

// --- Gauges, in slots 0 to 199 ---------------------------------------------------------------------------------------
int16_t DD_Set_HWND(int16_t slot, QWidget* window, int16_t type);  // a filled slot keeps its gauge
int16_t DD_Set_Type(int16_t slot, int16_t type);                   // a new gauge in the same window
int16_t DD_Set_Value(int16_t slot, float value, int16_t index);    // index 0 draws; give it last
int16_t DD_Set_Prop(int16_t slot, int16_t property, float value);
float DD_Get_Prop(int16_t slot, int16_t property);
int16_t DD_Set_Text(int16_t slot, const char* caption, const char* units);  // Windows-1252
// Into 100 and 20 bytes.
int16_t DD_Get_Text(int16_t slot, char* caption, int16_t* captionLength, char* units, int16_t* unitsLength);
int16_t DD_Render(int16_t slot, QPaintDevice* target);  // whole and unscaled, at 0, 0

// The number of monitors; left, top, width and height of all together, times the scale.
int16_t DD_GetVirtualScreenBounds(int32_t bounds[5], float scale);

// --- Colour charts 0 and 1. Hue is in degrees, saturation and lightness run from 0 to 1 ------------------------------
// Higher than 50 pixels: all hues and saturations at this lightness. Else a strip: this colour from black to white.
int16_t DD_DrawColour(QWidget* window, int32_t chart, int32_t width, int32_t height, float hue, float saturation,
                      float lightness);
int32_t DD_GetPixel(int32_t chart, int32_t x, int32_t y);  // -1 outside the chart
int16_t DD_DrawTarget(QWidget* window, int16_t chart, int32_t x, int32_t y);
int16_t DD_ColorChartExit();  // their windows paint themselves again
int32_t DD_HSLtoRGB(float hue, float saturation, float lightness);
int16_t DD_RGBtoHSL(int32_t colour, float* hue, float* saturation, float* lightness);  // a grey leaves the hue alone
}
