#pragma once

#include <QString>

// The state of link and unit, as the main window's status bar tells it.
namespace app {

void ShowConnection();
void UpdatePanels();                       // one more while tests are compared
void OpenPanelWindow(const QString& key);  // what stands behind a panel

// The main window's part of UnitWindow::UpdateSettings. It comes first, so that all other windows see what it corrects.
void ShowUnitParameter(int key, float& value);

}  // namespace app
