#pragma once

#include <QPointer>
#include <functional>
#include <vector>

#include "gauge/dialix41.h"
#include "platform/forms/flex_grid.h"

// What the configuration needs of the areas above it. Their owners set it when the program starts; until then nothing
// happens.
namespace app {

inline void DoNothing() {}

struct AreasAboveConfig {
  using Step = std::function<void()>;

  // Main window.
  Step ChooseLanguage = DoNothing;        // LanguageSettings.name, at the first start
  Step FollowConfiguration = DoNothing;   // menus, toolbar, panels and port list take what Config and the engine say
  Step LoadDefaultColWidths = DoNothing;  // of the test list, unless some are stored
  Step updateMyGaugesStyle = DoNothing;   // the gauges of its panel look as the settings say
  Step ShowRelaysOff = DoNothing;         // its relay indicators, and those of the gauges window when it is open
  QPointer<platform::FlexGrid> grd;       // the test list
  std::vector<QPointer<gauge::Dialix41>> gauge;  // the gauges of its panel

  // Channels.
  Step ApplyPowerTorqueSides = DoNothing;        // sides of the chart
  Step ApplyPowerTorqueScaleGroups = DoNothing;  // which of them share a scale
  Step ApplyChartViewOptions = DoNothing;
  Step ApplyLoadCellCalibration = DoNothing;
  std::function<void(gauge::Dialix41*, int slot, int key)> BindGaugeChannel = [](auto*, int, int) {};
  std::function<void(gauge::Dialix41*)> ConfigureRollerGauge = [](auto*) {};  // rpm or speed, by its Option

  // Weather, devices, relays, alarms, sequencer, step tests: their own settings.
  Step LoadWeatherSettings = DoNothing, SaveWeatherSettings = DoNothing;
  Step SaveObdiiSettings = DoNothing, SaveExternalDeviceSettings = DoNothing, SaveKlnSettings = DoNothing;
  Step LoadRelaySettings = DoNothing, SaveRelaySettings = DoNothing;
  Step LoadAlarms = DoNothing, SaveAlarms = DoNothing;
  Step LoadStepTestSettings = DoNothing, SaveStepTestSettings = DoNothing;
  Step ParseGearList = DoNothing;  // CurrentTestHeader.gears_list has changed

  // Link to the unit.
  std::function<void(bool connected)> UpdateConnectionStatus = [](bool) {};  // the main window's panel "connect"
  Step StartRunTimer = DoNothing, tmrRun_Timer = DoNothing;                  // tmrRun, and one tick of it now
  std::function<void(QWidget* window, bool clear)> BindGaugePeekAddresses = [](QWidget*, bool) {};
  std::function<void(bool enabled)> EnableGaugesOnForms = [](bool) {};
  std::function<void(int flags)> UpdateGaugeScales = [](int) {};
  std::function<void(int cell, float& value)> AverageLoadCell = [](int, float&) {};
  std::function<void(bool high)> SetAnalogResolution = [](bool) {};
  std::function<void(int mask)> ApplyRelayOutputs = [](int) {};
  std::function<bool()> SequenceRunning = [] { return false; };
  Step LinkLost = DoNothing;  // at once, whatever follows from it later
  std::function<void(float percent)> SetMotorControllerThrottle = [](float) {};
  std::function<void(int key, float value)> SendPidUnitParameter = [](int, float) {};

  // Windows that may be open.
  Step UpdateQVxEnables = DoNothing;       // frmTestData: the unit model or the bench type has changed
  Step ResetThrottleSlider = DoNothing;    // frmTestData
  Step UpdateProfile = DoNothing;          // frmCorrections: another bench profile is loaded
  Step ResetControllerFields = DoNothing;  // frmPIDMonitor: no mode, no targets
};
extern AreasAboveConfig AboveConfig;

}  // namespace app
