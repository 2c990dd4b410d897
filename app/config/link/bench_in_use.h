#pragma once

#include <QString>

// Who has the bench now.
namespace app {

// From StartTest until EndTest, test 0 is being recorded.
bool IsRecording();
void SetRecording(bool on);  // the run control keeps it up to date

// The engine's answer to the same question, which differs for moments: it records before the program has made the test
// of an automatic start, no longer between an automatic stop and EndTest, and still between two tests of which one
// follows the other at once.
bool EngineRecords();

// A run from its steady phase or start lights to the end of its recording, a sequence, or a drive cycle.
bool RunHasBench();
bool IsBenchTaken();  // the same, or the brake holds a driver (hooks::HoldsDriver)

// For whoever wishes to do something else with the bench ("another drive mode"). When it is taken, the status bar tells
// so: a message box would take Esc away from the driver.
bool IsBenchFreeFor(const QString& wish);

}  // namespace app
