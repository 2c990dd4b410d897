#pragma once

// What the settings keep of the main window's test list and gauge panel.
namespace app {

void LoadGridColumnWidths();
void SaveGridColumnWidths();
void UpdateRollerColumns();  // headings of rollers 3 and 4, on benches that have them

void LoadMainWindowGauges(int visible = 0);  // 0 leaves the main window as visible as it is
void SaveMainWindowGauges();
void ReleaseMainWindowGauges();  // before the live values that they read go away

void RefreshOutputDisplays();  // relays, brakes and throttle show that they are idle

}  // namespace app
