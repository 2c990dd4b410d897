#pragma once

#include <array>

namespace app {

// Channel keys of brake and load cell 0 to 3; 0 for any other.
int BrakeKey(int index);
int LoadCellKey(int index);

// Puts a new value of a cell into its mean and gives it back smoothed. Index -1 clears all means.
void AverageLoadCell(int index, float& value);
extern std::array<float, 4> LoadCellMean;  // of the last 50 values

void ApplyLoadCellCalibration();  // of the selected dyno profile, to the four channels
void SendLoadCellCalibration();   // saves it, applies it and sends it to the unit

}  // namespace app
