/*
 * Holds a constant table of the kinds of test, each with what the brake does in the mode of the
 * same number, and finds its rows by that number. Callers get references to static data, which
 * stay valid while the program runs. An unknown number yields a kind without traits, so nobody has
 * to check for null.
 */
#include "app/config/test_kinds.h"

#include <algorithm>

#include "app/services/services.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

namespace app {

using namespace shared;

// A field that a row leaves out keeps its default from TestKind. Fields must be named in the order
// in which TestKind declares them, or the table does not compile. A number may stand in one row
// only, as the search stops at the first.
constexpr TestKind testKinds[] = {
    {.type = TM_INERTIAL,
     .caption = "Inertial",
     .key = "(F6)",
     .suffix = "_INERTIA",
     .startsDirectly = true,
     .hasSpeedRange = true,
     .ends = TestKind::AsChosen,
     .brake = {.name = "Idle Mode", .text = texts::IdleMode}},
    {.type = TM_STEADY,
     .caption = "Steady",
     .key = "(F7)",
     .suffix = "_STEADY",
     .measuresSteps = true,
     .brake = {.name = "Steady Mode", .text = texts::SteadyMode, .target = CMD_PID_TARGET, .holdsSpeed = true}},
    {.type = TM_RAMP,
     .caption = "Ramp",
     .key = "(F8)",
     .suffix = "_RAMP",
     .hasSpeedRange = true,
     .ends = TestKind::ByItself,
     .brake = {.name = "Ramp Mode",
               .text = texts::RampMode,
               .target = CMD_RAMP_RATE,
               .step = 100,
               .holdsSpeed = true,
               .goesOn = true}},
    {.type = TM_ROAD_SIMUL,
     .caption = "Road Simulation",
     .suffix = "_ROAD",
     .hasSpeedRange = true,
     .ends = TestKind::AsChosen,
     .brake = {.name = "Road Simulation", .text = texts::RoadSimulation, .goesOn = true}},
    {.type = TM_BRAKE,
     .caption = "Brake",
     .key = "(F9)",
     .suffix = "_BRAKE",
     .startsDirectly = true,
     .brakesAtOnce = true,
     .hasSpeedRange = true,
     .ends = TestKind::AsChosen,
     .brake = {.name = "Brake Mode", .text = texts::BrakeMode, .target = CMD_BRAKE1, .step = 5}},
    {.type = TM_SEQUENCER, .caption = "Sequencer", .suffix = "_SEQ"},
    {.type = TM_STEP_TEST, .caption = "Step", .measuresSteps = true, .ends = TestKind::ByItself},
    {.type = TM_TORQUE,
     .caption = "Torque Mode",
     .suffix = "_TORQUE",
     .startsDirectly = true,
     .brakesAtOnce = true,
     .hasSpeedRange = true,
     .ends = TestKind::AsChosen,
     .brake = {.name = "Torque Mode", .text = texts::TorqueMode, .target = CMD_TQ_DEMAND, .step = 10}},
};

std::span<const TestKind> TestKinds() {
  return testKinds;
}

static const TestKind* FindKind(int type) {
  const auto* found = std::ranges::find(testKinds, type, &TestKind::type);
  return found == std::end(testKinds) ? nullptr : found;
}

bool IsKindOfTest(int type) {
  return FindKind(type) != nullptr;
}

const TestKind& KindOfTest(int type) {
  // Static, because a reference to it is returned. IsKindOfTest tells an unknown number from a
  // known one.
  static constexpr TestKind none{.type = TM_UNKNOWN};
  const TestKind* kind = FindKind(type);
  return kind ? *kind : none;
}

const BrakeModeKind& KindOfBrakeMode(int mode) {
  // An unknown mode, and a kind without a brake of its own such as TM_SEQUENCER, give an empty
  // name and target 0.
  return KindOfTest(mode).brake;
}

}  // namespace app
