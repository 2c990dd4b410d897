/*
 * Checks what is worked out for a test once its samples exist: engine values and scales, load cell
 * signs, filter widths, transmission losses, names, peaks, differences and comments. A case builds
 * a test, from constant channels with Make or from a run with Record, then changes cells, channels
 * or settings, calls the processing function and reads the outcome from the list, the engine or
 * both. List and engine share the index of a test, and a new test takes index 0, so older ones
 * move down.
 */
#include "recorded_tests.h"
#include "shared/chart_options.h"

using namespace app;
using namespace shared;

namespace {

struct Processing : RecordedTests {
  // A test of so many samples, each channel with one value.
  void Make(int length, const QMap<int, float>& values) {
    // Adding the list entry also creates test 0 in the engine, which the size and the channels
    // below are written to.
    AddTestToList("run");
    engine.testsize(0, length);
    engine.Test(0, TD_PreCount, 50);
    for (auto value = values.begin(); value != values.end(); ++value) {
      // AddCh returns the index of the channel within this test, which DataMatrix wants; a key has
      // to go through FindCh first.
      const int channel = engine.AddCh(0, value.key(), length);
      for (int i = 0; i < length; ++i) engine.DataMatrix(0, i, channel, value.value());
    }
  }
  float Scale(int key) const { return engine.Info(0, engine.FindCh(0, key), ch_graph_scale).toFloat(); }
};

// The engine learns of edited cells through ApplyTestGridValues, so the call is repeated after the
// changes below.
TEST_F(Processing, CarriesTheListIntoTheEngine) {
  Make(60, {{CH_ROLLER_M, 9.55f}, {CH_POWER, 1}, {CH_TORQUE, 1}, {CH_AUX_TQ, 1}});
  for (const auto& [column, text] : {std::pair(column::Inertia1, "11.5"),
                                     {column::DrivetrainCorrected, "Y"},
                                     {column::DrivetrainInertia, "2"},
                                     {column::EngineCorrected, "Y"},
                                     {column::EngineInertia, ".25"},
                                     {column::TransmissionCorrection, "45"},
                                     {column::Weight, "1250"},
                                     {column::Temperature, "40"},
                                     {column::Pressure, "1000"},
                                     {column::Humidity, "50"},
                                     {column::CorrectionStandard, "ISO 1585"},
                                     {column::CorrectionFactor, ""},
                                     {column::Ratio, "2"},
                                     {column::SlipCompensation, "1"},
                                     {column::Diameter1, "0"}}) {
    Tests.Text(0, column, text);
  }
  ApplyTestGridValues(0);
  EXPECT_EQ(Cell(0, column::CorrectionFactor), "+1.054");  // warmer than the standard allows
  EXPECT_FLOAT_EQ(engine.Test(0, TD_WSCorrFactor).toFloat(), 1.054f);
  // Inertia1 and the drivetrain's inertia are added, 11.5 + 2 = 13.5, while the engine's .25 is
  // kept as a value of its own.
  EXPECT_EQ(engine.Test(0, TD_Inertia1), 13.5f);
  EXPECT_EQ(engine.Test(0, TD_EngineInertia), 0.25f);
  // The engine gets at most 30 here, although the cell keeps the 45 that was entered.
  EXPECT_EQ(engine.Test(0, TD_TransCorr), 30);
  EXPECT_EQ(Cell(0, column::TransmissionCorrection), "45");

  Tests.Number(0, column::CorrectionFactor, 0);  // shown corrected, calculated without
  ApplyTestGridValues(0);
  EXPECT_EQ(engine.Test(0, TD_WSCorrFactor), 0);
  Tests.Number(0, column::CorrectionFactor, 1);
  struct Case {
    int mode;
    float auxScale;
  };
  // Ratio 2 halves the channel in three of these modes, 1 / 2 = 0.5, and leaves it as it is in
  // roller mode. Wheel force has to give a finite scale even though Diameter1 is 0.
  for (const auto& [mode, auxScale] :
       {Case{AT_NONE, 0.5f}, {AT_ROLLER, 1}, {AT_WHEEL_FORCE, 2000}, {AT_UNCORRECTED, 0.5f}, {AT_ENGINE_SPEED, 0.5f}}) {
    engine.RecCtrl(CTRL_aux_torque_mode, float(mode));
    ApplyTestGridValues(0);
    EXPECT_FLOAT_EQ(Scale(CH_AUX_TQ), auxScale) << mode;
  }
  EXPECT_FLOAT_EQ(Scale(CH_TORQUE), 0.5f);
  EXPECT_FLOAT_EQ(Scale(CH_POWER), 1 / 745.f);
  // 1 / 0.05 would be 20, but for so small a ratio the torque scale has to become 0.
  Tests.Text(0, column::Ratio, "0.05");
  ApplyTestGridValues(0);
  EXPECT_EQ(Scale(CH_TORQUE), 0);
}

// A negative cell is not enough for the question. With a torque of 10, -7 beside 5 leads to it and
// -0.5 does not; without a torque channel, or with values as weak as -0.02, nothing is asked. The
// inertial run is asked about when CH_BRAKE1 is at 20, not when it has no brake channel.
TEST_F(Processing, AsksAboutCellsThatPullBackwards) {
  constexpr int cell1 = CH_LCELL1, cell2 = CH_LCELL2;
  struct Case {
    int mode;
    QMap<int, float> values;
    bool asks;
  };
  for (const Case& c :
       {Case{TM_RAMP, {{CH_TORQUE, 10}, {cell1, 5}, {cell2, -7}}, true},
        Case{TM_RAMP, {{CH_TORQUE, 10}, {cell1, 5}, {cell2, -0.5}}, false},
        Case{TM_RAMP, {{CH_TORQUE, 10}, {cell2, -2}}, true}, Case{TM_RAMP, {{CH_TORQUE, -4}, {cell1, -6}}, true},
        Case{TM_RAMP, {{CH_TORQUE, -4}, {cell1, 0.1f}}, false}, Case{TM_RAMP, {{cell1, -5}}, false},
        Case{TM_RAMP, {{CH_TORQUE, -0.01f}, {cell1, -0.02f}, {CH_BRAKE1, 0}}, false},
        Case{TM_INERTIAL, {{CH_TORQUE, 10}, {cell1, -9}}, false},
        Case{TM_INERTIAL, {{CH_TORQUE, 10}, {cell1, -9}, {CH_BRAKE1, 20}}, true}}) {
    Make(100, c.values);
    engine.Test(0, TD_Test_Mode, c.mode);
    // Messages of earlier cases would otherwise be compared with this case's expectation.
    messages.shown.clear();
    CheckLoadCellPolarity(0);
    EXPECT_EQ(Shown(), c.asks ? QStringList("text 112") : QStringList());
    for (const int cell : {cell1, cell2}) {  // the others are right
      // The map is const, so a missing key yields 0 without being inserted, and the missing
      // channel has to read as 0 too. After a question -7 has become 7, while 5 stays 5.
      const float value = c.values[cell];
      EXPECT_EQ(engine.DataMatrix(0, 70, engine.FindCh(0, cell)), c.asks ? std::abs(value) : value);
    }
  }
}

// The width grows with the length, but not in proportion: 50 gives 15, 700 gives 100, and seven
// times 700 only doubles that to 200. The polynomial filter has its own widths, down to 0 for a
// run of 30.
TEST_F(Processing, FitsTheFilterToTheLengthOfTheRun) {
  for (const auto& [length, polynom, width] :
       {std::tuple(700, 0, 100), {50, 0, 15}, {4900, 0, 200}, {1020, 1, 19}, {30, 1, 0}}) {
    // The test always has 5000 samples, so the width can only follow from TD_pos_negative, which
    // stays below that size.
    Make(5000, {{CH_ROLLER_M, 1000}});
    engine.Test(0, TD_pos_negative, length);
    engine.Test(0, TD_UsePolynomHP, polynom);
    SetAutoLowPassFilter(0);
    EXPECT_EQ(Cell(0, column::LowPassFilter), QString::number(width));
    EXPECT_EQ(engine.Test(0, TD_LPfilter), width);
    RemoveAllTests();
  }
}

// The table holds pairs of power and correction, with straight lines between them: 120 lies
// halfway from 90 to 150 and gives 8.5, halfway from 7 to 10. Outside the table the nearest end
// counts, so 60 gives 7 and 500 gives 15. At 155 the line gives 10.05, which the cell shows as 10.
TEST_F(Processing, CompensatesTheTransmissionByPower) {
  Make(60, {{CH_ROLLER_M, 1}, {CH_POWER, 1}});
  // With a scale of 1 the ch_max set below is the very power that is looked up.
  engine.Info(0, engine.FindCh(0, CH_POWER), ch_graph_scale, 1);
  const QString usual = "90;7|150;10|350;12|450;15";
  for (const auto& [table, power, percent] : {std::tuple(usual, 120, "8.5"),
                                              {usual, 60, "7"},
                                              {usual, 500, "15"},
                                              {usual, 150, "10"},
                                              {usual, 155, "10"},
                                              {QString(), 100, "0"},
                                              {QString("90;7|0;9|200;20"), 100, "7"}}) {
    Tests.Text(0, column::CompensationTable, table);
    engine.Info(0, engine.FindCh(0, CH_POWER), ch_max, power);
    ApplyVariableCompensation(0);
    EXPECT_EQ(Cell(0, column::TransmissionCorrection), percent) << power;
  }
  // Even with this setting at 0, a linked run in drive mode 0 gets 0.1; mode 2 gets nothing
  // although it is linked.
  Config.AwdLinkCorrection = 0;
  for (const auto& [driveMode, linked, correction] : {std::tuple(0, true, 0.1f), {1, false, 0.f}, {2, true, 0.f}}) {
    engine.Test(0, TD_transmission, driveMode);
    ApplyAwdLinkCorrection(0, linked);
    EXPECT_EQ(engine.Test(0, TD_AWDLinkCorr), correction);
  }
}

// The first name already contains "ramp", and the expected text has no type added to it; "run"
// does get its "_TORQUE".
TEST_F(Processing, NamesARunByTypeResultAndTime) {
  Record("My_ramp_run");
  NextTest& next = Config.CurrentTestHeader;
  next.add_postfix_testmode = next.add_results_testname = next.add_time_testname = 1;
  Config.TestTypeMode = TM_RAMP;
  MeasurementUnits.PowerUnitText = "PS";
  AddTestNameSuffixes(0);
  const QRegularExpression form(R"(^My_ramp_run \(PS [\d.]+ \([\d.]+\) @ \d+, Nm [\d.]+ @ \d+ \)_\d\d\.\d\d\.\d\d$)");
  EXPECT_TRUE(form.match(Cell(0, column::Name)).hasMatch()) << qPrintable(Cell(0, column::Name));
  next.add_results_testname = next.add_time_testname = 0;
  Config.TestTypeMode = TM_TORQUE;
  // The suffixes were written into the name cell itself, so it needs a plain name again.
  Tests.Text(0, column::Name, "run");
  AddTestNameSuffixes(0);
  EXPECT_EQ(Cell(0, column::Name), "run_TORQUE");
}

TEST_F(Processing, TellsPeaksAndWhereTheyStand) {
  Record("run1");
  engine.Mode(GM_MODE_TIME);
  const int power = engine.FindCh(0, CH_POWER), torque = engine.FindCh(0, CH_TORQUE);
  const int peak = engine.Info(0, power, ch_maxAT).toInt();
  // Makes sure that the time expected below, counted from sample 50, is positive.
  ASSERT_GT(peak, 100);
  const auto ending = [](const QString& text) { return text.section(" / ", 1); };
  engine.Xratio(0, 0.02f);
  // At 0.02 seconds a sample, a peak at sample 150 would stand at (150 - 50) * 0.02 = 2.00.
  EXPECT_EQ(ending(GetPeakSummary(0, GM_MODE_TIME).peakPower), FormatDecimals((peak - 50) * 0.02, 2));
  // The engine turns 2.5 times as fast as the roller. The text holds whole revolutions, so
  // rounding alone may take it 0.5 away.
  const float rpm = engine.DataMatrix(0, peak, engine.FindCh(0, CH_ROLLER_M)) * 2.5f;
  EXPECT_NEAR(ending(GetPeakSummary(0, GM_MODE_RPM).peakPower).toFloat(), rpm, 0.51);

  engine.EnableAverageHP(1);
  engine.avRPMini(2000);
  engine.avRPMend(6000);
  const PeakSummary texts = GetPeakSummary(0, GM_MODE_RPM);
  EXPECT_TRUE(texts.averageTorque.contains(" / 2000..6000 text 49 / "));
  EXPECT_NEAR(texts.maxEngineRpm.toFloat(), 6000, 10);
  // 6000 at the engine is 6000 / 2.5 = 2400 at the roller, and the tolerance shrinks by the same
  // ratio from 10 to 4.
  EXPECT_NEAR(texts.maxRollerRpm.toFloat(), 2400, 4);

  Tests.Caption(column::PeakPower, "PS/rpm");
  RefreshTestResults(false);
  EXPECT_EQ(Cell(0, column::OriginalPower), "");
  RefreshTestResults(true);
  const QString original = Cell(0, column::OriginalPower);
  EXPECT_EQ(original, Cell(0, column::PeakPower) + " PS/rpm");
  // Changes the peaks after the original was stored: the peak cell has to follow, the original
  // must not.
  engine.Info(0, power, ch_max, 1);
  engine.Info(0, torque, ch_max, 1);
  RefreshTestResults(true);
  EXPECT_NE(Cell(0, column::PeakPower) + " PS/rpm", original);
  EXPECT_EQ(Cell(0, column::OriginalPower), original);

  // Without a coast-down nobody knows the power at the engine.
  engine.RemoveCh(0, engine.FindCh(0, CH_ENGINE_HP));
  engine.Test(0, TD_dyno_type, DT_CAR_SINGLE_AXLE);
  RefreshTestResults(true);
  EXPECT_EQ(Cell(0, column::OriginalPower), original) << "a stored one stays";
  // An emptied cell is filled again by the next refresh, this time with a dash for the unknown
  // engine power.
  Tests.Text(0, column::OriginalPower, {});
  RefreshTestResults(true);
  EXPECT_TRUE(Cell(0, column::PeakPower).contains(" (–) / "));
  EXPECT_TRUE(Cell(0, column::OriginalPower).contains(" (–) / "));
}

// The second index names the test that is compared and receives the difference channels. At sample
// j it runs at 7j with a power of 3 * 7j; the other test has 2 * 7j at that speed, which leaves
// 7j. For j = 298 the speed 2086 falls between samples 208 and 209 of the other test, so its power
// has to be interpolated.
TEST_F(Processing, ComparesTestsAtTheSameSpeed) {
  const auto fill = [this](float step, float power) {
    Make(300, {{CH_ROLLER_M, 0}, {CH_POWER, 0}, {CH_ENGINE_HP, 5}, {CH_TORQUE, -5}});
    for (int i = 0; i < 300; ++i) {
      engine.DataMatrix(0, i, engine.FindCh(0, CH_ROLLER_M), step * float(i));
      engine.DataMatrix(0, i, engine.FindCh(0, CH_POWER), power * step * float(i));
    }
  };
  fill(10, 2);
  fill(7, 3);  // now test 0: slower, with half as much power again
  CreateDifferenceTest(1, 0);
  const std::vector<float> power = Samples(0, CH_WHP_DIF), torque = Samples(0, CH_TQ_DIF);
  for (const int j : {80, 200, 298}) {
    EXPECT_NEAR(power[size_t(j)], 7 * j, 0.01) << j;
    EXPECT_EQ(torque[size_t(j)], 0) << j;
  }
  EXPECT_EQ(engine.Info(0, engine.FindCh(0, CH_WHP_DIF), ch_name), "WHP Difference");
  CreateDifferenceTest(1, 1);
  for (const float difference : Samples(1, CH_WHP_DIF)) EXPECT_EQ(difference, 0);
}

// The cell cannot hold the text as typed: "#" becomes "[]" and a line break becomes "|". The box
// has to show both turned back.
TEST_F(Processing, ShowsCommentsAsTheyWereTyped) {
  Record("run1");
  QPlainTextEdit box;
  box.show();
  MainWindow.txtComments = &box;
  const QString typed = "Bay #3\nwarm";
  SetTestComments(0, EncodeCommentText(typed));
  EXPECT_EQ(Cell(0, column::Comments), "Bay []3|warm");
  EXPECT_EQ(box.toPlainText(), typed);
  SetTestComments(-1, "none");  // the box is for the selected test
  EXPECT_EQ(box.toPlainText(), typed);
}

}  // namespace
