#pragma once

#include "app/services/services.h"

namespace app {

// What the set-up and the calibrations need of other areas. A button is hidden while its hook is not connected.
namespace hooks {

// The run and the main window.
inline Hook<void()> DropEndOfTestHold{"DropEndOfTestHold"};  // the bench no longer slows down after the last run
inline Hook<bool()> IsHeldAfterRun{"IsHeldAfterRun"};        // until the vehicle is slow
// Before the brake is freed: true when it has to stay until the vehicle is slow.
inline Hook<bool()> HoldDriver{"HoldDriver"};
inline Hook<bool(float rpm)> IsHeldSpeed{"IsHeldSpeed"};  // the target that holds him, and no test

// Sequencer and step tests.
inline Hook<void(int page)> ShowSequencer{"ShowSequencer"};   // frmSequencer; -1 leaves its page
inline Hook<QString()> SequenceFileName{"SequenceFileName"};  // of the script or profile in use, if any
inline Hook<void()> PrepareStepTest{"PrepareStepTest"};

}  // namespace hooks

}  // namespace app
