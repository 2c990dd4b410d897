#pragma once

// The dashboard that the operator builds himself, the frame that holds it above the test set-up, and the window in
// which one gauge is edited.
#include <QString>

#include "app/gauges/hooks.h"
#include "app/services/services.h"
#include "gauge/dialix41.h"

namespace app {

// --- The frame, MDIgauge ---------------------------------------------------------------------------------------------

// Read when it opens: empty or "gauges" with the set-up window, "running" without. Each has a dashboard of its own.
extern QString GaugeFrameMode;

void OpenGaugeFrame();   // in front of the other windows
void CloseGaugeFrame();  // with the dashboard and the set-up; a run that has not begun is called off
bool IsGaugeFrameOpen();

// --- The dashboard, frmGauge; nothing happens while it is closed -----------------------------------------------------

void Interchange_RPM_Controls();     // its engine speed gauges follow the source of that speed
void FindHiddenControls();           // brings back what lies outside the window
void ClearGaugeSelection();          // and hides the selected gauge's list of options
void PauseGaugeRefresh(bool pause);  // of gauges that do not read the live values themselves

void ConvertGaugeRanges(const UnitChange& units);  // also of the stored dashboards

extern QString back_str;  // its background colour, "&H500000&"; empty until it was open

// --- One gauge of another window -------------------------------------------------------------------------------------

void ShowGaugeProperties(gauge::Dialix41* gauge);  // its channels, decimals and warning limits; returns at once

}  // namespace app
