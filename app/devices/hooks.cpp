/*
 * Points the hooks that other areas call at the relay, weather and key functions, and registers
 * EndRelayMotors with OnWayOut.
 */
#include "app/devices/hooks.h"

#include "app/config/config.h"
#include "app/devices/keys/function_keys.h"
#include "app/devices/relays/relays.h"
#include "app/devices/sources/sources.h"
#include "app/devices/weather/weather_stations.h"

namespace app {

void ConnectDevices() {
  ConnectSources();
  hooks::LoadRelaySettings = LoadRelaySettings;
  hooks::SaveRelaySettings = SaveRelaySettings;
  hooks::LoadWeatherSettings = LoadWeatherSettings;
  hooks::SaveWeatherSettings = SaveWeatherSettings;
  hooks::ForgetRelays = ForgetRelays;
  OnWayOut(EngineControl, EndRelayMotors);
  hooks::ShowRelaysOff = ShowRelaysOff;
  // The lambda is needed because a function's default arguments are no part of its type.
  hooks::HandleRemoteKey = [](int& key, int shift) { HandleRemoteKey(key, shift); };
}

}  // namespace app
