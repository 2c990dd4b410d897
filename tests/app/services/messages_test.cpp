#include "app/services/windows/messages.h"

#include <gtest/gtest.h>

using namespace app;

namespace {

TEST(Messages, ABoxThatNobodyCanSeeCountsAsClosed) {
  ShowMessage("done");
  EXPECT_FALSE(AskYesNo("sure?"));
  EXPECT_FALSE(AskOkCancel("sure?"));
  EXPECT_EQ(AskYesNoCancel("save?"), Answer::Cancel);
}

TEST(Messages, ATestAnswersInPlaceOfTheOperator) {
  MessageAnswers outer(Answer::No);
  {
    MessageAnswers inner([](const Message& message) { return message.text == "save?" ? Answer::Yes : Answer::No; });
    EXPECT_TRUE(AskYesNo("save?", MessageIcon::Warning, "Files"));
    EXPECT_FALSE(AskYesNo("close?"));
    ASSERT_EQ(inner.shown.size(), 2u);
    EXPECT_EQ(inner.shown[0].title, "Files");
    EXPECT_EQ(inner.shown[0].icon, MessageIcon::Warning);
  }
  EXPECT_FALSE(AskYesNo("save?"));
  EXPECT_EQ(outer.shown.size(), 1u);
}

}  // namespace
