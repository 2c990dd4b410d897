/*
 * Tests the clipboard exchange of tables and the steps run at program start: the check for a
 * second instance, the choice of printed columns and the brand's logo. The table tests share a
 * small grid and turn it into strings with Cells, so that whole tables are compared at once. The
 * startup tests prepare settings, a lock or a picture in the data folder and then look at what the
 * call leaves behind.
 */
#include "app/services/startup.h"

#include <gtest/gtest.h>

#include <QClipboard>
#include <QGuiApplication>

#include "app/services/pictures/gif.h"
#include "app/services/settings/settings.h"
#include "app/services/text/clipboard.h"
#include "app/services/windows/messages.h"
#include "platform/files.h"
#include "platform/places.h"
#include "platform/process_lock.h"

using namespace app;
using platform::FlexGrid;

namespace {

// Fixed cells are included, so a row whose first column is empty begins with a bar.
QStringList Cells(const FlexGrid& grid) {
  QStringList cells;
  for (int row = 0; row < grid.Rows(); ++row) {
    QStringList texts;
    for (int col = 0; col < grid.Cols(); ++col) texts += grid.Text(row, col);
    cells += texts.join('|');
  }
  return cells;
}

// The grid has one heading row and one fixed column, which holds the row numbers 1 and 2. Neither
// the numbers nor their column are copied.
struct Clipboard : testing::Test {
  FlexGrid grid;
  MessageAnswers messages;

  void SetUp() override {
    grid.Cols(3);
    grid.FixedCols(1);
    grid.Rows(1);
    grid.FixedRows(1);
    grid.RowTexts(0, {"", "Volt", "Value"});
    grid.AddRow({"1", "0.5", "10"});
    grid.AddRow({"2", "1.5", "20"});
  }
};

TEST_F(Clipboard, ATableComesBackAsItWasCopied) {
  CopyTableToClipboard(grid);
  EXPECT_EQ(QGuiApplication::clipboard()->text(), "Volt\tValue\r0.5\t10\r1.5\t20\r");
  EXPECT_EQ(messages.shown.size(), 1u);
  // Cuts the grid down to its heading row, so the rows compared below can only come from the
  // clipboard.
  grid.Rows(1);
  EXPECT_TRUE(PasteTableFromClipboard(grid));
  EXPECT_EQ(Cells(grid), QStringList({"|Volt|Value", "|0.5|10", "|1.5|20"}));
}

TEST_F(Clipboard, TakesTablesOfOtherPrograms) {
  for (const char* text :
       {"Volt\tValue\r\n1,5\t3\tbeyond\r\n2\r\n3\t4\r\n", "Volt\tValue\n1,5\t3\tbeyond\n2\n3\t4\n"}) {
    QGuiApplication::clipboard()->setText(text);
    // The 2 limits the rows taken, so "3\t4" is left out. The cell beyond the last column is
    // dropped, a missing one stays empty, and the decimal comma becomes a point. The second round
    // starts from a filled grid and gives the same rows, so pasting replaces instead of appending.
    EXPECT_TRUE(PasteTableFromClipboard(grid, 2));
    EXPECT_EQ(Cells(grid), QStringList({"|Volt|Value", "|1.5|3", "|2|"}));
  }
}

// A first line is skipped as headings only if it looks like text: "-1,5" is a number and an empty
// first cell is data too, so both lines are kept.
TEST_F(Clipboard, ATableNeedsNoHeadings) {
  QGuiApplication::clipboard()->setText("-1,5\t3\n2\t4\n");
  EXPECT_TRUE(PasteTableFromClipboard(grid));
  EXPECT_EQ(Cells(grid), QStringList({"|Volt|Value", "|-1.5|3", "|2|4"}));
  QGuiApplication::clipboard()->setText("\t3\n");
  EXPECT_TRUE(PasteTableFromClipboard(grid));
  EXPECT_EQ(Cells(grid), QStringList({"|Volt|Value", "||3"}));
}

// A line of headings alone is no row, so the paste returns false and must not have emptied the
// grid before finding that out.
TEST_F(Clipboard, WithoutARowToPasteNothingChanges) {
  const QStringList before = Cells(grid);
  for (const char* text : {"", "Volt\tValue", "Volt\tValue\r\n"}) {
    QGuiApplication::clipboard()->setText(text);
    EXPECT_FALSE(PasteTableFromClipboard(grid));
    EXPECT_EQ(Cells(grid), before);
  }
}

TEST(Startup, ASecondInstanceEndsWhenOnlyOneIsAllowed) {
  const auto setting = [](const QString& value) {
    platform::Settings().Set(settingsOwner, "main", "check_one_instance", value);
  };
  {
    platform::ProcessLock other(platform::DataFolder() + "running.lock");
    ASSERT_TRUE(other.Take());
    setting("");
    // EXPECT_EXIT runs the call in a child process, so its exit does not end the tests. An empty
    // setting counts as one instance allowed.
    EXPECT_EXIT(CheckSingleInstance(), testing::ExitedWithCode(0), "No more that one instance");
    setting("0");
    EXPECT_EXIT(
        {
          CheckSingleInstance();
          std::_Exit(7);
        },
        testing::ExitedWithCode(7), "");
  }
  setting("");  // the lock's file is still there
  CheckSingleInstance();
  // The process that already holds the lock may ask again without being ended.
  CheckSingleInstance();
  // The empty setting has been replaced by its default.
  EXPECT_EQ(platform::Settings().Get(settingsOwner, "main", "check_one_instance"), "1");
}

TEST(Startup, PrintedColumns) {
  // The column's number is written with two digits in the key. Columns 1 and 5 are not set here
  // and show the defaults, which differ.
  platform::Settings().Set(settingsOwner, "print", "print_column_04", "1");
  platform::Settings().Set(settingsOwner, "print", "print_column_42", "0");
  LoadPrintColumns();
  EXPECT_EQ(PrintColumns[1], 1);
  EXPECT_EQ(PrintColumns[4], 1);
  EXPECT_EQ(PrintColumns[5], 0);
  EXPECT_EQ(PrintColumns[42], 0);
}

TEST(Startup, AnotherBrandShowsItsLogo) {
  MessageAnswers messages;
  platform::PictureBox picture;
  LoadBrandLogo(picture);
  // Without the picture file there is one message and the box stays empty. The second call finds
  // the file, so the count stays at 1.
  EXPECT_EQ(messages.shown.size(), 1u);
  EXPECT_TRUE(picture.IsEmpty());

  QImage logo(8, 8, QImage::Format_RGB32);
  logo.fill(Qt::red);
  platform::WriteFile(platform::DataFolder() + "logo-" + platform::ProgramName() + "-mini.gif", GifBytes(logo));
  LoadBrandLogo(picture);
  EXPECT_EQ(messages.shown.size(), 1u);
  EXPECT_EQ(picture.Image().toImage().pixelColor(4, 4), QColor(Qt::red));
}

}  // namespace
