/*
 * Turns the raw counts of a load cell into the zero and the factor that Config keeps for it.
 * ZeroLoadCell and CalibrateLoadCell refuse a cell that delivers no reading, and otherwise change
 * Config and hand on through StoreCalibration. Zeroing has to come first, because a factor is
 * worked out from the counts above the stored zero.
 */
#include "app/testsetup/load_cell_calibration.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "app/channels/channels.h"
#include "app/config/config.h"
#include "app/services/services.h"
#include "shared/bench.h"
#include "shared/unit_commands.h"

namespace app {

using namespace shared;

bool HasLoadCell(int cell) {
  return cell == 0 || (cell == 1 ? UnitModel() >= DEVICE_QV5 : FourHubUnit);
}

// A lever of 500 mm with 10 kg gives 0.5 * 9.8 * 10 = 49 N*m.
float ReferenceTorque(float leverMm, float kilograms) {
  return float(TextValue(FormatDecimals(leverMm / 1000.0 * 9.8 * kilograms, 1)));
}

bool IsFactorInRange(float factor) {
  return std::abs(factor) >= 1000 && std::abs(factor) <= 65000;
}

// The low byte carries the index and the high byte its complement: index 2 gives 0xFD02.
int GainCommand(int index) {
  return index | (index ^ 255) << 8;
}

bool IsCellRead(int cell) {
  return ConnectionState >= LINK_STOPPED && EngineControl->ChTimeout(LoadCellKey(cell)) > 0;
}

bool ZeroLoadCell(int cell) {
  if (!IsCellRead(cell)) return false;
  Config.LoadCellZero[size_t(cell)] = EngineControl->ChRaw(LoadCellKey(cell));
  float none = 0;
  AverageLoadCell(-1, none);
  StoreCalibration(false);
  return true;
}

bool CalibrateLoadCell(int cell, float torque) {
  if (!IsCellRead(cell)) return false;
  const double counts = EngineControl->ChRaw(LoadCellKey(cell)) - Config.LoadCellZero[size_t(cell)];
  // 200 N*m at 10000 counts above zero give 1310.72, kept as 1311. Equal counts would divide by
  // zero, so they yield 0, which is refused below just as a torque of 0 is.
  const int factor = counts == 0 ? 0 : ToLong(std::round(torque / counts * 65536));
  if (factor == 0) return false;
  Config.LoadCellScale[size_t(cell)] = float(factor);
  SaveSettingValue(settingsOwner, "cell", "scale" + QString::number(cell), factor);
  StoreCalibration(false);
  return true;
}

void InvertLoadCellFactors() {
  for (size_t cell = 0; cell < loadCellCount; ++cell) Config.LoadCellScale[cell] = -Config.LoadCellScale[cell];
  StoreCalibration(true);
}

void CommandLoadCellZero() {
  for (int cell = 0; cell < loadCellCount; ++cell) {
    if (HasLoadCell(cell)) EngineControl->SendCommand(loadCellZeros[cell], 0);
  }
}

void StoreCalibration(bool confirmed) {
  if (confirmed) std::copy_n(Config.LoadCellScale.begin(), loadCellCount, Config.LoadCellScaleNew.begin());
  SendLoadCellCalibration();
}

}  // namespace app
