#pragma once

#include <array>
#include <random>
#include <utility>
#include <vector>

namespace virtualbench {

// The bench's side of the contact: a set of rollers, or a hub. Which sets turn follows the drive mode.
struct Rollers {
  double inertia = 4.7;      // kg·m², of one set
  double diameter = 0.325;   // m
  double drag = 0.2;         // N·m, bearings
  double brakeTorque = 600;  // N·m at full output
  double cellZero = 32767;   // counts of a load cell without load
  double cellFactor = 5000;  // N·m for 65536 counts; below 0 it is mounted the other way round
  double teeth = 0;          // of the pick-up; 0 is as many as the unit is told
  double lead = 1;           // speed of its surface, compared with the first set
  bool fourSets = false;     // left and right are measured apart
};

// A small car unless told otherwise.
struct Vehicle {
  using Curve = std::vector<std::pair<double, double>>;
  Curve torque = {{500, 20},  {1000, 38}, {2000, 52}, {3000, 60}, {4000, 62},
                  {5000, 57}, {5500, 53}, {6000, 46}, {6500, 35}, {7000, 20}};  // full throttle: rpm, N·m
  double idle = 900, limiter = 6300;                                            // rpm
  double roughness = 0.04;                                                      // of its torque: no two burns are alike
  double engineInertia = 0.08;                                                  // kg·m²
  double engineFriction = 6, engineFrictionPerRpm = 0.0015;                     // N·m
  std::vector<double> gears = {13.5, 7.8, 5.2, 3.8, 3.1};                       // engine turns per wheel turn
  double efficiency = 0.94;                                                     // of the drivetrain under load
  double wheelDiameter = 0.56, wheelInertia = 1.2;                              // m, kg·m² of what turns on one set
  double rolling = 110, rollingPerSpeed = 2;                                    // N, N per m/s
  double slip = 1.01;                                                           // tyre speed to roller speed
  double variator = 0;     // rpm, at which it keeps the engine from the first of the gears to the last; 0 is a gearbox
  double converter = 0;    // N·m·s², of a torque converter that stays open; a small car's has 0.002, 0 is a clutch
  double starter = 0;      // rpm at which one turns an engine whose shaft turns the rollers; 0 is a car
  double obdInterval = 0;  // s, after which the diagnostics tell the next engine speed, each one as late as that
};

// An engine on its own bench: nothing between its shaft and the rollers takes power. It stands until it is started.
Vehicle EngineOnShaft(const Rollers& rollers);

// Rollers, vehicle and brakes as they move.
class DynoModel {
 public:
  // The sets are the front, the rear, and both once more where left and right are apart; those not named are as the
  // first one.
  DynoModel(const Rollers& rollers, const std::vector<Rollers>& otherSets, const Vehicle& vehicle);

  void Step(double seconds);  // a millisecond or so

  // What the driver and the brakes do, each 0 to 1.
  double throttle = 0, footBrake = 0;
  double actuator = 0;  // the bench's own hand on the throttle
  bool clutchPressed = false;
  int gear = 0;                           // 0 is neutral
  bool ignition = false, cranks = false;  // of an engine with a starter
  std::array<double, 4> brake{};
  std::array<bool, 4> driven{true};  // the roller sets that the vehicle stands on

  std::array<double, 4> hung{};  // N·m, of a weight on the calibration bar of each load cell

  double RollerRpm() const;  // the mean of those that turn
  double Diameter() const;   // that belongs to it, m
  double RollerRpm(int set) const { return RollerRpm() * Share(set); }
  double EngineRpm() const;
  double ObdRpm() const { return obdRpm; }            // the engine speed as the diagnostics tell it
  double WheelPower() const { return wheelPower; }    // W, what the tyres give to the rollers; negative when they drag
  double EnginePower() const { return enginePower; }  // W, at the flywheel
  double BrakeTorque(int set) const { return driven[set] ? brakeTorque[set] : 0; }  // N·m, what the load cell feels
  double Turns(int set) const { return turns[set]; }                                // since the start
  double Ratio(int inGear) const;  // engine turns per roller turn, 0 in neutral
  double Ratio() const { return Ratio(gear); }
  bool Stands() const { return rollerSpeed <= 0; }

  const std::array<Rollers, 4> sets;
  const Rollers& rollers = sets[0];
  const Vehicle vehicle;

 private:
  double Share(int set) const;               // speed of a set per mean speed
  double WheelTurns(double diameter) const;  // per turn of such a roller
  double EngineTorque(double rpm);

  double rollerSpeed = 0, engineSpeed;  // rad/s
  double wheelPower = 0, enginePower = 0, roughness = 0;
  std::array<double, 4> turns{}, brakeTorque{};
  double obdRpm = 0, nextObdRpm = 0, sinceObd = 0;
  bool locked = false;  // the clutch no longer slips
  std::mt19937 random{1};
};

}  // namespace virtualbench
