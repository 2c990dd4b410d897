#pragma once

#include <QString>

#include "app/config/config.h"
#include "app/devices/devices.h"
#include "app/services/services.h"
#include "app/testsetup/testsetup.h"

namespace app {

// What a run needs of other areas.
namespace hooks {
// Main window.
inline Hook<void(bool show)> ShowPicRec{"ShowPicRec"};  // REC, in place of the toolbar
inline Hook<void()> HideGauges{"HideGauges"};  // makes way for a recording: closes the gauges or locks the set-up
inline Hook<void(bool show)> ShowGaugesRunning{"ShowGaugesRunning"};  // the dials beside the chart
inline Hook<void(int test)> ChangeSelCur{"ChangeSelCur", [](int test) { EngineControl->TestSelCUR(test); }};
inline Hook<void(bool preview)> PrintReport{"PrintReport"};
inline Hook<bool()> DropCutTool{"DropCutTool"};  // false when it was not armed

// Sequencer, step and steady tests.
inline Hook<void(int sequencer_type)> StartSequencer{"StartSequencer"};
inline Hook<void()> StopSequencer{"StopSequencer"};
inline Hook<bool()> SequencerTakesStart{"SequencerTakesStart"};  // for its own window, which has the keyboard
inline Hook<bool()> AlarmClosesThrottle{"AlarmClosesThrottle"};  // an alarm that has closed the throttle still stands
inline Hook<void()> SendStepThrottle{"SendStepThrottle"};
inline Hook<void(int test)> AddProfileGpsChannels{"AddProfileGpsChannels"};
inline Hook<void()> StartStepTest{"StartStepTest"};
inline Hook<void()> StartSteadyTest{"StartSteadyTest"};
inline Hook<void()> EndStepTest{"EndStepTest"};
}  // namespace hooks

// Connects what the areas below need of the run. Once, before the main window loads.
void ConnectRunControl();

}  // namespace app
