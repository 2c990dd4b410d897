/*
 * Drives the main window's analysis tools as a user would and checks what they leave in the
 * samples, the list and the chart. Fill writes a known signal into a channel of test 0, Use
 * presses a command and answers its questions in turn, and the expected samples then follow by
 * arithmetic. Filter settings take effect only after a delay, so those tests run the held clock
 * before they look.
 */
#include "app/mainwindow/column_chooser.h"
#include "shared/chart_options.h"
#include "tests/program/analysis/loaded_tests.h"

namespace app {
namespace {

class Tools : public LoadedTests {
 protected:
  static void Fill(int key, const std::function<float(int at)>& value) {
    const int channel = EngineControl->AddCh(0, key, 0);
    for (int at = 0; at < EngineControl->testsize(0); ++at) EngineControl->DataMatrix(0, at, channel, value(at));
  }
  // A question beyond the last answer would call takeFirst on an empty list, which Qt does not
  // allow, so give at least as many answers as the tool asks for. Surplus ones are ignored.
  void Use(const char* tool, QStringList answers) {
    const TextAnswers typed([&](const TextQuestion&) { return answers.takeFirst(); });
    Press(tool);
  }
};

TEST_F(Tools, FiltersReachAllTestsAMomentAfterTheLastChange) {
  EngineControl->RollerFilter(3);
  ShowTools();
  platform::Form* tools = platform::LoadedForm("frmTools");
  EXPECT_TRUE(LooksRight(*tools));
  clock.Run(2);
  EXPECT_EQ(Tests.Text(0, column::Mark), "");

  auto *high = tools->Find<QSlider>("vFiltroa"), *low = tools->Find<QSlider>("vFilter2");
  high->setValue(2);
  EXPECT_EQ(high->value(), 3);
  const int slid = low->value();
  TypeInto(tools, "txtFilterFIR", "1e9");
  high->setFocus();
  ClickButton(tools, "chkEnhancedFilter");
  EXPECT_EQ(low->value(), slid);
  // Nothing has been applied yet; the settings reach the runs only when the clock has run on after
  // the last change.
  EXPECT_EQ(TestValue(1, TD_EnhancedFilter), 0);
  clock.Run(1.1);
  // The 1e9 is cut twice: to 200 for the common setting and, for this run, to a third of its pull,
  // so about 125 of some 375 samples.
  EXPECT_EQ(EngineControl->LPfilter(), 200);
  const float widest = TestValue(1, TD_LPfilter);  // a third of the pull
  EXPECT_NEAR(widest, 125, 10);
  EXPECT_EQ(Tests.Number(1, column::LowPassFilter), widest);
  EXPECT_EQ(TestValue(1, TD_HFfilter), 3);
  EXPECT_EQ(TestValue(1, TD_EnhancedFilter), 1);

  high->setValue(9);
  ClickButton(tools, "cmdAutoLPFilter");
  clock.Run(2);
  EXPECT_LT(TestValue(0, TD_LPfilter), widest);
  EXPECT_EQ(Tests.Number(0, column::HighFilter), 0);
  EXPECT_EQ(TestValue(1, TD_HFfilter), 3);
}

TEST_F(Tools, ShowAndKeepTheLowPassFilterThatEachRunHasByItsLength) {
  Config.Auto_LP_Filter = 1;
  EngineControl->LPfilter(0);
  // Two different widths, so that writing the shown one into both runs would be noticed when only
  // another setting changes. At 0.02 s a sample, the 38 of test 0 are shown as 0.76 and the 0.5
  // typed later becomes 25.
  EngineControl->Test(0, TD_LPfilter, 38);
  EngineControl->Test(1, TD_LPfilter, 120);
  ShowTools();
  platform::Form* tools = platform::LoadedForm("frmTools");
  const auto shown = [tools] { return tools->Find<QLineEdit>("txtFilterFIR")->text().toStdString(); };
  EXPECT_EQ(shown(), "0.76");
  ClickButton(tools, "chkEnhancedFilter");
  clock.Run(2);
  EXPECT_EQ(TestValue(0, TD_EnhancedFilter), 1);
  EXPECT_EQ(TestValue(0, TD_LPfilter), 38);
  EXPECT_EQ(TestValue(1, TD_LPfilter), 120);
  EXPECT_EQ(shown(), "0.76");

  TypeInto(tools, "txtFilterFIR", "0.5");
  tools->Find<QSlider>("vFiltroa")->setFocus();
  clock.Run(2);
  EXPECT_EQ(TestValue(0, TD_LPfilter), 25);
  EXPECT_EQ(TestValue(1, TD_LPfilter), 25);
  EXPECT_EQ(shown(), "0.50");
}

TEST_F(Tools, TheAnalogFilterTakesStrengthsUpTo30) {
  Fill(CH_ANA1, [](int at) { return at >= 100 ? 9.f : 0.f; });
  EngineControl->SelKey(CH_ANA1);
  for (const char* refused : {"31", "0", "", "1e9"}) Use("mnFiltrarAnalog", {refused});
  EXPECT_EQ(Sample(0, CH_ANA1, 100), 9);
  Use("mnFiltrarAnalog", {"2.5"});
  // Each sample moves a third of the way to its input: 0 + 9 / 3 = 3, then 3 + (9 - 3) / 3 = 5. A
  // strength of 2 gives the same third below.
  EXPECT_EQ(Sample(0, CH_ANA1, 100), 3);
  EXPECT_EQ(Sample(0, CH_ANA1, 101), 5);
  EXPECT_EQ(Tests.Text(0, column::Mark), "*");

  for (const int roller : {CH_ROLLER1, CH_ROLLER_DIF}) {
    Fill(roller, [](int at) { return at >= 100 ? 9.f : 0.f; });
    EngineControl->SelKey(roller);
    Use("mnFiltrarAnalog", {"2"});
    EXPECT_EQ(Sample(0, roller, 100), 3) << roller;
  }
}

TEST_F(Tools, TheListFollowsEachOfThem) {
  const auto row = [] {
    QStringList texts;
    for (int column = column::PeakPower; column <= column::MaxEngineRpm; ++column) texts << Tests.Text(0, column);
    return texts.join('|').toStdString();
  };
  std::string before = row();
  // The engine channel is removed last, as the filter before it still needs it. The exchange makes
  // each tool's figures the starting point for the next, and the refresh afterwards shows that the
  // list was already up to date.
  for (const auto& [tool, key] :
       {std::pair{"mnFiltrarAnalog", CH_POWER}, {"mnFiltrar", CH_ENGINE}, {"mnRemoveCh", CH_ENGINE}}) {
    EngineControl->SelKey(key);
    Use(tool, {"20"});
    const std::string shown = row();
    EXPECT_NE(shown, std::exchange(before, shown)) << tool;
    RefreshTestResults(false);
    EXPECT_EQ(row(), shown) << tool;
  }
}

TEST_F(Tools, EngineSpeedIsNeverRecalculatedWithoutARatio) {
  // Without a ratio the engine channel keeps the 2.5 it was made with. That case has to come
  // first, because the ratio of 2 rewrites the channel.
  for (const auto& [ratio, factor] : {std::pair{"none", 2.5f}, {"2", 2.f}}) {
    Tests.Text(0, column::Ratio, ratio);
    Press("mnRecalculateRPM");
    EXPECT_FLOAT_EQ(Sample(0, CH_ENGINE, 200), Sample(0, CH_ROLLER_M, 200) * factor);
  }
  EXPECT_NEAR(Tests.Number(0, column::MaxEngineRpm), 4800, 10);
}

TEST_F(Tools, EngineSpeedDoesNotDependOnTheUnitOfSpeed) {
  const float recorded = Sample(0, CH_ENGINE, 200);
  Bench.unit_speed = 1;
  window.UpdateAll(HPC_NONE, -1);
  Press("mnRecalculateRPM");
  EXPECT_FLOAT_EQ(Sample(0, CH_ENGINE, 200), recorded);
}

TEST_F(Tools, SlipIsTheEnginesLeadOverTheRollers) {
  // The engine turns 6 % faster than a ratio of 2.5 demands. The smoothing starts at 6 / 6 = 1,
  // which is taken as zero, so the settled 6 is shown as 5.
  Fill(CH_ENGINE, [](int at) { return Sample(0, CH_ROLLER_M, at) * 2.5f * 1.06f; });
  Use("mnSlip", {"0"});  // its first smoothed value, a sixth, is the zero line
  EXPECT_NEAR(Sample(0, CH_CALC_SLIP, 300), 5, 0.01);
  Use("mnSlip", {"10"});
  window.UpdateAll(HPC_ALL, 0);
  // Measured against a ratio of 2.4, the same engine speed leads by 2.65 / 2.4 - 1, about 10.42 %.
  EXPECT_NEAR(Sample(0, CH_CALC_SLIP, 300), (2.65 / 2.4 - 1) * 100, 0.01);
}

TEST_F(Tools, RollerDifferencesAreShownWhileInternalChannelsAreHidden) {
  Config.show_internal_channels = 0;
  window.UpdateAll(HPC_NONE, -1);
  Press("mnShowRollerDif");
  EXPECT_EQ(EngineControl->GchKey(CH_ROLLER_DIF, ch_visible), 1);
}

TEST_F(Tools, LambdaCorrectionIsTheWayToItsTarget) {
  Use("mnCalcLambda", {"13", "4A"});
  EXPECT_EQ(messages.shown.size(), 1u);
  EXPECT_LT(EngineControl->FindCh(0, CH_CALC_LAMBDA_CORR), 0);

  // A constant 0.88 against a target of 0.8 gives 0.88 / 0.8 - 1 = 10 %. The decimal comma and the
  // small letter have to be accepted in the answers.
  Fill(CH_ANA1 + 1, [](int) { return 0.88f; });
  const auto torqueScale = [] { return EngineControl->Info(0, EngineControl->FindCh(0, CH_TORQUE), ch_graph_scale); };
  const QVariant before = torqueScale();
  Use("mnCalcLambda", {"0,8", "4b", "2"});
  EXPECT_NEAR(Sample(0, CH_CALC_LAMBDA_CORR, 300), 10, 0.01);
  EXPECT_EQ(torqueScale(), before);
  EXPECT_EQ(EngineControl->SelKey(), CH_CALC_LAMBDA_CORR);
}

TEST_F(Tools, ScalesGoStraightToTheChart) {
  EngineControl->AutoScale(3);
  window.optX->setCurrentIndex(GM_MODE_RPM);
  platform::Form* scales = Open("manual", "frmScales");
  EXPECT_FALSE(scales->Find("txtPower")->isEnabled());
  ClickButton(scales, "chkAdustMinMax");
  ClickButton(scales, "chkManual");
  EXPECT_TRUE(LooksRight(*scales));
  EXPECT_EQ(EngineControl->AutoScale(), 0);
  EXPECT_TRUE(window.Find<QAction>("manual")->isChecked());
  for (const int view : {GM_MODE_SPEED, GM_MODE_RPM}) window.optX->setCurrentIndex(view);  // their ranges are not set
  TypeInto(scales, "txtPower", "250");
  TypeInto(scales, "txtField(4)", "7000");
  EXPECT_EQ(EngineControl->GchKey(CH_LOSSES_HP, ch_uppb).toInt(), 250);
  // Backspace on the selected text empties the field.
  TypeInto(scales, "txtPower", "\b");
  TypeInto(scales, "txtTorque", "300");
  EXPECT_EQ(EngineControl->GchKey(CH_LOSSES_HP, ch_uppb).toInt(), 0) << "emptied, it is automatic again";
  ClickButton(scales, "cmdClear");
  EXPECT_EQ(EngineControl->GchKey(CH_TORQUE, ch_uppb).toInt(), 0);
  EXPECT_EQ(EngineControl->GchKey(CH_CALC_RPM, ch_changed).toInt(), 1);
  TypeInto(scales, "txtField(4)", "9");
  // Escape drops the 9; the 7000 typed earlier stays.
  QTest::keyClick(scales, Qt::Key_Escape);
  EXPECT_EQ(EngineControl->ScaleInfo(SI_MAXRPM2), 7000);
  EXPECT_EQ(EngineControl->ScaleInfo(SI_TIME), 0) << "nobody has set a length";
  SavePicture(window, "manual_scales");
}

TEST_F(Tools, TheChooserShowsAndHidesColumnsThatHaveACaption) {
  // The menus are built anew for each look, so the check marks show the columns' present state.
  const auto entry = [this](const char* name) { return BuildColumnMenus(window.grd)->findChild<QAction*>(name); };
  EXPECT_FALSE(entry("pmColumn0(8)"));
  entry("pmweather0(33)")->trigger();
  EXPECT_EQ(GetSettingValue(settingsOwner, "frmMain", "grd_colwidth33", {}), "600");
  EXPECT_TRUE(entry("pmweather0(33)")->isChecked());
  entry("pmHideColumns")->trigger();
  EXPECT_FALSE(entry("pmweather0(33)")->isChecked());
  EXPECT_TRUE(entry("pmColumn0(3)")->isChecked());
}

TEST_F(Tools, ResultsStandOverTheChartAndKeepTheirWidths) {
  auto* results = window.Find<platform::FlexGrid>("grdResult");
  window.results.showResults();
  AddRun("Newest", 2);
  EXPECT_EQ(results->Text(1, 1), Tests.Text(0, column::PeakPower));
  EXPECT_EQ(results->Text(3, 0), "Weak");
  EXPECT_TRUE(window.client->rect().contains(results->geometry()));
  SavePicture(window, "results");

  const QPoint place = results->pos();
  QTest::mousePress(results->viewport(), Qt::LeftButton, {}, {50, 80});
  QTest::mouseMove(results->viewport(), {50, 60});
  EXPECT_EQ(results->pos(), place - QPoint(0, 20));
  // Grid widths and positions are in units of 15 to the pixel: the edge is divided by 15 to get a
  // mouse position, and 50 pixels of dragging add 750.
  const QPoint edge(int(results->ColPos(2)) / 15, 10);
  const double dragged = results->ColWidth(1) + 50 * 15;
  QTest::mousePress(results->viewport(), Qt::LeftButton, {}, edge);
  QTest::mouseMove(results->viewport(), edge + QPoint(50, 0));
  QTest::mouseRelease(results->viewport(), Qt::LeftButton, {}, edge + QPoint(50, 0));
  QTest::mouseDClick(results->viewport(), Qt::LeftButton, {}, {50, 80});
  EXPECT_FALSE(results->isVisible() || window.Find<QAction>("max")->isChecked());
  window.results.showResults();
  EXPECT_EQ(results->ColWidth(1), dragged);
  // The width survives hiding, the dragged position does not: the grid is back where it stood
  // before it moved up by 20.
  EXPECT_EQ(results->y(), place.y());
}

TEST_F(Tools, ResultsInLargeLettersLoseNoDigitAndTakeTheirRoomOnlyWhileTheyAreLarge) {
  auto* results = window.Find<platform::FlexGrid>("grdResult");
  double usual = 0;
  // 25 comes twice so that the last round can show the column shrinking back to its first width
  // after 60.
  for (const int size : {25, 60, 25}) {
    Config.results_font_size = int16_t(size);
    window.results.showResults();
    EXPECT_GT(results->ColWidth(1) / 15, results->fontMetrics().horizontalAdvance(results->Text(1, 1))) << size;
    if (usual == 0) usual = results->ColWidth(1);
    if (size == 25) {
      EXPECT_EQ(results->ColWidth(1), usual);
    }
    window.results.showResults();
  }
}

TEST_F(Tools, TheXyGraphIsTheSameAfterAReport) {
  ShowGraphXY();
  platform::Form* graph = platform::LoadedForm("frmGraphXY");
  auto* channels = graph->Find<QComboBox>("cmbChannel");
  EXPECT_TRUE(channels->currentText().startsWith("33-"));
  const QImage overTorque = graph->grab().toImage();
  SavePicture(*graph, "frmGraphXY-torque");
  channels->setCurrentIndex(channels->findData(CH_ENGINE));
  EXPECT_EQ(GetSettingValue(settingsOwner, "frmGraphXY", "sel_key", {}), "31");
  const QImage overRpm = graph->grab().toImage();
  // Without this the comparison after the report would also hold for a picture that never changes.
  EXPECT_NE(overRpm, overTorque);
  EngineControl->SetViewOptions(VI_REPORT, VO_PRINT_PAGE, 1);
  EngineControl->SetViewOptions(VI_REPORT, VO_ANTIALIASING, 2);
  window.ActualizaVentanas();
  EXPECT_EQ(graph->grab().toImage(), overRpm);
  EXPECT_TRUE(LooksRight(*graph));
}

}  // namespace
}  // namespace app
