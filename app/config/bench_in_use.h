#pragma once

#include <QString>

// Who has the bench now.
namespace app {

// From StartTest until EndTest, test 0 is being recorded.
bool IsRecording();
void SetRecording(bool on);  // the run control keeps it up to date

// The engine's word for it differs for moments. An automatic start sets it before the program has made the test, an
// automatic stop clears it before EndTest, and it stays on between two tests of which one follows the other at once:
// there the bench goes on, while IsRecording is off.
bool EngineRecords();

// A run from its steady phase or start lights to the end of its recording, a sequence, or a drive cycle.
bool RunHasBench();
bool IsBenchTaken();  // the same, or the brake holds a driver (hooks::HoldsDriver)

// When the bench is taken, the status bar tells so: a message box would take Esc away from the driver.
bool IsBenchFreeFor(const QString& wish);

}  // namespace app
