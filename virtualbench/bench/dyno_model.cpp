#include "virtualbench/bench/dyno_model.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace virtualbench {

static constexpr double rpmToSpeed = std::numbers::pi / 30;

static double Interpolate(const Vehicle::Curve& curve, double x) {
  auto right = std::find_if(curve.begin(), curve.end(), [x](const auto& point) { return point.first >= x; });
  if (right == curve.begin()) return curve.front().second;
  if (right == curve.end()) return curve.back().second;
  const auto left = right - 1;
  return left->second + (right->second - left->second) * (x - left->first) / (right->first - left->first);
}

DynoModel::DynoModel(const Rollers& rollers, const Vehicle& vehicle)
    : rollers(rollers), vehicle(vehicle), engineSpeed(vehicle.idle * rpmToSpeed) {}

double DynoModel::RollerRpm() const {
  return rollerSpeed / rpmToSpeed;
}
double DynoModel::EngineRpm() const {
  return engineSpeed / rpmToSpeed;
}

double DynoModel::Ratio(int inGear) const {
  if (inGear < 1 || inGear > int(vehicle.gears.size())) return 0;
  return vehicle.gears[inGear - 1] * vehicle.slip * rollers.diameter / vehicle.wheelDiameter;
}

double DynoModel::EngineTorque(double rpm) {
  const double full = Interpolate(vehicle.torque, rpm);
  const double friction = vehicle.engineFriction + vehicle.engineFrictionPerRpm * rpm;
  // Idle control gives what the engine itself needs, and more below the idle speed.
  const double idleNeed = friction / (full + friction);
  const double idle = std::clamp(idleNeed * (1 + (vehicle.idle - rpm) / 100), 0.0, 0.6);
  double open = std::max({throttle, actuator, idle});
  open *= std::clamp((vehicle.limiter - rpm) / 50, 0.0, 1.0);
  roughness += 0.05 * (std::normal_distribution<>(0, 0.04)(random) - roughness);  // no two burns are alike
  return open * (full * (1 + roughness) + friction) - friction;
}

void DynoModel::Step(double seconds) {
  const double wheelPerRoller = vehicle.slip * rollers.diameter / vehicle.wheelDiameter;
  const double ratio = Ratio();
  const double engineTorque = EngineTorque(EngineRpm());
  enginePower = engineTorque * engineSpeed;

  double benchTorque = 0, sets = 0;  // against the turning
  for (int set = 0; set < 4; ++set) {
    // An eddy-current brake follows its current slowly and has no grip at standstill.
    const double full = rollers.brakeTorque * std::min(1.0, rollerSpeed / 15);
    brakeTorque[set] += (std::clamp(brake[set], 0.0, 1.0) * full - brakeTorque[set]) * std::min(1.0, seconds / 0.05);
    if (!driven[set]) continue;
    ++sets;
    benchTorque += brakeTorque[set] + (rollerSpeed > 0 ? rollers.drag : 0);
  }

  double inertia = sets * rollers.inertia + vehicle.wheelInertia * wheelPerRoller * wheelPerRoller;
  const double tyreSpeed = rollerSpeed * rollers.diameter / 2 * vehicle.slip;
  const double drag = (vehicle.rolling + vehicle.rollingPerSpeed * tyreSpeed) * vehicle.wheelDiameter / 2;
  double torque = -(drag + footBrake * 900) * wheelPerRoller - benchTorque;

  const bool coupled = ratio > 0 && !clutchPressed;
  if (!coupled || EngineRpm() < vehicle.idle * 0.8) locked = false;
  double clutchTorque = 0;
  if (coupled && !locked) {
    // The driver lets the clutch slip as the engine can bear it.
    const double difference = engineSpeed - rollerSpeed * ratio;
    const double grip = difference > 0 ? std::clamp((EngineRpm() - vehicle.idle) / 1500, 0.0, 1.0) : -0.5;
    clutchTorque = std::max(100.0, 1.6 * Interpolate(vehicle.torque, 4000)) * grip;  // a clutch to suit the engine
    if (std::abs(difference) < 3 && EngineRpm() >= vehicle.idle) locked = true;
  }
  if (locked) {
    inertia += vehicle.engineInertia * ratio * ratio;
    torque += engineTorque * ratio * (engineTorque > 0 ? vehicle.efficiency : 1 / vehicle.efficiency);
  } else {
    torque += clutchTorque * ratio * vehicle.efficiency;
    engineSpeed = std::max(0.0, engineSpeed + (engineTorque - clutchTorque) / vehicle.engineInertia * seconds);
  }

  double acceleration = torque / inertia;
  if (rollerSpeed + acceleration * seconds < 0) acceleration = -rollerSpeed / seconds;
  turns += (rollerSpeed + acceleration * seconds / 2) * seconds / (2 * std::numbers::pi);
  rollerSpeed += acceleration * seconds;
  if (locked) engineSpeed = rollerSpeed * ratio;
  wheelPower = (sets * rollers.inertia * acceleration + benchTorque) * rollerSpeed * vehicle.slip;
}

}  // namespace virtualbench
