#include "shared/bench.h"
#include "shared/chart_options.h"
#include "tests/app/channels/live_table.h"

using namespace app;
using namespace shared;

namespace {

struct TestChannels : LiveTable {
  TestChannels() { control->AddTest(100); }

  int Add(int key) { return control->AddCh(0, key, 100); }
  void Clear() {
    while (control->Test(0, TD_Channels).toInt()) control->RemoveCh(0, 0);
  }
};

TEST_F(TestChannels, TravelWithTheTestFile) {
  Clear();
  control->Test(0, TD_Version, 4);
  const int torque = Add(CH_CALC_TQ2), can = Add(124);  // their characters are "#" and "|"
  control->Info(0, torque, ch_name, "Par");
  control->Info(0, torque, ch_unit, "N*m");
  control->Info(0, torque, ch_maxv, 500);
  control->Info(0, torque, ch_raw_scale, 0.25f);
  control->Info(0, torque, ch_decs, 2);
  control->Info(0, torque, ch_freq, 50);
  control->Info(0, torque, ch_formula, "C31 # 2");
  control->Info(0, can, ch_name, "Öl");
  control->Info(0, can, ch_unit, "ºC");

  const QString header = BuildChannelInfoHeader(0);
  const QStringList lines = header.split("\r\n");
  ASSERT_EQ(lines.size(), 4);
  EXPECT_EQ(lines[0], "channel_info=# 23|Par|N*m| 500| .25| 50| 100|C31 # 2||2|");
  EXPECT_EQ(GetTestChannelString(0), "#|");

  control->AddTest(100);
  Clear();
  for (const QString& line : QString(header).replace('#', QChar(255)).split("\r\n", Qt::SkipEmptyParts)) {
    ParseChannelInfoEntry(0, line.mid(13));
  }
  EXPECT_EQ(GetTestChannelString(0), "#|");
  EXPECT_EQ(BuildChannelInfoHeader(0), header);
}

TEST_F(TestChannels, OldFilesListMeasuredChannelsFirst) {
  Clear();
  control->Test(0, TD_Version, 3);
  for (const int key : {CH_POWER, CH_ANA1, CH_ENGINE})
    control->Info(0, Add(key), ch_chtype, key == CH_POWER ? CT_CHP : CT_A5V);
  QString keys;
  for (const QString& line : BuildChannelInfoHeader(0).split("\r\n")) keys += line.isEmpty() ? '-' : line[13];
  EXPECT_EQ(keys, "J1-2--");
}

TEST_F(TestChannels, AreReadFromShortAndDamagedEntries) {
  Clear();
  ParseChannelInfoEntry(0, "1|Speed|RPM| 9000| 1| 0| 50|");
  ParseChannelInfoEntry(0, "\x05 5|Five|u| 1| 1| 0| 50|||1|");
  ParseChannelInfoEntry(0, "");
  ParseChannelInfoEntry(0, "||Nothing|u| 1| 1| 0| 50|||1|");
  ParseChannelInfoEntry(0, "2 32|Power|HP| 1| 1| 50| 0|||1|");
  EXPECT_EQ(GetTestChannelString(0), "1\x05");
  EXPECT_EQ(control->Info(0, 0, ch_decs), Get(CH_ENGINE, ch_decs));
  EXPECT_EQ(Get(5, ch_name), "Five") << "the bench learns of a channel that it did not know";
  EXPECT_EQ(Get(5, ch_visible), 0);
  EXPECT_EQ(Get(5, ch_chtype), CT_UCC);
}

TEST_F(TestChannels, TakeTheDefinitionOfTheLiveChannel) {
  Set(CH_ANA3, ch_name, "Boost");
  Set(CH_ANA3, ch_filter, 12);
  EXPECT_EQ(CopyChannelToTest(0, CH_ANA3), -1);
  const int boost = Add(CH_ANA3), unknown = Add(5);
  EXPECT_EQ(CopyChannelToTest(0, CH_ANA3), boost);
  EXPECT_EQ(control->Info(0, boost, ch_name), "Boost");
  EXPECT_EQ(control->Info(0, boost, ch_filter), 12);
  if (control->FindGch(5) < 0) {
    EXPECT_EQ(CopyChannelToTest(0, 5), unknown);
    EXPECT_EQ(control->Info(0, unknown, ch_name), "CH 5");
  }
}

TEST_F(TestChannels, ShowTheirMaximaWithAndWithoutLosses) {
  Clear();
  const int wheel = Add(CH_POWER);
  const auto text = [&] { return FormatChannelValueText(0, GM_MODE_TIME, wheel, 1.5f); };
  control->Info(0, wheel, ch_max, 80);
  Set(CH_POWER, ch_decs, 1);
  EXPECT_EQ(text(), "80.0 (80.0) / 1.50");
  const int engine = Add(CH_ENGINE_HP);
  control->Info(0, engine, ch_max, 95);
  EXPECT_EQ(text(), "80.0 (95.0) / 1.50");
  Config.show_only_whp = 1;
  EXPECT_EQ(text(), "80.0 / 1.50");
  control->AddLosses(1);
  EXPECT_EQ(text(), "95.0 / 1.50");
  const int speed = Add(CH_ROLLER_M);
  control->Info(0, speed, ch_max, 1234);
  Set(CH_ROLLER_M, ch_decs, 0);
  EXPECT_EQ(FormatChannelValueText(0, GM_MODE_SPEED, speed, 99.96f), "1234 / 100.0");

  control->DataMatrixF(0, 7, speed, 12.345f);
  control->Info(0, speed, ch_decs, 2);
  EXPECT_EQ(ScaledChannelValue(0, CH_ROLLER_M, 7, true), "12.35");
  EXPECT_EQ(ScaledChannelValue(0, CH_ROLLER_M, 7, false), 12.345f);
  EXPECT_FALSE(ScaledChannelValue(0, CH_ANA1, 7, false).isValid());
}

TEST_F(TestChannels, StartWithTheStaticLossesOfTheBench) {
  Config.SelectedDyno = Config.DynoCount = 1;
  control->LossesRpmArray(TEST_GRD, 2, 3000);
  control->LossesValueArray(TEST_GRD, 2, 4.5f);
  control->AddStaticLosses(1);
  SaveLossesSettings();
  AddStaticLossesToTest(0);
  EXPECT_EQ(control->LossesValueArray(0, 2), 4.5f);
}

TEST_F(TestChannels, KnowTheRollersOfTheirUnit) {
  const std::tuple<int, int, int> cases[] = {{DEVICE_QV4, AWD_2_AWD, 1},
                                             {DEVICE_QV5, AWD_NO, 1},
                                             {DEVICE_QV5, AWD_2_AWD, 0x111},
                                             {DEVICE_QV6, AWD_NO, 0x11111}};
  for (const auto& [model, awd, rollers] : cases) {
    control->Test(0, TD_rollers_array, 0x11111);
    control->Test(0, TD_QVx_device, model);
    control->Test(0, TD_AWD_mode, awd);
    SetTestRollersArray(0);
    EXPECT_EQ(control->Test(0, TD_rollers_array), rollers) << model;
  }
}

}  // namespace
