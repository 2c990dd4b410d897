#pragma once

#include <QColor>
#include <QIcon>
#include <QWidget>

class QApplication;

namespace platform {

// Colours are stored and passed as 0x00BBGGRR.
QColor Colour(int colour);
int ColourNumber(const QColor& colour);

int BackColour(const QWidget* control);
void BackColour(QWidget* control, int colour);
int ForeColour(const QWidget* control);
void ForeColour(QWidget* control, int colour);

constexpr int windowColour = 0xFFF0F0;  // the background of all windows: red 240, green 240, blue 255

// The common look of all windows: style, palette and font. Once, after the application object is there.
void ApplyLooks(QApplication& application);

// "save" is resources/icons/save.svg, "pictures/logo" is resources/pictures/logo.svg; null when there is none.
QIcon Icon(const QString& name);

}  // namespace platform
