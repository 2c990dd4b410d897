#pragma once

#include "app/services/services.h"

namespace app {

// What the set-up and the calibrations need of other areas.
namespace hooks {

// The run and the main window.
inline Hook<bool(float rpm)> IsHeldSpeed{"IsHeldSpeed"};  // after a run; no target for a test

// Sequencer and step tests.
inline Hook<void(int page)> ShowSequencer{"ShowSequencer"};   // frmSequencer; -1 leaves its page
inline Hook<QString()> SequenceFileName{"SequenceFileName"};  // of the script or profile in use, if any
inline Hook<void()> PrepareStepTest{"PrepareStepTest"};

}  // namespace hooks

}  // namespace app
