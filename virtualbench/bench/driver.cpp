/*
 * Plays the person in the vehicle as a state machine. An order enters a manoeuvre, and Step turns
 * that into throttle, gear, clutch and foot brake of the shared DynoModel, whose speeds decide
 * when the next one begins. A pull runs through Approach, Settle, Pull, Coast and Stop to None
 * without further orders. Step does not move the model, which has to be stepped as well for its
 * speeds to change.
 */
#include "virtualbench/bench/driver.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace virtualbench {

void Driver::Enter(Manoeuvre next) {
  // Waiting survives only the change to Settle, so any other order ends it.
  waits = waits && next == Manoeuvre::Settle;
  manoeuvre = next;
  elapsed = highestRpm = gainedAt = 0;
}

void Driver::Drive(std::vector<DriverStep> steps) {
  script = std::move(steps);
  position = 0;
  Enter(script.empty() ? Manoeuvre::None : Manoeuvre::Script);
}

void Driver::Follow(std::vector<CyclePart> parts) {
  cycle = std::move(parts);
  position = 0;
  pedal = 0;
  Enter(cycle.empty() ? Manoeuvre::None : Manoeuvre::Follow);
}

void Driver::FollowCycle(double seconds) {
  const CyclePart& part = cycle[position];
  const double target = part.from + (part.to - part.from) * std::min(elapsed / part.seconds, 1.0);
  // km/h for each rpm: the circumference in metres times 60 minutes, divided by 1000. Rollers of
  // 0.325 m give 0.061.
  const double speedPerRpm = model.Diameter() * std::numbers::pi * 0.06;
  const double missing = target - model.RollerRpm() * speedPerRpm;
  const double ratio = model.Ratio(part.gear);
  // The same push in another gear.
  if (pedal > 0 && ratio > 0 && model.Ratio() > 0) pedal *= model.Ratio() / ratio;
  pedal = target > 0 ? std::clamp(pedal + 0.08 * missing * seconds, -1.0, 1.0) : 0;
  // Slower than the engine idles he plays with the clutch.
  const bool creeps = target / speedPerRpm * ratio < model.vehicle.idle;
  // The kept pedal learns slowly, and this adds a passing push. 2 km/h too slow give 0.24 at once,
  // and the kept part grows by 0.16 per second.
  const double pressed = std::clamp(pedal + 0.12 * missing, -1.0, 1.0);
  model.gear = part.gear;
  model.clutchPressed = ratio == 0 || (creeps && missing <= 0);
  model.throttle = model.clutchPressed ? 0 : std::max(pressed, 0.0);
  model.footBrake = std::max(-pressed, 0.0);
  if (elapsed < part.seconds) return;
  // The surplus time counts for the next part, so the cycle does not fall behind. After the last
  // part Stop leaves Follow, and position is not used as an index past the end.
  elapsed -= part.seconds;
  if (++position == cycle.size()) Stop();
}

void Driver::Pull(int gear) {
  pullGear = gear;
  Enter(Manoeuvre::Approach);
}

void Driver::GetReady(int gear) {
  // Must come before waits is set, because entering Approach clears it.
  Pull(gear);
  waits = true;
}

void Driver::Hold(int gear) {
  pullGear = gear;
  Enter(Manoeuvre::Hold);
}

void Driver::Cruise(double rpm, int gear) {
  cruiseRpm = rpm;
  pullGear = gear;
  Enter(Manoeuvre::Cruise);
}

void Driver::Coast() {
  Enter(Manoeuvre::Coast);
}

void Driver::Stop() {
  Enter(Manoeuvre::Stop);
}

void Driver::Step(double seconds) {
  elapsed += seconds;
  const Vehicle& vehicle = model.vehicle;
  const double startRpm = vehicle.idle * 1.7;
  auto act = [this](double throttle, int gear, bool clutchPressed, double footBrake) {
    model.throttle = throttle;
    model.gear = gear;
    model.clutchPressed = clutchPressed;
    model.footBrake = footBrake;
  };

  switch (manoeuvre) {
    case Manoeuvre::None:
      return;
    case Manoeuvre::Script: {
      const DriverStep& step = script[position];
      act(step.throttle, step.gear, step.clutchPressed, step.footBrake);
      if (elapsed < step.seconds) return;
      elapsed -= step.seconds;
      // None writes no controls, so those of the last step stay as they are.
      if (++position == script.size()) Enter(Manoeuvre::None);
      return;
    }
    case Manoeuvre::Follow:
      return FollowCycle(seconds);
    case Manoeuvre::Approach: {
      // Up through the gears, or down to the speed at which the pull begins.
      const double rpm = model.RollerRpm() * model.Ratio(pullGear);
      // The margin of 10 % leaves a band, 1530 to 1683 rpm at an idle of 900, in which he settles
      // without braking first.
      const bool tooFast = rpm > startRpm * 1.1;
      // Finds the lowest gear that keeps the engine within 60 % of its limiter, 3780 rpm for the
      // default car, but none above the gear of the pull.
      int gear = 1;
      while (gear < pullGear && model.RollerRpm() * model.Ratio(gear) > vehicle.limiter * 0.6) ++gear;
      act(tooFast ? 0 : 0.7, tooFast ? 0 : gear, tooFast, tooFast ? 1 : 0);
      if (!tooFast && rpm > startRpm) Enter(Manoeuvre::Settle);
      return;
    }
    case Manoeuvre::Settle:
      // The throttle is 0.3 at the wanted speed; 60 rpm too slow bring it to its cap of 0.6 and 60
      // too fast close it.
      act(std::clamp(0.3 + (startRpm - model.EngineRpm()) / 200, 0.0, 0.6), pullGear, false, 0);
      if (elapsed > 1 && !waits) Enter(Manoeuvre::Pull);
      return;
    case Manoeuvre::Pull:
      act(1, pullGear, false, 0);
      // Only a gain of more than 20 rpm restarts the 8 s after which the pull is given up, so
      // small fluctuations do not prolong it.
      if (model.EngineRpm() > highestRpm + 20) highestRpm = model.EngineRpm(), gainedAt = elapsed;
      // Against a strong brake the engine never comes to its limiter.
      if (model.EngineRpm() > vehicle.limiter - 100 || elapsed > gainedAt + 8) Coast();
      return;
    case Manoeuvre::Coast:
      act(0, 0, true, 0);
      // As far down as the pull began, so that the drag is known over its whole range.
      if (model.RollerRpm() * model.Ratio(pullGear) < startRpm) Enter(Manoeuvre::Stop);
      return;
    case Manoeuvre::Hold:
      act(1, pullGear, false, 0);
      return;
    case Manoeuvre::Cruise: {
      const double missing = cruiseRpm - model.RollerRpm() * model.Ratio(pullGear);
      // The foot learns only within 100 rpm of the goal; otherwise a long run-up would wind it up
      // and overshoot.
      if (std::abs(missing) < 100) foot = std::clamp(foot + missing / 100 * seconds, 0.0, 1.0);
      act(std::clamp(foot + missing / 100, 0.0, 1.0), pullGear, false, 0);
      return;
    }
    case Manoeuvre::Stop:
      act(0, 0, true, model.Stands() ? 0 : 0.4);
      if (model.Stands()) Enter(Manoeuvre::None);
      return;
  }
}

}  // namespace virtualbench
