#pragma once

// Zero and factor of load cells 0 to 3. They live in the bench profile; a factor is N*m for 65536 counts.
namespace app {

constexpr int loadCellCount = 4;
constexpr float middleCount = 32767;  // the zero of a unit that zeroes its cells itself

bool HasLoadCell(int cell);                             // by the unit
bool IsCellRead(int cell);                              // a connected unit delivers it now
float ReferenceTorque(float leverMm, float kilograms);  // N*m, to one decimal as it is shown
bool IsFactorInRange(float factor);
int GainCommand(int index);  // of CMD_PGA, for x1, x2, x4 ...

// Both take what the cell reads now, and answer false when they have changed nothing: without a reading, without a
// torque, or when the cell does not feel it.
bool ZeroLoadCell(int cell);
bool CalibrateLoadCell(int cell, float torque);

void InvertLoadCellFactors();
void CommandLoadCellZero();  // orders the unit to zero its cells

// Saves, applies and sends all of it; `confirmed` also keeps the factors as the profile's last good ones.
void StoreCalibration(bool confirmed);

}  // namespace app
