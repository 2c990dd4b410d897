#pragma once

#include "virtualbench/bench/dyno_model.h"

// A variator, gear 1 to the driver: from 24 to 74 km/h its engine stays at 7000 rpm.
inline virtualbench::Vehicle Scooter() {
  virtualbench::Vehicle scooter{.torque = {{1500, 5}, {3000, 9}, {5000, 11}, {7000, 12}, {8000, 10.5}, {9000, 8}},
                                .idle = 1700,
                                .limiter = 8500,
                                .roughness = 0,
                                .engineInertia = 0.004,
                                .engineFriction = 1,
                                .engineFrictionPerRpm = 0.0002,
                                .gears = {25, 8},
                                .wheelDiameter = 0.45,
                                .wheelInertia = 0.3,
                                .rolling = 25,
                                .rollingPerSpeed = 0.5};
  scooter.variator = 7000;
  return scooter;
}

// At full throttle its engine turns 900 rpm faster than the gear alone would make it, and still 350 at 5000 rpm.
inline virtualbench::Vehicle CarWithOpenConverter() {
  virtualbench::Vehicle car;
  car.roughness = 0;
  car.converter = 0.002;
  return car;
}

// Its diagnostics tell the engine speed 0.25 to 0.5 s late.
inline virtualbench::Vehicle CarWithSlowDiagnostics() {
  virtualbench::Vehicle car;
  car.roughness = 0;
  car.obdInterval = 0.25;
  return car;
}
