#pragma once

#include <QString>

namespace app {

// What the operator has to know of the ratio or the losses of the run that has just ended; empty when all is as usual.
QString NoteOnRun(int test);

// Power and torque of a finished run, to be read from the driver's seat, and the note on them.
void ShowResultsPopup(int test, const QString& note = {});
void CloseResultsPopup();
void TickPopupTimer();  // on every tick of tmrRun: closes the popup after popup_window_time ticks

}  // namespace app
