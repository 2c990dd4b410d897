#include "app/corrections/corrections.h"

#include "app/corrections/frm_weather_station.h"
#include "app/corrections/losses/frm_corrections.h"
#include "app/corrections/road/frm_road_simul.h"

namespace app {

using platform::Loaded;

void ShowWeatherStation() {
  ShowFormSafe<frmWeatherStation>();
}

void ShowRoadSimulation() {
  ShowFormSafe<frmRoadSimul>();
}

void ShowCorrections(int test, bool modal) {
  const TestId id = Tests.Id(test);  // loading runs events
  const QPointer window = platform::Get<frmCorrections>();
  window->sel_test(Tests.IndexOf(id));
  if (window) ShowForm(window, modal);
}

void ReturnToCorrections() {
  Loaded<frmCorrections>() ? ShowFormSafe<frmCorrections>() : ShowCorrections(0);
}

void SelTest() {
  if (auto* window = Loaded<frmCorrections>()) window->SelTest();
}

void CloseCorrections() {
  if (auto* window = Loaded<frmCorrections>()) UnloadSafe(window);
}

void ConvertDriveCycle(const UnitChange& units) {
  frmRoadSimul::ConvertCycle(units);
}

bool StopDriveCycle() {
  auto* window = Loaded<frmRoadSimul>();
  if (!window || !window->IsDriving()) return false;
  window->StopRun();
  return true;
}

bool CallOffDriveCycle() {
  return !IsDriveCycleRunning() && StopDriveCycle();
}

bool IsDriveCycleRunning() {
  auto* window = Loaded<frmRoadSimul>();
  return window && window->RoadRunActive();
}

bool IsRoadSimulationOpen() {
  return Loaded<frmRoadSimul>();
}

bool CloseRoadSimulation() {
  auto* window = Loaded<frmRoadSimul>();
  return !window || window->close();
}

void ConnectCorrections() {
  hooks::IsDriveCycleRunning = IsDriveCycleRunning;
  hooks::UpdateProfile = [] {
    if (auto* window = Loaded<frmRoadSimul>()) window->ShowRoad();
    if (auto* window = Loaded<frmCorrections>()) window->UpdateProfile();
  };
}

}  // namespace app
