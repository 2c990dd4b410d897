#pragma once

#include "platform/forms/form.h"

namespace app {

// Gives a window and its controls the texts of the language by their tags, its font, and the common colours and icon.
// With keepFontSizes controls that have a font size of their own keep it.
void TranslateForm(platform::Form* window, bool keepFontSizes = false);

// For translators: Ctrl+F9 shows the number before every text.
void ToggleTranslatorMode(platform::Form* window, int key, int shift);

// For the KeyPress step of windows with numeric fields: "," becomes ".", Enter goes to the next control.
void NumericKeyFilter(int& character);

}  // namespace app
