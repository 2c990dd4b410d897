/*
 * Drives the settings functions through a whole cycle: a settings file is opened, takes the place
 * of the normal settings for reads and writes, and is closed again. The second argument of
 * OpenSettingsFile chooses the direction, 1 to write a file and 0 to read one. SettingsRedirected
 * is shared state that tells whether the file is in use. The last test covers the list of recent
 * files, which lives in the same settings.
 */
#include "app/services/settings/settings.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/resource.h>

#include <QDir>
#include <QTemporaryDir>

#include "app/services/program.h"
#include "app/services/windows/messages.h"
#include "platform/files.h"

using namespace app;

namespace {

// SetUp puts unit_hp = 2 into the normal settings, so a read tells its origin: 1 comes from the
// file, 2 from the normal settings, "default" from neither. TearDown closes the file, or the
// redirection would reach into the next test. path is built from folder and has to be declared
// after it.
struct SettingsFile : testing::Test {
  QTemporaryDir folder;
  QString path = folder.path() + "/bench.cfg";
  MessageAnswers messages;

  void SetUp() override { SaveSettingValue(settingsOwner, "main", "unit_hp", 2); }
  void TearDown() override { CloseSettingsFile(); }
  static QString Read(const QString& section, const QString& key) {
    return GetSettingValue(settingsOwner, section, key, "default");
  }
};

TEST_F(SettingsFile, CarriesSettingsToAnotherInstallation) {
  OpenSettingsFile(path, 1);
  EXPECT_EQ(Read("main", "unit_hp"), "default");
  SaveSettingValue(settingsOwner, "main", "unit_hp", 1);
  SaveSettingValue(settingsOwner, "main", "factor", 0.1f);
  SaveSettingValue(settingsOwner, "main", "on", true);
  SaveSettingValue(settingsOwner, "steps", "list", "1000|\n20\t00|");
  // Entries are held back until the file is closed, so nothing is on disk yet.
  EXPECT_FALSE(QFile::exists(path));
  EXPECT_TRUE(CloseSettingsFile());
  EXPECT_EQ(Read("main", "unit_hp"), "2");
  EXPECT_EQ(platform::ReadFile(path),
            "qv1_41\t|main\t|unit_hp\t|1\r\nqv1_41\t|main\t|factor\t|0.1\r\n"
            "qv1_41\t|main\t|on\t|1\r\nqv1_41\t|steps\t|list\t|1000|\n20\t00|\r\n");

  OpenSettingsFile(path, 0);
  EXPECT_EQ(Read("MAIN", "UNIT_HP"), "1");
  // The list was written with its bars, line feed and tab unchanged. Reading drops the tab, so
  // "20\t00" becomes 2000, but keeps the line feed, as lines in this file end with \r\n.
  EXPECT_EQ(Read("steps", "list"), "1000|\n2000|");
  EXPECT_EQ(Read("main", "missing"), "default");
  // A file opened for reading refuses to be changed.
  EXPECT_FALSE(SaveSettingValue(settingsOwner, "main", "unit_hp", 9));
  // Clearing the flag reaches the normal settings while the file stays open.
  SettingsRedirected = false;
  EXPECT_EQ(Read("main", "unit_hp"), "2");
  SettingsRedirected = true;
  EXPECT_EQ(Read("main", "unit_hp"), "1");
  CloseSettingsFile();
  EXPECT_EQ(Read("main", "unit_hp"), "2");
  EXPECT_TRUE(messages.shown.empty());
}

TEST_F(SettingsFile, TellsOfLinesThatAreThereTwice) {
  // Section a with key b_c and section a_b with key C both join to a_b_c when case is ignored, so
  // they count as the same entry and the first one wins. The literal is split after \xBA because
  // the C would otherwise be read as another hex digit.
  platform::WriteFile(path,
                      "x\t|a\t|b_c\t|1\rx\t|a_b\t|C\t|2\r\n\r\n\r\nonly one field\r\nx\t|a\t|last\t|\xBA"
                      "C");
  OpenSettingsFile(path, 0);
  EXPECT_EQ(Read("a", "b_c"), "1");
  EXPECT_EQ(Read("a", "last"), "ºC");
  ASSERT_EQ(messages.shown.size(), 1u);
  EXPECT_TRUE(messages.shown[0].text.startsWith("C: ")) << qPrintable(messages.shown[0].text);
  EXPECT_EQ(messages.shown[0].text.count("\r\n"), 3);
}

TEST_F(SettingsFile, TakesFilesWrittenByHandOnThisSystem) {
  // With no \r in the file a plain line feed ends a line, and the tabs before the bars may be
  // missing. The bar that ends the list still belongs to its value.
  platform::WriteFile(path, "qv1_41|main|unit_hp|1\nqv1_41|steps|list|1000|\n");
  OpenSettingsFile(path, 0);
  EXPECT_EQ(Read("main", "unit_hp") + Read("steps", "list"), "11000|");
}

TEST_F(SettingsFile, AFailureIsShownAndLosesNothing) {
  OpenSettingsFile(folder.path() + "/missing.cfg", 0);
  EXPECT_EQ(messages.shown.size(), 1u);
  EXPECT_FALSE(SettingsRedirected);
  OpenSettingsFile(folder.path() + "/missing/bench.cfg", 1);
  EXPECT_EQ(messages.shown.size(), 2u);
  EXPECT_FALSE(SettingsRedirected);
  // Closing when no file is open counts as success.
  EXPECT_TRUE(CloseSettingsFile());

  platform::WriteFile(path, "old");
  OpenSettingsFile(path, 1);
  rlimit limit;
  getrlimit(RLIMIT_FSIZE, &limit);
  const rlimit fullDisk{20000, limit.rlim_max};
  // Ignoring the signal turns a write beyond the limit into an ordinary error; by default it would
  // end the process.
  signal(SIGXFSZ, SIG_IGN);
  setrlimit(RLIMIT_FSIZE, &fullDisk);
  // Repeated saves of one key are not merged: a single entry would stay far below the 20000 bytes
  // allowed here.
  for (int i = 0; i < 1000; ++i) SaveSettingValue(settingsOwner, "main", "long", QString(100, 'x'));
  EXPECT_FALSE(CloseSettingsFile());
  // The limit holds for the whole process, so it is lifted before anything else is written.
  setrlimit(RLIMIT_FSIZE, &limit);
  EXPECT_EQ(messages.shown.size(), 3u);
  EXPECT_EQ(platform::ReadFile(path), "old");
}

TEST(RecentFiles, KeepsTheLastTen) {
  platform::Settings().DeleteSection(settingsOwner, "recent");
  QMenu menu;
  MainWindow.mnRecent = &menu;
  UpdateRecentFilesMenu();
  EXPECT_TRUE(menu.actions().isEmpty());

  TestFolder = "/tests/";
  for (int i = 1; i <= 11; ++i) AddRecentFile(QString("/tests/R&D %1.qvx").arg(i));
  // Without a folder the name is taken from TestFolder, and case is ignored, so this is the file
  // already in front and adds no entry.
  AddRecentFile("r&d 11.QVX");
  UpdateRecentFilesMenu();
  ASSERT_EQ(menu.actions().size(), 10);
  // Qt takes a single & in a menu text as the shortcut mark, so those in the name are doubled. The
  // action's data keeps the real path.
  EXPECT_EQ(menu.actions()[0]->text(), "&1 /tests/R&&D 11.qvx");
  EXPECT_EQ(menu.actions()[9]->text(), "10 /tests/R&&D 2.qvx");
  EXPECT_EQ(menu.actions()[9]->data(), "/tests/R&D 2.qvx");

  AddRecentFile("new.qvx");
  UpdateRecentFilesMenu();
  EXPECT_EQ(menu.actions().size(), 10);
  EXPECT_EQ(menu.actions()[0]->data(), "/tests/new.qvx");

  // One by one, two files do not push the others out.
  for (const char* again : {"/tests/R&D 11.qvx", "NEW.qvx", "/tests/R&D 11.qvx"}) AddRecentFile(again);
  UpdateRecentFilesMenu();
  // The order is now 11, NEW, 10, 9 and so on down to 3. A file added again moves to the front and
  // takes on its new spelling.
  EXPECT_EQ(menu.actions()[1]->data(), "/tests/NEW.qvx");
  EXPECT_EQ(menu.actions()[2]->data(), "/tests/R&D 10.qvx");
  EXPECT_EQ(menu.actions()[9]->data(), "/tests/R&D 3.qvx");
}

}  // namespace
