#pragma once

#include <QComboBox>

namespace app {

// Fills the list with the font families that can write a Windows character set, or, for one family, with the writing
// systems that it knows. Without `allFontTypes` only fonts of any size count. Answers 0 when nothing was done.
int EnumerateFonts(QComboBox* list, bool allFontTypes, const QString& faceName, int charset);

}  // namespace app
