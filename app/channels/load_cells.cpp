/*
 * Smooths load cell readings, keeps their running means and hands the calibration of the dyno
 * profile to the engine and the unit. The rings and LoadCellMean belong together and are cleared
 * together.
 */
#include "app/channels/load_cells.h"

#include "app/config/config.h"
#include "app/services/services.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"
#include "shared/unit_commands.h"

namespace app {

using namespace shared;

std::array<float, 4> LoadCellMean{};

constexpr int cells = int(LoadCellMean.size());

int BrakeKey(int index) {
  static constexpr int keys[cells] = {CH_BRAKE1, CH_BRAKE2, CH_BRAKE3, CH_BRAKE4};
  return index >= 0 && index < cells ? keys[index] : 0;
}

int LoadCellKey(int index) {
  static constexpr int keys[cells] = {CH_LCELL1, CH_LCELL2, CH_LCELL3, CH_LCELL4};
  return index >= 0 && index < cells ? keys[index] : 0;
}

// The last values of a cell, the oldest at `next`.
struct CellRing {
  std::array<float, 50> values{};
  size_t next = 0;
};

void AverageLoadCell(int index, float& value) {
  static std::array<CellRing, cells> rings;
  static std::array<float, cells> previous{};  // kept when the means are cleared
  // Index -1 then leaves through the range check below, so `value` stays untouched.
  if (index == -1) {
    rings = {};
    LoadCellMean = {};
  }
  if (index < 0 || index >= cells) return;
  CellRing& ring = rings[index];
  // Half old, half new: after 100, two readings of 200 give 150 and then 175.
  value = (previous[index] + value) / 2;
  previous[index] = value;
  // Swaps the oldest value's share for the new one's, without summing the ring. It starts with
  // zeros, so a first value of 150 adds only 3 and the mean is full after 50 values.
  LoadCellMean[index] += (value - ring.values[ring.next]) / float(ring.values.size());
  ring.values[ring.next] = value;
  ring.next = (ring.next + 1) % ring.values.size();
}

void ApplyLoadCellCalibration() {
  if (!EngineControl) return;
  for (int cell = 0; cell < cells; ++cell) {
    EngineControl->GchKey(LoadCellKey(cell), ch_raw_offset, Config.LoadCellZero[cell]);
    EngineControl->GchKey(LoadCellKey(cell), ch_raw_scale, Config.LoadCellScale[cell] / 65536);
  }
}

void SendLoadCellCalibration() {
  SaveDynoProfile();
  ApplyLoadCellCalibration();
  // The unit gets the scale as configured, while the engine's channels take it divided by 65536.
  for (int cell = 0; cell < cells; ++cell) SendUnitParameter(loadCellScales[cell], float(Config.LoadCellScale[cell]));
  for (int cell = 0; cell < cells; ++cell) SendUnitParameter(loadCellZeros[cell], float(Config.LoadCellZero[cell]));
}

}  // namespace app
