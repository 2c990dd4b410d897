#pragma once

#include <vector>

#include "virtualbench/bench/dyno_model.h"

namespace virtualbench {

// What the driver does for some seconds.
struct DriverStep {
  double seconds = 1;
  double throttle = 0;  // 0 to 1
  int gear = 0;         // 0 is neutral
  bool clutchPressed = false;
  double footBrake = 0;  // 0 to 1
};

// A stretch of a drive cycle.
struct CyclePart {
  double from = 0, to = 0;  // km/h
  double seconds = 1;
  int gear = 0;
};

// Sits in the vehicle. Does nothing until told to; what was told last holds.
class Driver {
 public:
  explicit Driver(DynoModel& model) : model(model) {}

  void Drive(std::vector<DriverStep> steps);  // one after the other; the last one stays
  void Follow(std::vector<CyclePart> parts);  // with throttle and brake; then he stops
  void Pull(int gear = 3);      // up to a steady low speed, full throttle to the limiter, clutch, coast down, brake
  void GetReady(int gear = 3);  // the same as far as the steady low speed, which he keeps until Pull
  void Hold(int gear = 3);      // full throttle against the bench's brake, until the next order
  void Cruise(double rpm, int gear = 3);  // keeps this engine speed with his foot, until the next order
  void Coast();                           // on the clutch until the rollers are slow, then on the brake
  void Stop();                            // off the throttle and on the brake

  bool Busy() const { return manoeuvre != Manoeuvre::None; }
  bool Accelerates() const { return !waits && manoeuvre >= Manoeuvre::Approach && manoeuvre <= Manoeuvre::Pull; }
  bool Holds() const { return manoeuvre == Manoeuvre::Hold; }
  bool Coasts() const { return manoeuvre == Manoeuvre::Coast; }
  bool Stops() const { return manoeuvre == Manoeuvre::Stop; }

  void Step(double seconds);

 private:
  enum class Manoeuvre { None, Script, Follow, Approach, Settle, Pull, Coast, Hold, Cruise, Stop };
  void Enter(Manoeuvre next);
  void FollowCycle(double seconds);

  DynoModel& model;
  Manoeuvre manoeuvre = Manoeuvre::None;
  std::vector<DriverStep> script;
  std::vector<CyclePart> cycle;
  double pedal = 0;  // what has kept the speed of the cycle so far; below 0 the brake
  size_t position = 0;
  double elapsed = 0;  // in this manoeuvre or step
  int pullGear = 3;
  bool waits = false;
  double cruiseRpm = 0, foot = 0;       // the throttle that has kept that speed so far
  double highestRpm = 0, gainedAt = 0;  // of a pull, and when it was reached
};

}  // namespace virtualbench
