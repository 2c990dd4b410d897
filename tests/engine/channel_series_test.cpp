/*
 * Checks how a channel's series stores, reads, resizes, smooths and converts samples, using a real
 * engine. Live channels come straight from the engine, while stored ones are added to test 0.
 * Write fills the raw samples and Step derives the filtered ones, so each sample is written before
 * it is stepped. The formula cases set an expression through Info, then ask HasValue whether what
 * it reads was measured at a given sample.
 */
#include "engine/data/channel_series.h"

#include <gmock/gmock.h>

#include "engine/data/dyno_test.h"
#include "engine/engine.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"
#include "shared/slot.h"

using namespace engine;
using namespace shared;
using testing::ElementsAre;

namespace {

class ChannelSeriesTest : public testing::Test {
 protected:
  // A channel of a stored test, away from index 0.
  ChannelSeries& Add(int key, int count) {
    // The test is made once, with the count of the first call; later channels join it and share
    // its header.
    if (engine.stored.empty()) engine.AddTest(count);
    return *engine.Test(0)->channels[engine.AddCh(0, key, count)];
  }
  static std::vector<float> FilteredSamples(const ChannelSeries& channel) {
    return {channel.FilteredData(), channel.FilteredData() + channel.size};
  }

  Engine engine;
};

}  // namespace

TEST_F(ChannelSeriesTest, ReadsTheLiveRingAroundAndStoredSamplesWithinTheirRange) {
  ChannelSeries& live = *engine.Live().ChannelOf(CH_ENGINE);
  live.Write(23, 7);
  live.Write(73, 9);  // writes do not go round
  // Reads wrap: 123 lies whole rounds beyond 23 and finds its 7. Had the write at 73 wrapped onto
  // the same slot, this would be 9.
  EXPECT_EQ(live.Raw(123), 7);
  EXPECT_EQ(live.Filtered(123), 0);
  EXPECT_EQ(live.Raw(-1), 0);

  ChannelSeries& stored = Add(CH_ENGINE, 60);
  stored.Write(59, 5);
  stored.Write(60, 5);
  stored.Write(-1, 5);
  EXPECT_EQ(stored.Raw(59), 5);
  EXPECT_EQ(stored.Raw(60), 0);
  EXPECT_EQ(stored.Raw(-1), 0);
}

TEST_F(ChannelSeriesTest, KeepsItsSamplesWhenItShrinksAndGrows) {
  ChannelSeries& channel = Add(CH_ENGINE, 10);
  channel.Write(4, 1.5f);
  channel.Write(9, 3);
  EXPECT_TRUE(channel.Resize(5));
  EXPECT_EQ(channel.Raw(9), 0);
  // Sample 4 lies within the shortest size, 5, and so survives both changes; samples gained by
  // growing read 0.
  EXPECT_TRUE(channel.Resize(100000));
  EXPECT_EQ(channel.Raw(4), 1.5f);
  EXPECT_EQ(channel.Raw(99999), 0);
  EXPECT_FALSE(channel.Resize(INT32_MAX));
  EXPECT_FALSE(channel.Resize(-1));
  EXPECT_EQ(channel.size, 100000);
}

TEST_F(ChannelSeriesTest, MainRollerNeverStandsStillWhereTheRunBegins) {
  for (const int key : {CH_ROLLER_M, CH_ROLLER1}) {
    ChannelSeries& channel = Add(key, 60);
    channel.Write(49, 800);
    channel.Write(50, 0);
    // The main roller's 0 at sample 50 is replaced by the 800 before it, while CH_ROLLER1 keeps
    // its 0.
    EXPECT_EQ(channel.Raw(50), key == CH_ROLLER_M ? 800 : 0);
  }
}

TEST_F(ChannelSeriesTest, SmoothingGoesBackToWhereTheSampleWas) {
  ChannelSeries& channel = Add(CH_ANA3, 8);
  engine.Test(0)->header.delay_comp = 0;
  const float input[] = {8, 8, 8, 16, 16, 16, 16, 16};
  for (int i = 0; i < 8; ++i) channel.Write(i, input[i]);

  channel.filter = 3;  // each output is the average of an average, three samples late
  for (int i = 0; i < 8; ++i) channel.Step(i, true);
  // Inputs 0 to 2 are all 8, so the 10 in output 0 can only come from the 16s that begin at sample
  // 3: results are stored at an earlier place than the newest sample they average. Nothing is
  // moved into the last place, which stays 0.
  EXPECT_THAT(FilteredSamples(channel), ElementsAre(10, 12, 13.5f, 14.5f, 15.125f, 15.75f, 16, 0));
  EXPECT_EQ(channel.Raw(3), 16);

  channel.filter = 0;
  for (int i = 0; i < 8; ++i) channel.Step(i, true);
  EXPECT_THAT(FilteredSamples(channel), testing::ElementsAreArray(input));
}

TEST_F(ChannelSeriesTest, WindowAboveTheStagesActsAsTheLargest) {
  std::vector<float> results[2];
  // Both channels get the same 300 samples, more than either setting, so a window that really grew
  // to 250 would show.
  for (const int filter : {199, 250}) {
    ChannelSeries& channel = Add(filter == 199 ? CH_ANA3 : CH_ANA4, 300);
    channel.filter = filter;
    for (int i = 0; i < 300; ++i) {
      channel.Write(i, static_cast<float>(i % 7));
      channel.Step(i, true);
    }
    results[filter == 250] = FilteredSamples(channel);
  }
  EXPECT_EQ(results[0], results[1]);
}

TEST_F(ChannelSeriesTest, MaximumCountsOnlyWithinTheRun) {
  ChannelSeries& channel = Add(CH_ENGINE, 200);
  engine.Test(0)->header.postcount = 10;
  struct Case {
    int at;
    float maximum;
    int position;
  };
  // The run covers samples 50 to 189: with 200 samples and a postcount of 10 it ends before 190. A
  // position outside it, such as 30, leaves both fields alone, while -1 stands for no position and
  // changes only the maximum.
  for (const auto& [at, maximum, position] : {Case{30, 1, 60}, {-1, 5, 60}, {50, 5, 50}, {189, 5, 189}, {190, 1, 60}}) {
    channel.maximum = 1;
    channel.positionOfMaximum = 60;
    channel.SetMaximum(5, at);
    EXPECT_EQ(channel.maximum, maximum) << at;
    EXPECT_EQ(channel.positionOfMaximum, position) << at;
  }
  // Zero resets the maximum, though it is below the 1 left by the last case and sample 0 lies
  // before the run.
  channel.SetMaximum(0, 0);
  EXPECT_EQ(channel.maximum, 0);
}

TEST_F(ChannelSeriesTest, CalibrationTableEndsWhereItsInputsFall) {
  ChannelSeries& channel = *engine.Live().ChannelOf(CH_ANA3);
  channel.calibrationIn = {0, 1, 2, 0};
  channel.calibrationOut = {10, 20, 40, 99};
  // The padding is zeros. The first input that falls, here from 2 to 0, already ends the table, so
  // the 99 is not used.
  channel.calibrationIn.resize(20);
  channel.calibrationOut.resize(20);
  EXPECT_EQ(channel.Evaluate(1.5f, 0), 1.5f);
  channel.interpolate = 1;
  for (const auto& [input, output] : {std::pair{-3.f, 10.f}, {0.5f, 15}, {1, 20}, {1.5f, 30}, {5, 40}}) {
    EXPECT_EQ(channel.Evaluate(input, 0), output) << input;
  }
}

TEST_F(ChannelSeriesTest, CalibrationTableMayFall) {
  ChannelSeries& channel = *engine.Live().ChannelOf(CH_ANA3);
  channel.interpolate = 1;
  const struct {
    std::vector<float> in, out;
    float low, middle, high;  // at 0.25, 2 and 9
  } cases[] = {{{4.5f, 3, 1, 0.5f}, {-20, 20, 80, 120}, 120, 50, -20},
               {{5, 2.5f, 0}, {100, 50, 0}, 5, 40, 100},
               {{5, 0}, {100, 0}, 5, 40, 100}};
  // The first table ends at 0.5, so 0.25 gives 120; taking the zero padding for a point would give
  // 60. In the other two, an input of 0 is a real last point, and 0.25 gives 5.
  for (const auto& [in, out, low, middle, high] : cases) {
    channel.calibrationIn = in;
    channel.calibrationOut = out;
    channel.calibrationIn.resize(20);
    channel.calibrationOut.resize(20);
    EXPECT_FLOAT_EQ(channel.Evaluate(0.25f, 0), low) << in.size();
    EXPECT_FLOAT_EQ(channel.Evaluate(2, 0), middle) << in.size();
    EXPECT_FLOAT_EQ(channel.Evaluate(9, 0), high) << in.size();
  }
}

TEST_F(ChannelSeriesTest, AttributesReadAsTheyWereWritten) {
  ChannelSeries& live = *engine.Live().ChannelOf(CH_ANA3);
  struct Case {
    int item;
    QVariant written, read;
  };
  // Reading can differ from writing: 70000.7 loses its fraction, a colour its top byte, and
  // ch_preset comes back as an invalid QVariant.
  for (const auto& [item, written, read] : std::initializer_list<Case>{{ch_name, "Boost", "Boost"},
                                                                       {ch_raw_scale, 0.25, 0.25},
                                                                       {ch_visible, -1, -1},
                                                                       {ch_decs, "3", 3},
                                                                       {ch_group, 65537, 1},  // 16 bits
                                                                       {ch_maxAT, 70000.7, 70000},
                                                                       {ch_pos, 12, 12},
                                                                       {ch_color, 0xFF123456, 0x123456},
                                                                       {ch_debug, 1, 0},
                                                                       {ch_IsPower, 1, 0},
                                                                       {ch_preset, 1, QVariant()}}) {
    live.Info(item, written);
    EXPECT_EQ(live.Info(item), read) << item;
  }
  // The static loss is taken off the minimum: 5 - 2 = 3.
  live.minimum = 5;
  live.staticLossOffset = 2;
  EXPECT_EQ(live.Info(ch_min), QVariant(3));

  ChannelSeries& stored = Add(CH_ANA3, 10);
  stored.Info(ch_color, 0x123456);
  EXPECT_EQ(stored.Info(ch_color), QVariant(0));
}

TEST_F(ChannelSeriesTest, AFormulaHasAValueWhereWhatItTakesHas) {
  constexpr int missing = 60, measured = 70;
  for (const int key : {int(CH_ROLLER_M), int(CH_OBD_ENGINE_TEMP)}) Add(key, 100);
  ValueSlot coolant;
  coolant.Store(90);
  engine.Test(0)->ChannelOf(CH_OBD_ENGINE_TEMP)->Write(measured, coolant.Load());
  Add(129, 100).Info(ch_formula, "C92 + 1");
  Add(130, 100).Info(ch_formula, "C82 + C80");  // over itself, and over one that reads it
  ChannelSeries& channel = Add(128, 100);
  const struct {
    const char* formula;
    bool whileMissing, whileMeasured;
  } rows[] = {
      {"C92 * 1.8 + 32", false, true},
      {"C81 * 2", false, true},
      {"(C92 > 100) ? 1 : 0", false, true},
      {"(C92 > 0) ? C92 : C30", true, true},  // another one stands in
      {"(C30 > 1000) ? C92 : C30", true, true},
      {"7 + K1", true, true},
      {"C93 + 1", false, false},  // an instrument that the test lacks
      {"C2D + 1", true, true},    // a roller set that the bench lacks
      {"C80 * 0 + 5", true, true},
      {"C82 + 1", true, true},
  };
  // This channel's own samples are not written, so the answer rests on its formula and the
  // operands at that sample. Formulas name keys in hexadecimal: C81 is 129, which lacks a value
  // when C92 does. A loop, such as C80 over itself, has to end and counts as present.
  for (const auto& row : rows) {
    channel.Info(ch_formula, row.formula);  // as a file that is opened: nothing is calculated
    EXPECT_EQ(channel.HasValue(missing), row.whileMissing) << row.formula;
    EXPECT_EQ(channel.HasValue(measured), row.whileMeasured) << row.formula;
  }
}

// If each of these formulas asked those that it reads anew, this would not end.
TEST_F(ChannelSeriesTest, AFormulaIsAskedOnceHoweverManyReadIt) {
  constexpr int at = 60, first = CH_OBD_ENGINE_TEMP, last = first + 60;
  for (int key = first; key <= last; ++key) Add(key, 100).Write(at, key == first ? 0 : 1);
  for (int key = first + 1; key <= last; ++key) {
    // Each key reads the two before it, so repeated asking would grow like the Fibonacci numbers,
    // past a trillion after 60 steps. The digits come in lower case, hence toUpper.
    const QString formula = QString("C%1 + C%2").arg(key - 1, 0, 16).arg(std::max(key - 2, first), 0, 16).toUpper();
    engine.Test(0)->ChannelOf(key)->Info(ch_formula, formula);
  }
  const ChannelSeries& channel = *engine.Test(0)->ChannelOf(last);
  EXPECT_FALSE(channel.HasValue(at));
  engine.Test(0)->ChannelOf(first)->Write(at, 90);
  // The answer follows the new sample, so what was found for the first question must not outlive
  // it.
  EXPECT_TRUE(channel.HasValue(at));
}

TEST_F(ChannelSeriesTest, NewChannelIsNamedByItsKey) {
  EXPECT_EQ(ChannelSeries(5, 1, engine.Live()).name, "CH  5");
  EXPECT_EQ(ChannelSeries(0xAB, 1, engine.Live()).name, "CH AB");
}
