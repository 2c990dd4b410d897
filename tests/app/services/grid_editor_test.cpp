#include "app/services/windows/grid_editor.h"

#include <gtest/gtest.h>

#include <QtTest/QTest>

#include "app/services/settings/settings.h"
#include "platform/wait.h"
#include "tests/support/picture.h"

using namespace app;
using namespace platform;

namespace {

// Columns: number, name, hidden, calculated (own text colour), value.
class frmTable : public Form {
 public:
  frmTable() : Form("frmTable", "Table") {
    Content(Column{grd = Grid("grd"), txtOther = Text("txtOther")});
    txtGrd = Text("txtGrd");
    cmb = Combo("cmb", Entries{{"low", "high"}});
    grd->Cols(5);
    grd->Rows(5);
    grd->ColWidths({500, 1500, 0, 1500, 1500});
    for (int row = 1; row < 5; ++row) {
      for (int col = 1; col < 5; ++col) grd->Text(row, col, QString("%1%2").arg(row).arg(col));
      grd->CellFore(row, 3, 0xFF0000);
    }
    grd->RowHeight(3, 0);
    grd->FixedCols(1);
  }
  void Load() override {
    oGrd.ValidateCell = [this](int col, QString& valor, bool& Cancel) {
      log << QString("validate %1 %2").arg(col).arg(valor);
      Cancel = valor == "bad";
      valor = valor.toUpper();
    };
    oGrd.EnterCell = [this](int row, int col, const QString& valor, bool& Cancel) {
      log << QString("enter %1,%2 %3").arg(row).arg(col).arg(valor);
      if (valor == "low") {
        Cancel = true;
        oGrd.EditCombo(cmb);
      }
    };
    oGrd.RowAdded = [this] { log << "added"; };
    oGrd.inicializar(this, grd, txtGrd);
  }
  void KeyDown(int& key, int) override {
    if (key == 27) log << "escape";
  }
  void Type(int row, int col, const QString& text) {
    grd->Current(row, col);
    QTest::keyClicks(txtGrd, text);
    log.clear();
  }
  void Key(Qt::Key key) { QTest::keyClick(QApplication::focusWidget(), key); }
  void Press(int row, int col) {
    QTest::mouseClick(grd->viewport(), Qt::LeftButton, {},
                      {int(grd->ColPos(col)) / 15 + 5, int(grd->RowPos(row)) / 15 + 5});
  }
  QString Place() const { return QString("%1,%2").arg(grd->Row()).arg(grd->Col()); }

  FlexGrid* grd;
  QLineEdit *txtGrd, *txtOther;
  QComboBox* cmb;
  grid oGrd;
  QStringList log;
};

class GridEditor : public testing::Test {
 protected:
  void SetUp() override {
    ApplyLooks(*qApp);
    form.show();
    RunEvents();
  }
  frmTable form;
};

TEST_F(GridEditor, KeysMoveThroughTheCellsThatCanBeEdited) {
  form.Type(1, 1, "x");
  EXPECT_TRUE(form.txtGrd->hasFocus());
  form.Key(Qt::Key_Tab);  // over the hidden and the calculated column
  EXPECT_EQ(form.log, QStringList({"validate 1 x", "enter 1,4 14"}));
  EXPECT_EQ(form.grd->Text(1, 1), "X");
  form.Key(Qt::Key_Return);
  EXPECT_EQ(form.Place(), "2,1");
  form.Key(Qt::Key_Tab);
  form.Key(Qt::Key_Tab);  // over the hidden row
  EXPECT_EQ(form.Place(), "4,1");
  form.Key(Qt::Key_Up);
  form.Key(Qt::Key_Down);
  EXPECT_EQ(form.Place(), "4,1");
  form.Key(Qt::Key_Left);
  form.Key(Qt::Key_Down);
  EXPECT_EQ(form.Place(), "4,1");
  EXPECT_EQ(form.txtGrd->text(), "41");
  form.oGrd.allow_add = true;
  form.log.clear();
  form.Key(Qt::Key_Down);
  EXPECT_EQ(form.log, QStringList({"added", "enter 5,1 "}));
  form.Key(Qt::Key_Up);
  form.Key(Qt::Key_Up);
  EXPECT_EQ(form.Place(), "2,1");
  form.grd->Current(5, 4);
  form.Key(Qt::Key_Tab);
  EXPECT_EQ(form.Place(), "5,4");
  EXPECT_TRUE(form.txtGrd->isVisible());
}

TEST_F(GridEditor, EnterGoesPastAShadedCellAtTheEndOfARow) {
  form.oGrd.EnterCell = [](int, int col, const QString&, bool& Cancel) { Cancel = col == 4; };
  for (const int row : {1, 4}) form.grd->CellBack(row, 4, 0xFFC0C0);
  for (const auto& [row, place] : {std::pair(1, "2,1"), {2, "2,4"}, {4, "4,4"}}) {
    form.Type(row, 1, "x");
    form.Key(Qt::Key_Return);
    EXPECT_EQ(form.Place(), place);
    EXPECT_EQ(form.txtGrd->isVisible(), row == 1) << row;
  }
}

TEST_F(GridEditor, ARefusedTextIsDroppedByAMoveAndHeldByAClick) {
  form.Type(1, 1, "bad");
  form.Key(Qt::Key_Tab);
  EXPECT_EQ(form.grd->Text(1, 1), "11");
  EXPECT_EQ(form.Place(), "1,4");
  EXPECT_EQ(form.log.filter("validate").size(), 1);
  form.Type(1, 1, "bad");
  QTest::mouseClick(form.txtOther, Qt::LeftButton);
  RunEvents();
  EXPECT_TRUE(form.txtGrd->hasFocus());
  form.txtGrd->setText("good");
  QTest::mouseClick(form.txtOther, Qt::LeftButton);
  EXPECT_EQ(form.grd->Text(1, 1), "GOOD");
}

TEST_F(GridEditor, TheMouseOpensCellsAndAddsRowsBelowTheLast) {
  form.Press(2, 4);
  EXPECT_EQ(form.txtGrd->text(), "24");
  SavePicture(form, "grid_editor");
  QTest::keyClicks(form.txtGrd, "new");
  form.Press(1, 1);
  EXPECT_EQ(form.grd->Text(2, 4), "NEW");
  EXPECT_EQ(form.Place(), "1,1");
  form.Press(0, 4);
  EXPECT_EQ(form.Place(), "1,1");
  form.oGrd.allow_add = true;
  form.Press(4, 1);
  EXPECT_EQ(form.grd->Rows(), 5);
  QTest::mouseClick(form.grd->viewport(), Qt::LeftButton, {}, {60, int(form.grd->RowPos(4)) / 15 + 60});
  EXPECT_EQ(form.grd->Rows(), 6);
}

TEST_F(GridEditor, EscapeDropsTheTextAndThenBelongsToTheWindow) {
  form.Type(1, 1, "zzz");
  form.Key(Qt::Key_Escape);
  EXPECT_FALSE(form.txtGrd->isVisible());
  EXPECT_EQ(form.grd->Text(1, 1), "11");
  EXPECT_EQ(form.log, QStringList());
  form.Key(Qt::Key_Escape);
  EXPECT_EQ(form.log, QStringList("escape"));
}

TEST_F(GridEditor, DeleteRemovesTheCurrentRowOnlyWhileNothingIsEdited) {
  form.oGrd.allow_delete = true;
  form.Type(1, 1, "");
  form.Key(Qt::Key_Delete);
  EXPECT_EQ(form.grd->Rows(), 5);
  form.Key(Qt::Key_Escape);
  form.Key(Qt::Key_Delete);
  EXPECT_EQ(form.grd->Text(1, 1), "21");
  for (int i = 0; i < 5; ++i) form.Key(Qt::Key_Delete);
  EXPECT_EQ(form.grd->Rows(), 2);
  form.txtOther->setFocus();
  form.grd->Rows(5);
  form.Key(Qt::Key_Delete);
  EXPECT_EQ(form.grd->Rows(), 5);
}

TEST_F(GridEditor, AListShowsTheTextOfItsCell) {
  form.grd->Text(1, 1, "low");
  form.grd->Current(1, 1);
  EXPECT_FALSE(form.txtGrd->isVisible());
  EXPECT_TRUE(form.cmb->isVisible());
  EXPECT_EQ(form.cmb->currentText(), "low");
  form.grd->Current(2, 1);
  EXPECT_FALSE(form.cmb->isVisible());
}

TEST_F(GridEditor, NothingIsOpenedWhileTheWindowFillsTheTable) {
  const Loading loading(&form);
  form.grd->Current(2, 1);
  EXPECT_EQ(form.log, QStringList());
}

TEST_F(GridEditor, ColumnWidthsComeBack) {
  form.grd->ColWidth(1, 3000);
  form.close();
  EXPECT_EQ(Settings().Get(settingsOwner, "frmTable", "grd_colwidth1"), "3000");
  frmTable again;
  again.EnsureLoaded();
  again.grd->Cols(6);
  again.oGrd.CargarColWidths();
  EXPECT_EQ(again.grd->ColWidth(1), 3000);
  EXPECT_EQ(again.grd->ColWidth(2), 0);
  EXPECT_EQ(again.grd->ColWidth(5), 960);
}

}  // namespace
