/*
 * Defines the shared sequencer state and finds the open set-up window.
 */
#include "app/config/run_windows.h"

#include "app/services/services.h"

namespace app {

SequencerFlags SequencerState;

TestSetupWindow* OpenTestSetup() {
  return OpenWindow<TestSetupWindow>();
}

}  // namespace app
