/*
 * The engine keeps a live test, a simulation test and a list of stored ones under one numbering,
 * and the cases follow channels and samples between them. Frames go round in the live test, a ring
 * of 50 samples. Process(0, -1) copies its last second to the start of a stored test, and
 * recording goes on behind it. For that, the channels and TD_PreCount of the stored test have to
 * be set before the call.
 */
#include "engine/engine.h"

#include <gmock/gmock.h>

#include "engine/data/channel_table.h"
#include "engine/data/dyno_test.h"
#include "engine/link/daq_link.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"

using namespace engine;
using namespace shared;

namespace {

class EngineTest : public testing::Test {
 protected:
  Engine engine;
};

}  // namespace

// With nothing stored, 0 and higher numbers give the live test. Otherwise a number that is too
// high gives the last stored test: 5 gives index 2 of three. -1 is the live test, -2 the
// simulation, and below that there is none.
TEST_F(EngineTest, NumbersNameTests) {
  EXPECT_EQ(engine.Test(0), &engine.Live());
  EXPECT_EQ(engine.Test(7), &engine.Live());
  for (int i = 0; i < 3; ++i) engine.AddTest(100);
  EXPECT_EQ(engine.Test(5), engine.stored[2].get());
  EXPECT_EQ(engine.Test(-1), &engine.Live());
  EXPECT_EQ(engine.Test(-2), &engine.Simulation());
  EXPECT_EQ(engine.Test(-3), nullptr);
}

TEST_F(EngineTest, RemovesOneTestOrAll) {
  // A new test goes to the front, so the sizes stand as 102, 101, 100. Removing index 1 leaves 102
  // and 100, which is why 100 is then found at index 1.
  for (int i = 0; i < 3; ++i) engine.AddTest(100 + i);
  engine.RemoveTest(1);
  ASSERT_EQ(engine.stored.size(), 2u);
  EXPECT_EQ(engine.stored[1]->header.testsize, 100);
  // Neither -2 nor an index behind the list removes anything; -1 removes all stored tests.
  engine.RemoveTest(-2);
  engine.RemoveTest(2);
  EXPECT_EQ(engine.stored.size(), 2u);
  engine.RemoveTest(-1);
  EXPECT_TRUE(engine.stored.empty());
}

TEST_F(EngineTest, AddsChannelsOfTheTestsSizeAndMarksThemAvailable) {
  engine.AddTest(100);
  const auto available = [&](int key) { return engine.Live().ChannelOf(key)->available; };
  // Set by hand, to show that a channel known to the hardware keeps this mark when stored tests
  // with it come and go.
  engine.Live().ChannelOf(CH_ENGINE)->available = AVAIL_HW;

  EXPECT_EQ(engine.AddCh(0, 300, 0), -1);
  // AddCh gives back the index of the channel. A key that is already there is not added twice: the
  // second call for the main roller gives 0 again. Key 300 is out of range and gives -1.
  EXPECT_EQ(engine.AddCh(0, CH_ROLLER_M, 0), 0);
  EXPECT_EQ(engine.AddCh(0, CH_ENGINE, 0), 1);
  EXPECT_EQ(engine.AddCh(0, CH_ROLLER_M, 0), 0);
  EXPECT_EQ(engine.Test(0)->ChannelOf(CH_ENGINE)->size, 100);
  EXPECT_EQ(engine.Test(0)->ChannelOf(CH_ENGINE)->name, "Engine");
  EXPECT_EQ(available(CH_ROLLER_M), AVAIL_SW);

  // The only stored test with the main roller goes, so its mark falls back from AVAIL_SW to
  // AVAIL_NONE.
  engine.RemoveTest(0);
  EXPECT_EQ(available(CH_ROLLER_M), AVAIL_NONE);
  EXPECT_EQ(available(CH_ENGINE), AVAIL_HW);
  EXPECT_EQ(engine.AddCh(-2, CH_ENGINE, 0), -1);  // the simulation test has no size yet
}

TEST_F(EngineTest, TheLooksOfALiveChannelReachStoredTestsAndItsUnitDoesNot) {
  engine.AddTest(100);
  engine.AddCh(0, CH_ENGINE, 0);
  const ChannelSeries& stored = *engine.Test(0)->ChannelOf(CH_ENGINE);
  // A copy from before the changes, as the stored unit must be the same after them.
  const QString unit = stored.unit;
  for (const auto& [item, value] : std::initializer_list<std::pair<int, QVariant>>{
           {ch_graph_scale, 2}, {ch_graph_offset, 2}, {ch_unit, "x"}, {ch_filter, 9}, {ch_visible, 0}, {ch_hide, 1}}) {
    // All six items are written to the live channel, but only ch_visible and ch_hide are passed on
    // to the stored one. Scale, offset, unit and filter stay its own.
    engine.LiveChannelInfo(engine.Live().FindCh(CH_ENGINE), item, value);
  }
  EXPECT_EQ(stored.graphScale, 1);
  EXPECT_EQ(stored.graphOffset, 0);
  EXPECT_EQ(stored.unit, unit);
  EXPECT_NE(stored.filter, 9);
  EXPECT_EQ(stored.visible, 0);
  EXPECT_EQ(stored.hide, 1);
}

TEST_F(EngineTest, AnIndexBehindTheLiveChannelsAppendsThem) {
  DynoTest& live = engine.Live();
  while (live.channels.size() > 3) live.RemoveCh(3);
  // Appended channels count on from the last key. With 100 at index 2, asking for index 5 adds
  // 101, 102 and 103.
  live.ChannelInfo(2, ch_key, 100);
  engine.LiveChannelInfo(5, ch_name, "new");
  ASSERT_EQ(live.channels.size(), 6u);
  EXPECT_EQ(live.channels[5]->key, 103);
  EXPECT_EQ(live.channels[5]->name, "new");
  engine.LiveChannelInfo(1000, ch_name, "none");  // there are no more keys than 255
  EXPECT_EQ(live.channels.back()->key, 255);
  EXPECT_NE(live.channels.back()->name, "none");
}

TEST_F(EngineTest, KnowsEveryChannelFromTheStart) {
  const DynoTest& live = engine.Live();
  ASSERT_EQ(live.channels.size(), 221u);
  // The list is not sorted by key: index 19 is key 59, and 20 is key 51. Code that wants a certain
  // key has to go through FindCh or ChannelOf.
  for (const auto& [index, key] : {std::pair{0, 32}, {19, 59}, {20, 51}, {33, 62}, {220, 255}}) {
    EXPECT_EQ(live.channels[index]->key, key);
  }
  for (int key = 0; key < 256; ++key) {
    // Keys 32 to 255 less these three gaps make the 221 channels.
    EXPECT_EQ(live.FindCh(key) < 0, key < 32 || key == 206 || key == 207 || key == 215) << key;
  }

  struct Case {
    int key;
    const char *name, *unit, *formula;
    float rawScale, userScale, graphOffset;
  };
  // The numbers are compared exactly, so the fractions are worked out as floats here instead of
  // being written as rounded decimals.
  for (const Case& row : {Case{57, "Ign. Angle", "º", "", -8 / 91.f, 1, 60},
                          {70, "Temp6", "ºC", "", 0, 1, 1},
                          {81, "Sensor8", "Volt", "", 5 / 1023.f, 1, 0},
                          {101, "CAN VRX6 Curr", "A", "", 1, 0.002f, 0},
                          {107, "CAN VRX4 Vout", "V", "", 1, 2, 0},
                          {109, "CAN VRX2 Temp", "ºC", "", 1, 1, -30},
                          {136, "Calculated ch 8", "u", "", 1, 1, 0},
                          {139, "Distance", "m", "S", 1, 1, 0},
                          {239, "Ext. Analog 24", "v", "", 0.001f, 1, 0},
                          {251, "Rear L-R Diff", "RPM", "C2D - C2F", 1, 1, 0}}) {
    const ChannelSeries& channel = *live.ChannelOf(row.key);
    EXPECT_EQ(channel.name, row.name);
    EXPECT_EQ(channel.unit, row.unit) << row.name;
    EXPECT_EQ(channel.formula, row.formula) << row.name;
    EXPECT_EQ(channel.rawScale, row.rawScale) << row.name;
    EXPECT_EQ(channel.userScale, row.userScale) << row.name;
    EXPECT_EQ(channel.graphOffset, row.graphOffset) << row.name;
  }
  EXPECT_EQ(ChannelTypeName(CT_ATC), "Thermocouple (1000º)");
  EXPECT_EQ(ChannelTypeName(CT_EXT), "KMB External Channel");
}

TEST_F(EngineTest, SamplesThatNeverCameRepeatTheFirstOne) {
  // With no frame before the run, samples 0 to 49 can only be filled once the first recorded one
  // is known. With ten frames, 40 to 49 hold 7 to 16, and 0 to 39 repeat the 7.
  for (const int before : {0, 10}) {
    engine.link->RecCtrl(CTRL_datarec, 0);
    // Empties the ring, or the second round would find frames of the first in it.
    engine.Process(-1, -1);
    std::array<float, 256> frame{};
    frame[CH_ANA3] = 7;
    for (int i = 0; i < before; ++i, ++frame[CH_ANA3]) engine.Live().StoreFrame(frame.data());
    engine.AddTest(200);
    for (const int key : {CH_ROLLER_M, CH_ANA3}) engine.AddCh(0, key, 0);
    DynoTest& test = *engine.Test(0);
    test.Item(TD_PreCount, 50);
    engine.Process(0, -1);
    // Recording goes on behind the 50 samples taken over. With ten frames before, the two frames
    // below put 17 and 18 at 50 and 51.
    test.Item(TD_PosRecord, 50);
    engine.link->RecCtrl(CTRL_datarec, 1);
    for (int i = 0; i < 2; ++i, ++frame[CH_ANA3]) test.StoreFrame(frame.data());
    for (int at = 0; at < 52; ++at)
      EXPECT_EQ(test.ChannelOf(CH_ANA3)->Raw(at), 7 + std::max(at + before - 50, 0)) << at;
  }
}

TEST_F(EngineTest, ARunBeginsWithTheLastSecondBeforeIt) {
  DynoTest& live = engine.Live();
  live.ChannelOf(CH_CALC_BASE)->formula = "C4C * 2";
  engine.Process(-1, -1);
  std::array<float, 256> frame{};
  // 70 frames go once round the ring of 50. The next place is 70 - 50 = 20, which therefore holds
  // the oldest frame, 21, while 19 holds the newest, 70.
  for (int i = 1; i <= 70; ++i) {
    frame[CH_ANA3] = static_cast<float>(i);
    live.StoreFrame(frame.data());
  }
  EXPECT_EQ(live.posRecord, 20);
  EXPECT_EQ(live.ChannelOf(CH_ANA3)->Raw(19), 70);
  EXPECT_EQ(live.ChannelOf(CH_ANA3)->Raw(20), 21);

  engine.AddTest(200);
  engine.AddCh(0, CH_ROLLER_M, 0);
  engine.AddCh(0, CH_ANA3, 0);
  engine.AddCh(0, CH_CALC_BASE, 0);
  engine.Test(0)->ChannelOf(CH_CALC_BASE)->formula = "C4C * 2";
  // With a filter, the channel keeps filtered values besides the raw ones; the end of this case
  // checks that those are renewed too.
  engine.Test(0)->ChannelOf(CH_ANA3)->filter = 4;
  engine.Test(0)->Item(TD_PreCount, 50);
  engine.Process(0, -1);
  const ChannelSeries& stored = *engine.Test(0)->ChannelOf(CH_ANA3);
  // The ring is unrolled from the oldest frame on: 21 at 0 up to 70 at 49. The last value is
  // repeated once at 50, and 51 is still empty.
  for (const auto& [at, value] : {std::pair{0, 21}, {49, 70}, {50, 70}, {51, 0}})
    EXPECT_EQ(stored.Raw(at), value) << at;
  EXPECT_EQ(stored.position, 50);
  // C4C is channel CH_ANA3, which has 31 at sample 10, and twice that is 62.
  EXPECT_EQ(engine.Test(0)->ChannelOf(CH_CALC_BASE)->Raw(10), 62);

  // With -50 the ring keeps its frames: place 0 still has 51, the first of the second round. With
  // -1 it is emptied.
  engine.Process(-1, -50);
  EXPECT_EQ(live.ChannelOf(CH_ANA3)->Raw(0), 51);
  engine.Process(-1, -1);
  EXPECT_EQ(live.ChannelOf(CH_ANA3)->Raw(0), 0);

  // One that has waited meanwhile begins with another second.
  frame[CH_ANA3] = 500;
  // 50 frames replace the whole ring, so none of the values from 21 to 70 may remain in the stored
  // test, not even in its filtered samples.
  for (int i = 0; i < 50; ++i) live.StoreFrame(frame.data());
  engine.Process(0, -1);
  engine.Process(0, 50);
  for (int at = 0; at <= stored.lastFilteredPosition; ++at) EXPECT_EQ(stored.Filtered(at), 500) << at;
}
