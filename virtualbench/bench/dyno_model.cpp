/*
 * Moves rollers, vehicle and brakes on in small time steps. Step refers all inertias and torques
 * to the mean speed of the driven sets and gets one acceleration from their sum. The engine either
 * turns rigidly with the rollers, its inertia added to theirs, or has a speed of its own behind a
 * slipping clutch or converter. Callers set the controls before a step and read speeds, torques
 * and powers after it.
 */
#include "virtualbench/bench/dyno_model.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace virtualbench {

static constexpr double rpmToSpeed = std::numbers::pi / 30;

// Needs at least one point, sorted by x, and stays flat beyond both ends. The default torque curve
// at 2500 rpm gives 56, halfway between 52 and 60.
static double Interpolate(const Vehicle::Curve& curve, double x) {
  auto right = std::find_if(curve.begin(), curve.end(), [x](const auto& point) { return point.first >= x; });
  if (right == curve.begin()) return curve.front().second;
  if (right == curve.end()) return curve.back().second;
  const auto left = right - 1;
  return left->second + (right->second - left->second) * (x - left->first) / (right->first - left->first);
}

static std::array<Rollers, 4> AllSets(const Rollers& first, const std::vector<Rollers>& others) {
  std::array<Rollers, 4> sets{first, first, first, first};
  std::copy_n(others.begin(), std::min<size_t>(others.size(), 3), sets.begin() + 1);
  return sets;
}

// Equal diameters and a slip of 1 make the ratio 1 when the lead is 1, so engine and rollers turn
// equally fast.
Vehicle EngineOnShaft(const Rollers& rollers) {
  Vehicle engine;
  engine.starter = 250;
  engine.gears = {1};
  engine.efficiency = engine.slip = 1;
  engine.wheelDiameter = rollers.diameter;
  engine.rolling = engine.rollingPerSpeed = engine.wheelInertia = 0;
  return engine;
}

DynoModel::DynoModel(const Rollers& rollers, const std::vector<Rollers>& otherSets, const Vehicle& vehicle)
    : sets(AllSets(rollers, otherSets)), vehicle(vehicle), engineSpeed(vehicle.idle * rpmToSpeed) {}

// The diameter at which the mean speed gives the common surface speed. Two driven sets of 0.3 and
// 0.6 m with a lead of 1 give 2 / 5 = 0.4 m, and Share then gives 1.33 and 0.67, whose mean is 1.
// If no set is driven, the first one counts.
double DynoModel::Diameter() const {
  double speeds = 0, count = 0;
  for (int set = 0; set < 4; ++set) {
    if (!driven[set]) continue;
    speeds += sets[set].lead / sets[set].diameter;
    ++count;
  }
  return count > 0 ? count / speeds : rollers.diameter;
}

double DynoModel::WheelTurns(double diameter) const {
  return vehicle.slip * diameter / vehicle.wheelDiameter;
}

double DynoModel::Share(int set) const {
  return sets[set].lead / sets[set].diameter * Diameter();
}

double DynoModel::RollerRpm() const {
  return rollerSpeed / rpmToSpeed;
}
double DynoModel::EngineRpm() const {
  return engineSpeed / rpmToSpeed;
}

double DynoModel::Ratio(int inGear) const {
  if (inGear < 1 || inGear > int(vehicle.gears.size())) return 0;
  // The ratio that holds the engine at the variator's speed: 7000 rpm at 500 rpm of the rollers
  // need 14. The lower limit of 1 rpm avoids a division by zero, and the first and last gear bound
  // the result.
  const double turns = WheelTurns(Diameter()), kept = vehicle.variator / std::max(RollerRpm(), 1.0);
  if (vehicle.variator > 0) return std::clamp(kept, vehicle.gears.back() * turns, vehicle.gears.front() * turns);
  return vehicle.gears[inGear - 1] * turns;
}

double DynoModel::EngineTorque(double rpm) {
  const double full = Interpolate(vehicle.torque, rpm);
  const double friction = vehicle.engineFriction + vehicle.engineFrictionPerRpm * rpm;
  // Idle control gives what the engine itself needs, and more below the idle speed.
  const double idleNeed = friction / (full + friction);
  // At the idle speed this opening just balances friction. 100 rpm less double it, and 100 rpm
  // more reduce it to nothing.
  const double idle = std::clamp(idleNeed * (1 + (vehicle.idle - rpm) / 100), 0.0, 0.6);
  double open = std::max({throttle, actuator, idle});
  // The limiter fades the torque out over its last 50 rpm instead of cutting it at once.
  open *= std::clamp((vehicle.limiter - rpm) / 50, 0.0, 1.0);
  // Smoothed noise: each step goes 5 % of the way to a new random value. The generator has a fixed
  // seed, so equal runs give equal results.
  roughness += 0.05 * (std::normal_distribution<>(0, 1)(random) * vehicle.roughness - roughness);
  if (vehicle.starter > 0 && (!ignition || rpm < vehicle.starter / 2)) open = 0;
  const double starter = cranks ? std::max(0.0, vehicle.starter - rpm) : 0;
  return open * (full * (1 + roughness) + friction) - friction + starter;
}

void DynoModel::Step(double seconds) {
  const bool isOnShaft = vehicle.starter > 0;
  if (isOnShaft) gear = 1, clutchPressed = false;
  const double ratio = Ratio();
  const double engineTorque = EngineTorque(EngineRpm());
  enginePower = engineTorque * engineSpeed;

  // All as felt at the mean speed.
  double benchInertia = 0, benchTorque = 0, wheelInertia = 0, drag = 0;
  for (int set = 0; set < 4; ++set) {
    const Rollers& own = sets[set];
    const double share = Share(set), speed = rollerSpeed * share;
    // An eddy-current brake follows its current slowly and has no grip at standstill.
    const double full = own.brakeTorque * std::min(1.0, speed / 15);
    // The torque follows with a time constant of 50 ms. The limit of 1 keeps a longer step from
    // overshooting, and sets that are not driven follow too.
    brakeTorque[set] += (std::clamp(brake[set], 0.0, 1.0) * full - brakeTorque[set]) * std::min(1.0, seconds / 0.05);
    if (!driven[set]) continue;
    // The share counts twice for inertia and once for torque, so that energy and power stay the
    // same: a set at half the mean speed adds a quarter of its inertia.
    benchInertia += own.inertia * share * share;
    benchTorque += (brakeTorque[set] + (speed > 0 ? own.drag : 0)) * share;
    const double wheelShare = WheelTurns(own.diameter) * share, tyreSpeed = speed * own.diameter / 2 * vehicle.slip;
    wheelInertia += vehicle.wheelInertia * wheelShare * wheelShare;
    drag += (vehicle.rolling + vehicle.rollingPerSpeed * tyreSpeed) * vehicle.wheelDiameter / 2 * wheelShare;
  }

  double inertia = benchInertia + wheelInertia;
  double torque = -drag - footBrake * 900 * WheelTurns(Diameter()) - benchTorque;

  const bool coupled = ratio > 0 && !clutchPressed;
  // Below 80 % of the idle speed the clutch lets go, so that slow rollers do not drag the engine
  // to a stop.
  if (!coupled || EngineRpm() < vehicle.idle * 0.8) locked = false;
  if (isOnShaft) locked = true;
  double clutchTorque = 0;
  if (coupled && !locked) {
    // The driver lets the clutch slip as the engine can bear it.
    const double difference = engineSpeed - rollerSpeed * ratio;
    // The grip grows over the 1500 rpm above idle. The default car has a clutch of 100 N·m, so at
    // 1650 rpm it carries 50. An engine slower than the gearbox is pulled up at half grip.
    const double grip = difference > 0 ? std::clamp((EngineRpm() - vehicle.idle) / 1500, 0.0, 1.0) : -0.5;
    clutchTorque = std::max(100.0, 1.6 * Interpolate(vehicle.torque, 4000)) * grip;  // a clutch to suit the engine
    // A converter replaces the clutch torque and never gets to the branch that locks, so some slip
    // remains.
    if (vehicle.converter > 0)
      clutchTorque = vehicle.converter * engineSpeed * difference;
    else if (std::abs(difference) < 3 && EngineRpm() >= vehicle.idle)
      locked = true;
  }
  if (locked) {
    const bool shifts = std::abs(EngineRpm() - vehicle.variator) < 1;  // the engine gets no faster meanwhile
    if (!shifts) inertia += vehicle.engineInertia * ratio * ratio;
    // Losses always work against the motion: at 0.94, 50 N·m of drive become 47, while 50 N·m of
    // engine drag become 53, each times the ratio.
    torque += engineTorque * ratio * (engineTorque > 0 ? vehicle.efficiency : 1 / vehicle.efficiency);
  } else {
    torque += clutchTorque * ratio * vehicle.efficiency;
    engineSpeed = std::max(0.0, engineSpeed + (engineTorque - clutchTorque) / vehicle.engineInertia * seconds);
  }

  double acceleration = torque / inertia;
  // Drag and brakes can stop the rollers but not turn them backwards, so this step is cut to end
  // at standstill.
  if (rollerSpeed + acceleration * seconds < 0) acceleration = -rollerSpeed / seconds;
  const double turned = (rollerSpeed + acceleration * seconds / 2) * seconds / (2 * std::numbers::pi);
  for (int set = 0; set < 4; ++set) turns[set] += driven[set] ? turned * Share(set) : 0;
  rollerSpeed += acceleration * seconds;
  // Ratio is asked again because a variator's ratio changes with the new roller speed.
  if (locked) engineSpeed = rollerSpeed * Ratio();
  // The exchange hands out the previous sample and stores the present one. What is told is thus
  // one interval old at first and nearly two just before the next exchange.
  if ((sinceObd += seconds) >= vehicle.obdInterval) sinceObd = 0, obdRpm = std::exchange(nextObdRpm, EngineRpm());
  // Only the bench's own inertia and torque count, as the wheels' share never reaches the rollers.
  // Slip makes the tyres faster than the rollers, hence the factor.
  wheelPower = (benchInertia * acceleration + benchTorque) * rollerSpeed * vehicle.slip;
}

}  // namespace virtualbench
