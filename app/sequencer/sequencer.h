#pragma once

// What the bench does by itself: alarms, and the answer to the emergency stop.
#include "app/sequencer/alarms/alarms.h"
#include "app/sequencer/alarms/emergency_stop.h"

namespace app {

// Connects what the areas below need of this one. Once, before the main window loads.
void ConnectSequencer();

}  // namespace app
