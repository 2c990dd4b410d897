// The bench behind the unit: it must move as a real one, or what is measured on it proves nothing.
#include <gtest/gtest.h>

#include <numbers>

#include "shared/unit_commands.h"
#include "tests/virtualbench/orders.h"
#include "tests/virtualbench/vehicles.h"
#include "virtualbench/bench/virtual_bench.h"

using namespace virtualbench;

namespace {

TEST(Model, WhatTheWheelsDeliverIsInTheRollers) {
  Options options;
  options.otherSets = {{.inertia = 3, .diameter = 0.4, .lead = 1.02}};
  VirtualBench bench(options);
  Order(bench, shared::CMD_DRIVE_MODE, shared::WD_AWD_MODE);
  bench.driver.Pull();
  double energy = 0, highest = 0, highestEngine = 0;
  // The 30 s only stop a pull that would not end by itself; the check for less than 20 s below
  // then fails.
  while (bench.driver.Accelerates() && bench.Now().time < 30) {
    bench.Advance(0.001);
    energy += bench.Now().wheelPower * 0.001;
    highest = std::max(highest, bench.Now().wheelPower);
    highestEngine = std::max(highestEngine, bench.Now().enginePower);
  }
  double stored = 0;
  for (const int set : {0, 1}) {
    // From turns per minute to radians per second: 1500 give 157.
    const double speed = bench.model.RollerRpm(set) * std::numbers::pi / 30;
    stored += bench.model.sets[set].inertia * speed * speed / 2 * bench.model.vehicle.slip;
  }
  // The surface speeds of both sets agree but for the lead of 2 %: 1500 turns of 0.325 m go with
  // 1243 of 0.4 m.
  EXPECT_NEAR(bench.model.RollerRpm(1), bench.model.RollerRpm(0) * 0.325 / 0.4 * 1.02, 0.1);
  EXPECT_GT(bench.Now().rollerRpm, 1500);
  EXPECT_LT(bench.Now().time, 20);
  EXPECT_NEAR(energy, stored, stored * 0.01);
  EXPECT_GT(highest, 15000);
  EXPECT_GT(highestEngine, highest * 1.1);  // tyres and drivetrain take their share

  bench.Advance(5);
  EXPECT_LT(bench.Now().wheelPower, -2000);  // now they drag
  bench.Advance(60);
  EXPECT_FALSE(bench.driver.Busy());
  EXPECT_EQ(bench.Now().rollerRpm, 0);
}

TEST(Model, TheBrakeHoldsASpeedAndFollowsARamp) {
  VirtualBench bench;
  Order(bench, shared::CMD_PID_TARGET, 1200);
  Order(bench, shared::CMD_MODE, 1);
  bench.driver.Hold();
  bench.Advance(15);
  // Twenty looks over 2 s, since a swing around the target could pass a single one.
  for (int i = 0; i < 20; ++i) {
    bench.Advance(0.1);
    EXPECT_NEAR(bench.Now().rollerRpm, 1200, 6);
  }
  EXPECT_GT(bench.model.BrakeTorque(0), 80);

  Order(bench, shared::CMD_MAX_RPM, 1700);
  Order(bench, shared::CMD_RAMP_RATE, 50);
  Order(bench, shared::CMD_MODE, 2);
  // Lets the ramp get going before the measured 4 s, in which 50 per second make 200. From 1200 it
  // has then come to about 1550, so 10 s more are ample for the limit of 1700.
  bench.Advance(3);
  const double before = bench.Now().rollerRpm;
  bench.Advance(4);
  EXPECT_NEAR(bench.Now().rollerRpm - before, 200, 10);
  bench.Advance(10);
  EXPECT_NEAR(bench.Now().rollerRpm, 1700, 10);

  Order(bench, shared::CMD_BRAKE1, 60);
  Order(bench, shared::CMD_MODE, 4);
  bench.Advance(5);
  EXPECT_LT(bench.Now().rollerRpm, 400);  // more than this car can turn
}

// The unit goes by the rollers of its drive mode, and the others turn.
TEST(Model, ADriverIsHeldOnlyByAUnitThatKnowsHisAxle) {
  VirtualBench bench({.driven = Axles::Rear});
  Order(bench, shared::CMD_PID_TARGET, 1200);
  Order(bench, shared::CMD_MODE, 1);
  bench.driver.Hold();
  bench.Advance(15);
  EXPECT_GT(bench.Now().rollerRpm, 1500);
  // Target, mode and driver stay as they were, so the return to 1200 comes from the drive mode
  // alone.
  Order(bench, shared::CMD_DRIVE_MODE, shared::WD_REAR);
  bench.Advance(15);
  EXPECT_NEAR(bench.Now().rollerRpm, 1200, 6);
}

TEST(Model, TheBenchOpensTheThrottle) {
  VirtualBench bench;
  Order(bench, shared::CMD_THR1, 50);
  bench.Advance(2);
  EXPECT_GT(bench.Now().engineRpm, 5000);
  Order(bench, shared::CMD_THR1, 0);
  bench.Advance(10);
  EXPECT_NEAR(bench.Now().engineRpm, 900, 50);
}

// With full throttle, at a speed in km/h.
void PullTo(VirtualBench& bench, double speed, int gear) {
  // Turns per minute times circumference times 0.06 are km/h: on 0.325 m, 1000 turns make 61.
  // There is no time limit, so the speed must be within the vehicle's reach.
  bench.driver.Pull(gear);
  while (bench.Now().rollerRpm * bench.model.Diameter() * std::numbers::pi * 0.06 < speed) bench.Advance(0.01);
}

TEST(Model, AVariatorKeepsItsEngineAtOneSpeed) {
  VirtualBench bench({.vehicle = Scooter()});
  // In rising order, as the pulls follow each other on one bench: a speed already passed would end
  // PullTo at once.
  for (const double speed : {25, 50, 73}) {
    PullTo(bench, speed, 1);
    EXPECT_NEAR(bench.Now().engineRpm, 7000, 1);
    EXPECT_GT(bench.Now().wheelPower, bench.Now().enginePower * 0.8);
  }
}

TEST(Model, AnOpenConverterLetsItsEngineTurnFaster) {
  VirtualBench bench({.vehicle = CarWithOpenConverter()});
  // What the engine turns beyond the speed that the rollers and the gear would give it.
  const auto ahead = [&] { return bench.Now().engineRpm - bench.Now().rollerRpm * bench.model.Ratio(); };
  PullTo(bench, 38, 3);
  EXPECT_NEAR(ahead(), 900, 100);
  PullTo(bench, 105, 3);
  EXPECT_NEAR(ahead(), 350, 50);
}

TEST(Model, TheDiagnosticsTellAnEngineSpeedOfTheirInterval) {
  VirtualBench bench({.vehicle = CarWithSlowDiagnostics()});
  PullTo(bench, 60, 3);
  const double then = bench.Now().engineRpm;
  // The engine gains speed all the while. A value still below `then` must date from before it;
  // 0.25 s later a newer one has to be there.
  bench.Advance(0.25);
  EXPECT_LT(bench.model.ObdRpm(), then);
  bench.Advance(0.25);
  EXPECT_GT(bench.model.ObdRpm(), then);
}

}  // namespace
