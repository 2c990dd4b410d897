#include <gtest/gtest.h>

#include "engine/link/daq_link.h"
#include "shared/bench.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"
#include "tests/engine/synthetic_run.h"

using namespace engine;
using namespace shared;

namespace {

std::vector<float> Samples(const DynoTest& test, int key) {
  const ChannelSeries* channel = test.ChannelOf(key);
  if (!channel) return {};
  return {channel->FilteredData(), channel->FilteredData() + channel->size};
}

// Tolerance: 1 % of the highest power, 2 % with a noise of 0.3 rpm, outside the 40 samples over which the filters
// spread the ends of the pull.
TEST(PowerCalculation, AgreesWithInertiaTimesAccelerationTimesSpeed) {
  const SyntheticRun run;
  for (const double noise : {0.0, 0.3}) {
    Engine engine;
    DynoTest& test = run.AddTo(engine, noise);
    test.CalculatePower(HPC_ALL);
    EXPECT_NEAR(test.header.pos_negative, run.coastStart, 2);

    const double highest = *std::max_element(run.wheelPower.begin(), run.wheelPower.end()) * slip * slip;
    const double tolerance = highest * (noise == 0 ? 0.01 : 0.02);
    for (int i = SyntheticRun::pullStart + 40; i < run.coastStart - 40; ++i) {
      const double acceleration = (run.rpm[i + 1] - run.rpm[i - 1]) / 2 / 0.02 * std::numbers::pi / 30 * slip;
      const double omega = run.rpm[i] * std::numbers::pi / 30 * slip;
      ASSERT_NEAR(test.ChannelOf(CH_POWER)->Raw(i), run.inertia * acceleration * omega, tolerance) << i;
      ASSERT_NEAR(test.ChannelOf(CH_ENGINE_HP)->Raw(i), run.enginePower[i] * slip * slip, tolerance) << i;
      const double turning = run.rpm[i] * std::numbers::pi / 30;
      ASSERT_NEAR(test.ChannelOf(CH_TORQUE)->Raw(i) * turning, run.enginePower[i] * slip * slip, tolerance) << i;
    }
    EXPECT_NEAR(test.ChannelOf(CH_POWER)->maximum, highest, tolerance);
    EXPECT_NEAR(test.GetHisto(), 2.5 / slip, 0.011);
    EXPECT_EQ(engine.link->LiveValue(CH_POWER), 0) << "nothing turns on the bench";
  }
}

// The recording begins with the pull, or while the driver still keeps a steady speed. It ends under power, or later.
TEST(PowerCalculation, ALongFilterKeepsThePowerUpToBothEndsOfThePull) {
  const struct {
    int16_t high, low, enhanced;
    int start = SyntheticRun::pullStart, samples = 2000;
  } cases[] = {{7, 20, 0},          {7, 47, 0},          {7, 47, 1},         {7, 150, 0},
               {0, 150, 0},         {7, 47, 0, 50},      {0, 47, 0, 50},     {7, 47, 0, 50, 200},
               {7, 47, 1, 75, 400}, {0, 47, 0, 75, 400}, {7, 20, 0, 75, 400}};
  for (const auto& [high, low, enhanced, start, samples] : cases) {
    SCOPED_TRACE(testing::Message() << high << ' ' << low << ' ' << enhanced << ' ' << start << ' ' << samples);
    const SyntheticRun run(45, samples);
    const double highest = *std::max_element(run.wheelPower.begin(), run.wheelPower.end()) * slip * slip;
    Engine engine;
    DynoTest& test = run.AddTo(engine, 0.1);
    test.header.HFfilter = high;
    test.header.LPfilter = low;
    test.header.EnhancedFilter = enhanced;
    test.header.precount = start;
    test.CalculatePower(HPC_ALL);
    const ChannelSeries& power = *test.ChannelOf(CH_POWER);
    const int end = run.coastStart > 0 ? run.coastStart - 1 : samples - high - 1;
    for (int i = SyntheticRun::pullStart; i < end; ++i)
      ASSERT_NEAR(power.Raw(i), run.wheelPower[i] * slip * slip, highest * 0.03) << i;
    for (int i = run.coastStart + 10; run.coastStart > 0 && i < run.coastStart + 200; ++i)
      ASSERT_NEAR(power.Raw(i), -run.lossPower[i] * slip * slip, highest * 0.03) << i;
  }
}

TEST(PowerCalculation, OfAShortPullHasItsHighestPowerUnderAFilterOfFourSeconds) {
  for (const int samples : {1500, 450}) {  // with its coast-down, and one that ends under power
    const SyntheticRun run(15, samples);
    const double highest = *std::max_element(run.wheelPower.begin(), run.wheelPower.end()) * slip * slip;
    Engine engine;
    DynoTest& test = run.AddTo(engine, 0.1);
    test.header.LPfilter = 200;
    test.CalculatePower(HPC_ALL);
    EXPECT_NEAR(test.ChannelOf(CH_POWER)->maximum, highest, highest * 0.02) << samples;
  }
}

TEST(PowerCalculation, GivesTheSameEveryTime) {
  const SyntheticRun run;
  for (const int curve : {0, 1}) {
    Engine engine;
    DynoTest& test = run.AddTo(engine, 0.3);
    test.header.enable_eng_inertia = 1;
    test.header.engine_inertia = 0.2f;
    test.header.UsePolynomHP = test.header.UsePolynomCoast = static_cast<int8_t>(curve);
    test.CalculatePower(HPC_ALL);
    const int keys[] = {CH_POWER, CH_TORQUE, CH_ENGINE_HP, CH_LOSSES_HP, CH_AUX_TQ};
    std::vector<std::vector<float>> first;
    for (const int key : keys) first.push_back(Samples(test, key));
    test.CalculatePower(HPC_CHECK);
    for (size_t i = 0; i < std::size(keys); ++i) EXPECT_EQ(Samples(test, keys[i]), first[i]) << keys[i];
    test.CalculatePower(HPC_ALL);
    for (size_t i = 0; i < std::size(keys); ++i) EXPECT_EQ(Samples(test, keys[i]), first[i]) << keys[i];
  }
}

TEST(PowerCalculation, SumsTheRollersOfBothAxles) {
  const SyntheticRun run;
  Engine engine;
  DynoTest& single = run.AddTo(engine);
  single.CalculatePower(HPC_ALL);
  const struct {
    int rollers;
    float linkCorrection;
    int8_t transmission;
    float factor;
  } cases[] = {{0x11, 0, 0, 1}, {0x111, 0, 0, 2}, {0x111, 10, 1, 2.1f}, {0x111, 10, 0, 2.1f}};
  for (const auto& c : cases) {
    Engine awdEngine;
    DynoTest& test = run.AddTo(awdEngine);
    test.header._awd_mode = 1;
    test.header.rollers_array = c.rollers;
    test.header.awd_link_corr = c.linkCorrection;
    test.header.transmission = c.transmission;
    for (const int key : {CH_ROLLER1, CH_ROLLER2}) {
      awdEngine.AddCh(0, key, 0);
      for (int i = 0; i < test.header.testsize; ++i) test.ChannelOf(key)->Write(i, test.ChannelOf(CH_ROLLER_M)->Raw(i));
    }
    test.CalculatePower(HPC_ALL);
    const float power = test.ChannelOf(CH_POWER)->Raw(300);
    EXPECT_NEAR(power / single.ChannelOf(CH_POWER)->Raw(300), c.factor, 1e-4) << c.rollers;
    EXPECT_NEAR(test.GetHisto(), 2.48, 0.011);
  }
}

TEST(PowerCalculation, CountsTheEngineAndTheLossesOfTheBenchOnceWhateverTurns) {
  const SyntheticRun run;
  const auto powerOf = [&run](int rollers, bool withExtras) {
    Engine engine;
    DynoTest& test = run.AddTo(engine);
    test.header.rollers_array = rollers;
    for (const int key : {CH_ROLLER1, CH_ROLLER2}) {
      engine.AddCh(0, key, 0);
      for (int i = 0; i < test.header.testsize; ++i) test.ChannelOf(key)->Write(i, test.ChannelOf(CH_ROLLER_M)->Raw(i));
    }
    test.header.ratio_ = 3;
    test.header.engine_inertia = 0.2f;
    test.header.enable_eng_inertia = test.header.static_loss_enabled = withExtras;
    test.lossesValue = {15};
    test.CalculatePower(HPC_ALL);
    return test.ChannelOf(CH_POWER)->Raw(300);
  };
  const float extras = powerOf(1, true) - powerOf(1, false);
  EXPECT_GT(extras, 1000);
  for (const int rollers : {0x11, 0x101, 0x111})
    EXPECT_NEAR(powerOf(rollers, true) - powerOf(rollers, false), extras, extras * 0.001) << rollers;
}

TEST(PowerCalculation, FollowsTheOlderAlgorithmForOlderTests) {
  const SyntheticRun run;
  const struct {
    int16_t setting;
    float version;
    double factor;
  } cases[] = {{1, 4.1f, 1}, {1, 3.4f, 1.0201}, {2, 4.1f, 1.0201}, {0, 3.4f, 1}};
  for (const auto& c : cases) {
    Engine engine;
    engine.options.AlgorithmCompatib = c.setting;
    DynoTest& test = run.AddTo(engine);
    test.header.version = c.version;
    test.CalculatePower(HPC_ALL);
    // The older one takes the speed of the newest sample, 17 samples later.
    const double speed = c.factor == 1 ? 1 : run.rpm[317] / run.rpm[300];
    const double expected = run.wheelPower[300] * slip * slip * c.factor * speed;
    EXPECT_NEAR(test.ChannelOf(CH_POWER)->Raw(300), expected, expected * 0.01) << c.setting << " " << c.version;
  }
}

TEST(PowerCalculation, WorksWithEveryFilterSetting) {
  const SyntheticRun run;
  const struct {
    int16_t roller, high, low, enhanced;
  } cases[] = {{0, 0, 0, 0}, {1, 0, 0, 0}, {2, 0, 0, 0}, {7, 0, 0, 0}, {7, 3, 20, 0}, {0, 20, 50, 1}, {0, 7, 1000, 0}};
  for (const auto& c : cases) {
    Engine engine;
    engine.link->RecCtrl(CTRL_filter_end_active, 1);
    DynoTest& test = run.AddTo(engine);
    test.header.RollerFilter = c.roller;
    test.header.HFfilter = c.high;
    test.header.LPfilter = c.low;
    test.header.EnhancedFilter = c.enhanced;
    test.CalculatePower(HPC_ALL);
    if (c.low > 200) continue;  // longer than the run: it only has to end
    const double expected = run.wheelPower[300] * slip * slip;
    EXPECT_NEAR(test.ChannelOf(CH_POWER)->Raw(300), expected, expected * 0.03) << c.roller << " " << c.high;
  }
}

TEST(PowerCalculation, KeepsThePowerOfATestThatIsNotToBeCalculated) {
  Engine engine;
  DynoTest& test = SyntheticRun().AddTo(engine);
  test.header.recalculable = 0;
  test.header.RecalculateCoast = 0;
  for (const int key : {CH_POWER, CH_TORQUE, CH_LOSSES_HP, CH_ENGINE_HP, CH_CALC_BASE}) {
    const int index = engine.AddCh(0, key, 0);
    for (int i = 0; i < test.header.testsize; ++i) test.DataMatrix(i, index, i < 700 ? i * 10.0f : 100);
  }
  test.ChannelOf(CH_CALC_BASE)->formula = "C32 / 10";
  test.ChannelOf(CH_CALC_BASE)->maxv = 0;
  test.CalculatePower(HPC_ALL);
  const ChannelSeries& power = *test.ChannelOf(CH_POWER);
  EXPECT_EQ(power.Raw(600), 6000);
  EXPECT_EQ(power.maximum, 6990);
  EXPECT_EQ(power.positionOfMaximum, 699);
  EXPECT_EQ(test.ChannelOf(CH_CALC_BASE)->Raw(600), 600);
}

// Its filter then had no figures for the last samples.
TEST(PowerCalculation, DrawsAStoredPowerAsFarAsThereIsAny) {
  Engine engine;
  DynoTest& test = SyntheticRun(45, 400).AddTo(engine);
  test.CalculatePower(HPC_ALL);
  const ChannelSeries& power = *test.ChannelOf(CH_POWER);
  const int32_t end = test.header.power_pos;
  for (int i = end - 5; i < test.header.testsize; ++i) test.DataMatrix(i, test.FindCh(CH_POWER), 0);
  test.CalculatePower(HPC_CHECK);
  EXPECT_EQ(test.header.power_pos, end - 6);
  EXPECT_LE(power.position, end - 6);
}

TEST(PowerCalculation, FormulasSeeTheFinishedPower) {
  for (const int16_t filter : {0, 7}) {
    Engine engine;
    DynoTest& test = SyntheticRun().AddTo(engine);
    test.header.HFfilter = filter;
    test.header.LPfilter = test.header.add_losses_test = 0;
    test.header.trans_corr = -10;  // the torque ends up below what the rollers measured
    for (const auto& [key, formula] : {std::pair(127, "C83 * 1"), {128, "i C32"}, {129, "C33"}, {131, "C81 + C34"}}) {
      ChannelSeries& channel = *test.channels[engine.AddCh(0, key, 0)];
      channel.formula = formula;
      channel.maxv = 0;
    }
    test.CalculatePower(HPC_ALL);
    double sum = 0;
    for (int i = 0; i < 300; ++i) sum += test.ChannelOf(CH_POWER)->Raw(i);
    EXPECT_NEAR(test.ChannelOf(128)->Raw(299), sum, sum * 1e-4) << filter;
    EXPECT_EQ(test.ChannelOf(129)->Raw(299), test.ChannelOf(CH_TORQUE)->Raw(299)) << filter;
    const float both = test.ChannelOf(CH_TORQUE)->Raw(299) + test.ChannelOf(CH_ENGINE_HP)->Raw(299);
    for (const int key : {127, 131}) EXPECT_EQ(test.ChannelOf(key)->Raw(299), both) << "through other formulas";
    EXPECT_EQ(test.ChannelOf(129)->maximum, test.ChannelOf(CH_TORQUE)->maximum) << filter;
  }
}

// A run that ends under power has none for its last samples, since the filters lack those behind them.
TEST(PowerCalculation, FormulasEndWithThePowerThatTheyRead) {
  for (const int filter : {0, 8}) {
    SCOPED_TRACE(filter);
    Engine engine;
    DynoTest& test = SyntheticRun(45, 400).AddTo(engine);
    ChannelSeries& calculated = *test.channels[engine.AddCh(0, CH_CALC_BASE, 0)];
    calculated.formula = "C32 / 2";
    calculated.maxv = 0;
    calculated.filter = filter;
    test.CalculatePower(HPC_ALL);
    const int32_t end = test.header.power_pos;
    ASSERT_LT(end, test.header.testsize - 1);
    const float half = test.ChannelOf(CH_POWER)->Filtered(end) / 2;
    ASSERT_GT(half, 1000);
    EXPECT_NEAR(calculated.Filtered(end), half, half * 0.02);
    EXPECT_TRUE(calculated.HasValue(end));
    EXPECT_FALSE(calculated.HasValue(end + 1));
  }
}

TEST(PowerCalculation, FormulasSeeTheFirstLossesOfANewRun) {
  Engine engine;
  DynoTest& test = SyntheticRun().AddTo(engine);
  ChannelSeries& calculated = *test.channels[engine.AddCh(0, CH_CALC_BASE, 0)];
  calculated.formula = "C3A * 1";
  calculated.maxv = 0;
  test.CalculatePower(HPC_ALL);
  EXPECT_GT(calculated.Raw(300), 100);
  EXPECT_EQ(calculated.Raw(300), test.ChannelOf(CH_LOSSES_HP)->Raw(300));
}

TEST(PowerCalculation, ScalesPowerWithinItsLimits) {
  Engine engine;
  engine.AddTest(100);
  DynoTest& test = *engine.Test(0);
  RollerPowerCalc& calculator = test.calculators[0];
  const struct {
    float minPower, maxPower, minValue, maxValue, horsepower, factor;
  } cases[] = {
      {0, 0, 1.1f, 1.2f, 100, 1.03f},        // no limits: one factor for all
      {100, 200, 1.1f, 1.2f, 50, 1.1f},      // below
      {100, 200, 1.1f, 1.2f, 150, 1.15f},    // between
      {100, 200, 1.1f, 1.2f, 300, 1.2f},     // above
      {100, 200, 0.5f, 1.2f, 50, 1.0f},      // never below 1
      {100, 100, 1.1f, 1.2f, 100.0f, 1.2f},  // both limits are one
  };
  test.header.slip_comp = 1.03f;
  for (const auto& c : cases) {
    test.header.slip_min_power = c.minPower;
    test.header.slip_max_power = c.maxPower;
    test.header.slip_min_value = c.minValue;
    test.header.slip_max_value = c.maxValue;
    EXPECT_NEAR(calculator.PowerFactor(c.horsepower * 735), c.factor, 1e-5) << c.minPower << " " << c.horsepower;
  }

  for (const auto& [slip, kept] : {std::pair(1.2f, 1.05f), {0.9f, 1.0f}, {1.02f, 1.02f}}) {
    test.header.slip = slip;
    calculator.Initialise();
    EXPECT_EQ(test.header.slip, kept);
  }
}

TEST(PowerCalculation, ReadsTheTableOfStaticLosses) {
  Engine engine;
  engine.AddTest(100);
  DynoTest& test = *engine.Test(0);
  RollerPowerCalc& calculator = test.calculators[0];
  test.lossesSpeed = {100, 200, 300, 400};
  test.lossesValue = {1, 5, 7, 4};
  EXPECT_EQ(calculator.StaticLoss(250), 0);
  calculator.addsStaticLosses = true;
  // The line from point to point, and flat outside.
  for (const auto& [speed, loss] :
       {std::pair(50, 1.0f), {100, 1.0f}, {150, 3.0f}, {200, 5.0f}, {250, 6.0f}, {350, 5.5f}, {900, 4.0f}})
    EXPECT_FLOAT_EQ(calculator.StaticLoss(static_cast<float>(speed)), loss) << speed;
}

TEST(PowerCalculation, AddsTheLoadCellWhenItMayCount) {
  const SyntheticRun run;
  const struct {
    const char* what;
    int16_t add, mode, device, braked, disabled;
    float brake;
    bool inRun, inCoast;
  } cases[] = {
      {"off", 0, TM_RAMP, 5, 0, 0, 0, false, false},
      {"inertial run", 1, TM_INERTIAL, 5, 0, 0, 0, false, false},
      {"unit without cell", 1, TM_RAMP, 1, 0, 0, 0, false, false},
      {"on", 1, TM_RAMP, 5, 0, 0, 0, true, true},
      {"not while coasting", 1, TM_RAMP, 5, 0, 1, 0, true, false},
      {"braked coasting", 1, TM_RAMP, 5, 20, 1, 20, true, true},
      {"braked coasting, brake released", 1, TM_RAMP, 5, 20, 0, 0, true, false},
  };
  for (const auto& c : cases) {
    double torque[2][2];
    for (const int loaded : {0, 1}) {
      Engine engine;
      DynoTest& test = run.AddTo(engine);
      test.header.adds_cell = c.add;
      test.header.test_mode = c.mode;
      test.header.qvx_device = c.device;
      test.header.rollers_array = 1;
      test.header.braked_coasting_val = c.braked;
      test.header.disable_cell_coast = c.disabled;
      for (const auto& [key, value] : {std::pair<int, float>(CH_LCELL1, loaded * 100.0f), {CH_BRAKE1, c.brake}}) {
        const int index = engine.AddCh(0, key, 0);
        for (int i = 0; i < test.header.testsize; ++i) test.DataMatrix(i, index, i == 300 || i == 900 ? 0 : value);
      }
      test.CalculatePower(HPC_ALL);
      const auto torqueAt = [&](int i) {
        return test.ChannelOf(CH_POWER)->Raw(i) / (run.rpm[i] * std::numbers::pi / 30);
      };
      torque[loaded][0] = torqueAt(300);
      torque[loaded][1] = torqueAt(900);
    }
    EXPECT_NEAR(torque[1][0] - torque[0][0], c.inRun ? 101 : 0, 0.1) << c.what;
    EXPECT_NEAR(torque[1][1] - torque[0][1], c.inCoast ? 101 : 0, c.braked ? 6 : 0.1) << c.what;
  }
}

TEST(PowerCalculation, ShowsThePowerOfTheRunningRollers) {
  for (const bool bothAxles : {false, true}) {
    Engine engine;
    DynoTest& live = engine.Live();
    live.header.inertia.fill(15);
    live.header._awd_mode = bothAxles;
    live.header.rollers_array = bothAxles ? 0x111 : 0x1;
    engine.link->RecCtrl(CTRL_waiting, WM_MONITOR);
    engine.Process(TEST_GRD, PROC_INIT);

    constexpr double acceleration = 20;  // rad/s^2
    std::array<float, 256> frame{};
    double omega = 50;
    for (int i = 0; i < 130; ++i, omega += acceleration * 0.02) {
      for (const int key : {CH_ROLLER_M, CH_ROLLER1, CH_ROLLER2})
        frame[key] = static_cast<float>(omega * SyntheticRun::rpmPerRadian);
      frame[CH_ACCEL1] = frame[CH_ACCEL2] = acceleration;
      live.StoreFrame(frame.data());
    }
    omega -= acceleration * 0.02;
    const double torque = 15 * acceleration * (bothAxles ? 2 : 1);
    EXPECT_NEAR(engine.link->LiveValue(CH_TORQUE), torque, torque * 0.001);
    EXPECT_NEAR(engine.link->LiveValue(CH_POWER), torque * omega * slip, torque * omega * 0.001);
    EXPECT_NEAR(live.ChannelOf(CH_POWER)->Raw(129 % 50), torque * omega * slip, torque * omega * 0.001);
  }
}

TEST(PowerCalculation, CalculatesARecordedRun) {
  const SyntheticRun run;
  Engine engine;
  engine.Live().header.inertia.fill(static_cast<float>(run.inertia));
  engine.Live().header.rollers_array = 1;
  engine.link->RecCtrl(CTRL_waiting, WM_RECORD);
  engine.Process(TEST_GRD, PROC_INIT);
  std::array<float, 256> frame{};
  const auto next = [&](DynoTest& test, int i) {
    frame[CH_ROLLER_M] = static_cast<float>(run.rpm[i]);
    frame[CH_ACCEL1] =
        static_cast<float>((run.rpm[i] - run.rpm[std::max(i - 1, 0)]) / 0.02 / SyntheticRun::rpmPerRadian);
    test.StoreFrame(frame.data());
  };
  constexpr int start = 150;  // in the pull, the last second before comes from the live test
  for (int i = 0; i < start; ++i) next(engine.Live(), i);

  engine.AddTest(0);
  DynoTest& test = *engine.Test(0);
  for (const int key : {CH_ROLLER_M, CH_ACCEL1}) engine.AddCh(0, key, 0);
  test.header.inertia = engine.Live().header.inertia;
  test.header.dyno_type = DT_CAR_SINGLE_AXLE;
  test.header.precount = 50;
  engine.Process(0, PROC_INIT);
  test.posRecord = 50;
  engine.options.running = 1;
  engine.link->RecCtrl(CTRL_datarec, 1);
  float lowest = 1e9f;
  for (int i = start; i < 1400; ++i) {
    next(test, i);
    if (i < 300) lowest = std::min(lowest, engine.link->LiveValue(CH_POWER));
  }
  EXPECT_GT(lowest, run.wheelPower[start] * 0.8) << "the gauges show no gap where the recording starts";

  engine.link->RecCtrl(CTRL_datarec, 0);
  engine.options.running = 0;
  test.TestSize(test.ChannelOf(CH_ROLLER_M)->position);
  test.CalculatePower(HPC_ALL);
  EXPECT_NEAR(test.header.pos_negative, run.coastStart - start + 50, 2);
  const double highest = *std::max_element(run.wheelPower.begin(), run.wheelPower.end());
  for (int i = start - 10; i < run.coastStart - 40; ++i) {
    // The unit's own acceleration knows no slip.
    ASSERT_NEAR(test.ChannelOf(CH_POWER)->Raw(i - start + 50), run.wheelPower[i] * slip, highest * 0.01) << i;
    ASSERT_NEAR(test.ChannelOf(CH_ENGINE_HP)->Raw(i - start + 50), run.enginePower[i] * slip, highest * 0.01) << i;
  }
}

}  // namespace
