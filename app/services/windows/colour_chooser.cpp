#include "app/services/windows/colour_chooser.h"

#include "app/services/text/numbers.h"
#include "app/services/windows/window_placement.h"
#include "gauge/dialix50/dialix50.h"
#include "platform/forms/controls.h"

namespace app {

using namespace platform;

constexpr int hueChart = 0, lightnessBar = 1;  // in the drawing library
constexpr int chartSide = 256, barHeight = 33, barMiddle = 16;

static int LastChartColour = 0;
static ColourPicker* chartOwner = nullptr;

void InitGaugeLibrary() {
  DD_Set_HWND(0, nullptr, 0);
  ReadVirtualScreenBounds();
}

Layout ColourPicker::PickerControls() {
  const Tip tip{"Hue-Saturation: This control allows to choose a Colour and Saturation"};
  picColorChart = Picture("picColorChart", tip);
  picColorGradient = Picture("picColorGradient");
  picSample = Picture("picSample");
  txtColorHex = Text("txtColorHex", Chars{9}, Tip{"Blue, green, red"}, Validate{[this] { ApplyHexText(); }});
  picColorChart->setFixedSize(chartSide, chartSide);
  picColorGradient->setFixedSize(chartSide, barHeight);
  picSample->setFixedSize(barHeight * 2, txtColorHex->sizeHint().height());
  picColorChart->unit = picColorGradient->unit = Surface::Unit::Pixels;
  picSample->border = true;
  txtColorHex->setText("FFFFFF");
  txtColorHex->setMaxLength(8);
  QObject::connect(txtColorHex, &QLineEdit::textChanged, txtColorHex, [this] { hex_edited = true; });

  const auto inChart = [this](int, int, double x, double y) {
    ApplyPickedColour(PickChartColour(*this, ToInteger(x), ToInteger(y)));
  };
  const auto inBar = [this](int buttons, int, double x, double) {
    if (!(buttons & Qt::LeftButton)) return;
    current_gradient_pos = float(std::clamp<double>(x, 0, chartSide));  // the mouse may leave the bar
    DD_DrawTarget(picColorGradient, lightnessBar, ToInteger(current_gradient_pos), barMiddle);
    ApplyPickedColour(PickGradientColour(*this, -1));
  };
  QObject::connect(picColorChart, &PictureBox::MouseDown, picColorChart, inChart);
  QObject::connect(picColorChart, &PictureBox::MouseMove, picColorChart, [=](int buttons, int, double x, double y) {
    if (buttons & Qt::LeftButton) inChart(buttons, 0, x, y);
  });
  QObject::connect(picColorGradient, &PictureBox::MouseDown, picColorGradient, inBar);
  QObject::connect(picColorGradient, &PictureBox::MouseMove, picColorGradient, inBar);
  return Column{picColorChart, picColorGradient, Row{picSample, txtColorHex, Spring}};
}

void ColourPicker::DrawColourChart() {
  if (std::exchange(chartOwner, this) == this) return;
  DD_DrawColour(picColorChart, hueChart, chartSide, chartSide, 0, 0, 0.5f);
  DD_DrawTarget(picColorChart, hueChart, chartSide / 2, chartSide / 2);
}

void ColourPicker::ReleaseColourChart() {
  if (chartOwner != this) return;
  chartOwner = nullptr;
  DD_ColorChartExit();
}

void ColourPicker::ShowHexColour(int colour) {
  txtColorHex->setText(HexText(colour).rightJustified(6, '0'));
  hex_edited = false;
}

void ColourPicker::ApplyHexText() {
  if (!std::exchange(hex_edited, false)) return;
  const auto typed = uint32_t(ToLong(TextValue("&H" + txtColorHex->text() + '&')));
  const int colour = int(std::min(typed, 0xFFFFFFu));
  ShowPickerColour(*this, colour);
  ApplyPickedColour(colour);
}

int ShowPickerColour(ColourPicker& window, int colour) {
  float hue = 0, saturation = 0, lightness = 0;
  DD_RGBtoHSL(colour, &hue, &saturation, &lightness);
  const int x = std::min<int>(ToInteger(chartSide * hue / 360), chartSide - 1);
  const int atMarkers = PickChartColour(window, x, ToInteger(chartSide * (1 - saturation)));
  BackColour(window.picSample, colour);  // the one that holds until another is picked
  return atMarkers;
}

int PickChartColour(ColourPicker& window, int x, int y) {
  window.DrawColourChart();
  const int pixel = DD_GetPixel(hueChart, x, y);
  DD_DrawTarget(window.picColorChart, hueChart, x, y);
  float hue = 0, saturation = 0, lightness = 0;
  DD_RGBtoHSL(pixel, &hue, &saturation, &lightness);
  DD_DrawColour(window.picColorGradient, lightnessBar, chartSide, barHeight, hue, saturation, 0.5f);
  DD_DrawTarget(window.picColorGradient, lightnessBar, ToInteger(window.current_gradient_pos), barMiddle);
  return PickGradientColour(window, pixel);
}

int PickGradientColour(ColourPicker& window, int colour) {
  if (colour >= 0) LastChartColour = colour;
  float hue = 0, saturation = 0, lightness = 0;
  DD_RGBtoHSL(LastChartColour, &hue, &saturation, &lightness);
  colour = DD_HSLtoRGB(hue, saturation, window.current_gradient_pos / chartSide);
  BackColour(window.picSample, colour);
  return colour;
}

}  // namespace app
