#pragma once

#include <QString>
#include <QStringList>
#include <cstdint>
#include <vector>

#include "app/services/text/numbers.h"

namespace app {

// kg·m², kg and mm; 0 where it is not known.
constexpr Plausible engineInertiaLimits{0, 1000}, weightLimits{0, 999999}, wheelBaseLimits{0, 20000},
    tyreDiameterLimits{0, 5000};
constexpr Plausible transmissionLimits{-10, 30};  // percent that its correction adds

// What "vehicles.csv" and "inertia.ini" hold. Both are read once, at the start; a file that is missing or damaged is
// reported and the program goes on with what it has.
extern QStringList VehicleList;   // make, ";", model
extern QStringList VehicleMakes;  // each once, in the order of the file
struct EngineInertia {
  float displacement, inertia;
};
extern std::vector<EngineInertia> InertiaTable;  // 41 rows at most
void LoadVehicles();
void LoadInertiaTable();

// Of the first row whose displacement is at least this one; 0 when there is none.
float InertiaLookup(int32_t displacement);

// Wheel diameter in mm of a size such as 180/55R17; 0 when the text is none.
int16_t TyreDiameter(const QString& size);

// Sets the engine inertia of a test and answers the inertia of a roller with what turns with it.
float ComputeTestInertia(int test, float rollerInertia, bool addDrivetrain, float drivetrainInertia, bool engineFlag,
                         float engineInertia);

}  // namespace app
