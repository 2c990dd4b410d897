/*
 * Exercises the grid control through its members and through mouse and key events on its viewport.
 * The fixture fills 101 rows of 4 columns and writes the grid's signals into a log, which tests
 * clear before the step they look at. Positions and sizes are in twips, 15 to a pixel, while mouse
 * events need pixels; Middle converts between them.
 */
#include "platform/forms/flex_grid.h"

#include <gtest/gtest.h>

#include <QtTest/QTest>

#include "platform/forms/colours.h"
#include "platform/forms/form.h"
#include "platform/wait.h"
#include "tests/support/picture.h"

using platform::FlexGrid;

namespace {

class Grid : public testing::Test {
 protected:
  void SetUp() override {
    platform::ApplyLooks(*qApp);
    grid.Cols(4);
    grid.Rows(101);
    grid.FixedCols(1);
    for (int row = 0; row <= 100; ++row) {
      // 300 twips are 20 pixels.
      grid.RowHeight(row, 300);
      for (int col = 0; col < 4; ++col) grid.Text(row, col, QString("%1,%2").arg(row).arg(col));
    }
    grid.ColWidths({600, 1500, 1500, 1500});
    // Leaves 200 pixels inside the frame, at most ten rows with the heading. The columns need 340
    // pixels, more than the width of 260, so the grid scrolls both ways.
    grid.resize(260, 200 + 2 * grid.frameWidth());
    grid.show();
    platform::RunEvents();
    // Connected only after the grid has been filled and shown, so the log starts without the
    // signals of setting up.
    QObject::connect(&grid, &FlexGrid::EnterCell,
                     [this] { log << QString("enter %1,%2").arg(grid.Row()).arg(grid.Col()); });
    QObject::connect(&grid, &FlexGrid::LeaveCell,
                     [this] { log << QString("leave %1,%2").arg(grid.Row()).arg(grid.Col()); });
    QObject::connect(&grid, &FlexGrid::Clicked, [this] { log << "click"; });
    QObject::connect(&grid, &FlexGrid::DoubleClicked, [this] { log << "double"; });
    QObject::connect(&grid, &FlexGrid::Scrolled, [this] { log << "scroll"; });
  }
  QPoint Middle(int row, int col) const {
    return {int(grid.ColPos(col) + grid.ColWidth(col) / 2) / 15, int(grid.RowPos(row) + grid.RowHeight(row) / 2) / 15};
  }
  FlexGrid grid;
  QStringList log;
};

TEST_F(Grid, AClickMakesTheCellCurrent) {
  grid.Current(1, 1);
  log.clear();
  QTest::mouseClick(grid.viewport(), Qt::LeftButton, {}, Middle(3, 2));
  EXPECT_EQ(log, QStringList({"leave 1,1", "enter 3,2", "click"}));
  QTest::mouseClick(grid.viewport(), Qt::LeftButton, {}, Middle(0, 2));
  EXPECT_EQ(grid.MouseRow(), 0);
  // A click on the heading reports row 0 as the mouse's row but leaves the current cell in row 3.
  EXPECT_EQ(grid.Row(), 3);
  log.clear();
  QTest::mouseDClick(grid.viewport(), Qt::LeftButton, {}, Middle(3, 2));
  EXPECT_EQ(log, QStringList("double"));
}

TEST_F(Grid, HeadingsStayWhileTheRestScrolls) {
  grid.TopRow(50);
  EXPECT_EQ(grid.RowPos(0), 0);
  // Row 50 now stands directly below the heading, which is 300 high.
  EXPECT_EQ(grid.RowPos(50), 300);
  EXPECT_LT(grid.RowPos(49), 300);
  QTest::mouseClick(grid.viewport(), Qt::LeftButton, {}, Middle(51, 1));
  EXPECT_EQ(grid.Row(), 51);
  grid.TopRow(1000);
  // The top row is limited so that the last row ends where the last whole row fits: the division
  // drops the part of a row left over.
  EXPECT_EQ(grid.RowPos(100) + grid.RowHeight(100), 300 * ((grid.viewport()->height()) / 20));
  log.clear();
  grid.TopRow(1000);
  // The grid is at its end already, so asking again must not report scrolling.
  EXPECT_EQ(log, QStringList());
  grid.ShowCell(1, 3);
  EXPECT_EQ(grid.TopRow(), 1);
  EXPECT_LE(grid.ColPos(3) + grid.ColWidth(3), grid.viewport()->width() * 15);
}

TEST_F(Grid, HiddenRowsAndColumnsTakeNoRoomAndAreSteppedOver) {
  grid.RowHeight(2, 0);
  grid.ColWidth(2, 0);
  // The heading and row 1 take 300 each; row 2 with height 0 adds nothing.
  EXPECT_EQ(grid.RowPos(3), 600);
  grid.Current(1, 1);
  QTest::keyClick(&grid, Qt::Key_Down);
  QTest::keyClick(&grid, Qt::Key_Right);
  EXPECT_EQ(grid.Row(), 3);
  EXPECT_EQ(grid.Col(), 3);
  QTest::keyClick(&grid, Qt::Key_End, Qt::ControlModifier);
  EXPECT_EQ(grid.Row(), 100);
  // The jump to the last row must also scroll it fully into view.
  EXPECT_LE(grid.RowPos(100) + 300, grid.viewport()->height() * 15);
}

TEST_F(Grid, RowsKeepWhatBelongsToThem) {
  grid.Rows(4);
  grid.RowData(1, 7);
  grid.CellBack(1, 3, 0xFFC0C0);
  grid.AddRow({"new"}, 1);
  // The new row goes in at 1, so the old row 1 moves to 2 and takes its data and cell colours
  // along.
  EXPECT_EQ(grid.RowData(2), 7);
  EXPECT_EQ(grid.CellBack(2, 3), 0xFFC0C0);
  EXPECT_EQ(grid.Text(1, 0), "new");
  grid.RemoveRow(1);
  // Row 99 does not exist: removing, reading and writing it have no effect, and the count stays at
  // 4.
  grid.RemoveRow(99);
  EXPECT_EQ(grid.RowData(1), 7);
  EXPECT_EQ(grid.Rows(), 4);
  EXPECT_EQ(grid.Text(99, 0), "");
  grid.Text(99, 0, "nowhere");
}

TEST_F(Grid, AHeadingsEdgeDragsTheColumn) {
  // One pixel left of column 2 and 5 pixels down: the right edge of column 1, inside the heading.
  const QPoint edge(int(grid.ColPos(2)) / 15 - 1, 5);
  QTest::mousePress(grid.viewport(), Qt::LeftButton, {}, edge);
  QTest::mouseMove(grid.viewport(), edge + QPoint(20, 0));
  QTest::mouseRelease(grid.viewport(), Qt::LeftButton, {}, edge + QPoint(20, 0));
  // 20 pixels are 300 twips, so 1500 becomes 1800; the tolerance of 30 is two pixels.
  EXPECT_NEAR(grid.ColWidth(1), 1800, 30);
  EXPECT_FALSE(log.contains("click"));
}

TEST_F(Grid, LooksLikeATable) {
  grid.resize(520, 260);
  grid.ColAlignment(1, Qt::AlignRight);
  grid.CellBack(2, 2, 0xD0FFFF);
  grid.CellFore(3, 2, 0x0000FF);
  grid.CellBold(3, 1, true);
  grid.CellPicture(4, 2, platform::Icon("ok"));
  grid.Text(4, 2, "");
  grid.RowHeight(0, 600);
  grid.Text(0, 3, "A heading that is longer than one line");
  grid.wordWrap = true;
  grid.Select(5, 1, 7, 2);
  SavePicture(grid, "grid");

  const QImage picture = grid.grab().toImage();
  const auto colour = [&](int row, int col) {  // beside the text, within the lines
    const QPoint cell(int(grid.ColPos(col) / platform::twipsPerPixel), int(grid.RowPos(row) / platform::twipsPerPixel));
    return picture.pixelColor(grid.viewport()->mapTo(&grid, cell + QPoint(3, 3))).name();
  };
  // Cell colours hold blue in the highest byte and red in the lowest, so 0xD0FFFF appears as
  // #ffffd0.
  EXPECT_EQ(colour(2, 2), "#ffffd0");
  EXPECT_EQ(colour(2, 1), "#ffffff");
  // Opposite corners of the selected block, rows 5 to 7 and columns 1 to 2, must share one colour.
  EXPECT_EQ(colour(5, 2), colour(7, 1)) << "the selection";
  EXPECT_NE(colour(5, 2), colour(2, 1));
}

}  // namespace
