#pragma once

// What the bench does by itself: sequences, step and steady tests, alarms, and the answer to the emergency stop.
#include "app/sequencer/alarms/alarms.h"
#include "app/sequencer/alarms/emergency_stop.h"
#include "app/sequencer/profile/gps_track.h"
#include "app/sequencer/sequence_run.h"
#include "app/sequencer/steps/step_test.h"

namespace app {

void ShowSequencer(int page = -1);  // frmSequencer; -1 leaves its page
void CloseSequencer();

// Connects what the areas below need of this one. Once, before the main window loads.
void ConnectSequencer();

}  // namespace app
