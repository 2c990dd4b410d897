#pragma once

#include "app/services/services.h"

namespace app {

// A column of the test list that holds a number or a switch: the property of the engine that is the same one, and what
// the operator may type. Tests.Number writes both places.
struct TestNumber {
  int column;
  int item;  // TD_ENUM, or inListAlone
  enum { AsTyped, AsNumber, OneDecimal, AsInEngine, YesOrNo } cell;
  Plausible range = {};       // what else is typed leaves the cell as it is
  Plausible heldWithin = {};  // beyond it the nearer end is stored
};
constexpr int inListAlone = -1;

const TestNumber* FindTestNumber(int column);  // null for a text
int ItemOf(int column);                        // inListAlone also for a text

}  // namespace app
