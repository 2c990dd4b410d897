/*
 * Checks the arithmetic behind setting up a test: ramp time and rate, step lists, gear ratios,
 * load cell gain and speed reports. Most cases are tables of input and expected result and need no
 * bench. The ramp and gear cases first point the global EngineControl to a control of their own,
 * and they pass their input through Config, which the functions read.
 */
#include <gmock/gmock.h>

#include "app/config/config.h"
#include "app/testsetup/gear_ratios.h"
#include "app/testsetup/load_cell_calibration.h"
#include "app/testsetup/run_limits.h"
#include "app/testsetup/speed_report.h"
#include "app/testsetup/testsetup.h"
#include "engine/control/qview41.h"
#include "shared/channel_keys.h"
#include "shared/rec_ctrl.h"

using namespace app;
using namespace shared;
using testing::ElementsAre;

namespace {

// Over a span of 3000, 10 seconds give a rate of 300. A steepest rate of 200 stretches that to 15
// seconds, while 0 sets no limit. The rate loses its fraction, 3000 / 7 = 428, and the time is
// rounded to tenths, 3000 / 700 = 4.3. A falling ramp has a negative rate, and with equal limits
// nothing is divided by zero.
TEST(Ramp, DerivesTimeFromRateAndRateFromTime) {
  engine::QVView41 control;
  EngineControl = &control;
  const struct {
    float start, end;
    bool isRateGiven;
    float given, steepest, time, rate;
  } cases[] = {
      {2000, 5000, false, 10, 2000, 10, 300},  {2000, 5000, false, 10, 200, 15, 200},
      {2000, 5000, false, 7, 0, 7, 428},       {2000, 5000, false, 0, 0, 1, 3000},
      {2000, 5000, false, 500, 0, 100, 30},    {2000, 5000, true, 5, 2000, 300, 10},
      {2000, 5000, true, 900, 700, 4.3F, 700}, {6000, 3000, true, 300, 2000, 10, -300},
      {6000, 3000, false, 10, 2000, 10, -300}, {6000, 3000, false, 1, 200, 15, -200},
      {3000, 3000, true, 300, 2000, 0, 300},   {3000, 3000, false, 10, 2000, 10, 0},
  };
  for (const auto& one : cases) {
    // Limits and results of the previous case must not reach this one.
    Config = {};
    SetLimitRpm(Limit::Start, one.start);
    SetLimitRpm(Limit::End, one.end);
    Config.ramp_setting = one.isRateGiven;
    Config.MaxRampRate = one.steepest;
    (one.isRateGiven ? Config.RampRate : Config.RampTime) = one.given;
    // The results are written over the given values, so a second pass has to find the same again,
    // including a rate that has become negative.
    for (int again = 0; again < 2; ++again) {
      RecalcRampTimeRate();
      EXPECT_FLOAT_EQ(Config.RampTime, one.time) << &one - cases;
      EXPECT_FLOAT_EQ(Config.RampRate, one.rate) << &one - cases;
    }
  }
}

TEST(StepLists, AreReadInEveryFormAndWrittenInOne) {
  // Empty lines, percent signs and words such as "many" are passed over.
  for (const char* text : {"20|40|60|", "20|\n40|\n60|\n", "20.0%|40%|60", " 20\r\n\r\n40\nmany\n60\n"}) {
    EXPECT_THAT(ReadStepList(text), ElementsAre(20, 40, 60)) << text;
  }
  // As engine speeds, 2.5 and 200 are too low and are dropped.
  EXPECT_THAT(ReadStepList("2.500\n200\n3000\n", engineSpeeds), ElementsAre(3000));
  EXPECT_EQ(WriteStepList(GenerateStepList(2000, 3000, 500)), "2000|\n2500|\n3000|\n");
  EXPECT_THAT(ReadStepList(WriteStepList({12.5, 100}, "%")), ElementsAre(12.5, 100));
  // The next step, 3000, would pass the end, and the end itself is not added. A step of 0 is
  // replaced by 50, and an end below the start gives no steps.
  EXPECT_THAT(GenerateStepList(2000, 2900, 500), ElementsAre(2000, 2500));
  EXPECT_THAT(GenerateStepList(2000, 2100, 0), ElementsAre(2000, 2050, 2100));
  EXPECT_TRUE(GenerateStepList(4000, 3000, 500).empty());
}

// A zero or missing part counts as 1, and 500:2 = 250 is cut to 127. A label runs from "#" to the
// next space, so "#328:17" is nothing but a label and gives 1.
TEST(GearRatio, OfTwoWheelsIsNeverZeroOrEndless) {
  const std::pair<const char*, double> cases[] = {{"46:16", 2.875}, {"#3 28/14", 2},  {"3", 3},       {"3:0", 3},
                                                  {"0:5", 1},       {"", 1},          {"500:2", 127}, {"#328:17", 1},
                                                  {"4,125", 4.125}, {"#2 4,5:1,5", 3}};
  for (const auto& [text, ratio] : cases) EXPECT_EQ(ParseGearRatio(text), ratio) << text;
}

TEST(GearList, TakesBothDecimalMarks) {
  engine::QVView41 control;
  EngineControl = &control;
  control.ChValue(CH_ROLLER_M, 1000);
  for (const char* list : {"3.5-2.1-1.5", "3,5-2,1-1,5"}) {
    Config.CurrentTestHeader.gears_list = list;
    ParseGearList();
    // A fifth to either side of 3.5 gives these limits. The second gear, 2.1, would end at 2.52 in
    // the same way, so 2.75 lies in no gear and reads 0.
    UpdateCurrentGear(3.7F);  // the first gear begins at 2.8 and ends at 4.2
    EXPECT_EQ(control.ChValue(CH_CURRENT_GEAR), 1) << list;
    UpdateCurrentGear(2.75F);
    EXPECT_EQ(control.ChValue(CH_CURRENT_GEAR), 0) << list;
  }
}

// The low byte holds the gain and the high byte 255 minus the gain: for 6 that is 249 * 256 + 6 =
// 63750.
TEST(LoadCellGain, CarriesItsComplement) {
  EXPECT_EQ(GainCommand(0), 65280);
  EXPECT_EQ(GainCommand(6), 63750);
}

// The indicated speed must exceed the measured one: a difference of 0 fails, 1.54 passes. The
// upper limit grows with the speed, as 9 fails at a measured 50 while 12.4 passes at 87.6.
TEST(SpeedReports, PassOnlyBetweenBothLimits) {
  const std::tuple<float, float, const char*> cases[] = {
      {40, 38.46F, "OK"}, {40, 40, "NOK"}, {100, 85, "NOK"}, {100, 87.6F, "OK"}, {59, 50, "NOK"}};
  for (const auto& [target, measured, verdict] : cases) {
    SpeedReport report;
    report.Record(target, measured, 0);
    report.Finish();
    EXPECT_EQ(report.result, verdict) << target << ' ' << measured;
  }
}

TEST(SpeedReports, KeepTheirFileForm) {
  SpeedReport report{"Alpha Two", "X 12", "195/65 R15", "14/12/2026", {}, {}, {}};
  report.Record(40, 38.46F, 0.7F);
  report.Finish();
  // Spaces become underscores and slashes become hyphens, since a slash would start a new folder.
  EXPECT_EQ(report.ProposedFileName(), "Speed_Cal_Report_Alpha_Two_X_12_195-65_R15_14-12-2026");
  const QString text = report.FileText("Title");
  EXPECT_TRUE(text.startsWith("#Title\r\n#-------------------------\r\nBrand_Model=Alpha Two\r\n"));
  EXPECT_TRUE(text.endsWith("\r\nSpeed=40\t38.5\t1.5\t32\tOK\t39\t\r\nResult=OK\r\n")) << text.toStdString();
  EXPECT_EQ(SpeedReport::FromFileText(text)->FileText("Title"), text);
  report.unit = "MPH";
  EXPECT_EQ(SpeedReport::FromFileText(report.FileText("Title"))->unit, "MPH") << "whatever is chosen later";
  // A line that begins with "#" is skipped, and a reading with too few fields is filled up to six.
  EXPECT_EQ(SpeedReport::FromFileText("#Speed=1\nSpeed=40\t38")->readings.value(0).join(';'), "40;38;;;;");
  EXPECT_FALSE(SpeedReport::FromFileText("a letter"));
}

}  // namespace
