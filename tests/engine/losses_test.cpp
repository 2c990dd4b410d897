/*
 * A synthetic run, a pull followed by a coast-down, has a known wheel and loss power at every
 * sample. It is added to an engine as a test, and the channels that CalculatePower fills are
 * compared with it. HPC_ALL calculates the test, while HPC_CHECK is used to bring back channels
 * that were removed. Some cases call the single steps instead, where the order counts: losses,
 * then totals, then peaks.
 */
#include "engine/power/losses.h"

#include <gtest/gtest.h>

#include "engine/link/daq_link.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"
#include "tests/engine/synthetic_run.h"

using namespace engine;
using namespace shared;

namespace {

TEST(Losses, ComeFromTheCoastDownAtTheSameSpeed) {
  const SyntheticRun run;
  Engine engine;
  DynoTest& test = run.AddTo(engine);
  test.CalculatePower(HPC_ALL);
  const ChannelSeries& losses = *test.ChannelOf(CH_LOSSES_HP);
  const double slowest = run.rpm.back();
  for (int i = 100; i < run.coastStart - 2; ++i) {
    const double expected = run.lossPower[i] * slip * slip;
    // Slower than the coast-down got, they fall with the square of the speed.
    const double square = run.lossPower.back() * std::pow(run.rpm[i] / slowest, 2) * slip * slip;
    // Samples below the slowest speed of the coast-down have no measured loss to compare with and
    // are held against the square law instead.
    ASSERT_NEAR(losses.Raw(i), run.rpm[i] < slowest ? square : expected, expected * 0.02) << i;
  }
}

TEST(Losses, AreNothingForARunThatEndsInThePull) {
  const SyntheticRun run(15, 450);
  Engine engine;
  DynoTest& test = run.AddTo(engine);
  test.CalculatePower(HPC_ALL);
  EXPECT_GT(test.ChannelOf(CH_POWER)->Raw(300), 70000);
  EXPECT_EQ(test.ChannelOf(CH_LOSSES_HP)->Raw(300), 0);
  // Without losses, the engine power is just the power at the rollers.
  EXPECT_EQ(test.ChannelOf(CH_ENGINE_HP)->Raw(300), test.ChannelOf(CH_POWER)->Raw(300));
}

// Once its throttle is closed, the engine's own friction slows the rollers down.
TEST(Losses, AreNothingForAnEngineOnItsOwnBench) {
  for (const bool recalculates : {true, false}) {
    Engine engine;
    DynoTest& test = SyntheticRun().AddTo(engine);
    test.header.dyno_type = DT_ENGINE;
    test.header.RecalculateCoast = recalculates;  // or has those of a former run
    test.CalculatePower(HPC_ALL);
    // A value of 0 is expected both when the coast-down is evaluated and when it is not.
    EXPECT_EQ(test.ChannelOf(CH_LOSSES_HP)->maximum, 0);
    EXPECT_GT(test.ChannelOf(CH_POWER)->maximum, 70000);
    EXPECT_EQ(test.ChannelOf(CH_ENGINE_HP)->maximum, test.ChannelOf(CH_POWER)->maximum);
  }
}

TEST(Losses, AreLeftOutWhenTheCoastDownComesTooEarly) {
  Engine engine;
  DynoTest& test = SyntheticRun().AddTo(engine);
  test.CalculatePower(HPC_ALL);
  // The start is checked only if the coast-down is recalculated: 149 passes without that, and 150
  // just passes with it. The last row has to stay last, as it removes both channels and the calls
  // behind the loop are there to run without them.
  const struct {
    int start;
    bool recalculate, present;
  } cases[] = {{149, false, true}, {150, true, true}, {149, true, false}};  // 10 % of the test
  for (const auto& c : cases) {
    // The start of the coast-down is set by hand, and only the step for the losses is repeated.
    test.parts.end = c.start;
    test.header.RecalculateCoast = c.recalculate;
    CalculateLosses(test);
    EXPECT_EQ(test.FindCh(CH_LOSSES_HP) >= 0, c.present) << c.start;
    EXPECT_EQ(test.FindCh(CH_ENGINE_HP) >= 0, c.present) << c.start;
  }
  CalculateTotals(test);  // goes on without them
  FinaliseOutputs(test);
}

TEST(Losses, TransmissionFactorStaysWithinItsLimits) {
  const SyntheticRun run;
  // 5 % gives a factor of 1.05, but 45 % stops at 1.3 and -20 % at 0.9.
  for (const auto& [percent, factor] : {std::pair(45.0f, 1.3f), {-20.0f, 0.9f}, {5.0f, 1.05f}}) {
    Engine engine;
    DynoTest& test = run.AddTo(engine);
    // Leaves out the losses of the coast-down, so that the factor is all that lies between the two
    // powers.
    test.header.add_losses_test = 0;
    test.header.trans_corr = percent;
    test.CalculatePower(HPC_ALL);
    EXPECT_NEAR(test.ChannelOf(CH_ENGINE_HP)->Raw(300), test.ChannelOf(CH_POWER)->Raw(300) * factor, 1) << percent;
  }
}

TEST(Losses, UncorrectedTorqueIsNothingWhereTheRollersStand) {
  Engine engine;
  DynoTest& test = SyntheticRun().AddTo(engine);
  // Torque is power divided by speed, which at a speed of 0 would be infinite or no number at all.
  for (int i = 0; i < 60; ++i) test.ChannelOf(CH_ROLLER_M)->Write(i, 0);
  test.CalculatePower(HPC_ALL);
  const ChannelSeries& torque = *test.ChannelOf(CH_AUX_TQ);
  for (int i = 0; i < test.header.testsize; ++i) ASSERT_TRUE(std::isfinite(torque.Raw(i))) << i;
  EXPECT_EQ(torque.Raw(20), 0);
  EXPECT_GT(torque.Raw(200), 400);
}

TEST(Losses, NoTorquePeakComesFromRollersThatHaveAllButStopped) {
  Engine engine;
  DynoTest& test = SyntheticRun().AddTo(engine);
  test.CalculatePower(HPC_ALL);
  // Kept from before the two samples are changed, as neither may raise a peak.
  const float peak = test.ChannelOf(CH_TORQUE)->maximum, uncorrected = test.ChannelOf(CH_AUX_TQ)->maximum;
  test.ChannelOf(CH_ROLLER_M)->Write(100, 0.01f);
  // 40 W at 0.01 RPM, or 0.00105 rad/s, would make a torque of some 38,000 Nm and beat any real
  // peak.
  test.ChannelOf(CH_POWER)->Write(100, 40);  // W, what the filters carry over from the neighbours
  CalculateTotals(test);
  // Looks up the maxima again; those from the first calculation would prove nothing.
  FindPeaks(test);
  EXPECT_FLOAT_EQ(test.ChannelOf(CH_TORQUE)->maximum, peak);
  EXPECT_FLOAT_EQ(test.ChannelOf(CH_AUX_TQ)->maximum, uncorrected);
}

TEST(Losses, AreNotThoseOfAFootOnTheBrake) {
  SyntheticRun run;
  // Leaves 250 samples of free coasting. Behind them the speed falls by 50 RPM a sample down to 0,
  // far more than the losses could do. Taken for a coast-down, that part would make the losses
  // much too high.
  run.rpm.resize(run.coastStart + 250);
  for (int i = 0; i < 50; ++i) run.rpm.push_back(std::max(run.rpm.back() - 50, 0.0));
  Engine engine;
  DynoTest& test = run.AddTo(engine);
  test.CalculatePower(HPC_ALL);
  // Near the top of the pull, where the matching speeds are those at the start of the coast-down.
  const int top = run.coastStart - 30;
  EXPECT_NEAR(test.ChannelOf(CH_LOSSES_HP)->Raw(top), run.lossPower[top] * slip * slip, run.lossPower[top] * 0.05);
}

// Somebody has removed a channel before the test was saved.
TEST(Losses, OfAnOpenedTestComeFromItsEnginePowerAndTheOtherWayRound) {
  for (const int16_t isInLosses : {0, 1}) {
    for (const int removed : {CH_LOSSES_HP, CH_ENGINE_HP}) {
      for (const int16_t isRecalculable : {1, 0}) {
        Engine engine;
        DynoTest& test = SyntheticRun().AddTo(engine);
        // The transmission factor lies between the two powers as well and has to be undone on the
        // way back.
        test.header.trans_corr = 5;
        test.header.update_losses_by_comp = isInLosses;
        test.CalculatePower(HPC_ALL);
        const float before = test.ChannelOf(removed)->Raw(300), peak = test.ChannelOf(removed)->maximum;
        test.header.recalculable = isRecalculable;
        // RemoveCh takes an index, hence FindCh.
        test.RemoveCh(test.FindCh(removed));
        test.CalculatePower(HPC_CHECK);
        EXPECT_NEAR(test.ChannelOf(removed)->Raw(300), before, 1) << removed;
        // The peak has to come back too, not just the samples.
        EXPECT_NEAR(test.ChannelOf(removed)->maximum, peak, 1) << removed;
      }
    }
  }
}

TEST(Losses, AnAverageSavedWithoutItsPowerHasItAgain) {
  const std::vector<std::vector<int>> cases = {
      {CH_POWER}, {CH_POWER, CH_ENGINE_HP}, {CH_TORQUE}, {CH_TORQUE, CH_ENGINE_HP}, {CH_POWER, CH_AUX_TQ}};
  // Each case leaves either the power or the torque in the test, and with the speed one follows
  // from the other.
  for (const std::vector<int>& removed : cases) {
    Engine engine;
    DynoTest& test = SyntheticRun().AddTo(engine);
    test.CalculatePower(HPC_ALL);
    std::map<int, float> before;
    for (const int key : {CH_POWER, CH_ENGINE_HP, CH_TORQUE}) before[key] = test.ChannelOf(key)->Raw(300);
    // Set only after the first calculation, which supplies the values to compare with. From here
    // on they have to come from the channels that are left.
    test.header.recalculable = 0;
    for (const int key : removed) test.RemoveCh(test.FindCh(key));
    test.CalculatePower(HPC_CHECK);
    for (const auto& [key, value] : before) {
      EXPECT_NEAR(test.ChannelOf(key)->Raw(300), value, value * 0.001) << key << " without " << removed[0];
      // The position tells how far a channel is filled. Samples brought back without it would not
      // be drawn.
      EXPECT_GT(test.ChannelOf(key)->position, 300) << key << " is not drawn without " << removed[0];
    }
  }
}

TEST(Losses, TheSecondTorqueOfAStoredTestStaysThatOfItsRecording) {
  for (const auto& [recorded, now] : {std::pair(AT_ROLLER, AT_ENGINE_SPEED), {AT_ENGINE_SPEED, AT_ROLLER}}) {
    Engine engine;
    DynoTest& test = SyntheticRun().AddTo(engine);
    engine.link->RecCtrl(CTRL_aux_torque_mode, recorded);
    test.CalculatePower(HPC_ALL);
    const float torque = test.ChannelOf(CH_AUX_TQ)->Raw(300);
    // The setting belongs to the whole engine and changes after the first calculation. The test
    // has to stay with the mode it had then, in both directions.
    engine.link->RecCtrl(CTRL_aux_torque_mode, now);
    test.CalculatePower(HPC_ALL);
    EXPECT_FLOAT_EQ(test.ChannelOf(CH_AUX_TQ)->Raw(300), torque) << recorded;
  }
}

TEST(LossesFit, FindsTheCurveBehindTheSamples) {
  LossesFit fit;
  std::vector<LossesFit::Sample> samples;
  // Torque is exp(A + B * w) with A = 1.5 and B = 0.01. Power is that times w, so at 100 it is
  // exp(2.5) * 100, about 1218.
  for (float w = 50; w < 200; ++w) samples.push_back({w, std::exp(1.5f + 0.01f * w)});
  fit.Fit(samples);
  EXPECT_NEAR(fit.Losses_A, 1.5, 1e-4);
  EXPECT_NEAR(fit.Losses_B, 0.01, 1e-6);
  EXPECT_NEAR(fit.Power(100), std::exp(2.5) * 100, 0.2);

  // Samples at one speed have no slope. B is then 0, and A alone gives the torque: ln 8.
  fit.Fit(std::vector<LossesFit::Sample>(777, {104.7f, 8}));
  EXPECT_EQ(fit.Losses_B, 0) << "one speed only";
  EXPECT_NEAR(fit.Losses_A, std::log(8), 1e-6);

  // The true B would be 0.2, but it is limited to 0.15.
  for (auto& sample : samples) sample.torque = std::exp(0.2f * sample.w);
  fit.Fit(samples);
  EXPECT_EQ(fit.Losses_B, 0.15f);

  // With no samples, A is -100, which makes the torque practically 0.
  fit.Fit({});
  EXPECT_EQ(fit.Losses_A, -100);
  EXPECT_EQ(fit.Losses_B, 0);
}

TEST(Losses, FitStaysCloseToWhatWasMeasured) {
  const SyntheticRun run(15, 4500);
  Engine engine;
  DynoTest& test = run.AddTo(engine, 0.3);
  test.header.UsePolynomCoast = 1;
  test.CalculatePower(HPC_ALL);
  const ChannelSeries& losses = *test.ChannelOf(CH_LOSSES_HP);
  for (int i = 300; i < run.coastStart; ++i)
    ASSERT_NEAR(losses.Raw(i), run.lossPower[i] * slip * slip, run.lossPower[i] * 0.1) << i;

  const float before = losses.Raw(300);
  test.header.RecalculateCoast = 0;  // as a loaded test with its stored coefficients
  test.CalculatePower(HPC_ALL);
  // The same coefficients must give the very same number, so no tolerance is needed.
  EXPECT_EQ(test.ChannelOf(CH_LOSSES_HP)->Raw(300), before);
}

// Tolerance: 2 % of the highest power, outside the ends of the pull.
TEST(PowerCurve, SmoothsSlowAndFastPulls) {
  // The lighter the rollers, the faster the pull and the fewer samples there are to smooth.
  for (const double inertia : {15.0, 4.0, 1.5}) {
    const SyntheticRun run(inertia);
    Engine engine;
    DynoTest& test = run.AddTo(engine, 0.3);
    test.header.UsePolynomHP = 1;
    test.CalculatePower(HPC_ALL);
    const double highest = *std::max_element(run.wheelPower.begin(), run.wheelPower.end()) * slip * slip;
    EXPECT_LT(test.ChannelOf(CH_POWER)->maximum, highest * 1.05) << inertia;
    // A wider limit that takes in the ends of the pull, where a fitted curve tends to swing out.
    // The 2 % below apply from 40 samples inside them.
    for (int i = 50; i < run.coastStart; ++i) ASSERT_LT(std::abs(test.ChannelOf(CH_POWER)->Raw(i)), highest * 1.1) << i;
    for (int i = SyntheticRun::pullStart + 40; i < run.coastStart - 40; ++i)
      ASSERT_NEAR(test.ChannelOf(CH_POWER)->Raw(i), run.wheelPower[i] * slip * slip, highest * 0.02)
          << inertia << " " << i;
  }
}

}  // namespace
