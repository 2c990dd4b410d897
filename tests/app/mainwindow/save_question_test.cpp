/*
 * Checks which changed tests the program asks about, how often it asks, and which stay marked as
 * changed afterwards. Each case writes the marks anew, lets AnswerQuestions give one fixed answer,
 * and compares the result, the number of questions and the remaining marks. The digits in the
 * texts are test indexes, so "02" stands for the first and third test.
 */
#include "app/mainwindow/save_question.h"

#include "tests/app/mainwindow/opened_window.h"
#include "tests/app/mainwindow/whole_program.h"

using namespace app;

namespace {

using SaveQuestion = OpenedWindow;

TEST_F(SaveQuestion, AsksAboutWhatHasChangedUntilAllIsAnswered) {
  const MessageAnswers overwrite;
  const QString folder = TestFolder;
  for (const char* name : {"ASK A", "ASK B", "ASK C"}) {
    AddRun(folder + name + ".qvx");
    ASSERT_TRUE(SaveTest(0));
  }
  // With all three changed, selecting test 1 saves just that one and leaves "02". The value for
  // hidden tests saves only test 2, which is hidden below, and leaves "01".
  constexpr int allTests = -1, hiddenTests = -2;
  const struct {
    const char* what;
    int selected;
    QString changed;
    int answer, asked;
    QString stillChanged;
  } cases[] = {
      {"nothing changed", allTests, "", frmMyMsgbox::Yes, 0, ""},
      {"yes to each", allTests, "02", frmMyMsgbox::Yes, 2, ""},
      {"yes to all", allTests, "012", frmMyMsgbox::YesToAll, 1, ""},
      {"no to all", allTests, "012", frmMyMsgbox::NoToAll, 1, "012"},
      {"cancel", allTests, "012", frmMyMsgbox::Cancel, 1, "012"},
      {"one test", 1, "012", frmMyMsgbox::Yes, 1, "02"},
      {"the hidden test", hiddenTests, "012", frmMyMsgbox::Yes, 1, "01"},
  };
  EngineControl->Test(2, shared::TD_Visible, 0);
  for (const auto& [what, selected, changed, answer, asked, stillChanged] : cases) {
    for (int test = 0; test < 3; ++test) {
      Tests.Text(test, column::Mark, changed.contains(QString::number(test)) ? "*" : "");
    }
    AnswerQuestions operatorSays(answer);
    EXPECT_EQ(AskSaveChangedTests(selected), answer) << what;
    EXPECT_EQ(operatorSays.asked, asked) << what;
    // removeDuplicates returns how many texts it took out, so 0 means that no two questions were
    // alike.
    EXPECT_EQ(operatorSays.texts.removeDuplicates(), 0) << what;  // each names its test
    QString marked;
    for (int test = 0; test < 3; ++test) {
      if (!Tests.Text(test, column::Mark).isEmpty()) marked += QString::number(test);
    }
    EXPECT_EQ(marked, stillChanged) << what;
  }
}

TEST_F(SaveQuestion, CountsAsCancelledWhenATestCouldNotBeSaved) {
  AddRun("/nowhere/LOST.qvx");
  // Nothing can be written to this folder, so the save fails although the answer is Yes.
  Tests.Text(0, column::Path, "/proc/nowhere/");
  Tests.Text(0, column::Mark, "*");
  const AnswerQuestions yes(frmMyMsgbox::Yes);
  const MessageAnswers read;
  EXPECT_EQ(AskSaveChangedTests(0), frmMyMsgbox::Cancel);
  EXPECT_FALSE(Tests.Text(0, column::Mark).isEmpty());
}

}  // namespace
