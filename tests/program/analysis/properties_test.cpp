/*
 * Checks how a text given for a property of a run is interpreted, stored and carried into the
 * figures. Texts arrive through StoreProperty, through the edit box that Edit opens over the list,
 * or through the grid of the properties window. Runs are counted from 0 with the newest first, so
 * an index means another run after AddRun or RemoveTestFromList.
 */
#include "platform/places.h"
#include "tests/program/analysis/loaded_tests.h"

namespace app {
namespace {

class Properties : public LoadedTests {
 protected:
  // Leaves the text pending in the box; the caller decides with Return, Escape or another action
  // what becomes of it. Row 0 of the list is its heading, hence test + 1.
  void Edit(int test, int column, const QString& text) {
    window.grd->ColWidth(column, 1200);
    ClickCell(window.grd, test + 1, column);
    ASSERT_TRUE(box->isVisible());
    QTest::keyClicks(box, text);
  }
  QLineEdit* box = window.Find<QLineEdit>("txtGrd");
};

TEST_F(Properties, AreStoredAsTheirColumnDemands) {
  using namespace column;
  // The rows are stored in order in the same run and build on each other: "many" leaves the Y of
  // the row before, "x" leaves engine. Unless a row says otherwise, it also expects the mark "*".
  const struct {
    int column;
    const char *typed, *stored;
    int other = Mark;
    const char* otherText = "*";
  } table[] = {
      {Ratio, "300", "250"},
      {Ratio, "0", "2.47"},  // of its histogram, which allows for 1 % of slip
      {ClutchFilter, "5", "3"},
      {EnhancedFilter, "2", "1"},
      {TransmissionCorrection, "45", "30"},
      {TransmissionCorrection, "-2", "0"},
      {CompensationTable, "10;1", "-"},
      {Kind, "e", "engine"},
      {Kind, "x", "engine"},
      {EngineCorrected, "Y", "Y"},
      {EngineCorrected, "many", "Y"},
      {EngineCorrected, "no", "N"},
      {DrivetrainCorrected, "Y", "Y"},
      {DrivetrainCorrected, "0", "N"},
      {Humidity, "95", "95.0"},
      {column::ShownTemperature, "21.5", "21.5", Temperature, "21.5"},
      {ShownPressure, "990", "990.0", Pressure, "990"},
      {SlipCompensation, "0.5", "1"},
      {SlipTable, "1,5;1,02|3,5;1,04", "1.5;1.02|3.5;1.04"},
      {Losses, "K2,5;0,01", "K 2.5; .01"},
      {Comments, "a, b\n#2", "a, b|[]2"},
      {Customer, "two\r\nlines", "two lines"},
      {Length, "7", "0"},  // read-only
      {Name, " ", "Weak"},
      {Name, "a/b", "a_b", Mark, "r"},
  };
  for (const auto& row : table) {
    StoreProperty(Tests.Id(1), row.column, row.typed);
    EXPECT_EQ(Tests.Text(1, row.column), row.stored) << row.column << ": " << row.typed;
    EXPECT_EQ(Tests.Text(1, row.other), row.otherText) << row.column;
  }
  EXPECT_EQ(Tests.Text(0, Mark), "");
  EXPECT_NE(Config.CurrentTestHeader.humidity, 95) << "the next run has its own weather";
  FillTestIdentification();  // as at the start of a recording
  // The new run takes index 0 and moves Strong to 1, so the humidity now goes to the last run
  // before it and no longer to Weak as in the table.
  AddRun("Opened since");
  StoreProperty(Tests.Id(1), Humidity, "95");
  EXPECT_EQ(Config.CurrentTestHeader.humidity, 95) << "but that of the last one";
}

TEST_F(Properties, NoTextDamagesTheSamples) {
  RemoveTestFromList(0);
  hooks::UpdateAll = RecalculateTests;  // without the drawing
  const std::vector<float> roller = Samples(0, CH_ROLLER_M), engine = Samples(0, CH_ENGINE);
  for (int column = 2; column < column::Count; ++column) {
    const QString before = Tests.Text(0, column);
    // 1e300 fits a double but not a float, which ends near 3.4e38. The former text is put back
    // before the comparison, which thus shows whether a bad text did lasting damage.
    for (const QString text : {"", "-1e30", "1e300"}) StoreProperty(Tests.Id(0), column, text);
    StoreProperty(Tests.Id(0), column, before);
    ASSERT_TRUE(Samples(0, CH_ROLLER_M) == roller && Samples(0, CH_ENGINE) == engine) << column;
  }
  EXPECT_TRUE(std::ranges::all_of(Samples(0, CH_POWER), [](float watts) { return std::isfinite(watts); }));
}

TEST_F(Properties, ASlipChangesNoFigure) {
  using namespace column;
  Tests.Text(0, CorrectionStandard, "ISO 1585");
  StoreProperty(Tests.Id(0), Pressure, "900");
  const double power = Power(0);
  for (int column = PeakPower; column < column::Count; ++column) {
    for (const char* slip : {"", "many", "-"}) {
      if (column == CorrectionStandard && !*slip) continue;  // that is none, and chosen from a list
      StoreProperty(Tests.Id(0), column, slip);
      ASSERT_EQ(Power(0), power) << column << ": " << slip;
    }
  }
  // These are numbers, but implausible ones, such as 350 for 35.0 degrees or 90 for 900. They have
  // to be refused just like the texts above.
  const std::pair<int, const char*> tenfold[] = {{Temperature, "350"},
                                                 {Temperature, "120"},
                                                 {column::ShownTemperature, "350"},
                                                 {Pressure, "9000"},
                                                 {Pressure, "90"},
                                                 {ShownPressure, "90"},
                                                 {Humidity, "600"},
                                                 {column::CorrectionFactor, "10"},
                                                 {column::Inertia1, "0"},
                                                 {SlipCompensation, "10.1"},
                                                 {SlipTable, "100;10.1|200;10.1"}};
  for (const auto& [column, slip] : tenfold) {
    StoreProperty(Tests.Id(0), column, slip);
    EXPECT_EQ(Power(0), power) << column << ": " << slip;
  }
}

TEST_F(Properties, AnEditInTheListChangesThatTestAloneAndSurvivesItsFile) {
  const double strong = Power(0), weak = Power(1);
  EngineControl->Test(1, TD_Visible, 0);  // so it cannot be the chart's selected test
  // Power drawn from a roller's acceleration is proportional to its inertia, so 30 doubling it
  // implies 15 before. The comma has to be read as a decimal point.
  Edit(1, column::Inertia1, "30,0");
  QTest::keyClick(box, Qt::Key_Return);
  EXPECT_NEAR(Power(1), 2 * weak, 0.2);
  EXPECT_EQ(Power(0), strong);
  EXPECT_EQ(Tests.Text(0, column::Mark) + '|' + Tests.Text(1, column::Mark), "|*");
  clock.Run(0.6);
  EXPECT_FALSE(box->isVisible());

  const QString path = platform::HomeFolder() + "Edited.qvx";
  ASSERT_TRUE(SaveTestAs(1, path));
  RemoveTestFromList(1);
  ASSERT_TRUE(LoadTestFile(path));
  window.UpdateAll(HPC_ALL, 0);
  EXPECT_EQ(Tests.Number(0, column::Inertia1), 30);
  EXPECT_NEAR(Power(0), 2 * weak, 0.2);

  Edit(0, column::Ratio, "9");
  QTest::keyClick(box, Qt::Key_Return);
  ClickButton(&window, "picCalcular");
  EXPECT_EQ(Tests.Text(0, column::Ratio), "2.47");
  EXPECT_FLOAT_EQ(TestValue(0, TD_Ratio), 2.47f);
}

TEST_F(Properties, APendingEditFollowsItsTest) {
  Edit(0, column::Customer, "dropped");
  QTest::keyClick(box, Qt::Key_Escape);
  EXPECT_FALSE(box->isVisible());
  EXPECT_TRUE(window.keyPreview);
  // No Return follows: the edit is still open when AddRun moves Weak from index 1 to 2, and the
  // text has to go with the run and not with the row.
  Edit(1, column::Customer, "Doe");
  AddRun("Newest");
  EXPECT_EQ(Tests.Text(2, column::Customer), "Doe");
  // This edit belongs to the run that is about to be removed. Strong then moves up to index 0 and
  // must not inherit the text.
  Edit(0, column::Customer, "gone");
  RemoveTestFromList(0);
  platform::RunEvents();
  EXPECT_EQ(Tests.Text(0, column::Customer) + '|' + Tests.Text(1, column::Customer), "|Doe");
  ClickCell(window.grd, 1, column::PeakPower);
  EXPECT_FALSE(box->isVisible());
}

TEST_F(Properties, TheListOffersStandardsAndTheCommentsWindow) {
  Tests.Text(0, column::Temperature, "35");
  Tests.Text(0, column::Pressure, "960");
  const double uncorrected = Power(0);
  window.grd->ColWidth(column::CorrectionStandard, 1200);
  ClickCell(window.grd, 1, column::CorrectionStandard);
  auto* standards = window.Find<QComboBox>("cmbWSCorrection");
  ASSERT_TRUE(standards->isVisible());
  QTest::keyClicks(standards, "D");
  EXPECT_TRUE(Tests.Text(0, column::CorrectionStandard).startsWith("DIN"));
  // 35 degrees are 308 K, the reference of 20 degrees is 293 K: 1013 / 960 is 1.055, the root of
  // 308 / 293 is 1.025, together about 1.082.
  EXPECT_NEAR(Power(0) / uncorrected, 1013 / 960. * std::sqrt(308 / 293.), 0.01);

  Edit(0, column::Comments, "one, two");
  SavePicture(window, "list_editor");
  // With no interval set it fires whenever the event loop is idle. It must be started before
  // cmdComments is pressed, since the comments are typed and confirmed during that click.
  QTimer operatorTypes;
  operatorTypes.callOnTimeout([] {
    auto* comments = platform::Loaded<frmComment>();
    if (!comments) return;
    comments->Find<QPlainTextEdit>("txtComentarios")->appendPlainText("#3");
    ClickButton(comments, "cmdOK");
  });
  operatorTypes.start();
  ClickButton(&window, "cmdComments");
  // The first part was never confirmed with Return; pressing the button had to store it. The line
  // break becomes "|".
  EXPECT_EQ(Tests.Text(0, column::Comments), "one, two|[]3");
}

TEST_F(Properties, TheirWindowEditsTheTestThatItShows) {
  window.tests.ShowHideAll();
  window.tests.ShowHideAll();  // the list's current row is its heading now
  platform::Form* properties = Open("mnProperties", "frmTestProperties");
  auto* grid = properties->Find<platform::FlexGrid>("grd");
  EXPECT_EQ(properties->windowTitle(), "Strong");
  EXPECT_EQ(grid->RowHeight(column::EngineType), 0);
  EXPECT_TRUE(LooksRight(*properties));

  ClickCell(grid, column::Weight, 1);
  // Still pending when the list moves on to Weak, the text has to reach Strong, which the window
  // showed while it was typed.
  TypeInto(properties, "txtGrd", "1,5");
  window.grd->Row(2);
  platform::RunEvents();
  EXPECT_EQ(properties->windowTitle(), "Weak");
  EXPECT_EQ(Tests.Text(0, column::Weight), "1.5");

  ClickCell(grid, column::Plate, 1);
  TypeInto(properties, "txtGrd", "AB, 12");
  properties->close();
  EXPECT_EQ(Tests.Text(0, column::Plate) + '|' + Tests.Text(1, column::Plate), "|AB, 12");
}

TEST_F(Properties, ATestThatMayNotReplaceAnotherHasItsFormerNameEverywhere) {
  const QTemporaryDir folder;
  TestFolder = folder.path() + '/';
  // Both files must exist, or the renamed run would find nothing to replace and the answer No
  // would not be needed.
  for (const int test : {1, 0}) ASSERT_TRUE(SaveTest(test));
  const platform::Form* properties = Open("mnProperties", "frmTestProperties");
  const auto names = [&] { return properties->windowTitle() + ' ' + window.estado->Text("name"); };
  StoreProperty(Tests.Id(0), column::Name, "Weak");
  EXPECT_EQ(names(), "Weak Weak");
  const MessageAnswers no(Answer::No);
  EXPECT_FALSE(SaveTest(0));
  EXPECT_EQ(names(), "Strong Strong");
}

}  // namespace
}  // namespace app
