#pragma once

#include <QString>
#include <cstdint>

#include "app/services/vehicle/bench_values.h"

namespace app {

// The names and factors of the chosen units, as ApplyUnits left them.
struct Units {
  QString SpeedUnitText, RpmAxisText;
  QString PressureUnitText = "mbar", TemperatureUnitText = QStringLiteral("\u00BAC");
  double pressureFactor = 1;                           // per mbar
  float temperatureFactor = 1, temperatureOffset = 0;  // from degrees Celsius
  QString PowerUnitText, TorqueUnitText, AuxTorqueUnitText;
  float powerFactor = 745;                      // watts per unit
  float torqueFactor = 1, auxTorqueFactor = 1;  // newton metres per unit
  QString forceUnit = "N";
};
extern Units MeasurementUnits;

// Takes over the chosen units: into MeasurementUnits, the engine's channels and the main window's choice of X axis.
void ApplyUnits();

// In the chosen unit, with one decimal.
double ShownTemperature(double celsius);  // in the unit that the operator chose
QString FormatTemperature(float celsius);
QString FormatPressure(float mbar);

// Power and torque are shown multiplied by a correction.
void ApplyUnitScaleFactors(float correction);

// Speed in the chosen unit for each roller revolution per minute; the diameter is in mm.
float RollerSpeedFactor(float diameter);
float VehicleSpeedFactor(float diameter);  // 1 on an engine bench
int32_t SpeedFromRpm(float rpm, float ratio);

}  // namespace app
