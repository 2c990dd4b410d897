/*
 * One stored test of 100 samples is driven through its numbered items, its channel list and its
 * sample store. The fixture's engine owns that test, and the cases fetch it by number before they
 * use it. Channels have to be added first, because ChannelInfo, RemoveCh and DataMatrix address
 * them by their place in the list, not by key. The last case also needs the link: its settings
 * start the recording, and the end of the run is read back from it.
 */
#include "engine/data/dyno_test.h"

#include <gmock/gmock.h>

#include "engine/engine.h"
#include "engine/link/daq_link.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"

using namespace engine;
using namespace shared;
using testing::ElementsAre;

namespace {

class DynoTestTest : public testing::Test {
 protected:
  // Without a stored test, number 0 would name the live test instead.
  DynoTestTest() { engine.AddTest(100); }
  std::vector<int> Keys() const {
    std::vector<int> keys;
    for (const auto& channel : test().channels) keys.push_back(channel->key);
    return keys;
  }
  DynoTest& test() const { return *engine.Test(0); }

  Engine engine;
};

}  // namespace

TEST_F(DynoTestTest, ItemsReadAsTheyWereWritten) {
  struct Case {
    int item;
    QVariant written, read;
  };
  // 300 comes back as 44 because only the low byte is kept: 300 - 256. TD_Edited reads 1 even
  // after a 0. The place of the power is read from the header before the write and has to be
  // unchanged after it. TD_PosRecord is not limited to the 100 samples of the test, and
  // TD_Ratio_Mode gives back an invalid QVariant.
  for (const auto& [item, written, read] : std::initializer_list<Case>{{TD_Test_Name, "Run 1", "Run 1"},
                                                                       {TD_Slip_Comp, 0.8, 1},
                                                                       {TD_Edited, 0, 1},
                                                                       {TD_Enable_EngInertia, 1, 1.0f},
                                                                       {TD_braked_coasting_val, 300, 44},
                                                                       {TD_PosRecord, 100000, 100000},
                                                                       {TD_Losses_B, 0.25, 0.25},
                                                                       {TD_power_pos, 5, int(test().header.power_pos)},
                                                                       {TD_Ratio_Mode, 1, QVariant()}}) {
    test().Item(item, written);
    EXPECT_EQ(test().Item(item), read) << item;
  }
  test().Item(TD_Inertia1, 2.5);
  test().Item(TD_Diameter3, 320);
  // TD_Inertia1 sets entries 0 and 1 together, while TD_Diameter3 sets entry 3 alone. The rest
  // keep their 1.
  EXPECT_THAT(test().header.inertia, ElementsAre(2.5f, 2.5f, 1, 1, 1));
  EXPECT_THAT(test().header.diameter, ElementsAre(1, 1, 1, 320, 1));
  EXPECT_EQ(test().Item(TD_Inertia1), QVariant(2.5f));
}

TEST_F(DynoTestTest, RollersFollowFromBenchAndDrive) {
  struct Case {
    int device, dyno, awd, transmission, rollers, array;
  };
  // The array holds one hexadecimal digit per place, so 0x1011 leaves out the third from the
  // right. The first two rows differ in the transmission only: the count stays 3, but the array
  // changes from 0x11111 to 0x1011.
  for (const auto& [device, dyno, awd, transmission, rollers, array] : {Case{6, 7, 0, 2, 3, 0x11111},
                                                                        {6, 7, 0, 0, 3, 0x1011},
                                                                        {6, 8, 1, 1, 5, 0x101},
                                                                        {6, 3, 2, 4, 5, 0x10101},
                                                                        {5, 3, 1, 0, 3, 0x111},
                                                                        {5, 3, 0, 2, 1, 0x1},
                                                                        {4, 7, 2, 2, 5, 0x1}}) {
    test().Item(TD_QVx_device, device);
    test().Item(TD_dyno_type, dyno);
    test().Item(TD_AWD_mode, awd);
    test().Item(TD_transmission, transmission);
    // This 0 is not what is read back: the array then follows from the four items written above.
    // It also clears what the row before has left in the same test.
    test().Item(TD_rollers_array, 0);
    EXPECT_EQ(test().Item(TD_rollers), QVariant(rollers)) << device << dyno << awd << transmission;
    EXPECT_EQ(test().Item(TD_rollers_array), QVariant(array)) << device << dyno << awd << transmission;
  }
}

TEST_F(DynoTestTest, ChannelsKeepTheirOrder) {
  for (const int key : {48, 49, 51}) test().AddCh(key, 100);
  // The third argument names the key to insert before: 50 takes index 2 and 51 moves on to 3. Key
  // 256 is out of range and gives -1, while key 0 gives 0 and adds nothing.
  EXPECT_EQ(test().AddCh(50, 100, 51), 2);
  EXPECT_EQ(test().AddCh(256, 100), -1);
  EXPECT_EQ(test().AddCh(0, 100), 0);
  EXPECT_THAT(Keys(), ElementsAre(48, 49, 50, 51));

  // A new key also moves the channel: 49 at index 1 becomes 60 and ends up at index 3. Key 1000 is
  // out of range, so channel 0 stays 48.
  test().ChannelInfo(1, ch_key, 60);
  test().ChannelInfo(0, ch_key, 1000);
  EXPECT_THAT(Keys(), ElementsAre(48, 50, 51, 60));
  EXPECT_EQ(test().FindCh(49), -1);
  EXPECT_EQ(test().FindCh(60), 3);

  // Index 1 is key 50 by now. Its entry in pChannels has to go with it, and the index of 60 drops
  // from 3 to 2. Index 7 lies behind the list and removes nothing.
  test().RemoveCh(1);
  test().RemoveCh(7);
  EXPECT_THAT(Keys(), ElementsAre(48, 51, 60));
  EXPECT_EQ(test().FindCh(60), 2);
  EXPECT_EQ(test().header.pChannels[50], nullptr);
  EXPECT_EQ(test().Item(TD_Channels), QVariant(3));
}

TEST_F(DynoTestTest, TheMainRollerGivesTheTestItsSize) {
  EXPECT_EQ(test().TestSize(), 0);
  test().AddCh(CH_ROLLER_M, 100);
  test().AddCh(CH_ENGINE, 100);
  // Channel 0 is the main roller here, so its size of 80 becomes that of the test. The other way
  // round, TestSize(90) reaches the engine channel too.
  test().ChannelInfo(0, ch_size, 80);
  test().ChannelInfo(0, ch_freq, 25);
  EXPECT_EQ(test().TestSize(), 80);
  EXPECT_EQ(test().Item(TD_Freq0), QVariant(25));
  test().TestSize(90);
  EXPECT_EQ(test().ChannelOf(CH_ENGINE)->size, 90);
}

TEST_F(DynoTestTest, SamplesOfTheHostCountAsRecorded) {
  test().AddCh(CH_ROLLER_M, 100);
  test().AddCh(CH_ENGINE, 100);
  ChannelSeries& channel = *test().ChannelOf(CH_ENGINE);
  // The arguments are position, channel index and value. Position 100 is one behind the last
  // sample and channel 2 does not exist, so neither 9000 may show up in the maximum.
  test().DataMatrix(60, 1, 3000);
  test().DataMatrix(40, 1, -20);
  test().DataMatrixF(61, 1, 4000);
  test().DataMatrix(100, 1, 9000);
  test().DataMatrix(0, 2, 9000);
  EXPECT_EQ(channel.maximum, 4000);
  EXPECT_EQ(channel.minimum, -20);
  // The position is the highest one written, whatever the order: 40 came after 60 and did not pull
  // it back.
  EXPECT_EQ(channel.position, 61);
  EXPECT_EQ(test().DataMatrix(60, 1), 3000);
  // What DataMatrixF wrote at 61 counts for the maximum and the position, but DataMatrix reads
  // another store, which is still 0 there.
  EXPECT_EQ(test().DataMatrix(61, 1), 0);
  EXPECT_EQ(test().DataMatrixF(61, 1), 4000);
  EXPECT_EQ(test().DataMatrix(0, 2), 0);
  EXPECT_EQ(engine.Live().DataMatrix(50, 0), 0);  // the host sees no ring
}

TEST_F(DynoTestTest, AFullTestEndsTheRun) {
  test().AddCh(CH_ROLLER_M, 100);
  test().AddCh(CH_ANA3, 100);
  engine.link->RecCtrl(CTRL_datarec, 1);
  engine.link->RecCtrl(CTRL_waiting, WM_RECORD);
  engine.link->RecCtrl(CTRL_Max_Test_Length, 6000);  // of the next test
  test().Item(TD_PosRecord, 50);
  test().Process(PROC_INIT, HPC_ALL);

  int changes = 0;
  // Connected only after the settings and PROC_INIT, so that the count covers nothing but what the
  // frames cause.
  QObject::connect(&engine, &Engine::OnRecModeChanged, [&] { ++changes; });
  // A frame is indexed by channel key, not by place in the list, hence 256 values.
  std::array<float, 256> frame{};
  for (int i = 50; i < 100; ++i) {
    EXPECT_EQ(changes, 0);
    frame[CH_ANA3] = static_cast<float>(i);
    test().StoreFrame(frame.data());
  }
  EXPECT_EQ(test().posRecord, 100);
  EXPECT_EQ(test().ChannelOf(CH_ANA3)->Raw(99), 99);
  // Samples 50 to 99 are taken, so this frame has no room left. The run ends with a single change
  // of mode, however many frames come after the last free sample.
  test().StoreFrame(frame.data());
  EXPECT_EQ(engine.link->RecCtrl(CTRL_waiting), float(WM_END_NOW));
  EXPECT_EQ(changes, 1);
  EXPECT_EQ(test().Item(TD_End_Reached), QVariant(1));
}
