#include "platform/files.h"
#include "tests/app/config/configured_program.h"

namespace {

using EmailList = ConfiguredProgram;

TEST_F(EmailList, ComesBackAsItWasSaved) {
  const QString path = platform::DataFolder() + "emails.txt";
  QComboBox combo;
  combo.addItem("kept@x.org");
  app::LoadEmailList(&combo);
  EXPECT_EQ(combo.count(), 1);

  ASSERT_TRUE(platform::WriteFile(path, "a@x.org, b@x.org\r\n\r\n\"Doe, J. <c@x.org>\"\n"));
  app::LoadEmailList(&combo);
  app::SaveEmailList(&combo);
  EXPECT_EQ(platform::ReadFile(path), "a@x.org\r\nb@x.org\r\n\"Doe, J. <c@x.org>\"\r\n");

  QFile::remove(path);
  QDir().mkdir(path);
  app::SaveEmailList(&combo);
  EXPECT_EQ(messages.shown.size(), 1u);
  QDir().rmdir(path);
}

}  // namespace
