#pragma once

namespace app {

// Power and torque of a finished run, to be read from the driver's seat.
void ShowResultsPopup(int test);
void CloseResultsPopup();
void TickPopupTimer();  // on every tick of tmrRun: closes the popup after popup_window_time ticks

}  // namespace app
