#include "app/channels/above_channels.h"

#include "app/channels/channels.h"

namespace app {

ChannelsNeed AboveChannels;

}  // namespace app
