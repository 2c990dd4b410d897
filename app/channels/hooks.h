#pragma once

#include "app/services/services.h"

namespace app {

// What the channels need of the areas above them.
namespace hooks {
inline Hook<void()> optGroups_Click{"optGroups_Click"};  // the chart follows the main window's chosen tab

inline Hook<void()> BindObdiiChannels{"BindObdiiChannels"};  // ECU queries become live channels
inline Hook<void()> RegisterExternalChannels{"RegisterExternalChannels"};

inline Hook<void(float gearRatio)> UpdateCurrentGear{"UpdateCurrentGear"};

inline Hook<void(int test, bool linkActive)> ApplyAwdLinkCorrection{"ApplyAwdLinkCorrection"};
}  // namespace hooks

inline bool DistanceProfile = false;  // the loaded drive profile goes by distance
inline bool DynoTypeChanged = false;  // in the configuration window, and not applied yet

// A window that shows channels in their colours.
class ShowsChannelColours {
 public:
  virtual ~ShowsChannelColours() = default;
  virtual void UpdateColors() = 0;  // they have changed
};

// A window with the button cmdUpdateRatio, which is red while the gear ratio is being measured.
class ShowsRatioUpdate {
 public:
  virtual void RatioUpdateSwitched(bool on) = 0;

 protected:
  ~ShowsRatioUpdate() = default;
};

// Connects what the services and the configuration need of the channels. Once, before the main window loads.
void ConnectChannels();

}  // namespace app
