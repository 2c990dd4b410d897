#pragma once

#include <functional>

namespace platform {

// Runs events until `done` answers true or the time is over; answers what `done` said last.
bool WaitUntil(const std::function<bool()>& done, double seconds);

// Runs events for a time.
void Wait(double seconds);

// Runs the events that are due, once.
void RunEvents();

// Stands still: no event runs. Only where the engine's tick must not run meanwhile.
void Pause(double seconds);

}  // namespace platform
