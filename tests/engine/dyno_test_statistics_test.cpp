/*
 * Checks the averages, positions and gear ratios that are derived from samples. The fixture's run
 * can be worked out by hand: it has 50 samples a second and starts at sample 50, so a sample's
 * time is (index - 50) / 50. The averaging methods leave their results in the test's header and
 * return the ends of the other quantity, times for a range of speeds and speeds for a range of
 * times.
 */
#include <gmock/gmock.h>

#include "engine/data/dyno_test.h"
#include "engine/engine.h"
#include "shared/channel_keys.h"
#include "shared/test_fields.h"

using namespace engine;
using namespace shared;

namespace {

// A run of 4 s after 1 s of pre-count: the rollers speed up from 0 by 10 rpm each sample, then coast down as fast.
class StatisticsTest : public testing::Test {
 protected:
  StatisticsTest() {
    engine.AddTest(250);
    for (const int key : {CH_ROLLER_M, CH_POWER, CH_TORQUE, CH_ENGINE_HP, CH_CALC_RPM}) engine.AddCh(0, key, 0);
    test().header.ratio_ = 2;
    test().header.precount = 50;
    for (int i = 0; i < 250; ++i) {
      const auto speed = static_cast<float>(i < 150 ? i * 10 : 3000 - i * 10);
      test().ChannelOf(CH_ROLLER_M)->Write(i, speed);
      test().ChannelOf(CH_CALC_RPM)->Write(i, 2 * speed);
      test().ChannelOf(CH_POWER)->Write(i, i < 150 ? speed / 10 : -5);
      test().ChannelOf(CH_TORQUE)->Write(i, 4);
      test().ChannelOf(CH_ENGINE_HP)->Write(i, speed / 10 + 1);
    }
    for (const auto& channel : test().channels) channel->position = 250;
  }
  DynoTest& test() const { return *engine.Test(0); }

  Engine engine;
};

}  // namespace

TEST_F(StatisticsTest, AveragesOverEngineSpeedsWherePowerIsMade) {
  // With a ratio of 2 these are roller speeds 600 to 1200. The coast down passes them again, but
  // its power of -5 stays out: on the way up power equals the index, and the mean of 60 to 120 is
  // 90.
  const RangeEnds times = test().SpeedAverages(1200, 2400);  // samples 60 to 120
  EXPECT_FLOAT_EQ(times.first, 0.2f);
  EXPECT_FLOAT_EQ(times.last, 1.4f);
  EXPECT_FLOAT_EQ(test().header.AverageRPM, 1800);
  EXPECT_FLOAT_EQ(test().header.AverageWHP, 90);
  EXPECT_FLOAT_EQ(test().header.AverageEHP, 91);
  EXPECT_FLOAT_EQ(test().header.AverageTQ, 4);

  // The range now ends before sample 100: the mean of 60 to 99 is 79.5.
  test().SpeedAverages(1200, 2400, 100);
  EXPECT_FLOAT_EQ(test().header.AverageWHP, 79.5f);
  test().SpeedAverages(9000, 9900);
  EXPECT_EQ(test().header.AverageWHP, 0);
  EXPECT_EQ(test().header.AverageTQ, 0);
}

TEST_F(StatisticsTest, AveragesOverHeldSpeedsHoweverLongTheyLastedAndHoweverRestless) {
  ChannelSeries& roller = *test().ChannelOf(CH_ROLLER_M);
  for (const auto& [first, end, speed, restless, power] :
       {std::tuple(60, 70, 1000, 1, 60), {80, 140, 1200, 0, 90}, {150, 170, 1500, 5, 120}}) {
    for (int i = first; i < end; ++i) {
      test().parts.held.push_back(i);
      roller.Write(i, static_cast<float>(speed + i % 2 * restless));
      test().ChannelOf(CH_POWER)->Write(i, static_cast<float>(power));
    }
  }
  test().SpeedAverages(1900, 3100);
  // Each held speed counts once: (60 + 90 + 120) / 3 = 90. Weighting by their 10, 60 and 20
  // samples would give 93.3.
  EXPECT_NEAR(test().header.AverageWHP, 90, 0.01);
  test().SpeedAverages(2300, 3100);
  EXPECT_NEAR(test().header.AverageWHP, 105, 0.01);
}

TEST_F(StatisticsTest, AveragesOverTime) {
  RangeEnds speeds = test().TimeAverages(0.2f, 1.4f);
  EXPECT_FLOAT_EQ(speeds.first, 1200);
  EXPECT_FLOAT_EQ(speeds.last, 2400);
  EXPECT_FLOAT_EQ(test().header.AverageWHP, 90);

  speeds = test().TimeAverages(1, 1);  // one second from there
  // 2980 belongs to sample 149, the last one before the coast down.
  EXPECT_FLOAT_EQ(speeds.last, 2980);
  test().TimeAverages(0, 0);
  EXPECT_FLOAT_EQ(speeds.last, 2980);
  test().TimeAverages(100, 200);  // no sample: no division by nothing
  EXPECT_EQ(test().header.AverageWHP, 0);
}

TEST_F(StatisticsTest, FindsTheSampleOfASpeedByItsValue) {
  const int power = test().FindCh(CH_POWER);
  // The rollers pass 1005 near sample 100 and again near 199; the power given tells which of the
  // two is meant.
  EXPECT_NEAR(test().PositionAtSpeed(power, 1005, 100), 100, 1);
  EXPECT_NEAR(test().PositionAtSpeed(power, 1005, -5), 199, 1);
  test().header.pos_negative = 150;
  engine.options.HideNegative = 1;
  // With the negative part hidden from sample 150 on, only the way up is left to search, even for
  // a power of -5.
  EXPECT_NEAR(test().PositionAtSpeed(power, 1005, -5), 100, 1);
  EXPECT_EQ(test().PositionAtSpeed(power, 5000, 100), 0);
  EXPECT_EQ(test().PositionAtSpeed(power, 300, 30), 0);  // passed before the run began
  EXPECT_EQ(test().Duration(), 4);
}

TEST(RatioHistogramTest, FindsTheGearRatioOfAVehicle) {
  Engine engine;
  engine.Process(-1, -1);
  engine.AddTest(300);
  for (const int key : {CH_ROLLER_M, CH_ENGINE, CH_POWER, CH_TORQUE}) engine.AddCh(0, key, 0);
  std::array<float, 256> frame{};
  for (int i = 0; i < 300; ++i) {
    frame[CH_ROLLER_M] = static_cast<float>(1000 + i);
    frame[CH_ENGINE] = 2 * frame[CH_ROLLER_M];
    engine.Live().StoreFrame(frame.data());
    for (const int key : {CH_ROLLER_M, CH_ENGINE}) engine.Test(0)->ChannelOf(key)->Write(i, frame[key]);
  }
  EXPECT_NEAR(engine.Live().GetHisto(), 2, 0.06);  // over the last second, in which the rollers gained speed
  engine.Test(0)->CalculatePower(HPC_ALL);
  EXPECT_FLOAT_EQ(engine.Test(0)->GetHisto(), 1.98f);  // against the roller speed with its slip
  // Places outside 0 to 4999 read the bin at the nearer end.
  EXPECT_EQ(engine.Test(0)->GetHistoV(-3), engine.Test(0)->GetHistoV(0));
  EXPECT_EQ(engine.Test(0)->GetHistoV(6000), engine.Test(0)->GetHistoV(4999));
}

TEST(RatioHistogramTest, KeepsTheMostFrequentRatio) {
  RatioHistogram histogram;
  // Bins are hundredths of a ratio: 2345 / 1000 goes to bin 235, and each such pair adds 3 there.
  histogram.Add(1000, 2345);
  histogram.Add(1000, 2345);
  histogram.Add(1000, 4000);
  // None of these pairs may write outside the bins: a roller at rest, a ratio of 50 that would
  // need bin 5000, a negative ratio, and a quotient too large for a float.
  histogram.Add(0, 4000);
  histogram.Add(1, 50);
  histogram.Add(-1, 50);
  histogram.Add(1e-30f, 1e30f);
  EXPECT_FLOAT_EQ(histogram.ratio, 2.35f);
  EXPECT_EQ(histogram.bins[235], 6);
  EXPECT_EQ(histogram.bins[400], 3);
  EXPECT_EQ(histogram.bins[0], 3);
  EXPECT_EQ(histogram.bins[4999], 0);
  // Fading lowers the counts a little and clears the ratio, although the bins are not empty.
  histogram.Fade();
  EXPECT_FLOAT_EQ(histogram.bins[235], 5.9f);
  EXPECT_EQ(histogram.ratio, 0);
}
