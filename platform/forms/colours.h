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

// Colours that mean something; a word always goes with them. The strong ones are for text, and for a background under
// white text; the pale ones for a background under ordinary text.
namespace colours {
constexpr int selected = 0xB3662A, paleSelected = 0xFAE6D6;  // blue
constexpr int ready = 0x3A7A1B, paleReady = 0xDAF2D4;        // green
constexpr int waiting = 0x005B8F, paleWaiting = 0xB8EBFF;    // amber
constexpr int warning = 0x2626C0, paleWarning = 0xDADAFF;    // red: also while recording
constexpr int offline = 0x7F6662, paleOffline = 0xEAE4E3;    // grey
constexpr int text = 0x38221E, white = 0xFFFFFF;
}  // namespace colours

// The common look of all windows: style, palette and font. Once, after the application object is there.
void ApplyLooks(QApplication& application);

// "save" is resources/icons/save.svg, "pictures/logo" is resources/pictures/logo.svg; null when there is none.
QIcon Icon(const QString& name);

}  // namespace platform
