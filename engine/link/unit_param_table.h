#pragma once

#include <cstdint>

namespace engine {

// What is fixed about a parameter of the unit.
struct UnitParam {
  const char* name;
  float scale;  // value of one raw step
  float min, max;
  int16_t decimals;
  int16_t firstModel;  // the lowest unit model that keeps it as part of its set; 0: it is no such part
  bool isSigned;
  int16_t accuracy;  // raw steps by which two equal values may differ
};

// Null for keys outside 160 to 253.
const UnitParam* FindUnitParam(int key);

}  // namespace engine
