#pragma once

#include <array>

#include "shared/chart_options.h"

namespace engine {

// The tables by which the PC steers the unit's controllers (MAP_TYPE_ENUM).
class ControllerMaps {
 public:
  static constexpr int points = 20;

  float Get(int type, int point) const { return Has(type, point) ? maps[type][point] : -1; }
  void Set(int type, int point, float value) {
    if (Has(type, point)) maps[type][point] = value;
  }

  // Between the points in a straight line; beyond the ends the first and the last one in use hold.
  float Lookup(int inputs, int outputs, float input) const;

 private:
  static constexpr int kinds = 13;
  static bool Has(int type, int point) {
    return type >= 0 && type < kinds && type != shared::MAP_PID_SP && point >= 0 && point < points;
  }

  std::array<std::array<float, points>, kinds> maps{};
};

}  // namespace engine
