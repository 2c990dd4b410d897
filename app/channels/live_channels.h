#pragma once

#include <QComboBox>
#include <QString>

namespace app {

void TrackGearRatio();  // on every data frame

// Whether the engine takes the gear ratio from the rollers.
enum class RatioUpdate { ShownAgain = -2, Off = 0, On = 2 };  // ShownAgain: on the buttons only, nothing changes
void SetRatioEnabled(RatioUpdate update);
void ToggleRatioUpdate();
extern int RatioUpdateFlag;  // the same, for the set-up window

// The unit's high resolution reads finer on analogue inputs and thermocouples.
void SetAnalogResolution(bool high);

// Asks the unit for a channel's rate. False when a value does not fit a byte; nothing is sent then.
bool SendChannelFrequency(int key, int second, int value);

// "/4", "/3", "/2", "x1", "x2": what the unit's engine speed is multiplied by.
void FillRpmDividerCombo(QComboBox* combo);
void SetRpmDivider(const QString& text);

}  // namespace app
