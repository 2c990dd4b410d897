#include "app/services/program.h"
#include "app/services/vehicles.h"
#include "shared/test_fields.h"

namespace app {

float ComputeTestInertia(int test, float rollerInertia, bool addDrivetrain, float drivetrainInertia, bool engineFlag,
                         float engineInertia) {
  EngineControl->Test(test, shared::TD_Enable_EngInertia, engineFlag);
  EngineControl->Test(test, shared::TD_EngineInertia, engineInertia);
  return addDrivetrain ? rollerInertia + drivetrainInertia : rollerInertia;
}

}  // namespace app
