#pragma once

#include <QLineEdit>

#include "platform/forms/layout.h"

// Choosing a colour. Colours are 0x00BBGGRR.
namespace app {

// Opens the chooser, which has no Cancel: every pick goes at once into the text colour of a label, the current cells of
// a grid, or the background of any other control.
void PickControlColour(QWidget* control);
int PickColour(int colour);  // the same without a control

// What a window needs to have colours picked in it: a chart of hues and saturations, a bar of lightness, a sample and
// the colour as text. One window at a time has the charts.
class ColourPicker {
 public:
  platform::PictureBox *picColorChart = nullptr, *picColorGradient = nullptr, *picSample = nullptr;
  QLineEdit* txtColorHex = nullptr;
  float current_gradient_pos = 127.5f;  // of the marker in the bar

  void DrawColourChart();  // unless it is there
  void ReleaseColourChart();

 protected:
  ~ColourPicker() { ReleaseColourChart(); }

  platform::Layout PickerControls();  // makes them
  virtual void ApplyPickedColour(int colour) = 0;
  void ShowHexColour(int colour);
  void ApplyHexText();  // when it was edited since

 private:
  bool hex_edited = false;
};

// Each answers the colour with the lightness at the bar's marker, and shows it in the sample.
int PickChartColour(ColourPicker& window, int x, int y);
int PickGradientColour(ColourPicker& window, int colour);  // -1: the last one of the chart
int ShowPickerColour(ColourPicker& window, int colour);    // puts the chart's marker at its hue and saturation

void InitGaugeLibrary();  // once, when the program starts

}  // namespace app
