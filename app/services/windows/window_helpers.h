#pragma once

#include <QAction>
#include <QComboBox>
#include <QGroupBox>
#include <QToolBar>
#include <cstdint>

#include "app/services/failures.h"
#include "app/services/windows/news.h"
#include "platform/forms/form.h"

// Small things that windows do alike. Colours are 0x00BBGGRR.
namespace app {

void LockControl(QWidget* control, bool lock);  // a text box stays readable and turns light blue
void SelectComboPrefix(QComboBox* list, const QString& text, int length);  // the first entry that begins like the text
void FillComboFromList(QComboBox* list, QString items);                    // "one|two|three"

// Opens the one window of a class. What goes wrong on the way is no message: the window then stays away.
void ShowForm(platform::Form* window, bool modal);  // in front of the others
template <class F>
void ShowFormSafe(bool modal = false) {
  Quietly([modal] { ShowForm(platform::Get<F>(), modal); });
}
void UnloadSafe(platform::Form* window);  // what goes wrong is shown

// The same for the open window of a class or an interface. False when there was none.
template <class Window>
bool CloseWindow() {
  platform::Form* window = OpenForm<Window>();
  UnloadSafe(window);
  return window;
}

// When the program ends: a failure is logged, and holds nothing up.
template <class Window>
void CloseQuietly() {
  if (platform::Form* window = OpenForm<Window>()) Quietly([window] { window->close(); });
}

// From the edge colour at the top to the centre colour and back. Pixels; what is painted stays.
void PaintGradient(platform::Surface& target, int top, int width, int height, int edgeColour, int centreColour);
int16_t ColourBrightness(int colour);  // 0 to 255
int DarkenColour(int colour);          // half as bright

// An empty image adds a separator. The button is known by its key, or else by the name of its image.
QAction* AddToolbarButton(QToolBar* bar, const QString& image, const QString& tip, const QString& key = {});
void UpdateManualScaleButton();  // the main toolbar's buttons show how the chart is set
void UpdateAverageHPButton();

// To the control that has the focus. Plain characters, {TAB}, {ENTER}, {F5} and the like; + ^ % before a key hold
// Shift, Ctrl and Alt. With `wait` they are handled before it returns.
void SendKeystrokes(const QString& keys, bool wait);
void SendTabKey();

}  // namespace app
