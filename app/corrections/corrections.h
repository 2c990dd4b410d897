#pragma once

#include "app/corrections/hooks.h"

// What stands between the measured power and the one that is shown: weather, losses and corrections. And the simulated
// road with its drive cycles.
namespace app {

void ShowWeatherStation();
void ShowRoadSimulation();

void ShowCorrections(int test, bool modal = false);  // of a stored test, or with -1 of the tests to come
void ReturnToCorrections();                          // an open window keeps its test; else that is the newest
void SelTest();                                      // an open window shows its values anew
void CloseCorrections();
void ConvertDriveCycle(const UnitChange& units);  // the speeds of the chosen one
bool StopDriveCycle();                            // as its Stop button does; false when none is being driven
bool CallOffDriveCycle();                         // the same, but only in the moment before it begins
bool IsDriveCycleRunning();
bool IsRoadSimulationOpen();  // it keeps the road under the vehicle, whatever ends
bool CloseRoadSimulation();   // false when the operator wants to keep the results of a cycle

// Connects what the configuration needs of these windows. Once, before the main window loads.
void ConnectCorrections();

}  // namespace app
