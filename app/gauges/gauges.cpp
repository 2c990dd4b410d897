/*
 * Passes requests from the rest of the program on to the gauge windows. Loaded gives null for a
 * window that is closed, and the request then has no effect on it. Opening the frame and showing
 * the properties are the calls that bring a window up.
 */
#include "app/gauges/gauges.h"

#include "app/gauges/frm_box_properties.h"
#include "app/gauges/frm_gauge.h"
#include "app/gauges/gauge_layout.h"
#include "app/gauges/mdi_gauge.h"

namespace app {

using platform::Loaded;

QString GaugeFrameMode, back_str;

void OpenGaugeFrame() {
  ShowFormSafe<MDIgauge>();
  // Values must come also when the desktop leaves the focus where it is.
  if (auto* window = Loaded<frmGauge>()) window->Activate();
}

void CloseGaugeFrame() {
  UnloadSafe(Loaded<MDIgauge>());
}

bool IsGaugeFrameOpen() {
  return OpenWindow<MDIgauge>();  // from its load step on
}

void Interchange_RPM_Controls() {
  if (auto* window = Loaded<frmGauge>()) window->Interchange_RPM_Controls();
}

void FindHiddenControls() {
  if (auto* window = Loaded<frmGauge>()) window->mnFindHiddenControls_Click();
}

void ClearGaugeSelection() {
  if (auto* window = Loaded<frmGauge>()) window->Select(nullptr);
}

void ConvertGaugeRanges(const UnitChange& units) {
  auto* window = Loaded<frmGauge>();
  // Both stored dashboards are converted, open or not. An open window has boxes of its own, which
  // need the same change.
  for (const char* mode : {"gauges", "running"}) ConvertStoredRanges(mode, units);
  if (window) window->ConvertRanges(units);
  if (auto* properties = Loaded<frmBoxProperties>()) properties->ShowLimits();  // in the units from now on
}

void PauseGaugeRefresh(bool pause) {
  // Only the polling stops; the window's other timers go on.
  if (auto* window = Loaded<frmGauge>()) pause ? window->Timer1.stop() : window->Timer1.start();
}

void ShowGaugeProperties(gauge::Dialix41* gauge) {
  auto* window = platform::Get<frmBoxProperties>();
  window->OfferOnlyChannel();
  window->ShowFor(gauge);
}

}  // namespace app
