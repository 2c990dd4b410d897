#pragma once

#include <QPointer>
#include <QTabBar>
#include <functional>

namespace app {

// What the channels need of the areas above them, which set it when they load.
struct ChannelsNeed {
  QPointer<QTabBar> optGroups;                      // the main window's tabs; each holds the number of its group
  std::function<void()> optGroups_Click = [] {};    // the chart follows the chosen tab
  std::function<void()> BindObdiiChannels = [] {};  // ECU queries become live channels
  std::function<void(float)> UpdateCurrentGear = [](float /*gearRatio*/) {};
  std::function<void(int, bool)> ApplyAwdLinkCorrection = [](int /*test*/, bool /*linkActive*/) {};
  bool DistanceProfileFlag = false;  // the loaded drive profile goes by distance
  bool DynoTypeChanged = false;      // in the configuration window, and not applied yet
};
extern ChannelsNeed AboveChannels;

// A window that shows channels in their colours.
class ShowsChannelColours {
 public:
  virtual ~ShowsChannelColours() = default;
  virtual void UpdateColors() = 0;  // they have changed
};

// Connects what the services and the configuration need of the channels. Once, before the main window loads.
void ConnectChannels();

}  // namespace app
