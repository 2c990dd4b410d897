// The list of tests, and what the operator does with it.
#include <QTest>

#include "shared/chart_options.h"
#include "tests/app/mainwindow/opened_window.h"

using namespace app;
using namespace shared;

namespace {

// Starts with three runs. Each new run takes index 0, so "newest" is test 0 in row 1 and "oldest"
// is test 2 in row 3; row 0 holds the headings.
class TestGridTest : public OpenedWindow {
 protected:
  TestGridTest() {
    for (const char* name : {"oldest", "middle", "newest"}) AddRun(name);
  }
  // The middle of a cell in viewport pixels, at 15 twips each. It doesn't scroll, so the cell must
  // already be in view.
  QPoint Cell(int row, int column) const {
    const platform::FlexGrid* grd = window.grd;
    return {int(grd->ColPos(column) + grd->ColWidth(column) / 2) / 15,
            int(grd->RowPos(row) + grd->RowHeight(row) / 2) / 15};
  }
  void Click(int row, int column, Qt::MouseButton button = Qt::LeftButton) {
    QTest::mouseClick(window.grd->viewport(), button, {}, Cell(row, column));
  }
  // Looks for one pixel of exactly this colour in a picture of the chart; a blended shade doesn't
  // count.
  bool ChartHas(int colour) const {
    const QImage chart = window.oGraphs->grab().toImage();
    for (int x = 0; x < chart.width(); ++x) {
      for (int y = 0; y < chart.height(); ++y) {
        if (chart.pixelColor(x, y) == platform::Colour(colour)) return true;
      }
    }
    return false;
  }
  QString Shown() const {  // as the list marks them, the newest first
    QString marks;
    for (int row = 1; row < window.grd->Rows(); ++row) {
      const bool isMarked = !window.grd->CellPicture(row, column::OnChart).isNull();
      // Each reading also checks the picture in the list against the engine's own flag. "x-x"
      // means that test 1, in row 2, is hidden.
      EXPECT_EQ(isMarked, EngineControl->Test(row - 1, TD_Visible).toInt() != 0) << row;
      marks += isMarked ? 'x' : '-';
    }
    return marks;
  }
};

TEST_F(TestGridTest, ShowsTheNewestFirstWithItsResults) {
  ASSERT_EQ(window.grd->Rows(), 4);
  EXPECT_EQ(window.grd->Text(1, column::Name), "newest");
  EXPECT_EQ(window.grd->Text(3, column::Name), "oldest");
  EXPECT_EQ(window.grd->Text(0, column::PeakPower), "HP/T");
  EXPECT_GT(TextValue(window.grd->Text(1, column::PeakPower)), 50);
  window.optX->setCurrentIndex(1);
  EXPECT_EQ(window.grd->Text(0, column::PeakPower), "HP/km/h");
}

TEST_F(TestGridTest, ANewTestIsSeenAlsoInAListThatWasScrolledToEditACell) {
  for (int i = 0; i < 30; ++i) AddTestToList("more");
  window.grd->TopRow(20);
  // Keeps the id because the index won't last: AddRun below inserts at 0 and moves this test from
  // 20 to 21.
  const TestId edited = Tests.Id(20);
  Click(21, column::Name);
  QTest::keyClicks(window.Find<QLineEdit>("txtGrd"), "typed");
  // Without this the last check on TopRow would prove nothing, as the list might never have been
  // scrolled.
  ASSERT_GT(window.grd->TopRow(), 1);
  AddRun("new");
  platform::RunEvents();
  EXPECT_EQ(window.grd->TopRow(), 1);
  EXPECT_EQ(Tests.Text(Tests.IndexOf(edited), column::Name), "typed");
}

TEST_F(TestGridTest, NoNumberIsCut) {
  const QString fastest = "16122 / 16122";
  for (const int column : {column::MaxEngineRpm, column::MaxSpeed}) {
    // Narrows the column to 600 / 15 = 40 pixels first, so that only writing the text can make it
    // wide enough.
    window.grd->ColWidth(column, 600);
    Tests.Text(1, column, fastest);
    EXPECT_GT(window.grd->ColWidth(column) / 15, window.grd->fontMetrics().horizontalAdvance(fastest));
  }
}

TEST_F(TestGridTest, LongNamesDifferInTheirNumberAndLeaveTheColumnAsWideAsItIs) {
  const double width = window.grd->ColWidth(column::Name);
  // Takes a picture of 160 by 20 pixels around the middle of the name cell of test 1. The two
  // names differ only in their last digit, so equal pictures would mean that their ends are cut
  // off.
  const auto seen = [this](const char* name) {
    Tests.Text(1, column::Name, name);
    const QPoint cell = Cell(2, column::Name);
    return window.grd->viewport()->grab({cell - QPoint(80, 10), QSize(160, 20)}).toImage();
  };
  EXPECT_NE(seen("Volkswagen Golf VII GTI Clubsport_001"), seen("Volkswagen Golf VII GTI Clubsport_002"));
  EXPECT_EQ(window.grd->ColWidth(column::Name), width);
}

TEST_F(TestGridTest, AClickSelectsATestAndComparesItWithTheOneBefore) {
  Click(1, column::Name);
  Click(3, column::Name);
  // Row 3 is test 2, now selected; test 0, selected by the first click, becomes the one it is
  // compared with.
  EXPECT_EQ(EngineControl->TestSelCUR(), 2);
  EXPECT_EQ(EngineControl->TestSelCUR2(), 0);
  EXPECT_EQ(window.estado->Text("name"), "oldest");
  Tests.Text(0, column::Name, "Tom & Jerry");
  Click(1, column::Name);
  EXPECT_EQ(window.estado->Text("name"), "Tom & Jerry");
  // Text gives the name as it was set, but the button treats a single & as the mark of a shortcut
  // letter. The drawn text must therefore have no mnemonic.
  const QString drawn = window.estado->findChild<QToolButton*>("name")->text();
  EXPECT_TRUE(QKeySequence::mnemonic(drawn).isEmpty()) << "the & marks a letter of " << drawn.toStdString();
}

TEST_F(TestGridTest, TheStatusBarNamesTheTestThatIsCompared) {
  // Undone by the same call at the end of the test.
  window.chart.ToggleComparison();
  Click(1, column::Name);
  const auto expectNames = [this](const char* selected, const char* compared) {
    EXPECT_EQ(window.estado->Text("name"), selected);
    EXPECT_EQ(window.estado->Text("test2"), compared);
    EXPECT_EQ(Tests.Text(EngineControl->TestSelCUR2(), column::Name), compared);
  };
  for (const auto& [row, name] : {std::pair{3, "oldest"}, {2, "middle"}}) {
    // The middle button changes only the compared test; "newest" stays selected.
    Click(row, column::Name, Qt::MiddleButton);
    expectNames("newest", name);
  }
  Click(3, column::Name);
  // An ordinary click replaces the compared test with the one selected before, so "middle" gives
  // way to "newest".
  expectNames("oldest", "newest");
  window.chart.ToggleComparison();
}

TEST_F(TestGridTest, MarksShowAndHideTests) {
  EXPECT_EQ(Shown(), "xxx");
  Click(2, column::OnChart);
  EXPECT_EQ(Shown(), "x-x");
  Click(2, column::OnChart);
  EXPECT_EQ(Shown(), "xxx");
  window.grd->Row(3);
  QTest::keyClick(window.grd, Qt::Key_Space);
  EXPECT_EQ(Shown(), "xx-");
  QTest::keyClick(window.grd, Qt::Key_Space);
  Click(0, column::Name);  // only the corner is for all
  EXPECT_EQ(Shown(), "xxx");
  Click(0, column::OnChart);
  EXPECT_EQ(Shown(), "---");
  // Still the row set above: neither the space key nor the clicks on headings and marks have moved
  // it.
  EXPECT_EQ(window.grd->Row(), 3);
  Click(0, column::OnChart);
  EXPECT_EQ(Shown(), "xxx");
}

TEST_F(TestGridTest, TheMarkedTestIsTheSelectedOneAlsoWhenTheChartHidesIt) {
  const auto expectMarked = [this](const char* name, const char* after) {
    // Grid row and engine selection have to name the same test, with one row added for the
    // headings.
    EXPECT_EQ(window.grd->Row(), EngineControl->TestSelCUR() + 1) << after;
    EXPECT_EQ(Tests.Text(EngineControl->TestSelCUR(), column::Name), name) << after;
  };
  Click(1, column::Name);
  Click(2, column::OnChart);
  Click(2, column::Name);
  expectMarked("middle", "a click on a hidden test");
  Press("mnShowHideAll");
  Press("mnShowHideAll");
  expectMarked("middle", "Show / Hide all");
  Click(2, column::OnChart);
  EngineControl->TestComparison(1);
  // Paints the chart at once, so that whatever drawing does to the selection has happened before
  // the check.
  EngineControl->grab();
  expectMarked("middle", "a comparison");
  EngineControl->TestComparison(0);
  Press("cut");
  EXPECT_EQ(Shown(), "-x-");
  expectMarked("middle", "the cut tool");
  Press("cut");
  Press("mnRemoveHiddenTests");
  ASSERT_EQ(Tests.Count(), 1);
  expectMarked("middle", "Remove Hidden Tests");
  AddTestToList("new");
  expectMarked("new", "a new test");
}

TEST_F(TestGridTest, EachTestHasTheColourOfItsCurveWhicheverComesOrGoes) {
  if (!EngineControl->GroupChannelColors()) Press("group_colors");
  window.optX->setCurrentIndex(GM_MODE_TIME);
  // Returns a step to be run later, so the row counts in the list as it stands when the event
  // happens.
  const auto remove = [this](int row) { return [this, row] { Click(row, column::Name), Press("mnRemoveTest"); }; };
  // The events build on each other and leave 3, 2, 3, 2 and 1 tests. After "last" comes, row 2 is
  // "newest", which is hidden and removed; then "last" goes from row 1 and only "middle" remains.
  const std::pair<const char*, std::function<void()>> events[] = {
      {"three runs", [] {}},
      {"the oldest goes", remove(3)},
      {"one comes", [this] { AddRun("last", 1.3); }},
      {"hidden ones go", [this] { Click(2, column::OnChart), Press("mnRemoveHiddenTests"); }},
      {"the newest goes", remove(1)},
  };
  for (const auto& [event, happen] : events) {
    SCOPED_TRACE(event);
    happen();
    std::set<int> colours;
    for (int test = 0; test < Tests.Count(); ++test) {
      // With a single test on the chart, a pixel of the cell's colour can't come from another
      // test's curve.
      window.tests.ShowOnly(test);
      const int back = window.grd->CellBack(test + 1, column::PeakPower);
      colours.insert(back);
      EXPECT_EQ(window.grd->CellFore(test + 1, column::PeakPower), ColourBrightness(back) < 128 ? 0xFFFFFF : 1);
      EXPECT_TRUE(ChartHas(back)) << test;
    }
    // A set keeps equal colours once, so a smaller size means that two tests share a colour.
    EXPECT_EQ(int(colours.size()), Tests.Count());
    // ShowOnly has left just the last test visible. Without this the event that removes hidden
    // tests would take the others too.
    for (int test = 0; test < Tests.Count(); ++test) EngineControl->Test(test, TD_Visible, -1);
  }
}

TEST(UnitConfigurationTip, NamesWhatMattersOfTheController) {
  EXPECT_EQ(UnitConfigurationTip("4.1", ""), "Ver=4.1  ");
  // MODE is left out, and the other fields follow the version in their given order.
  EXPECT_EQ(UnitConfigurationTip("4.1", "MODE:2|KP:12|Ratio:3.5"), "Ver=4.1  KP=12  Ratio=3.5  ");
}

// --- Removing --------------------------------------------------------------------------------------------------------

TEST_F(TestGridTest, RemovesHiddenTestsAndKeepsTheOthersInOrder) {
  AddRun("last");
  // The rows are now "last", "newest", "middle" and "oldest", so rows 1 and 3 hide "last" and
  // "middle".
  Click(1, column::OnChart);
  Click(3, column::OnChart);
  Press("mnRemoveHiddenTests");
  ASSERT_EQ(Tests.Count(), 2);
  EXPECT_EQ(EngineControl->TestCount(), 2);
  EXPECT_EQ(window.grd->Text(1, column::Name), "newest");
  EXPECT_EQ(window.grd->Text(2, column::Name), "oldest");
}

TEST_F(TestGridTest, AsksAboutChangesAndStopsWhenTheOperatorDoes) {
  Tests.Text(1, column::Mark, "*");
  for (const auto& [button, left] : {std::pair{frmMyMsgbox::Cancel, 3}, {frmMyMsgbox::No, 0}}) {
    // Queued before the command, because Press doesn't return until the question is answered; the
    // timer fires while the message box waits.
    QTimer::singleShot(0, [button = button] { platform::Loaded<frmMyMsgbox>()->cmdButton[size_t(button)]->click(); });
    Press("mnRemoveAll");
    EXPECT_EQ(Tests.Count(), left);
    EXPECT_EQ(EngineControl->TestCount(), left);
  }
  EXPECT_EQ(window.grd->Rows(), 1);
  EXPECT_FALSE(window.Find<QAction>("mnRemoveTest")->isEnabled());
}

TEST_F(TestGridTest, AltDeleteTakesTheSelectedTestOutOfTheList) {
  Click(2, column::Name);
  EngineControl->zoomX(4);
  QTest::keyClick(window.grd, Qt::Key_Delete, Qt::AltModifier);
  ASSERT_EQ(Tests.Count(), 2);
  EXPECT_EQ(EngineControl->zoomX(), 4);
  EXPECT_EQ(window.grd->Text(1, column::Name), "newest");
  // "middle" was test 1 in row 2. Once it is gone, the selection falls on test 0 in row 1, and the
  // zoom stays at 4.
  EXPECT_EQ(window.grd->Row(), 1);
  EXPECT_EQ(EngineControl->TestSelCUR(), 0);
}

}  // namespace
