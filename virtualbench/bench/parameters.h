#pragma once

#include <cstdint>
#include <map>

namespace virtualbench {

// A parameter of the unit, as it is set in a new one.
struct Parameter {
  double scale;     // value of one raw step
  int lowestModel;  // that has it; 0 where it is an order rather than a setting
  double initial;
  bool isSigned = false;
};

// By key.
const std::map<int, Parameter>& Parameters();

uint16_t ToRaw(int key, double value);
double FromRaw(int key, uint16_t raw);

}  // namespace virtualbench
