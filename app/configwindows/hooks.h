#pragma once

#include "app/services/services.h"

// What the configuration windows need of other areas.
namespace app::hooks {

// Main window: its list of links.
inline Hook<void()> MainEnumComs{"MainEnumComs"};
inline Hook<bool(int port)> OpenMainCom{"OpenMainCom"};  // without a message; true while the link is open
inline Hook<void()> UncheckPorts{"UncheckPorts"};
inline Hook<void()> UpdateCOM0caption{"UpdateCOM0caption"};

inline Hook<void(const UnitChange&)> ConvertAlarms{"ConvertAlarms"};          // their levels are in shown units
inline Hook<void(const UnitChange&)> ConvertSpeedCheck{"ConvertSpeedCheck"};  // so are the speeds of a speedometer
inline Hook<void(const UnitChange&)> TellOfScriptUnits{"TellOfScriptUnits"};  // and what a sequence waits for

// Windows behind buttons of the configuration window, both modal. A button is there once its hook is connected.
inline Hook<void()> ShowPidMapModal{"ShowPidMapModal"};  // frmPIDmap, with map_type 0

}  // namespace app::hooks
