#pragma once

#include "app/services/services.h"
#include "gauge/dialix41.h"

// What the configuration needs of the areas above it, and what several areas in the middle need of the upper ones.
namespace app::hooks {

// Main window.
inline Hook<void()> ChooseLanguage{"ChooseLanguage"};  // LanguageSettings.name, at the first start
// Menus, toolbar, panels and port list take what Config and the engine say.
inline Hook<void()> FollowConfiguration{"FollowConfiguration"};
inline Hook<void()> LoadDefaultColWidths{"LoadDefaultColWidths"};  // of the test list, unless some are stored
inline Hook<void()> updateMyGaugesStyle{"updateMyGaugesStyle"};    // its gauges look as the settings say
inline Hook<void()> ShowConnection{"ShowConnection"};              // in its panel "connect"
inline Hook<void()> StartRunTimer{"StartRunTimer"};                // tmrRun
inline Hook<void()> tmrRun_Timer{"tmrRun_Timer"};                  // one tick of it, now

// Channels.
inline Hook<void()> ApplyPowerTorqueSides{"ApplyPowerTorqueSides"};              // sides of the chart
inline Hook<void()> ApplyPowerTorqueScaleGroups{"ApplyPowerTorqueScaleGroups"};  // which of them share a scale
inline Hook<void()> ApplyChartViewOptions{"ApplyChartViewOptions"};
inline Hook<void()> ApplyLoadCellCalibration{"ApplyLoadCellCalibration"};
inline Hook<void(gauge::Dialix41*, int slot, int key)> BindGaugeChannel{"BindGaugeChannel"};
inline Hook<void(gauge::Dialix41*)> ConfigureRollerGauge{"ConfigureRollerGauge"};  // rpm or speed, by its Option
inline Hook<void(QWidget* window, bool clear)> BindGaugePeekAddresses{"BindGaugePeekAddresses"};
inline Hook<void(bool enabled)> EnableGaugesOnForms{"EnableGaugesOnForms"};
inline Hook<void(int flags)> UpdateGaugeScales{"UpdateGaugeScales"};
inline Hook<void(int cell, float& value)> AverageLoadCell{"AverageLoadCell"};
inline Hook<void(bool high)> SetAnalogResolution{"SetAnalogResolution"};

inline Hook<void(const QByteArray& keys)> TakeOfferedChannels{"TakeOfferedChannels"};  // all that the unit has

// The unit asks for it: by its remote console, its red button, or its own menu.
inline Hook<void()> RemoteButtonStart{"RemoteButtonStart"};
inline Hook<void(int code)> RemoteButtonPressed{"RemoteButtonPressed"};
inline Hook<void()> HandleEmergencyStop{"HandleEmergencyStop"};
inline Hook<void()> ShowRatioWindow{"ShowRatioWindow"};

// The run.
inline Hook<void(float step)> NextRunState{"NextRunState"};  // Start
inline Hook<void(bool fromRemote)> HandleEscape{"HandleEscape"};
inline Hook<void()> EndTest{"EndTest"};
inline Hook<bool()> AwaitsSlowVehicle{"AwaitsSlowVehicle"};  // after a run, to switch off what is still on
inline Hook<bool()> IsDriveCycleRunning{"IsDriveCycleRunning"};
// The brake works, or waits to be freed, whether or not somebody sits in the vehicle: without it an engine under gas
// would race to its limiter.
inline Hook<bool()> HoldsDriver{"HoldsDriver"};
inline Hook<bool(float ratio)> HoldByRatio{"HoldByRatio"};   // the vehicle stays as fast; false when that has to wait
inline Hook<void()> FreeBrakeWhenSlow{"FreeBrakeWhenSlow"};  // unless somebody else has the bench by then
inline Hook<void()> HoldUntilSlow{"HoldUntilSlow"};          // the same, and a driver on a free brake gets no faster
inline Hook<void()> KeepBrakeInHand{"KeepBrakeInHand"};      // the operator has ordered it anew: it stays on
inline Hook<void()> KeepSteppedSpeed{"KeepSteppedSpeed"};    // so does a speed that he has stepped by key or console
inline Hook<float()> HoldingForce{"HoldingForce"};           // in per cent: less by hand would let a driver race
inline Hook<void()> FollowDriver{"FollowDriver"};            // a fixed brake that lets him get faster gets harder
// After a run: by a fixed brake, or along a ramp whose rate is not that of the next test.
inline Hook<bool()> IsSlowedDown{"IsSlowedDown"};
inline Hook<void()> DropEndOfTestHold{"DropEndOfTestHold"};  // the brake of the last run gives way to a new order
inline Hook<void()> TakeBench{"TakeBench"};                  // a drive cycle begins: all that is tried out ends
// Not while an alarm stands that has closed the throttle, nor in a run that a fault has halted.
inline Hook<bool()> MayOpenThrottle{"MayOpenThrottle", [] { return true; }};

// Relays and alarms.
inline Hook<void()> LoadRelaySettings{"LoadRelaySettings"};
inline Hook<void()> SaveRelaySettings{"SaveRelaySettings"};
inline Hook<void()> ForgetRelays{"ForgetRelays"};    // the unit is gone
inline Hook<void()> ShowRelaysOff{"ShowRelaysOff"};  // in the main window, and in the gauges window when it is open
inline Hook<void()> LoadAlarms{"LoadAlarms"};
inline Hook<void()> SaveAlarms{"SaveAlarms"};

// Weather and corrections.
inline Hook<void()> LoadWeatherSettings{"LoadWeatherSettings"};
inline Hook<void()> SaveWeatherSettings{"SaveWeatherSettings"};
inline Hook<void()> UpdateProfile{"UpdateProfile"};  // frmCorrections: another bench profile is loaded

// Outside sources.
inline Hook<void()> SaveObdiiSettings{"SaveObdiiSettings"};
inline Hook<void()> SaveExternalDeviceSettings{"SaveExternalDeviceSettings"};
inline Hook<void()> SaveKlnSettings{"SaveKlnSettings"};
inline Hook<void(float percent)> SetMotorControllerThrottle{"SetMotorControllerThrottle"};
inline Hook<void(int key, float value)> SendPidUnitParameter{"SendPidUnitParameter"};

// Step tests.
inline Hook<void()> LoadStepTestSettings{"LoadStepTestSettings"};
inline Hook<void()> SaveStepTestSettings{"SaveStepTestSettings"};

// The set-up window.
inline Hook<void()> ParseGearList{"ParseGearList"};        // CurrentTestHeader.gears_list has changed
inline Hook<void()> SendCanSettings{"SendCanSettings"};    // at a connection; runs events
inline Hook<void()> UpdateQVxEnables{"UpdateQVxEnables"};  // the unit model or the bench type has changed
inline Hook<void()> ResetThrottleSlider{"ResetThrottleSlider"};

// The brake monitor.
inline Hook<void()> ResetControllerFields{"ResetControllerFields"};  // no mode, no targets

}  // namespace app::hooks
