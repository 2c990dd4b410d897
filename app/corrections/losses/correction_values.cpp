#include "app/corrections/losses/correction_values.h"

#include "app/config/config.h"
#include "app/services/services.h"
#include "app/testfiles/testfiles.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"

namespace app {

using namespace shared;

namespace {

struct CorrectionHomes {
  NumberBinding forNewTests;
  int column;
};

CorrectionHomes HomesOf(Correction correction) {
  NextTest& next = Config.CurrentTestHeader;
  const auto engineItem = [](int item) {
    return NumberBinding{[item] { return RecCtrl(item); }, [item](double value) { RecCtrl(item, float(value)); }};
  };
  switch (correction) {
    case Correction::Transmission:
      return {BoundTo(Config.transmission_correction), column::TransmissionCorrection};
    case Correction::DrivetrainOn:
      return {BoundTo(Config.drivetrain_corr_enable), column::DrivetrainCorrected};
    case Correction::DrivetrainInertia:
      return {BoundTo(next.drivetrain_inertia), column::DrivetrainInertia};
    case Correction::EngineOn:
      return {BoundTo(Config.engine_corr_enable), column::EngineCorrected};
    case Correction::EngineInertia:
      return {BoundTo(next.vehicle_engine_inertia), column::EngineInertia};
    case Correction::UpdateLosses:
      return {BoundTo(Config.update_losses_by_compesation), column::UpdateLosses};
    case Correction::NoCellWhileCoasting:
      return {engineItem(CTRL_disable_cell_coasting), column::CellCoasting};
    case Correction::AddLosses:
      break;
  }
  return {{[] { return !Config.show_only_whp; }, [](double) {}}, column::AddLosses};
}

}  // namespace

double CorrectionValue(int test, Correction correction) {
  const CorrectionHomes homes = HomesOf(correction);
  if (test < 0) return homes.forNewTests.get();
  if (correction == Correction::AddLosses) return TestValue(test, TD_add_losses_test);
  return Tests.Text(test, homes.column) == "Y" ? 1 : Tests.Number(test, homes.column);
}

void SetCorrectionValue(int test, Correction correction, double value) {
  const CorrectionHomes homes = HomesOf(correction);
  if (test < 0) {
    homes.forNewTests.set(value);
    ApplyLiveTestInertias();
    return;
  }
  Tests.Number(test, homes.column, value);
}

}  // namespace app
