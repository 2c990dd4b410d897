/*
 * Checks how CalculatePower divides a dyno recording into a measured run and a coast-down, and
 * what maximum power follows from that. Each test builds a list of roller speeds and cell loads at
 * 50 samples a second, either from written stretches or by stepping a virtual bench, and Record
 * copies it into a fresh Engine. The header is adjusted after that, because CalculatePower must
 * find the final values there. HPC_ALL calculates first; some tests then run HPC_CHECK on the same
 * test, as when it is opened again, and expect the same result or that of a changed header.
 */
#include "engine/data/run_parts.h"

#include <gtest/gtest.h>

#include <numbers>
#include <random>

#include "engine/data/dyno_test.h"
#include "engine/engine.h"
#include "shared/bench.h"
#include "shared/channel_keys.h"
#include "shared/test_fields.h"
#include "virtualbench/bench/dyno_model.h"

using namespace engine;
using namespace shared;

namespace {

// The rollers go to another speed while the load cell feels so many N·m: evenly, but drag fades with the speed.
struct Stretch {
  // Speed and load reached by the end of the stretch; its start is wherever the previous one
  // ended. Without a load the rollers are free, so a falling speed is a coast-down or the foot
  // brake.
  double seconds, rpm, load = 0;
};
constexpr double braked = 100;  // N·m; less is no brake, but a cell that errs

struct Case {
  const char* name;
  int mode;
  double from;
  // They follow each other without a gap, the first one from the speed in from.
  std::vector<Stretch> stretches;
  // Seconds after the start. A run that ends under power ends with its samples.
  double first, end, coastEnd;
  // Compared exactly, whereas the three times above may differ by the tolerance.
  RunParts::Course course;
  bool errs = false;  // the cells do, while the rollers coast down
};

using SpeedsAndLoads = std::vector<std::pair<double, double>>;  // rpm, N·m

// Fills test 0 of an engine that must still be empty, one row for each sample. The values in the
// header are defaults: callers overwrite inertia, diameter, type or filter through the returned
// reference before they calculate. The inertia of 15 also enters the expected friction of a test
// below, so the two must agree.
DynoTest& Record(Engine& engine, const SpeedsAndLoads& samples, int mode = TM_INERTIAL, bool errs = false) {
  engine.options.AddLoadCell = 1;
  engine.AddTest(static_cast<int32_t>(samples.size()));
  DynoTest& test = *engine.Test(0);
  // The first 50 samples, one second, lie before the start, so each list must begin with them.
  test.header.precount = 50;
  test.header.inertia.fill(15);
  test.header.diameter.fill(325);
  test.header.test_mode = mode;
  test.header.qvx_device = DEVICE_QV5;
  test.header.dyno_type = DT_CAR_SINGLE_AXLE;
  test.header.rollers_array = 1;
  test.header.disable_cell_coast = errs;
  for (const int key : {CH_ROLLER_M, CH_LCELL1, CH_BRAKE1}) engine.AddCh(0, key, 0);
  for (int i = 0; i < test.header.testsize; ++i) {
    const auto& [rpm, load] = samples[i];
    test.DataMatrix(i, test.FindCh(CH_ROLLER_M), static_cast<float>(rpm));
    test.DataMatrix(i, test.FindCh(CH_LCELL1), static_cast<float>(load));
    // The brake channel follows from the load alone: 500 N·m gives 30, while 90 N·m gives 0 and so
    // stands for a cell that shows a load though nothing brakes.
    test.DataMatrix(i, test.FindCh(CH_BRAKE1), load > braked ? 30 : 0);
  }
  return test;
}

// Means the end of the recording, whatever its length. As end and as coastEnd together it says
// that there is no coast-down, since the test expects one only where coastEnd is greater than end.
constexpr double never = 1e6;
// One and a half seconds at 50 samples a second.
constexpr int tolerance = 75;  // samples
// Has to stay above the cases, which copy it while they are initialised: objects in one source
// file are initialised in the order of their definition. The changes between the speeds carry 50
// and 1500 N·m, so one is without the brake and one with it.
const std::vector<Stretch> heldSpeeds = {
    {4, 3000, 500}, {2, 4000, 50}, {4, 4000, 500}, {1, 3000, 1500}, {4, 3000, 500}};

const Case cases[] = {
    {"a pull with its coast-down", TM_INERTIAL, 1000, {{4, 4000}, {15, 1500}}, 0, 4, never, RunParts::Rises},
    {"one whose heavy rollers have hardly slowed down",
     TM_INERTIAL,
     1000,
     {{4, 4000}, {2, 3960}},
     0,
     4,
     never,
     RunParts::Rises},
    {"one that ends under power", TM_INERTIAL, 1000, {{4, 4000}}, 0, never, never, RunParts::Rises},
    {"one that begins while the rollers slow down",
     TM_INERTIAL,
     2000,
     {{5, 1000}, {4, 4000}, {15, 1500}},
     5,
     9,
     never,
     RunParts::Rises},
    {"somebody brakes in the coast-down", TM_INERTIAL, 1000, {{4, 4000}, {5, 3500}, {2, 0}}, 0, 4, 9, RunParts::Rises},
    {"or at once", TM_INERTIAL, 1000, {{4, 4000}, {2, 0}}, 0, 4, 4, RunParts::Rises},
    {"the bench's brake pulls the rollers down, where the vehicle's own mass hides its friction",
     TM_RAMP,
     1000,
     {{4, 4000, 500}, {1.5, 2000, 2050}},
     0,
     4,
     4,
     RunParts::Rises},
    {"a falling ramp", TM_RAMP, 4000, {{10, 1500, 800}, {5, 1000}}, 0, 10, never, RunParts::Falls},
    {"by cells that err without the brake",
     TM_RAMP,
     4000,
     {{10, 1500, 800}, {5, 1000, 90}},
     0,
     10,
     never,
     RunParts::Falls,
     true},
    {"held speeds", TM_STEADY, 3000, heldSpeeds, 0, never, never, RunParts::Holds},
    {"by cells that err without the brake", TM_STEADY, 3000, heldSpeeds, 0, never, never, RunParts::Holds, true},
    {"up and down the road",
     TM_ROAD_SIMUL,
     1000,
     {{4, 4000, 200}, {2, 2000, 300}, {4, 4000, 200}},
     0,
     never,
     never,
     RunParts::Wanders},
    {"to the end of a drive cycle, where the foot brakes",
     TM_ROAD_SIMUL,
     1000,
     {{4, 3000, 200}, {4, 2000}, {4, 4000, 200}, {15, 1500}},
     0,
     12,
     12,
     RunParts::Wanders},
    {"one pull up the road, and its coast-down",
     TM_ROAD_SIMUL,
     1000,
     {{4, 4000, 200}, {15, 1500}},
     0,
     4,
     never,
     RunParts::Rises},
};

// Runs each case on its own engine, compares the parts with the table, then calculates once more
// to see that nothing moves.
TEST(RunParts, AreFoundFromSpeedsAndCells) {
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    Engine engine;
    // The second before the start repeats the first speed and load, so that the recording does not
    // begin with a jump.
    SpeedsAndLoads samples(50, {c.from, c.stretches.front().load});
    for (const auto& [seconds, rpm, load] : c.stretches) {
      // Only an unbraked fall is bent. The factor shrinks from 1.2 to 1 over the stretch, so the
      // rollers lose speed 1.2 times as fast as evenly at its start and 0.8 times at its end, yet
      // reach rpm exactly. From 4000 to 1500 the middle is 4000 - 1250 * 1.1 = 2625 rpm instead of
      // 2750.
      const double from = samples.back().first, count = seconds * 50, fading = load < braked && rpm < from ? 0.2 : 0;
      for (int i = 1; i <= count; ++i)
        samples.emplace_back(from + (rpm - from) * i / count * (1 + fading - fading * i / count), load);
    }
    DynoTest& test = Record(engine, samples, c.mode, c.errs);
    test.CalculatePower(HPC_ALL);
    const auto expect = [&](int32_t found, double seconds, const char* what) {
      // Seconds become a sample index behind the 50 of the lead-in: 4 s is 50 + 200 = 250, and
      // anything from 175 to 325 passes.
      const int32_t expected = seconds == never ? test.header.testsize : 50 + static_cast<int32_t>(seconds * 50);
      EXPECT_NEAR(found, expected, tolerance) << what;
    };
    expect(test.parts.first, c.first, "first");
    expect(test.parts.end, c.end, "end");
    expect(test.parts.coastEnd, c.coastEnd, "end of the coast-down");
    EXPECT_EQ(test.parts.Coasts(), c.coastEnd > c.end);
    EXPECT_EQ(test.parts.course, c.course);
    // A sample from a change between two speeds would have a value in between. The held speeds are
    // stored exactly, so they can be compared without a tolerance.
    for (const int32_t i : test.parts.held) {
      const float speed = test.ChannelOf(CH_ROLLER_M)->Raw(i);
      EXPECT_TRUE(speed == 3000 || speed == 4000) << i;
    }
    // They are the same when it is opened again.
    const RunParts found = test.parts;
    test.CalculatePower(HPC_CHECK);
    EXPECT_EQ(test.parts.first, found.first);
    EXPECT_EQ(test.parts.end, found.end);
    EXPECT_EQ(test.parts.coastEnd, found.coastEnd);
    EXPECT_EQ(test.parts.held, found.held);
  }
}

// The second speed was held for a shorter time. Former versions have stored an end before it.
TEST(RunParts, OfASteadyTestAreAllItsSpeedsUnderAWideFilterAndWhenItIsOpened) {
  // Eight seconds at 4000 rpm after the lead-in, one second of slowing down, then four seconds at
  // 3000 rpm. The 2000 N·m in between would give far more power than either speed, so the maximum
  // also shows whether the change was left out.
  SpeedsAndLoads samples(450, {4000, 500});
  for (int i = 0; i < 50; ++i) samples.emplace_back(4000 - 20 * i, 2000);
  samples.resize(700, {3000, 900});
  for (const int16_t width : {20, 200}) {
    SCOPED_TRACE(width);
    Engine engine;
    DynoTest& test = Record(engine, samples, TM_STEADY);
    test.header.steady_only_cell = 1;
    test.header.LPfilter = width;
    // Torque times angular speed, in watts: 900 N·m at 3000 rpm is about 283 kW. The first speed
    // gives only 500 N·m at 4000 rpm, about 209 kW, so the maximum is right only if the second
    // speed counts.
    const double power = 900 * 3000 * std::numbers::pi / 30;
    test.CalculatePower(HPC_ALL);
    EXPECT_NEAR(test.ChannelOf(CH_POWER)->maximum, power, power * 0.03);  // with the slip
    // Sample 300 lies within the first speed, and the second begins at 500. The maximum must
    // nevertheless stay that of the second speed.
    test.header.pos_negative = 300;
    test.CalculatePower(HPC_CHECK);
    EXPECT_NEAR(test.ChannelOf(CH_POWER)->maximum, power, power * 0.03);
  }
}

// On light and heavy rollers, with little and much drag, from high and low speed, whenever he brakes and however soon
// the recording ends. Strong vehicles have strong brakes.
TEST(RunParts, TellACoastDownFromTheFootBrake) {
  struct Bench {
    // The strength multiplies the engine's torque, the drag both parts of the rolling resistance.
    // The fastest is the engine speed in rpm at which the pull in third gear ends.
    double inertia, strength, drag, fastest;
  };
  struct Foot {
    // The time after counts from the end of the pull to the brake, the time recorded from the
    // brake to the end. With {1, 5, 0.4} the rollers coast for five seconds and only 20 samples of
    // braking follow.
    double brake, after, recorded;  // s
  };
  std::vector<Bench> benches = {{4.7, 0.07, 0.1, 3000}};
  for (const double inertia : {4.7, 60.})
    for (const auto& [strength, drag] : {std::pair{1., 1.}, {3., 3.}, {6., 1.}})
      for (const double fastest : {3000., 6200.}) benches.push_back({inertia, strength, drag, fastest});
  benches.push_back({60, 1, 2.5, 6200});  // whose tyres take more than half of what it gives
  for (const Bench& bench : benches) {
    for (const Foot& foot : {Foot{0, 0, 400},
                             {0, 0, 3},
                             {0.4, 0, 400},
                             {0.4, 0, 3},
                             {0.4, 0.4, 400},
                             {1, 0, 400},
                             {0.4, 0.8, 400},
                             {1, 1, 400},
                             {1, 3, 400},
                             {1, 5, 0.4},
                             {1, 5, 0.8}}) {
      SCOPED_TRACE(testing::Message() << bench.inertia << " kg*m2, engine x " << bench.strength << ", drag x "
                                      << bench.drag << ", " << bench.fastest << " rpm, brake " << foot.brake
                                      << " after " << foot.after << " s, recorded for " << foot.recorded << " s");
      virtualbench::Vehicle vehicle{.roughness = 0};
      for (auto& point : vehicle.torque) point.second *= bench.strength;
      vehicle.rolling *= bench.drag;
      vehicle.rollingPerSpeed *= bench.drag;
      virtualbench::DynoModel model({.inertia = bench.inertia}, {}, vehicle);
      // Zeros: the rollers stand during the second before the start.
      SpeedsAndLoads samples(50);
      // Adds one sample for each 0.02 s of the model, in ten small steps, and asks the condition
      // before each sample. The load stays 0 because this bench measures by the inertia of its
      // rollers alone.
      const auto drive = [&](auto lasts) {
        while (lasts()) {
          for (int i = 0; i < 10; ++i) model.Step(0.002);
          samples.emplace_back(model.RollerRpm(), 0);
        }
      };
      model.throttle = 1;
      for (const auto& [gear, rpm] : {std::pair{1, 5000.}, {2, 5000.}, {3, bench.fastest}}) {
        model.gear = gear;
        // Roller speed times ratio is the engine speed as the rollers see it, so a gear lasts
        // until the rollers have caught up with it.
        drive([&, last = rpm] { return model.RollerRpm() * model.Ratio() < last; });
      }
      // The sample at which the foot goes down, fixed before the coasting starts, so that the
      // checks below can compare coastEnd with it.
      const size_t brakes = samples.size() + size_t(foot.after * 50);
      const double fastest = model.RollerRpm();
      model.throttle = 0;
      model.clutchPressed = true;
      drive([&] { return samples.size() < brakes; });
      // The brake grows with the engine, but not below a fifth: the weakest vehicle, of strength
      // 0.07, still brakes with 0.2 times the given value.
      model.footBrake = foot.brake * std::max(bench.strength, 0.2);
      const size_t last = brakes + size_t(foot.recorded * 50);
      // Stops at a third of the highest speed or when the recording time is over, whichever comes
      // first.
      drive([&] { return model.RollerRpm() > fastest / 3 && samples.size() < last; });
      Engine engine;
      DynoTest& test = Record(engine, samples);
      test.header.inertia.fill(float(bench.inertia));
      test.CalculatePower(HPC_ALL);
      // A coast-down of a second or less before the brake does not count as one.
      EXPECT_EQ(test.parts.Coasts(), foot.brake == 0 || foot.after > 1);
      if (foot.brake > 0) {
        // Braked samples would pass for friction, so the coast-down may reach at most 10 samples,
        // 0.2 s, beyond the brake. Where no coast-down was found, coastEnd may lie as late as the
        // end of the run.
        EXPECT_LE(test.parts.coastEnd, std::max<int>(brakes + 10, test.parts.end));
      }
      if (!test.parts.Coasts()) continue;
      // The other bound: at most two seconds of usable coasting may be lost before the brake or
      // the end of the recording.
      EXPECT_GT(test.parts.coastEnd, int(foot.brake > 0 ? brakes : samples.size()) - 100);
    }
  }
}

// Many benches have no brake of their own: he stops the rollers with his foot, harder or lighter, and may ease it, or
// he only touches the pedal. Some units go on telling the last speed when the rollers stand.
TEST(RunParts, HaveACoastDownUnlessTheRollersAreStoppedRightAfterThePull) {
  const virtualbench::Vehicle motorcycle = {.torque = {{1000, 40}, {6000, 80}, {9500, 70}, {12500, 32}},
                                            .idle = 1600,
                                            .limiter = 10500,
                                            .roughness = 0,
                                            .engineInertia = 0.015,
                                            .gears = {16, 10, 7},
                                            .wheelDiameter = 0.62,
                                            .wheelInertia = 0.5,
                                            .rolling = 60,
                                            .rollingPerSpeed = 0.8};
  struct Driver {
    double closes, clutch, brakes;  // s, until the throttle has closed, and from the end of the pull to each pedal
    double foot, eased;             // on the brake at first, and a second later
  };
  for (const int type : {DT_MOTORCYCLE, DT_CAR_SINGLE_AXLE}) {
    for (const Driver& driver : {Driver{0, 0, 0, 0, 0},
                                 {0.3, 0.7, 0, 0, 0},
                                 {0, 0, 0, 0.3, 0.3},
                                 {0, 0.7, 0.3, 0.6, 0.6},
                                 {0, 0, 0.5, 0.25, 0.25},
                                 {0, 0, 0.5, 0.6, 0.3},
                                 {0, 0, 0.8, 0.6, 0.6},
                                 {0, 0, 0.8, 0.05, 0.05},
                                 {0, 0, 0.8, 0.05, 0}}) {
      SCOPED_TRACE(testing::Message() << "type " << type << ", throttle closes in " << driver.closes
                                      << " s, clutch after " << driver.clutch << " s, brake " << driver.foot
                                      << " after " << driver.brakes << " s");
      const bool isCar = type == DT_CAR_SINGLE_AXLE;
      virtualbench::DynoModel model({.inertia = isCar ? 60. : 19, .diameter = 0.5}, {},
                                    isCar ? virtualbench::Vehicle{.roughness = 0} : motorcycle);
      SpeedsAndLoads samples(50);
      // Below 40 rpm the last speed is repeated, as by the units that go on telling it. Before the
      // pull that last speed is 0, so the start stays at 0 until the rollers exceed 40 rpm.
      const auto pass = [&](double seconds) {
        for (int i = 0; i < seconds * 50; ++i) {
          for (int step = 0; step < 10; ++step) model.Step(0.002);
          samples.emplace_back(model.RollerRpm() > 40 ? model.RollerRpm() : samples.back().first, 0);
        }
      };
      model.throttle = 1;
      model.gear = 3;
      while (model.RollerRpm() * model.Ratio() < model.vehicle.limiter * 0.97) pass(0.02);
      for (double after = 0; !model.Stands(); after += 0.1) {
        // Closes in steps of 0.1 s: with 0.3 it goes to two thirds, one third and zero. The lower
        // limit of 0.1 avoids a division by zero and closes the throttle in the first step.
        model.throttle = std::max(1 - (after + 0.1) / std::max(driver.closes, 0.1), 0.);
        model.clutchPressed = after >= driver.clutch;
        // Nothing until the foot comes, then its first force for a second, then the eased one for
        // as long as the rollers turn.
        model.footBrake = after < driver.brakes ? 0 : after < driver.brakes + 1 ? driver.foot : driver.eased;
        pass(0.1);
      }
      // Three more seconds of standing rollers, in which the recorded speed no longer changes.
      pass(3);
      Engine engine;
      DynoTest& test = Record(engine, samples);
      test.header.dyno_type = type;
      test.header.inertia.fill(float(model.rollers.inertia));
      // Millimetres, for the 0.5 m of the model. This and the inertia must match the simulated
      // bench, or the calculation would work with other rollers than those that made the samples.
      test.header.diameter.fill(500);
      test.CalculatePower(HPC_ALL);
      // Only a foot that leaves the pedal counts as coasting: 0.05 kept on prevents a coast-down,
      // while the same touch released after a second does not.
      EXPECT_EQ(test.parts.Coasts(), driver.eased == 0);
    }
  }
}

// He stays at the limiter, or lifts his foot before he presses the clutch, quickly, slowly or in two steps; and he may
// brake soon, also gently where the toothed wheel runs out of true.
TEST(RunParts, CoastDownFromWhereTheClutchOpens) {
  struct Driver {
    double atLimiter, inGear, coasts, brakes, lifts = 0;  // s
    double foot = 0.4;                                    // on the brake
    double rests = 0;                                     // s with a little throttle left
    double untrue = 0;                                    // by which part of its radius the wheel is out of centre
  };
  // The power of the first driver, who opens the clutch at once and coasts for eight seconds. All
  // the others are measured against it, so he must stay first in the list.
  double atOnce = 0;
  for (const Driver& driver : {Driver{0, 0, 8, 0},
                               {3, 0, 2, 0},
                               {0, 0.3, 8, 0},
                               {0, 0.7, 8, 0},
                               {0, 1, 8, 0},
                               {3, 2, 8, 0},
                               {0, 0, 3, 3},
                               {0, 0, 1.5, 3},
                               {0, 0, 2, 0.6},
                               {0, 1.2, 1, 3},
                               {0, 1, 8, 0, 1.2},
                               {0, 0, 2, 3, 0.8},
                               {1, 0, 8, 0, 0.5},
                               {2, 0.7, 8, 0, 1.2},
                               {0, 0, 3, 8, 0, 0.03},
                               {0, 1.5, 8, 0, 0, 0.4, 1.2},
                               {0, 0, 1.5, 8, 0, 0.06, 0, 0.003}}) {
    SCOPED_TRACE(testing::Message() << driver.atLimiter << " s at the limiter, lifts his foot in " << driver.lifts
                                    << " s, " << driver.inGear << " s in gear, " << driver.coasts << " s of coasting, "
                                    << driver.brakes << " s on the brake with " << driver.foot << ", " << driver.rests
                                    << " s with a little throttle, toothed wheel out of centre by " << driver.untrue);
    virtualbench::DynoModel model({.inertia = 60}, {}, {.roughness = 0, .engineFriction = 14});
    SpeedsAndLoads samples(50);
    // The fixed seed repeats the same errors for each driver and each run of the test.
    std::minstd_rand random(1);
    std::uniform_real_distribution<double> error(-0.1, 0.1);  // rpm, of each reading
    const auto pass = [&](double seconds) {
      for (int i = 0; i < seconds * 50; ++i) {
        const double before = model.Turns(0);
        for (int step = 0; step < 10; ++step) model.Step(0.002);
        // An off-centre wheel makes the speed swing once per turn, and this is the swing averaged
        // over one sample. One turn in 0.02 s is 3000 rpm, hence the factor. With 0.003 the error
        // is at most 0.003 * 2 / 6.28 * 3000, about 2.9 rpm.
        const double shift = std::sin(2 * M_PI * model.Turns(0)) - std::sin(2 * M_PI * before);
        samples.emplace_back(model.RollerRpm() + driver.untrue * shift / (2 * M_PI) * 3000 + error(random), 0);
      }
    };
    model.throttle = 1;
    model.gear = 3;
    while (model.EngineRpm() < 6100 || model.RollerRpm() * model.Ratio() < 6100) pass(0.02);
    pass(driver.atLimiter);
    // With lifts at 0 the loop does not run, so nothing is divided by zero.
    for (double since = 0; since < driver.lifts; since += 0.02) model.throttle = 1 - since / driver.lifts, pass(0.02);
    // Shows in the samples only if rests is greater than 0, since a pass of no seconds takes no
    // step.
    model.throttle = 0.03;
    pass(driver.rests);
    model.throttle = 0;
    pass(driver.inGear);
    model.clutchPressed = true;
    pass(driver.coasts);
    model.footBrake = driver.foot;
    pass(driver.brakes);
    Engine engine;
    DynoTest& test = Record(engine, samples);
    test.header.inertia.fill(60);
    test.CalculatePower(HPC_ALL);
    const float power = test.ChannelOf(CH_ENGINE_HP)->maximum;
    if (atOnce == 0) atOnce = power;
    EXPECT_TRUE(test.parts.Coasts());
    // Engine braking before the clutch opens, or the foot brake after it, would change the
    // friction found and with it the engine's power. Two percent is all that may remain of that.
    EXPECT_NEAR(power, atOnce, atOnce * 0.02);
    // The losses must really have been added: without them the engine's power would not exceed the
    // other by 5 percent.
    EXPECT_GT(power, test.ChannelOf(CH_POWER)->maximum * 1.05);
  }
}

TEST(RunParts, CoastDownForThreeSecondsAlsoAfterASteadyTestAndUnderAWideFilter) {
  constexpr double inertia = 15, lost = 0.6;  // rpm in a sample
  SpeedsAndLoads samples(450, {3000, 500});
  for (int i = 0; i < 150; ++i) samples.emplace_back(samples.back().first - lost, 0);
  // Inertia times deceleration: 0.6 rpm in each of 50 samples is 30 rpm a second, or 3.14 rad/s²,
  // and times 15 that is about 47 N·m. Leaving it out would make the power about 9 percent too
  // low, well outside the tolerance of 2.
  const double friction = inertia * lost * 50 * std::numbers::pi / 30;
  const double power = (500 + friction) * 3000 * std::numbers::pi / 30;
  for (const int16_t width : {20, 60}) {
    SCOPED_TRACE(width);
    Engine engine;
    DynoTest& test = Record(engine, samples, TM_STEADY);
    test.header.LPfilter = width;
    test.CalculatePower(HPC_ALL);
    EXPECT_NEAR(test.ChannelOf(CH_ENGINE_HP)->maximum, power, power * 0.02);
  }
}

// A test of a former version opens without the short one.
TEST(RunParts, OfASteadyTestAreAlsoSpeedsHeldForAShortTimeBesideALongOne) {
  SpeedsAndLoads samples(600, {3000, 500});
  for (int i = 0; i < 50; ++i) samples.emplace_back(3000 + 20 * i, 50);
  // Leaves 110 samples at 4000 rpm, 2.2 seconds, against 11 seconds at 3000 rpm after the lead-in.
  samples.resize(760, {4000, 900});
  Engine engine;
  DynoTest& test = Record(engine, samples, TM_STEADY);
  // About 377 kW for the short hold and 157 kW for the long one, so the maximum tells which of
  // them were counted.
  const double power = 900 * 4000 * std::numbers::pi / 30, former = 500 * 3000 * std::numbers::pi / 30;
  test.CalculatePower(HPC_ALL);
  EXPECT_NEAR(test.ChannelOf(CH_POWER)->maximum, power, power * 0.03);  // with the slip
  test.CalculatePower(HPC_CHECK);
  EXPECT_NEAR(test.ChannelOf(CH_POWER)->maximum, power, power * 0.03);
  // Cleared only after the full calculation and followed by HPC_CHECK alone, so the same samples
  // are now read by the former rule and the long hold gives the maximum.
  test.header.countsShortHolds = false;
  test.CalculatePower(HPC_CHECK);
  EXPECT_NEAR(test.ChannelOf(CH_POWER)->maximum, former, former * 0.03);
}

}  // namespace
