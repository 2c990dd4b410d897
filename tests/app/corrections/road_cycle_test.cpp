/*
 * Checks the parsing of road cycles, the cycle report, the brake table and the losses computed
 * from coefficients. The road cycle tests hand short texts to the parser and look at targets,
 * totals or the message of a refusal.
 */
#include "app/corrections/road/road_cycle.h"

#include <gmock/gmock.h>

#include "app/corrections/losses/losses_table.h"
#include "app/corrections/road/brake_table.h"
#include "app/services/services.h"

using namespace app;

namespace {

TEST(RoadCycle, GivesTheTargetOfEveryMoment) {
  // Each row holds a speed, an end speed that may be left open, a duration and a gear. In the
  // first case the open end is the next row's 50, so halfway through 10 s the target is 25. After
  // the last row, at 99, the end speed stays.
  const struct {
    const char* file;
    double time, target;
  } cases[] = {
      {"0;;10;1\n50;;10;2\n", 5, 25},
      {"0;;10;1\n50;;10;2\n", 15, 50},       // the last open row keeps its speed
      {"0;;10;1\r\n40;20;10;2\r\n", 5, 20},  // an open row before a whole one
      {"0;10;10;1\n30;;5;1", 10, 30},        // an open row moves the end of the one before
      {"// town\n#x=1\n0;12,5;10;1\n", 10, 12.5},
      {"0;10;10;1\n\n10;50;10;1\n", 15, 0},  // a blank line ends it
      {"\xEF\xBB\xBF"
       "10;10;10;1\n20;20;0;1\n",
       99, 20},
  };
  for (const auto& c : cases) EXPECT_EQ(ParseRoadCycle(c.file).At(c.time).target, c.target) << c.file;
}

TEST(RoadCycle, HasTotalsGearsAndATolerance) {
  const RoadCycle cycle = ParseRoadCycle("#SET_THRESHOLD=3.5\n0;10;10;2.5\n\n10;50;5;3.5\n");
  EXPECT_EQ(cycle.CycleTolerance, 3.5);
  EXPECT_EQ(cycle.CycleTotalTime, 15);
  EXPECT_EQ(cycle.CycleMaxSpeed, 50);
  // Gears are rounded with halves going to the even number: 2.5 gives 2 and 3.5 gives 4. The blank
  // line takes up a row, so the second written row has index 2.
  EXPECT_EQ(cycle.Row(0).Gear, 2);
  EXPECT_EQ(cycle.Row(2).Gear, 4);
  // The directive counts only in capitals; otherwise the tolerance is 2.
  EXPECT_EQ(ParseRoadCycle("#set_threshold=1.5\n0;1;1;1").CycleTolerance, 2);
}

TEST(RoadCycle, WhatIsNoCycleIsRefusedInWords) {
  const QByteArray row = "0;10;1;1\n";
  // 2000 rows are the most a cycle may have; the row after them is refused by its number.
  EXPECT_EQ(ParseRoadCycle(row.repeated(2000)).CycleTotalTime, 2000);
  const std::pair<QByteArray, const char*> cases[] = {
      {row.repeated(2001), "Line 2001"}, {row + "10;20;-3;1", "Line 2"},      {row + "1e30;20;3;1", "Line 2"},
      {"Dear Sir,\n" + row, "Line 1"},   {row + QByteArray(9, 0), "no text"}, {"// nothing\n", "no row"}};
  for (const auto& c : cases) {
    EXPECT_THAT(Failure([&c] { ParseRoadCycle(c.first); }).toStdString(), testing::HasSubstr(c.second));
  }
}

TEST(CycleReport, HoldsHalfAnHourAndALimitIsOutside) {
  // 36000 samples of 0.05 s make 1800 s. The split gives a heading, the samples and an empty piece
  // after the last line break, 36002 in all.
  std::vector<CycleSample> samples(36000, {0.05f, 8, 12, 10.25f});
  samples.back() = {1800, 8, 12, 12};
  const QByteArrayList lines = CycleReport(samples).split('\n');
  ASSERT_EQ(lines.size(), 36002);
  EXPECT_EQ(lines[1], "0.050;8;12;10.25;1\r");
  // A value equal to the limit of 12 is already outside and gets 0, while 10.25 gets 1.
  EXPECT_EQ(lines[36000], "1800.000;8;12;12;0\r");
}

TEST(BrakeTable, GoesIntoPacketAndFile) {
  EXPECT_EQ(BrakeTablePacket(), "\x28\x21" + QByteArray(40, 0) + '\x09');
  BrakeTable = {50, 120, -5, 30};
  // Percent become bytes, 100 being 255: 50 gives 0x80 and 30 gives 0x4C, while 120 is cut to 0xFF
  // and -5 to 0. The file below keeps the 120 as it is.
  EXPECT_EQ(BrakeTablePacket().mid(2, 4).toHex(), "80ff004c");
  EXPECT_TRUE(BrakeLinearizationFile().startsWith("250;50\r\n500;120\r\n"));
  EXPECT_TRUE(BrakeLinearizationFile().endsWith("\n10000;0\r\n"));
  // The table is global, so it is emptied for other tests.
  BrakeTable = {};
}

TEST(Losses, FollowTheirCoefficients) {
  const StaticLossesTable table = LossesFromCoefficients("2;0.001", 4000);
  EXPECT_EQ(table[0], (LossPoint{0, 7.4f}));
  // Points are 250 rpm apart, so index 16 is 4000 and the points after the top speed stay empty.
  EXPECT_EQ(table[16], (LossPoint{4000, 11.2f}));
  EXPECT_EQ(table[17], LossPoint());
  EXPECT_EQ(LossesFromCoefficients("K2;0.001", 4000), table);
  EXPECT_EQ(LossesFromCoefficients("1;900", 9000)[19], (LossPoint{4750, 0}));
  EXPECT_EQ(CoastingCurve("K25;7", 4000), CoastingCurve("10;0.1", 4000));
  // 10 Nm at 1500 rpm are 1570.8 W, and divided by 736 that is 2.134.
  EXPECT_NEAR(LossPowerHp(10, 1500), 2.134, 0.001);
}

}  // namespace
