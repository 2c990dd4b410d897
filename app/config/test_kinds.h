#pragma once

#include <span>

// What a kind of test is, and what the unit's brake does in the mode of the same number (TestMode).
namespace app {

// A mode of the brake, as CMD_MODE orders it and BrakeMode() tells it.
struct BrakeModeKind {
  const char* name = "";
  int text = 0;             // its translation
  int target = 0;           // the unit's parameter that the brake goes by
  float step = 0;           // by which keys and console change the target; 0: by Config.PidRpmStep, as it is a speed
  bool holdsSpeed = false;  // controls the engine's speed: a steady one, or one that rises or falls along a ramp
  bool goesOn = false;      // to other speeds by itself, within the range and at the rate that the unit was sent
};

struct TestKind {
  int type;
  const char* caption = "";     // in the set-up
  const char* key = "";         // chooses this kind in the set-up, and elsewhere the mode of its brake
  const char* suffix = "";      // of the names of its tests
  bool startsDirectly = false;  // without the start lights, unless the operator wants a steady phase first
  bool brakesAtOnce = false;    // as soon as it is chosen, not from the start of the run
  bool hasSpeedRange = false;   // runs from the start speed of the set-up to its end speed
  bool measuresSteps = false;   // the brake holds one speed after another: those of the operator, or of a list
  enum { ByHand, AsChosen, ByItself } ends = ByHand;  // AsChosen: by hand, or by speed when the operator wants that
  BrakeModeKind brake = {};  // while it is recorded; a list of steps and a script give their own
};

std::span<const TestKind> TestKinds();
bool IsKindOfTest(int type);
const TestKind& KindOfTest(int type);  // one without traits when no kind has that number
const BrakeModeKind& KindOfBrakeMode(int mode);

}  // namespace app
