// The brake of a ramp grips and lets go within a moment: neither is power of the vehicle, nor friction.
#include "tests/program/numbers/kinds_of_run.h"

using namespace app;
using namespace shared;

namespace {

struct RampCase {
  const char* name;
  int stopMode;
  float from, to;
  const char* rate;  // rpm/s
  std::array<const char*, 3> setting = {"modes", "ramp_setting", "1"};
};

const RampCase ramps[] = {
    {"falls slowly", SM_STOP_REVERSED, 5000, 2500, "250"},
    {"falls fast", SM_STOP_REVERSED, 5500, 2500, "600"},
    {"falls fast, by the recorded speed", SM_STOP_REVERSED, 5500, 2500, "600", {"main", "record_accel", "0"}},
    {"rises", SM_STOP_LOWER, 3000, 4500, "250"},
    {"rises, cells err while coasting", SM_STOP_LOWER, 3000, 4500, "250", {"record", "disable_cell_coasting", "1"}},
};

TEST(Ramp, ListsNoPeakWhereTheBrakeGripsOrLetsGo) {
  for (const RampCase& ramp : ramps) {
    SCOPED_TRACE(ramp.name);
    struct Run run = {.name = "", .bench = Unlike(DEVICE_QV6), .settings = reversed, .hasFixedRatio = true};
    run.bench.rollers = {.inertia = 24, .brakeTorque = 2000};
    for (auto& point : run.bench.vehicle.torque) point.second *= 1.4;
    run.settings.insert(run.settings.end(),
                        {{"modes", "ramp_setting", "1"}, {"modes", "ramp_rate", ramp.rate}, ramp.setting});
    NumbersBench program(run);
    program.Connect();
    Ramp(program, ramp.stopMode, ramp.from, ramp.to, ramp.stopMode == SM_STOP_LOWER);
    const NumbersBench::Figures shown = NumbersBench::Listed(), &truth = program.truth;
    EXPECT_NEAR(shown.wheelPower, truth.wheelPower, truth.wheelPower * 0.015);
    const double atEngine = truth.Drag() > 0 ? truth.MostAtEngine() : 0;  // a dash
    EXPECT_NEAR(shown.enginePower, atEngine, truth.wheelPower * 0.015);
  }
}

}  // namespace
