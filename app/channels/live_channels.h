#pragma once

#include <QComboBox>
#include <QString>

namespace app {

// The unit's high resolution reads finer on analogue inputs and thermocouples.
void SetAnalogResolution(bool high);

// Asks the unit for a channel's rate. False when a value does not fit a byte; nothing is sent then.
bool SendChannelFrequency(int key, int second, int value);

// "/4", "/3", "/2", "x1", "x2": what the unit's engine speed is multiplied by.
void FillRpmDividerCombo(QComboBox* combo);
void SetRpmDivider(const QString& text);

}  // namespace app
