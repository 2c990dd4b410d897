#include <gtest/gtest.h>

#include <QClipboard>
#include <QTest>

#include "app/analysis/analysis.h"
#include "tests/support/looks.h"

namespace app {
namespace {

class Comments : public testing::Test {
 protected:
  Comments() {
    platform::ApplyLooks(*qApp);
    box->setText("Run []1, cold|second line");
    window.txtRetorno = box.get();
    window.UpdateComments();
    window.show();
  }
  std::unique_ptr<QLineEdit> box = std::make_unique<QLineEdit>();
  frmComment window;
  QPlainTextEdit* memo = window.Find<QPlainTextEdit>("txtComentarios");
};

TEST_F(Comments, NeitherTypedNorPastedTextHoldsTheSeparator) {
  EXPECT_TRUE(LooksRight(window));
  EXPECT_TRUE(ModalWindowOpen());
  QTest::keyClicks(memo, " a|b,c");
  QApplication::clipboard()->setText(" d|e,f");
  memo->paste();
  window.Find<QPushButton>("cmdOK")->click();
  EXPECT_EQ(box->text(), QString("Run #1, cold\nsecond line a\u00A6b,c d\u00A6e,f"));
  EXPECT_FALSE(ModalWindowOpen());
}

TEST_F(Comments, EscLeavesTheBoxAlone) {
  QTest::keyClicks(memo, "x");
  QTest::keyClick(memo, Qt::Key_Escape);
  EXPECT_EQ(box->text(), "Run []1, cold|second line");
  EXPECT_FALSE(ModalWindowOpen());
}

TEST_F(Comments, ResultsOfAStepTestJoinWhatIsBeingTyped) {
  UpdateComments("Run []1, cold|second line|step 1");
  QTest::keyClicks(memo, " kno");
  UpdateComments("Run []1, cold|second line|step 1|step 2");
  QTest::keyClicks(memo, "cks");
  EXPECT_EQ(memo->toPlainText(), "Run #1, cold\nsecond line\nstep 1 knocks\nstep 2");

  box.reset();  // its window was closed meanwhile
  window.Find<QPushButton>("cmdOK")->click();
  EXPECT_FALSE(window.IsLoaded());
}

}  // namespace
}  // namespace app
