#pragma once

#include <QString>
#include <array>

// The supplies of the brakes, which report over the unit's CAN bus.
namespace app {

constexpr int mostPowerSupplies = 33;
extern std::array<float, mostPowerSupplies> VrxValue;     // A
extern std::array<int, mostPowerSupplies> VrxStatusCode;  // below 0, or 0 when all is well
extern std::array<int, mostPowerSupplies> VrxStatusHold;  // data frames for which the code still stands

void UpdateVrxStatus();  // on every data frame
QString VrxStatusText(int code);
bool CheckVrxBeforeStart();  // asks the operator about faults; false when the run may not start

}  // namespace app
