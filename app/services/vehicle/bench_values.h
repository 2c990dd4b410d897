#pragma once

#include <array>
#include <cstdint>
#include <functional>

#include "app/services/text/numbers.h"
#include "shared/bench.h"

namespace app {

constexpr Plausible rollerInertiaLimits{0, 10000};  // kg·m²

constexpr float highestRpm = 32000;  // that the unit can be told
// What any machine can be held at. Only a slip is slower, such as the 2.5 of a "2.500".
constexpr Plausible machineSpeeds{10, highestRpm};
// What a vehicle's engine can be held at. None idles slower: the brake would stall it.
constexpr Plausible engineSpeeds{450, highestRpm};
// What the brake can be told to hold: on a vehicle's bench its engine, but the wheels where its ratio is 1, as no
// engine speed is known then.
Plausible HeldSpeeds();
Plausible HeldSpeedOrNone();
// A step of a held speed. None leads below what can be held: at the least itself the brake would stall many an engine.
float StepHeldSpeed(float from, float to);

using shared::unknownRatio;
inline constexpr float highestRatio = 127;        // that the unit can be told
inline constexpr float unsetParameter = -999999;  // of the unit: it has no value yet

// What the services need of the configuration, which keeps these values here. Values that can not be are mended in
// place.
struct BenchValues {
  float GearRatio = 1;                    // engine to roller
  std::array<float, 5> RollerDiameter{};  // mm, of the bench itself; RollerDiameterAt tells what turns
  std::array<int32_t, 5> RollerTeeth{};   // of the pick-ups
  int16_t Prescaler = 1;

  // The operator's units: speed not 0 miles, pressure not 0 inHg, temperature not 0 Fahrenheit; power 0 HP, 1 kW, 2 PS;
  // torque 0 N*m, 1 FT*LB, 2 Kg*m.
  int unit_speed = 0, unit_pressure = 0, unit_temp = 0, unit_hp = 0, unit_tq = 0;

  std::function<float()> TyreOnHubs = [] { return 0.F; };  // mm; 0 on rollers, and while nobody knows it
  std::function<float(int key)> GetUnitParameter = [](int) { return unsetParameter; };
  std::function<int16_t(int32_t teeth)> EffectivePrescaler = [](int32_t) { return int16_t(1); };
};
extern BenchValues Bench;

}  // namespace app
