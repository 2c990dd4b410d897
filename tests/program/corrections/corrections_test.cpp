// Losses and corrections, on runs of the virtual vehicle.
#include "app/corrections/corrections.h"

#include <QClipboard>

#include "app/corrections/losses/frm_corrections.h"
#include "app/mainwindow/file_commands.h"
#include "tests/program/safety/safety_bench.h"
#include "tests/support/looks.h"

using namespace app;
using namespace shared;

namespace {

// Fixture of these tests: a connected bench and a handful of helpers that work the corrections
// window as a user would. The destructor's body runs before the member answers and the bench are
// destroyed, so a question that closing the window raises is still answered with Yes.
struct CorrectionsBench : testing::Test, SafetyBench {
  CorrectionsBench() {
    platform::ApplyLooks(*qApp);
    Connect();
  }
  ~CorrectionsBench() override { CloseCorrections(); }

  // Answers the most that the vehicle gave to the rollers and had at its flywheel.
  virtualbench::Truth Pull(bool coasts = true) {
    // Gathers the peak inside the condition that Await polls, because the truth of the vehicle is
    // a momentary value and is gone after the run. With coasts the wait goes on until the driver
    // has stopped, so the recording holds a coast-down. Without it the run ends as soon as the
    // vehicle no longer accelerates. The results popup has to be closed before the tests go on to
    // the menus.
    virtualbench::Truth peak;
    Record();
    bench.driver.Pull();
    Await(
        [&] {
          peak.wheelPower = std::max(peak.wheelPower, bench.Now().wheelPower);
          peak.enginePower = std::max(peak.enginePower, bench.Now().enginePower);
          return coasts ? bench.driver.Stops() : !bench.driver.Accelerates();
        },
        90);
    NextRunState(0);
    CloseResultsPopup();
    return peak;
  }
  // Reads the maximum from the channel's own data, in watts for CH_POWER, whereas
  // column::PeakPower gives the number as the list shows it. Test 0 is the newest run, since each
  // new one is put in front of the older ones.
  static double Peak(int key = CH_POWER, int test = 0) {
    return EngineControl->Info(test, EngineControl->FindCh(test, key), ch_max).toDouble();
  }
  static frmCorrections& Corrections() { return *platform::Loaded<frmCorrections>(); }
  // The field must exist and be a NumberField, as the result of the cast is used at once. Enter
  // takes the value through the field's own limits, so what arrives may differ from what was
  // given.
  static void Type(const char* field, double value) {
    dynamic_cast<NumberField*>(Corrections().Find(field))->Enter(value);
  }
  static void Tick(const char* box, bool on = true) { Corrections().Find<QCheckBox>(box)->setChecked(on); }
  static platform::FlexGrid& Table(const char* name = "grd") { return *Corrections().Find<platform::FlexGrid>(name); }
  // Making a cell current brings up the table's line edit where the cell may be changed. Where it
  // stays hidden nothing is typed, so the same call also shows that a table is locked. Going to
  // row 3 afterwards is what enters the text, hence row 3 itself is no cell to type into.
  static void TypeCell(const char* table, int row, int col, const char* text) {
    Table(table).Current(row, col);
    if (auto* box = Table(table).findChild<QLineEdit*>(); !box->isHidden()) box->setText(text);
    Table(table).Current(3, col);
  }
  static void Paste(const QString& text) {
    QGuiApplication::clipboard()->setText(text);
    Corrections().Find<QAction>("mnPasteTable")->trigger();
  }
  // The path has to be read before the tests are removed, because it comes from the row that goes
  // with them. The update at the end recalculates everything from what the file held. A failed
  // ASSERT here leaves this helper but not the test that called it.
  static void SaveAndOpen() {
    ASSERT_TRUE(SaveTest(0));
    const QString path = Tests.Text(0, column::Path);
    RemoveAllTests();
    OpenTestFiles(path);
    ASSERT_EQ(Tests.Count(), 1);
    hooks::UpdateAll(HPC_ALL, 0);
  }

  MessageAnswers answers{Answer::Yes};
};

// The window is opened by its shortcut three seconds into the run, when there is no peak to show.
// Each of the two labels then holds one dash, which makes "--" when they are joined. Ending the
// run must fill them without the window being opened again.
TEST_F(CorrectionsBench, OpenedDuringARunTheyShowItsResultsAsSoonAsItHasThem) {
  Record();
  bench.driver.Pull();
  Pass(3);
  QTest::keyClick(&Window(), Qt::Key_C, Qt::ControlModifier | Qt::ShiftModifier);
  const auto shown = [](const char* name) { return Corrections().Find<QLabel>(name)->text(); };
  ASSERT_EQ(Corrections().sel_test(), 0);
  EXPECT_EQ(shown("lblHPold") + shown("lblTQold"), "--");
  NextRunState(0);
  CloseResultsPopup();
  EXPECT_GT(TextValue(shown("lblHPold")), 1);
  EXPECT_EQ(shown("lblHPold"), Tests.Text(0, column::PeakPower));
  EXPECT_EQ(shown("lblTQold"), Tests.Text(0, column::PeakTorque));
}

TEST_F(CorrectionsBench, EachChangesAStoredTestByItsFormulaAndIsSavedWithIt) {
  Pull(false);
  // The measured peak, the inertia of the rollers and the ratio are taken before anything is
  // entered, as every later expectation is a multiple of them.
  const double measured = Peak(), inertia = bench.model.rollers.inertia, ratio = Tests.Number(0, column::Ratio);
  Choose("mnLosses");
  Choose("mnCorrections");
  ASSERT_EQ(Corrections().sel_test(), 0);
  const QString before = Tests.Text(0, column::PeakPower);
  const double shown = Tests.Number(0, column::PeakPower);

  // 45 is beyond the limit of the field and becomes 30, so a shown power of 100 turns into 130.
  // The old label must keep the power from before, while the new one follows the list.
  Type("txtTransCorr", 45);
  EXPECT_EQ(Corrections().Find<QLineEdit>("txtTransCorr")->text(), "30");
  EXPECT_NEAR(Tests.Number(0, column::PeakPower), shown * 1.3, 0.15);
  EXPECT_EQ(Corrections().Find<QLabel>("lblHPold")->text(), before);
  EXPECT_EQ(Corrections().Find<QLabel>("lblHPnew")->text(), Tests.Text(0, column::PeakPower));
  Type("txtTransCorr", 0);

  // A value alone changes nothing until its box is ticked. At the same acceleration power is
  // proportional to inertia, so rollers of 10 with a drivetrain of 1 would give 11 / 10 = 1.1
  // times the measured peak.
  Type("txtDrivetrainInertia", 1);
  EXPECT_NEAR(Peak(), measured, 1);
  Tick("chkDrivetrainCorr");
  EXPECT_NEAR(Peak() / measured, (inertia + 1) / inertia, 0.002);
  Type("txtEngineInertia", 0.08);
  Tick("chkEnableEngineInertia");
  // The engine turns faster than the rollers by the ratio, and its inertia counts there with the
  // square of it: with a ratio of 3 the 0.08 would add 0.08 * 9 = 0.72.
  EXPECT_NEAR(Peak() / measured, (inertia + 1 + 0.08 * ratio * ratio) / inertia, 0.002);

  Tick("chkEnableLosses");
  Paste("RPM\tN*m\n1\t20\n9000\t20\n");
  Type("txtTransCorr", 10);
  for (const char* box : {"chkUpdateLosses", "chkDisableCellCoasting"}) Tick(box);
  Tick("chkAddLosses", false);
  EXPECT_TRUE(LooksRight(Corrections()));
  // The 10 percent were typed for the stored test, so the setting for tests to come must still be
  // 0.
  EXPECT_EQ(Config.transmission_correction, 0);

  const double corrected = Tests.Number(0, column::PeakPower);
  SaveAndOpen();
  EXPECT_EQ(Corrections().sel_test(), -1);  // its test is gone
  EXPECT_NEAR(Tests.Number(0, column::PeakPower), corrected, 0.11);
  EXPECT_EQ(LossesOfTest(0)[1], (LossPoint{9000, 20}));
  EXPECT_EQ(TestValue(0, TD_disable_cell_coast), 1);
  EXPECT_EQ(TestValue(0, TD_UpdateLossesByComp), 1);
  EXPECT_EQ(TestValue(0, TD_add_losses_test), 0);
}

TEST_F(CorrectionsBench, WithTheTrueLossesTheEnginesPowerIsThatOfTheVehicle) {
  const virtualbench::Truth truth = Pull();
  const virtualbench::Vehicle& vehicle = bench.model.vehicle;
  // Rollers and tyre share their surface speed, so the wheel makes 2 * radius / wheelDiameter
  // turns for each turn of the rollers. Rollers of 0.4 m under a wheel of 0.6 m give 0.667, and
  // the wheel's inertia then counts 0.444 times at the rollers.
  const double radius = bench.model.rollers.diameter / 2, wheelTurns = 2 * radius / vehicle.wheelDiameter;
  Choose("mnCorrections");
  Type("txtDrivetrainInertia", vehicle.wheelInertia * wheelTurns * wheelTurns);
  Tick("chkDrivetrainCorr");
  Type("txtEngineInertia", vehicle.engineInertia);
  Tick("chkEnableEngineInertia");
  // Turns efficiency and slip into the percentage that the field expects. An efficiency of 0.9 and
  // a slip of 1.02 give 100 / 0.9 * 1.02 - 100 = 13.3. The result has to stay within 30, or the
  // field would cut it.
  Type("txtTransCorr", 100 / vehicle.efficiency * vehicle.slip - 100);
  EXPECT_NEAR(Peak(CH_ENGINE_HP), truth.enginePower, truth.enginePower * 0.02) << "from the coast-down";

  // The source of the losses changes here from the coast-down to the entered table. Leaving both
  // on would count the same drag twice.
  Tick("chkAddLosses", false);
  Tick("chkEnableLosses");
  // The torque that slows the rollers at a given speed: their own drag, and the tyre's rolling
  // force acting at their radius. That force grows with the surface speed, which for 300 rpm and a
  // radius of 0.2 m is 300 * pi / 30 * 0.2 = 6.28 m/s. The whole is linear in rpm, so three points
  // describe it.
  const auto drag = [&](double rpm) {
    return bench.model.rollers.drag + radius * (vehicle.rolling + vehicle.rollingPerSpeed * rpm * M_PI / 30 * radius);
  };
  Paste(QString("RPM\tN*m\n0\t%1\n250\t%2\n4000\t%3\n").arg(drag(0)).arg(drag(250)).arg(drag(4000)));
  EXPECT_NEAR(Peak(CH_ENGINE_HP), truth.enginePower, truth.enginePower * 0.02) << "entered";

  Paste("RPM\tN*m\n\t\n");
  const std::vector<LossPoint> imported = LossesOfCoastDown(0);
  // Without a minimum number of points the loop below could pass by comparing nothing.
  ASSERT_GE(imported.size(), 4u);
  for (const LossPoint& point : imported) EXPECT_NEAR(point.loss, drag(point.rpm), drag(point.rpm) * 0.25) << point.rpm;

  // Imported first and switched on afterwards, as the window advises.
  Tick("chkEnableLosses", false);
  Corrections().Find<QAction>("mnImportFromTest")->trigger();
  const QString slowest = Table().Text(1, 1);
  Tick("chkEnableLosses");
  EXPECT_GT(LossesOfTest(0)[0].rpm, 0);
  EXPECT_EQ(Table().Text(1, 1), slowest);

  // Now they are in its samples.
  const std::vector<LossPoint> again = LossesOfCoastDown(0);
  // Both lists are read with the same index, so they must be equally long before the loop starts.
  // With the losses already added to the samples the coast-down looks different, yet it has to
  // yield the same table within 0.5 N*m.
  ASSERT_EQ(again.size(), imported.size());
  for (size_t i = 0; i < again.size(); ++i) EXPECT_NEAR(again[i].loss, imported[i].loss, 0.5) << again[i].rpm;
}

TEST_F(CorrectionsBench, TheCoastDownFillsTheTableAlikeWhenItIsInTheSamplesAlready) {
  Pull();
  Choose("mnCorrections");
  // Fills the loss table from the coast-down by the window's own button and returns what the test
  // then holds. It is called in each state of the losses box, so that its results can be compared.
  const auto fill = [] {
    Pass(1);
    Corrections().Find<QToolButton>("picDN")->click();
    return LossesOfTest(0);
  };
  const StaticLossesTable measured = fill();
  // Tables full of zeros would agree with each other in every comparison below, so the first one
  // must hold real losses.
  ASSERT_GT(measured[4].loss, 5);
  const auto expectAlike = [&](const char* when) {
    const StaticLossesTable again = fill();
    for (int i = 0; i < lossPoints; ++i) EXPECT_NEAR(again[i].loss, measured[i].loss, 0.5) << when << i;
  };
  Tick("chkEnableLosses");
  const double compensated = Peak();
  expectAlike("ticked");
  // Leaving the test and coming back makes the window take its state from the stored test again.
  // Filling the table after that must neither change it nor add the losses to the power a second
  // time.
  Corrections().sel_test(-1);
  Corrections().sel_test(0);
  expectAlike("chosen again");
  EXPECT_NEAR(Peak(), compensated, compensated * 0.01);
  Tick("chkEnableLosses", false);
  expectAlike("no longer ticked");
}

TEST_F(CorrectionsBench, TheOpenWindowBecomesModalWhenItIsAskedForSo) {
  Choose("mnCorrections");
  // ShowCorrections with true does not return until the window is closed. The check is therefore
  // queued beforehand and runs within that modal loop, where CloseCorrections also ends it.
  // Without the timer the test would hang.
  QTimer::singleShot(0, [] {
    EXPECT_EQ(QApplication::activeModalWidget(), &Corrections());
    CloseCorrections();
  });
  ShowCorrections(-1, true);
  EXPECT_FALSE(QuestionOpen());
}

TEST_F(CorrectionsBench, ATableForAllTestsIsInTheirPowerWhenTheWindowCloses) {
  Pull(false);
  const double measured = Peak();
  ShowCorrections(-1);
  EXPECT_FALSE(Corrections().Find("chkAddLosses")->isEnabled());
  // Typed while the losses are off, the 20 must not be stored, so the same cell is typed again
  // once they are on.
  TypeCell("grd", 1, 2, "20");
  EXPECT_EQ(LossesOfTest(TEST_GRD)[0].loss, 0) << "not while the losses are off";
  Tick("chkEnableLosses");
  EXPECT_EQ(TestValue(0, TD_Static_Loss_Enabled), 1) << "for the tests that are loaded, too";
  TypeCell("grd", 1, 2, "20");
  TypeCell("grd", 2, 1, "6000");
  TypeCell("grd", 2, 2, "20");
  // Text that is no number leaves the 20 as it was. The third column is the power of that row: 20
  // N*m at 6000 rpm are 12566 W, or 17.1 metric horsepower.
  TypeCell("grd", 2, 2, "many");
  EXPECT_EQ(Table().Text(2, 3), "17.1");
  // The entered table does not touch the loaded tests until the window closes, which raises the
  // one question that is counted below.
  EXPECT_NEAR(Peak(), measured, 1);
  CloseCorrections();
  EXPECT_EQ(answers.shown.size(), 1u);
  // ch_maxAT gives the sample at which the power had its maximum, and the rollers' speed is read
  // at that sample. There 20 N*m add 20 * rpm * pi / 30 watts, for instance 3142 W at 1500 rpm.
  const double rpm =
      EngineControl->DataMatrix(0, EngineControl->Info(0, EngineControl->FindCh(0, CH_POWER), ch_maxAT).toInt(),
                                EngineControl->FindCh(0, CH_ROLLER_M));
  EXPECT_NEAR(Peak(), measured + 20 * rpm * M_PI / 30, measured * 0.02);
  Restart();
  EXPECT_EQ(LossesOfTest(TEST_GRD)[1], (LossPoint{6000, 20}));
}

TEST_F(CorrectionsBench, AShorterTableLeavesNoTailAndADamagedOneChangesNothing) {
  ShowCorrections(-1);
  Tick("chkEnableLosses");
  Corrections().Find<QLineEdit>("txtFormula")->setText("2;0.001");
  Corrections().Find<QToolButton>("picDN")->click();
  const StaticLossesTable filled = LossesOfTest(TEST_GRD);
  EXPECT_EQ(filled[4], (LossPoint{1000, 8.2f}));
  Tick("chkUseCompTable");
  EXPECT_TRUE(LooksRight(Corrections()));
  // An empty clipboard, prose, a row without its loss and a loss that is not a number. Each must
  // bring exactly one message and leave both the stored table and the grid alone. Entry 4 of the
  // table is row 5 of the grid.
  for (const char* damaged : {"", "Dear Sir,\nhow are you?\n", "RPM\tN*m\n100\t1\n200\n", "RPM\tN*m\n100\tnan\n"}) {
    answers.shown.clear();
    Paste(damaged);
    EXPECT_EQ(answers.shown.size(), 1u) << damaged;
    EXPECT_EQ(LossesOfTest(TEST_GRD), filled);
    EXPECT_EQ(Table().Text(5, 2), "8.2");
  }
  // Accepts bare carriage returns as line ends, a decimal comma and a further column, which is
  // ignored. The one row replaces the whole table, so the entries behind it must be zero and not
  // the former ones.
  Paste("RPM\tN*m\tHP\r100\t1,5\t0\r");
  EXPECT_EQ(LossesOfTest(TEST_GRD), (StaticLossesTable{{{100, 1.5f}}}));
  Corrections().Find<QAction>("mnClearTable")->trigger();
  EXPECT_EQ(LossesOfTest(TEST_GRD), StaticLossesTable());
}

TEST_F(CorrectionsBench, TheCompensationTableEndsAtItsFirstEmptyPower) {
  ShowCorrections(-1);
  Tick("chkUseCompTable");
  EXPECT_FALSE(Corrections().Find("txtTransCorr")->isEnabled());
  TypeCell("grdPowerCorr", 5, 0, "600");
  EXPECT_EQ(Table("grdPowerCorr").Rows(), 7);
  // "seven" is refused and leaves the 7. Emptying the power in row 2 ends the table there, so the
  // 600 in row 5 is not saved and "90;7|" is all that remains.
  TypeCell("grdPowerCorr", 1, 1, "seven");
  TypeCell("grdPowerCorr", 2, 0, "");
  CloseCorrections();
  EXPECT_EQ(GetSettingValue(settingsOwner, "menu", "table_compensation_str", {}), "90;7|");
}

TEST_F(CorrectionsBench, OfAStoredTestTheCompensationTableIsItsOwnAndLocked) {
  // The run takes over the table that is set while it is recorded. Changing the setting afterwards
  // lets the test tell the two apart.
  Config.use_comp_table = 1;
  Config.table_compensation_str = "90;7|";
  RecordPull(2);
  Config.table_compensation_str = "150;10|";
  MeasurementUnits.powerFactor = 1000;
  Choose("mnCorrections");
  // With a power factor of 1000 the grid shows the stored 90 as 90 * 0.745 = 67.05. This is a
  // matter of display: further down, the 150 is saved unchanged after a cell of its row was
  // edited.
  EXPECT_EQ(Table("grdPowerCorr").Text(1, 0) + ' ' + Table("grdPowerCorr").Text(1, 1), "67.05 7");
  TypeCell("grdPowerCorr", 1, 1, "20");
  EXPECT_EQ(Config.table_compensation_str, "150;10|");
  Corrections().sel_test(-1);
  TypeCell("grdPowerCorr", 1, 1, "20");
  EXPECT_EQ(Config.table_compensation_str, "150;20|");
}

TEST_F(CorrectionsBench, CoastingDataStayWithTheirTestWhenAnotherRunComes) {
  RecordPull(2);
  Choose("mnCorrections");
  RecordPull(2);
  // The newer run has become test 0. The window stays with the one it was showing, which is now
  // test 1.
  ASSERT_EQ(Corrections().sel_test(), 1);
  Pass(0.2);
  CloseResultsPopup();
  auto* box = Corrections().Find<QLineEdit>("txtCoastingData");
  // Uses real keys, since the field's handling depends on focus and on leaving it. The page must
  // be in front and the window active before the field can take the focus.
  const auto type = [&](const char* text) {
    Corrections().Find<QTabWidget>("stab")->setCurrentIndex(2);
    Corrections().activateWindow();
    box->setFocus();
    ASSERT_TRUE(Await([&] { return box->hasFocus(); }, 5));
    box->selectAll();
    QTest::keyClicks(box, text);
    platform::CommitField();
  };
  type("K25;0.002");
  EXPECT_EQ(TestValue(1, TD_Losses_A), 25);
  // Typed coefficients end the calculation from the coast-down for the test they were typed for.
  // The other one must go on calculating its own.
  EXPECT_EQ(TestValue(1, TD_RecalculateCoast), 0);
  EXPECT_EQ(TestValue(0, TD_RecalculateCoast), 1);
  Config.LastCoastingData = "K0.7;0.003";  // as a run leaves it that coasted
  Corrections().Find<QListWidget>("lst")->setCurrentRow(0);
  EXPECT_EQ(box->text(), Config.LastCoastingData);
  // The same text as before still counts as typed by the user and must set the flag that keeps it.
  type("K0.7;0.003");
  EXPECT_TRUE(Config.KeepLastCoastingData);
  type("K0.5;0.002");
  EXPECT_TRUE(Config.KeepLastCoastingData);
  EXPECT_EQ(Config.LastCoastingData, "K0.5;0.002");
}

TEST_F(CorrectionsBench, LossesHideTheNegativePartAndOnlyTheButtonShowsTheEnginesCurve) {
  EngineControl->GchKey(CH_ENGINE_HP, ch_visible, 0);
  for (const char* command : {"mnLosses", "hp_engine"}) {
    for (const int on : {1, 0}) {
      Choose(command);
      EXPECT_EQ(EngineControl->AddLosses(), on);
      EXPECT_EQ(Window().Find<QAction>("mnHideNegative")->isChecked(), on != 0);
      EXPECT_EQ(Window().Find<QAction>("hp_engine")->isChecked(), on != 0);
      // Both commands switch the losses, but the curve becomes visible just with hp_engine, which
      // the first letter of the command tells from mnLosses.
      EXPECT_EQ(EngineControl->GchKey(CH_ENGINE_HP, ch_visible).toInt(), on && command[0] == 'h');
    }
  }
  // The stored setting means on when it is 1. A stored 2 must start the program with the losses
  // off.
  for (const int stored : {1, 2}) {
    Restart([stored] { Preset("menu", "add_losses", QString::number(stored)); });
    EXPECT_EQ(EngineControl->AddLosses(), stored == 1);
    EXPECT_EQ(Window().Find<QAction>("mnLosses")->isChecked(), stored == 1);
  }
}

}  // namespace
