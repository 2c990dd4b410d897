/*
 * Registers two file types and reads back the desktop entry, the type description and the icons
 * written below the data folder. The names in them derive from the program's name in lower case.
 */
#include "platform/file_types.h"

#include <gtest/gtest.h>

#include <QCoreApplication>

#include "platform/files.h"
#include "platform/places.h"

namespace {

TEST(FileTypes, AreWrittenForTheDesktop) {
  const QString icon = platform::DataFolder() + "icon.svg";
  ASSERT_TRUE(platform::WriteFile(icon, "<svg/>"));
  ASSERT_TRUE(platform::RegisterFileTypes(
      icon, {{".abc", "Abc_file", "R&D <file>", icon}, {".abc_bak", "Abc_back", "Old", ""}}));
  const QString share = platform::DataFolder() + "share/", program = platform::ProgramName().toLower();
  const QString entry = platform::ReadFile(share + "applications/" + program + ".desktop");
  EXPECT_TRUE(entry.contains("\nExec=\"" + QCoreApplication::applicationFilePath() + "\" %f\n"));
  // Type names are put in lower case, so Abc_file becomes application/x-abc_file.
  EXPECT_TRUE(entry.contains("\nMimeType=application/x-abc_file;application/x-abc_back;\n"));
  EXPECT_TRUE(entry.contains("\nIcon=" + program + '\n'));
  EXPECT_EQ(platform::ReadFile(share + "icons/hicolor/scalable/apps/" + program + ".svg"), "<svg/>");
  const QString package = platform::ReadFile(share + "mime/packages/" + program + ".xml");
  EXPECT_TRUE(package.contains("<comment>R&amp;D &lt;file&gt;</comment>"));
  EXPECT_TRUE(package.contains("<glob pattern=\"*.abc_bak\"/>"));
  EXPECT_EQ(platform::ReadFile(share + "icons/hicolor/scalable/mimetypes/application-x-abc_file.svg"), "<svg/>");
}

}  // namespace
