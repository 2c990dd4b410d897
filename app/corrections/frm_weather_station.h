#pragma once

#include "app/devices/devices.h"
#include "app/services/services.h"

namespace app {

// Port, offsets and readings of the two weather stations, and the search for a station's port.
class frmWeatherStation : public ProgramWindow {
 public:
  frmWeatherStation();
  void Load() override;

 private:
  struct Station {
    QComboBox* cmbCOM = nullptr;
    QToolButton* cmdSearch = nullptr;
    QLabel* lblSearching = nullptr;
    QLineEdit *txtTempComp = nullptr, *txtHumedadComp = nullptr, *txtPresionComp = nullptr;
    QLineEdit *txtTemp = nullptr, *txtHumedad = nullptr, *txtPresion = nullptr, *txtID = nullptr;
    bool searching = false;
    int ticks = 0;
  };

  platform::Layout StationColumn(int s);
  void LockWhileRecording();
  void FillPorts(int s);
  void ApplyPort(int s);
  void ApplyOffsets(int s);
  void ShowWeatherValues(int s);

  void StartSearch(int s);
  void StopSearch(int s);
  void TryNextPort(int s);
  void Tick(int s);
  void Say(int s, const QString& text, int colour = platform::colours::text);

  std::array<Station, weatherStationCount> stations;
  platform::Timer tmrBuscar{this, 1100, [this] {
                              for (int s = 0; s < weatherStationCount; ++s) Tick(s);
                            }};
  // A run records the stations as they are.
  platform::Timer tmrRecording{this, 100, [this] { LockWhileRecording(); }};
};

}  // namespace app
