#pragma once

#include <QStringList>
#include <QWidget>

#include "app/services/services.h"

namespace app {

int ChannelCount();  // live channels

// What the operator changed on the live channels, from the settings into the engine; with it their groups, colours and
// CAN definitions. The default names must be in place.
void LoadChannelSettings();
void SaveChangedChannels(QWidget* window);  // `window` shows the hourglass meanwhile
void SaveChannelRecord(int channel);
// Forgets the operator's changes of the channels, colours too. The caller then loads the language, which names them.
void ResetChannelSettings();

void ConvertChannelLimits(const UnitChange& units);  // chart bounds, reference lines and warnings

// Ready-made scales of common sensors: one line each, "id|name|scale|offset|maximum|minimum|unit|decimals" and then the
// points of a calibration table, "volt|value|...".
extern QStringList UserScalePresets;
void LoadUserScalePresets();
void ApplyUserScalePreset(int channel, const QString& id);  // an unknown id changes nothing

// Texts of names and units are stored between these.
constexpr char channelTextSeparators[] = "|;";

}  // namespace app
