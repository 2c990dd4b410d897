#pragma once

#include <QString>
#include <QStringList>

// The ratio of engine to rollers, and the gears of the vehicle.
namespace app {

void ParseGearList();                 // of the next test: ratios with "-" between them
void UpdateCurrentGear(float ratio);  // into its channel: 1 to 9, 0 when none fits

// The clamp's "RPM factor" is in no test. A measured ratio of twice or half the one imported with a test tells that the
// factor may still be that of another vehicle.
void NoteImportedRatio(float ratio);
const char* DoubtOfRpmFactor();  // "" when there is none

// Makes it the fixed ratio of engine and unit.
void TakeFixedRatio(float ratio);

// Of two gear wheels, "46:16" or "46/16": driven by driving. 1 for a text that is none. "#3 28:17" is gear 3.
double ParseGearRatio(QString text);

// The ratio that follows from the vehicle's gears and tyre.
struct Drivetrain {
  Drivetrain(const QString& primaryDrive, const QString& gear, const QString& finalDrive, const QString& tyreSize,
             double rollerDiameter);
  double primary, gearbox, final;  // to three decimals, as they are shown
  int tyreDiameter;                // mm
  double tyreToRoller, total;
};

}  // namespace app
