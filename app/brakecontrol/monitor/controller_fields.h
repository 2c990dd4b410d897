#pragma once

#include <vector>

namespace app {

// A field of the monitor that shows one parameter of the unit.
struct ControllerField {
  enum Decimals { Whole = -1, OfKey = -2 };
  enum Trait {
    SavesProfile = 1,  // after an edit
    StepIsSent = 2,    // at once; otherwise when the field is left
    StepsByRpm = 4,    // by PidRpmStep
    KeepsColour = 8,   // whether or not a unit is there
  };

  const char* name;
  int key;
  double least, most;  // of what is typed; the unit's own table may allow less
  int decimals;        // of an echo
  int traits = 0;
  double step = 0;  // of the page keys and the wheel
  int stepDecimals = 0;
  const char* tip = "";

  bool Has(Trait trait) const { return traits & trait; }
  double Step() const;
  double Echoed(double value) const;  // what is shown of a value that comes back
};

const std::vector<ControllerField>& ControllerFields();
const ControllerField* ControllerFieldOf(int key);  // null when the monitor has none

}  // namespace app
