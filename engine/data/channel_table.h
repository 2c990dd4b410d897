#pragma once

#include <QString>

namespace engine {

class DynoTest;

// Gives the empty live test every channel that the bench knows, with its name, unit and scales.
void LoadDefaultChannels(DynoTest& live);

QString ChannelTypeName(int type);  // for the operator; ChannelType

}  // namespace engine
