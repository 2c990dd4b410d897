#include "platform/places.h"
#include "shared/chart_options.h"
#include "tests/program/analysis/loaded_tests.h"

namespace app {
namespace {

class Averages : public LoadedTests {
 protected:
  // The engine speed rises from 2000 rpm by 5 with each sample; power and the engine's torque stay as they are.
  static TestId AddFlatRun(int length, float ratio, float watts, float torque, const QString& factor) {
    AddTestToList("Flat");
    EngineControl->testsize(0, length);
    Tests.Text(0, column::Ratio, QString::number(ratio));
    Tests.Text(0, column::CorrectionFactor, factor);
    Tests.Text(0, column::Teeth1, QString::number(21 + ratio * 0.9));
    const int roller = EngineControl->AddCh(0, CH_ROLLER_M, 0), power = EngineControl->AddCh(0, CH_POWER, 0),
              atRoller = EngineControl->AddCh(0, CH_TORQUE, 0);
    for (int at = 0; at < length; ++at) {
      EngineControl->DataMatrix(0, at, roller, float(2000 + 5 * (at - 48)) / ratio);
      EngineControl->DataMatrix(0, at, power, watts);
      EngineControl->DataMatrix(0, at, atRoller, torque * ratio);
    }
    EngineControl->HPcalculate(0, HPC_CHECK);  // as when it is opened
    return Tests.Id(0);
  }
  // Its samples lack the correction for the weather, like those of a recording.
  static double Corrected(int key, int at) { return Sample(0, key, at) * Tests.Number(0, column::CorrectionFactor); }
  static int PositionOf(float rpm) {
    int at = 1;
    while (at < EngineControl->testsize(0) && Sample(0, CH_ROLLER_M, at) * Tests.Number(0, column::Ratio) < rpm) ++at;
    return at;
  }
};

TEST_F(Averages, OfRunsOfDifferentLengthAndGearCountThoseThatReachAPoint) {
  const TestId to4000 = AddFlatRun(450, 2, 60000, 100, ""), to6000 = AddFlatRun(850, 4, 80000, 200, "1.25");
  Bench.GearRatio = 1;
  ASSERT_TRUE(BuildAveragedTest({{to4000, to6000}, {CH_POWER, CH_TORQUE}}));
  EXPECT_EQ(Tests.Number(0, column::Ratio), 3);
  EXPECT_EQ(Bench.GearRatio, 1) << "the next run has the bench's own";
  EXPECT_EQ(Tests.Text(0, column::Channels), "01234:");
  EXPECT_EQ(Tests.Text(0, column::Teeth1), "23");
  EXPECT_NEAR(Sample(0, CH_ENGINE, 50), 2010, 20) << "the curve begins where those of its runs do";
  for (const auto& [rpm, watts, torque] :
       {std::tuple{3000.f, 80000, 175}, {5000.f, 100000, 250}, {5950.f, 100000, 250}}) {
    EXPECT_NEAR(Corrected(CH_POWER, PositionOf(rpm)), watts, 1) << rpm;
    EXPECT_NEAR(Corrected(CH_TORQUE, PositionOf(rpm)) / 3, torque, 0.01) << rpm;
    EXPECT_NEAR(Sample(0, CH_ENGINE, PositionOf(rpm)), rpm, 15);
  }

  Tests.Text(Tests.IndexOf(to4000), column::CorrectionFactor, "1");  // the refresh has worked it out of the weather
  ASSERT_TRUE(BuildAveragedTest({{to4000, to6000}, {CH_POWER, CH_TORQUE}, true}));
  EXPECT_NEAR(Corrected(CH_POWER, 48), 80000, 1);
  EXPECT_NEAR(Corrected(CH_TORQUE, 448), 600, 0.01);  // as recorded
  EXPECT_NEAR(Corrected(CH_POWER, 840), 100000, 1);
  EXPECT_FLOAT_EQ(Sample(0, CH_ENGINE, 248), 3000);
}

TEST_F(Averages, BearWhatTheirRunsHaveInCommon) {
  const TestId first = AddFlatRun(450, 2, 60000, 100, "1.02"), second = AddFlatRun(450, 2, 80000, 100, "1.04");
  for (const int test : {0, 1}) {
    Tests.Text(test, column::Customer, "Ann Miller");
    Tests.Text(test, column::Plate, "B-4711");
    Tests.Text(test, column::Comments, test ? "Map 1" : "Map 2");
    Tests.Text(test, column::CorrectionStandard, "SAE J1349 (298 K)");
  }
  Config.CurrentTestHeader.comment = "Of the next run";
  Config.CurrentTestHeader.customer = "Bob";
  ASSERT_TRUE(BuildAveragedTest({{first, second}, {CH_POWER, CH_TORQUE}}));
  const std::pair<int, const char*> cells[] = {{column::Customer, "Ann Miller"},
                                               {column::Plate, "B-4711"},
                                               {column::Comments, ""},
                                               {column::Displacement, ""},
                                               {column::CorrectionStandard, "SAE J1349 (298 K)"},
                                               {column::CorrectionFactor, "1.03"}};
  const QString path = platform::HomeFolder() + "Average.qvx";
  for (const bool isOpenedAgain : {false, true}) {
    ASSERT_TRUE(!isOpenedAgain || (SaveTestAs(0, path) && LoadTestFile(path)));
    for (const auto& [column, text] : cells) EXPECT_EQ(Tests.Text(0, column), text) << column << isOpenedAgain;
    EXPECT_NEAR(Corrected(CH_POWER, PositionOf(3000)), (60000 * 1.02 + 80000 * 1.04) / 2, 1) << isOpenedAgain;
  }
}

TEST_F(Averages, AreNotEditedByBeingOpened) {
  for (const bool isAverage : {true, false}) {
    AddRun("Run");
    EngineControl->RemoveCh(0, EngineControl->FindCh(0, CH_AUX_TQ));  // as an older program left it
    ASSERT_TRUE(!isAverage || BuildAveragedTest({{Tests.Id(0)}, {CH_POWER, CH_TORQUE}}));
    const QString path = platform::HomeFolder() + (isAverage ? "Mean.qvx" : "Old.qvx");
    ASSERT_TRUE(SaveTestAs(0, path) && LoadTestFile(path));
    EXPECT_EQ(Tests.Text(0, column::Mark), isAverage ? "" : "*") << "the other has its second torque now";
  }
}

TEST_F(Averages, CountOnlyTheCellsThatTellSomething) {
  const TestId first = AddFlatRun(450, 2, 60000, 100, "1"), second = AddFlatRun(450, 2, 80000, 100, "1");
  using namespace column;
  for (const auto& [cell, one, other, mean] : {std::tuple{Displacement, "1998", "-1", "1998"},
                                               {Displacement, "", "1600", "1600"},
                                               {Displacement, "-1", "", ""},
                                               {Temperature, "-4", "", "-4"},
                                               {Temperature, "20", "10", "15"},
                                               {Pressure, "", "", ""}}) {
    Tests.Text(Tests.IndexOf(first), cell, one);
    Tests.Text(Tests.IndexOf(second), cell, other);
    ASSERT_TRUE(BuildAveragedTest({{first, second}, {CH_POWER, CH_TORQUE}}));
    EXPECT_EQ(Tests.Text(0, cell), mean) << one << " and " << other;
  }
}

// Its filter lets the power fall over some samples.
TEST_F(Averages, LeaveOutTheEndOfAShorterRun) {
  const TestId longer = AddFlatRun(850, 2, 80000, 100, "1"), shorter = AddFlatRun(450, 2, 60000, 100, "1");
  constexpr int end = 400;
  for (int at = end - 7; at < 450; ++at) {
    EngineControl->DataMatrix(0, at, EngineControl->FindCh(0, CH_POWER), float(std::max(end - at, 0) * 8000));
    if (at < end) continue;
    EngineControl->DataMatrix(0, at, EngineControl->FindCh(0, CH_ROLLER_M), float(1880 - at + end));
  }
  EngineControl->Test(0, TD_pos_negative, end);
  EngineControl->HPcalculate(0, HPC_CHECK);
  ASSERT_TRUE(BuildAveragedTest({{longer, shorter}, {CH_POWER, CH_TORQUE}}));
  for (int at = 50; at < EngineControl->testsize(0) - 10; ++at)
    ASSERT_NEAR(Sample(0, CH_POWER, at), Sample(0, CH_ENGINE, at) < 3724 ? 70000 : 80000, 1) << at;
}

TEST_F(Averages, OfRunsFromHighToLowSpeedHaveTheirWholeCurve) {
  const TestId falling = AddFlatRun(450, 2, 60000, 100, "1");
  for (int at = 48; at < 450; ++at) {
    const float rpm = float(4000 - 5 * (at - 48));
    EngineControl->DataMatrix(0, at, EngineControl->FindCh(0, CH_ROLLER_M), rpm / 2);
    EngineControl->DataMatrix(0, at, EngineControl->FindCh(0, CH_POWER), rpm * 20);
  }
  EngineControl->Test(0, TD_Test_Mode, int(TM_RAMP));
  EngineControl->HPcalculate(0, HPC_CHECK);
  ASSERT_TRUE(BuildAveragedTest({{falling}, {CH_POWER, CH_TORQUE}}));
  for (const float rpm : {2500.f, 3000.f, 3500.f}) EXPECT_NEAR(Sample(0, CH_POWER, PositionOf(rpm)), rpm * 20, 400);
}

TEST_F(Averages, StayAsTheyAreWhenTheFiltersChangeAndEachHasItsFile) {
  const TestId run = AddFlatRun(450, 2, 60000, 100, "1");
  ASSERT_TRUE(BuildAveragedTest({{run}, {CH_POWER, CH_TORQUE}}));
  ASSERT_TRUE(BuildAveragedTest({{run}, {CH_POWER, CH_TORQUE}, true}));
  const auto samples = [] {
    std::vector<float> all;
    for (const int test : {0, 1})
      for (const int key : {CH_ROLLER_M, CH_POWER, CH_TORQUE})
        for (int at = 1; at < EngineControl->testsize(test); ++at)
          all.push_back(EngineControl->DataMatrixF(test, at, EngineControl->FindCh(test, key)));
    return all;
  };
  const auto unfiltered = samples();
  EngineControl->RollerFilter(7);
  EngineControl->LPfilter(100);
  ApplyFiltersToTests();
  EXPECT_TRUE(samples() == unfiltered);
  EXPECT_FALSE(CanEdit(Tests.Id(0), column::RollerFilter));
  SaveTest(1);
  SaveTest(0);
  EXPECT_NE(TestFilePath(0), TestFilePath(1));
  EXPECT_TRUE(messages.shown.empty());
}

TEST_F(Averages, ADifferenceIsThatOfTheCorrectedValuesAtTheEngine) {
  AddFlatRun(450, 2, 80000, 200, "1.25");
  AddFlatRun(850, 4, 60000, 100, "1");
  CreateDifferenceTest(1, 0);
  const auto shown = [](int key) {
    const int channel = EngineControl->FindCh(0, key);
    return EngineControl->DataMatrix(0, 650, channel) * EngineControl->Info(0, channel, ch_graph_scale).toDouble();
  };
  EXPECT_NEAR(shown(CH_WHP_DIF) * MeasurementUnits.powerFactor, 60000 - 80000 * 1.25, 100);
  EXPECT_NEAR(shown(CH_TQ_DIF) * MeasurementUnits.torqueFactor, 100 - 200 * 1.25, 1);
}

TEST_F(Averages, TheWindowTakesTheTickedTestsWhateverHasComeSince) {
  const double mean = (Power(0) + Power(1)) / 2;
  platform::Form* average = Open("mnAverage", "frmAverageTests");
  EXPECT_TRUE(LooksRight(*average));
  ClickButton(average, "cmdUnselectAll");
  QList<int> ticked;
  for (const auto* item : average->Find<QListWidget>("lstChannels")->findItems("", Qt::MatchContains)) {
    if (item->checkState() == Qt::Checked) ticked << item->data(Qt::UserRole).toInt();
  }
  EXPECT_EQ(ticked, QList<int>({CH_POWER, CH_TORQUE}));
  ClickButton(average, "cmdSelectAll");
  AddRun("Later", 3);
  ClickButton(average, "cmdAceptar");
  ASSERT_EQ(Tests.Count(), 4);
  EXPECT_NEAR(Power(0), mean, 0.3);
  window.optX->setCurrentIndex(2);
  window.UpdateAll(HPC_ALL, -1);
  EXPECT_NEAR(Power(0), mean, 0.3);
  SavePicture(window, "averaged");

  window.tests.ShowHideAll();
  average = Open("mnAverage", "frmAverageTests");
  ClickButton(average, "cmdAceptar");
  EXPECT_EQ(Tests.Count(), 4);
  EXPECT_TRUE(average->IsLoaded());
  EXPECT_EQ(messages.shown.size(), 1u);
}

TEST_F(Averages, OverARangeFollowEachChange) {
  platform::Form* ranges = Open("hp_average", "frmAverageRanges");
  EXPECT_FALSE(window.Find<QAction>("hp_average")->isChecked());
  EXPECT_TRUE(LooksRight(*ranges));
  ClickButton(ranges, "optRange(2)");
  EXPECT_TRUE(window.Find<QAction>("hp_average")->isChecked());
  const double before = Tests.Number(0, column::AverageWheelPower);
  TypeInto(ranges, "txtCampo(3)", "2,5x");
  QTest::keyClick(ranges, Qt::Key_Escape);
  LoadAverageSettings();  // as the end of a run does
  EXPECT_EQ(EngineControl->EnableAverageHP(), 2);
  EXPECT_EQ(EngineControl->avTimeEnd(), 2.5);
  EXPECT_TRUE(Tests.Text(0, column::AverageWheelPower).contains("1..2.5 s"));
  EXPECT_LT(Tests.Number(0, column::AverageWheelPower), before);
}

// As usual, the newer run is the stronger one: all differences of the other are below 0.
TEST_F(Averages, TheChartShowsADifferenceWhateverItsSign) {
  platform::Form* compare = Open("mnCompareChTests", "frmCompareChTests");
  ClickButton(compare, "cmdAceptar");
  constexpr int colour = 0x12CD34;
  EngineControl->SetViewOptions(VI_MAIN, VO_LINE_THICKNESS, 5);  // else it blends with the background
  EngineControl->GchKey(CH_WHP_DIF, ch_color, colour);
  for (const int axis : {GM_MODE_TIME, GM_MODE_SPEED, GM_MODE_RPM}) {
    for (const bool isAlone : {false, true}) {
      window.optX->setCurrentIndex(axis);
      for (const int key : {CH_POWER, CH_ENGINE_HP, CH_TORQUE, CH_EHP_DIF, CH_TQ_DIF})
        EngineControl->GchKey(key, ch_visible, !isAlone);
      EngineControl->Refresh();
      const QImage chart = EngineControl->grab().toImage();
      SavePicture(window, QString("difference %1 %2").arg(axis).arg(isAlone));
      int columns = 0;
      for (int x = chart.width() / 4; x < chart.width() * 3 / 4; ++x) {
        for (int y = 0; y < chart.height(); ++y) {
          if (platform::ColourNumber(chart.pixelColor(x, y)) != colour) continue;
          ++columns;
          break;
        }
      }
      EXPECT_GT(columns, 30) << axis << isAlone;
    }
  }
}

// Its scale then reaches below 0, where the power of the coast-down lies.
TEST_F(Averages, ADifferenceBringsNoCoastDownIntoTheChart) {
  ClickButton(Open("mnCompareChTests", "frmCompareChTests"), "cmdAceptar");
  window.optX->setCurrentIndex(GM_MODE_RPM);
  for (const int key : {CH_ROLLER_M, CH_ENGINE, CH_CALC_RPM}) EngineControl->GchKey(key, ch_visible, 0);
  const auto chart = [](bool hidesNegative) {
    EngineControl->HideNegative(hidesNegative);
    EngineControl->Refresh();
    return EngineControl->grab().toImage();
  };
  EXPECT_EQ(chart(false), chart(true));
}

TEST_F(Averages, TheDifferenceGoesToTheMarkedTest) {
  Config.show_internal_channels = 0;
  platform::Form* compare = Open("mnCompareChTests", "frmCompareChTests");
  auto* grid = compare->Find<platform::FlexGrid>("grd");
  ClickCell(grid, 2, 0);
  ClickCell(grid, 1, 1);
  AddRun("Later");
  EXPECT_TRUE(LooksRight(*compare));
  ClickButton(compare, "cmdAceptar");
  EXPECT_NEAR(Sample(1, CH_WHP_DIF, 200), Sample(2, CH_POWER, 200) / 2, 20);
  EXPECT_EQ(Tests.Text(1, column::Mark), "*");
  const auto listed = window.lstChannels->findItems("WHP Difference", Qt::MatchExactly);
  ASSERT_EQ(listed.size(), 1);
  EXPECT_EQ(listed[0]->checkState(0), Qt::Checked);
  EXPECT_LT(EngineControl->FindCh(0, CH_WHP_DIF), 0);

  compare = Open("mnCompareChTests", "frmCompareChTests");
  RemoveTestFromList(1);
  ClickButton(compare, "cmdAceptar");
  EXPECT_LT(EngineControl->FindCh(1, CH_WHP_DIF), 0);
  EXPECT_EQ(messages.shown.size(), 1u);
}

TEST_F(Averages, ADifferenceFollowsACorrectionOfEitherTest) {
  CreateDifferenceTest(1, 0);
  EngineControl->GchKey(CH_WHP_DIF, ch_visible, 0);
  for (const int corrected : {0, 1}) {
    ClearEditedMark(0);
    const float before = Sample(0, CH_TQ_DIF, 200);
    StoreProperty(Tests.Id(corrected), column::TransmissionCorrection, "20");
    const float torque = Sample(0, CH_TORQUE, 200), difference = torque - Sample(1, CH_TORQUE, 200);
    EXPECT_NEAR(Sample(0, CH_TQ_DIF, 200), difference, torque / 1000) << corrected;
    EXPECT_GT(std::abs(before - difference), torque / 50) << corrected;
    EXPECT_EQ(Tests.Text(0, column::Mark), "*") << corrected;
  }
  EXPECT_EQ(EngineControl->GchKey(CH_WHP_DIF, ch_visible), 0) << "nobody has asked for it again";
}

TEST_F(Averages, DifferencesKeepTheirNameAndTakeTheirScalesAlong) {
  CreateDifferenceTest(0, 1);                                                                // all are below 0
  for (const int key : {CH_WHP_DIF, CH_EHP_DIF}) EngineControl->GchKey(key, ch_visible, 0);  // only torque needs room
  const auto scale = [](int key) {
    const engine::ChannelSeries& channel = *EngineControl->Core().Live().ChannelOf(key);
    return channel.chartBottom / channel.chartTop;
  };
  for (const int hidden : {CH_ENGINE_HP, CH_POWER}) {
    for (const int key : {CH_POWER, CH_ENGINE_HP, CH_TORQUE}) EngineControl->GchKey(key, ch_visible, key != hidden);
    EngineControl->ScaleAdjust();
    EXPECT_LT(scale(CH_TORQUE), -0.05);
    EXPECT_NEAR(scale(CH_TORQUE), scale(CH_ENGINE_HP), 1e-4) << "their zeros are level";
  }

  const QString path = platform::HomeFolder() + "Compared.qvx";
  ASSERT_TRUE(SaveTestAs(1, path));
  RemoveTestFromList(1);
  EngineControl->GchKey(CH_TQ_DIF, ch_name, "TQ Diff");  // as after a start
  ASSERT_TRUE(LoadTestFile(path));
  EXPECT_EQ(EngineControl->GchKey(CH_TQ_DIF, ch_name), "TQ Difference");

  const auto hasScale = [] {
    EngineControl->grab();
    return EngineControl->ScalesQueue().contains(QChar(CH_TQ_DIF));
  };
  EngineControl->SelKey(CH_TQ_DIF);
  EXPECT_TRUE(hasScale());
  RemoveTestFromList(0);
  EXPECT_FALSE(hasScale());
  EXPECT_NE(EngineControl->SelKey(), CH_TQ_DIF);
}

}  // namespace
}  // namespace app
