/*
 * Checks how a test and its file stay together: how names are built and cleaned, where a test is
 * saved, which test owns a file, and when a backup is made or put back. The tests save and load in
 * a temporary folder and look at the list, the messages and the bytes on the disk. A local
 * MessageAnswers with Answer::No takes over the questions until its scope ends; then the answers
 * of the fixture apply again.
 */
#include "recorded_tests.h"

using namespace app;
using namespace shared;

namespace {

using Names = RecordedTests;

TEST_F(Names, KnowTheirEndings) {
  // The ending is returned in lower case and begins at the dot. A name without a dot has none, and
  // neither has ".qvx", where nothing stands before the dot.
  for (const auto& [name, extension] : {std::pair("A.QVX", ".qvx"),
                                        {"run.qv1_bak", ".qv1_bak"},
                                        {"x_bak", ""},
                                        {"abc", ""},
                                        {"file.txt", ".txt"},
                                        {".qvx", ""}}) {
    EXPECT_EQ(GetTestExtension(name), extension) << name;
  }
  Config.CurrentTestHeader.use_upper_case = 1;
  EXPECT_EQ(StripTestExtension("run1.qvx"), "RUN1");
  // A backup's ending is not stripped but becomes part of the name in capitals. In a path only the
  // last part is changed, since the folders must still be found.
  EXPECT_EQ(StripTestExtension("run1.qvx_bak"), "RUN1.QVX_BAK");
  EXPECT_EQ(StripTestExtension("/my/Runs/run1.QV1"), "/my/Runs/RUN1");
}

TEST_F(Names, AreCleanedWithOneWarning) {
  QString name = "a/b:c";
  // The function also changes the string it is given. The second call therefore finds nothing to
  // replace, and one warning remains.
  EXPECT_EQ(SanitizeFileName(name), "a_b_c");
  EXPECT_EQ(name, "a_b_c");
  EXPECT_EQ(SanitizeFileName(name), "a_b_c");
  EXPECT_EQ(Shown(), QStringList("text 688"));
}

TEST_F(Names, FollowVehicleAndCustomer) {
  NextTest& next = Config.CurrentTestHeader;
  next.test_name = "TEST";
  EXPECT_EQ(BuildTestName(), "TEST");
  next.generate_testname = 1;
  next.brand = "Abc ";
  next.model = "Def..";
  next.plate = "123";
  next.year = "2019";
  // Spaces and dots at the end of a part are dropped, and an empty customer is filled in with
  // "CUSTOMER", also in the settings.
  EXPECT_EQ(BuildTestName(), "Abc_Def_CUSTOMER_123_2019");
  EXPECT_EQ(next.customer, "CUSTOMER");
  next.year.clear();
  next.use_upper_case = 1;
  EXPECT_EQ(BuildTestName(), "ABC_DEF_CUSTOMER_123_");
  next.test_num = 5;
  // The empty year leaves an underscore at the end, and the number brings another. Numbers are
  // padded to three digits but not cut: 5 gives 005, then 6 + 1234 gives 1240.
  EXPECT_EQ(GetNumberedTestName(), "ABC_DEF_CUSTOMER_123__005");
  IncrementTestNumber();
  next.test_num += 1234;
  EXPECT_TRUE(GetNumberedTestName().endsWith("_1240"));
  // Only the name is in upper case: the folder may exist already.
  Config.ManageFolders = 1;
  EXPECT_EQ(BuildTestName(), Path("Abc/Def/CUSTOMER/ABC_DEF_CUSTOMER_123_"));
}

TEST_F(Names, FindTheFileInAnyCase) {
  // The second name shows that ß and µ keep their form in capitals.
  for (const auto& [name, capitals] : {std::pair("run1", "RUN1"), {"Groß für µC", "GROß FÜR µC"}}) {
    Config.CurrentTestHeader.use_upper_case = 0;
    Record(name);
    ASSERT_TRUE(SaveTest(0));
    Config.CurrentTestHeader.use_upper_case = 1;
    // The path comes with backslashes and a name in capitals, neither of which matches the disk.
    // The test is shown in capitals, but its path keeps the real spelling, so saving writes to the
    // same file and makes no second one.
    ASSERT_TRUE(LoadTestFile(Path(QString(capitals) + ".qvx").replace('/', '\\')));
    EXPECT_EQ(Cell(0, column::Name), capitals);
    EXPECT_EQ(Cell(0, column::Path), Path(QString(name) + ".qvx"));
    ASSERT_TRUE(SaveTest(0));
    EXPECT_EQ(Files(), QStringList(QString(name) + ".qvx"));
    QFile::remove(Path(QString(name) + ".qvx"));
  }
  EXPECT_EQ(Shown(), QStringList());
}

TEST_F(Names, ARenamedTestTakesItsFileAlong) {
  Record("run1");
  ASSERT_TRUE(SaveTest(0));
  Tests.Text(0, column::Name, "run2");
  // The mark "r" tells SaveTest that the name was changed and that the file has to move along.
  Tests.Text(0, column::Mark, "r");
  ASSERT_TRUE(SaveTest(0));
  EXPECT_EQ(Files(), QStringList("run2.qvx"));
  EXPECT_EQ(Mark(0), "");

  // Another test has that name already, and keeps it unless the operator wants to replace its file.
  Record("run3");
  ASSERT_TRUE(SaveTest(0));
  const auto rename = [] {
    Tests.Text(0, column::Name, "run2");
    Tests.Text(0, column::Mark, "r");
  };
  // After a refusal both ways of saving give the test its old name back. SaveTest leaves it marked
  // as changed, "run3*", while SaveTestByItself leaves no mark.
  for (const bool byItself : {false, true}) {
    const MessageAnswers no(Answer::No);
    rename();
    byItself ? SaveTestByItself(0) : void(SaveTest(0));
    EXPECT_EQ(no.shown.size(), 1u);
    EXPECT_EQ(Files(), QStringList({"run2.qvx", "run3.qvx"}));
    EXPECT_EQ(Cell(0, column::Name) + Mark(0), byItself ? "run3" : "run3*");
  }
  rename();
  ASSERT_TRUE(SaveTest(0));
  EXPECT_EQ(Files(), QStringList("run2.qvx"));
  // The questions of the loop went to the inner MessageAnswers, so the fixture has seen just this
  // last one.
  EXPECT_EQ(Shown(), QStringList(Path("run2.qvx") + "\r\ntext 397"));
}

TEST_F(Names, AReadOnlyFileIsChangedOnlyAfterAQuestion) {
  Record("run1");
  ASSERT_TRUE(SaveTest(0));
  QFile::setPermissions(Path("run1.qvx"), QFile::ReadOwner);
  {
    const MessageAnswers no(Answer::No);
    EXPECT_FALSE(SaveTest(0));
    ASSERT_EQ(no.shown.size(), 1u);
    EXPECT_EQ(no.shown[0].text, "text 178");
  }
  EXPECT_TRUE(SaveTest(0));
}

TEST_F(Names, SaveAsTakesNameAndFolder) {
  Record("run1");
  ASSERT_TRUE(SaveTest(0));
  QDir(folder.path()).mkdir("Other");
  platform::WriteFile(Path("Other/best.qvx"), "old");
  ASSERT_TRUE(SaveTestAs(0, Path("Other/best.qvx")));  // the dialog has asked
  EXPECT_EQ(Shown(), QStringList());
  EXPECT_EQ(Cell(0, column::Name), "best");
  EXPECT_EQ(TestFilePath(0), Path("Other/best.qvx"));
  EXPECT_EQ(TestFolder, Path("Other/"));
  EXPECT_EQ(DefaultTestFilePath(0), Path("Other/best.qvx"));

  // The dialog asked about another file than the one that would be replaced.
  const MessageAnswers no(Answer::No);
  platform::WriteFile(Path("run2.qvx"), "old");
  // A test is written with the ending .qvx whatever was typed, so this would replace run2.qvx,
  // which the dialog did not ask about. SaveTestAs has to ask by itself, and a refusal must leave
  // both files and the test's path as they were.
  EXPECT_FALSE(SaveTestAs(0, Path("run2.qv1")));
  EXPECT_EQ(platform::ReadFile(Path("run2.qvx")), "old");
  EXPECT_EQ(TestFilePath(0), Path("Other/best.qvx"));
}

TEST_F(Names, ARunIsSavedAlsoWhenItsFolderIsGone) {
  // The first folder is missing but can be created, so the run goes there. In the second case the
  // run goes to DefaultFolder, which also becomes the new save_path, and the operator is told.
  const std::pair<QString, QString> folders[] = {{Path("away/"), Path("away/run1.qvx")},
                                                 {"/proc/away/", Path("run2.qvx")}};  // which cannot be made anew
  for (const auto& [gone, saved] : folders) {
    Config.save_path = gone;
    Record(QFileInfo(saved).baseName());
    EXPECT_TRUE(SaveTest(0));
    EXPECT_EQ(TestFilePath(0), saved);
    EXPECT_TRUE(QFile::exists(saved));
  }
  EXPECT_EQ(Config.save_path, DefaultFolder);
  EXPECT_EQ(Shown(), QStringList("no /proc/away/"));
}

TEST_F(Names, AFileBelongsToOneTestAlsoThroughALinkedFolder) {
  Record("run1");
  ASSERT_TRUE(SaveTest(0));
  // The link leads back to the folder itself, so one file can be reached by two paths. After the
  // save the file belongs to test 0, and test 1 must lose it although its path is spelled
  // differently.
  ASSERT_TRUE(QFile::link(folder.path(), Path("linked")));
  ASSERT_TRUE(LoadTestFile(Path("linked/run1.qvx")));
  ASSERT_TRUE(SaveTest(0));
  EXPECT_FALSE(Tests.Is(1, TestList::HasFile));
  ASSERT_TRUE(Tests.Is(0, TestList::HasFile));
}

TEST_F(Names, KeepOneBackupAndRestoreIt) {
  Config.backup_files = 1;
  Record("run1");
  ASSERT_TRUE(SaveTest(0));
  const QByteArray first = platform::ReadFile(Path("run1.qvx"));
  // The file has been written once, so there is no earlier state to go back to. The backup appears
  // with the next save and is not renewed by the later ones.
  EXPECT_FALSE(RestoreTestBackup(0));
  for (const char* customer : {"A", "B", "C"}) {
    Tests.Text(0, column::Customer, customer);
    ASSERT_TRUE(SaveTest(0));
    EXPECT_TRUE(platform::ReadFile(Path("run1.qvx_bak")) == first);
  }
  EXPECT_TRUE(HasBackup(0));
  Record("run2");
  ASSERT_TRUE(SaveTest(0));
  EXPECT_FALSE(HasBackup(0));

  // The recording of run2 has moved run1 to index 1. The restored test comes in at index 0 and
  // replaces its old entry, so the list and the engine still count two.
  EXPECT_TRUE(RestoreTestBackup(1));
  EXPECT_EQ(Shown(), QStringList("File '" + Path("run1.qvx") + "' has been restored"));
  EXPECT_TRUE(platform::ReadFile(Path("run1.qvx")) == first);
  EXPECT_EQ(Tests.Count(), 2);
  EXPECT_EQ(engine.TestCount(), 2);
  EXPECT_EQ(Cell(0, column::Name), "run1");
  EXPECT_EQ(Cell(0, column::Customer), "");
  EXPECT_EQ(Cell(1, column::Name), "run2");
  EXPECT_TRUE(QFile::exists(Path("run1.qvx_bak")));

  // A backup that can not be put back costs nothing.
  Tests.Text(0, column::Customer, "D");
  ASSERT_TRUE(SaveTest(0));
  const QByteArray now = platform::ReadFile(Path("run1.qvx"));
  // Half a file stands for a damaged backup, and the folder made below for one that can not be
  // read at all. In both cases the test and its file must stay unchanged.
  platform::WriteFile(Path("run1.qvx_bak"), first.left(first.size() / 2));
  EXPECT_FALSE(RestoreTestBackup(0));
  EXPECT_TRUE(Shown().join(' ').contains("The backup is damaged"));
  EXPECT_EQ(Cell(0, column::Customer), "D");
  QFile::remove(Path("run1.qvx_bak"));
  QDir(folder.path()).mkdir("run1.qvx_bak");
  EXPECT_FALSE(RestoreTestBackup(0));
  EXPECT_TRUE(platform::ReadFile(Path("run1.qvx")) == now);
  EXPECT_EQ(Tests.Count(), 2);
}

// --- Whose file it is ------------------------------------------------------------------------------------------------

TEST_F(Names, AFileBelongsToTheTestThatWasWrittenToItLast) {
  // Recorded twice under one name, and opened twice.
  for (const bool opened : {false, true}) {
    SCOPED_TRACE(opened);
    Record("run1");
    ASSERT_TRUE(SaveTest(0));
    opened ? void(LoadTestFile("run1.qvx")) : Record("run1", {CH_LCELL1});
    messages.shown.clear();
    ASSERT_TRUE(SaveTest(0));
    if (!opened) {
      EXPECT_EQ(Shown(), QStringList(Path("run1.qvx") + "\r\ntext 397"));
    }
    const QByteArray newer = platform::ReadFile(Path("run1.qvx"));
    // Test 0 has no mark, and the older test is "n" again, as if it had never been saved.
    EXPECT_EQ(Mark(0) + Mark(1), "n");

    // Neither a recalculation nor the end of the program puts the older one in its place.
    Config.autosave = 1;
    const MessageAnswers no(Answer::No);
    // Recalculating twice asks once: a refusal is remembered. Under a name of its own the older
    // test is saved without a question.
    for (int again = 0; again < 2; ++again) RecalculateTests(HPC_ALL, 1);
    EXPECT_EQ(no.shown.size(), 1u);
    EXPECT_TRUE(platform::ReadFile(Path("run1.qvx")) == newer);
    Tests.Text(1, column::Name, "older");
    RecalculateTests(HPC_ALL, 1);
    EXPECT_EQ(Mark(1), "");
    EXPECT_TRUE(QFile::remove(Path("older.qvx")));
    Config.autosave = 0;
    RemoveAllTests();
    QFile::remove(Path("run1.qvx"));
  }
}

TEST_F(Names, ATestWhoseFileCanNotBeRenamedKeepsIt) {
  Record("run1");
  ASSERT_TRUE(SaveTest(0));
  // A folder that is not empty now has the name the file should get, so the renaming fails.
  // Files() lists no folders, which is why run1.qvx alone is expected.
  QDir(folder.path()).mkpath("run2.qvx/x");
  Tests.Text(0, column::Name, "run2");
  Tests.Text(0, column::Mark, "r");
  EXPECT_FALSE(SaveTest(0));
  EXPECT_EQ(TestFilePath(0), Path("run1.qvx"));
  EXPECT_TRUE(Tests.Is(0, TestList::HasFile));
  EXPECT_EQ(Files(), QStringList("run1.qvx"));
}

TEST_F(Names, ABackupFollowsItsRecording) {
  Config.backup_files = 1;
  const auto record = [this](const char* name, const char* time) {
    Record(name);
    Tests.Text(0, column::DateTime, time);
    // The time is set both in the cell and in the engine, as it tells one recording from another
    // under the same file name.
    engine.Test(0, TD_Recorded, time);
    ASSERT_TRUE(SaveTest(0));
  };
  const auto edit = [](const char* customer) {
    Tests.Text(0, column::Customer, customer);
    ASSERT_TRUE(SaveTest(0));
  };
  record("run1", "2026-03-01 10:00:00");
  edit("Ann");
  Tests.Text(0, column::Name, "run2");
  Tests.Text(0, column::Mark, "r");
  ASSERT_TRUE(SaveTest(0));
  EXPECT_EQ(Files(), QStringList({"run2.qvx", "run2.qvx_bak"}));

  // After a restore the next change can be taken back as well.
  for (const char* customer : {"Bob", "Carl"}) {
    edit(customer);
    EXPECT_EQ(engine.Test(0, TD_backup_done), 1);
    EXPECT_TRUE(RestoreTestBackup(0));
    EXPECT_EQ(Cell(0, column::Customer), "");
  }

  // Another recording has taken the place of that one. It comes back only when the operator says so, and costs nothing.
  edit("Ann");
  record("run2", "2026-03-02 11:00:00");
  {
    const MessageAnswers no(Answer::No);
    EXPECT_FALSE(RestoreTestBackup(0));
    ASSERT_EQ(no.shown.size(), 1u);
    EXPECT_TRUE(no.shown[0].text.contains("2026-03-01 10:00:00"));
    EXPECT_EQ(Cell(0, column::DateTime), "2026-03-02 11:00:00");
  }
  // Now the answer is yes. The first recording takes the file back, and the second stays open but
  // is "n", since its file is gone.
  EXPECT_TRUE(RestoreTestBackup(0));
  EXPECT_EQ(Cell(0, column::DateTime) + Mark(0), "2026-03-01 10:00:00");
  EXPECT_EQ(Cell(1, column::DateTime) + Mark(1), "2026-03-02 11:00:00n");

  // Its own first state takes the place of the other's backup, also of one that is open as a test.
  Tests.Text(1, column::Name, "run3");
  ASSERT_TRUE(SaveTest(1));
  // The backup name of run3 is taken by a copy of the other recording, which is then opened as
  // test 0 and moves run3 to index 2. Saving run3 must replace that copy with its own first state
  // and leave test 0 without a file.
  ASSERT_TRUE(QFile::copy(Path("run2.qvx"), Path("run3.qvx_bak")));
  ASSERT_TRUE(LoadTestFile("run3.qvx_bak"));
  Tests.Text(2, column::Customer, "Dora");
  ASSERT_TRUE(SaveTest(2));
  EXPECT_EQ(Mark(0) + Mark(2), "n");
  EXPECT_TRUE(platform::ReadFile(Path("run3.qvx_bak")).contains("datetime=2026-03-02 11:00:00"));
}

TEST_F(Names, ABackupStaysTheFirstWhateverDateATestIsGiven) {
  Config.backup_files = 1;
  for (const bool tellsItsDate : {true, false}) {
    SCOPED_TRACE(tellsItsDate);
    Record("run1");
    ASSERT_TRUE(SaveTest(0));
    QByteArray first = platform::ReadFile(Path("run1.qvx"));
    // replace() changes "first" itself, so the comparisons below expect the bytes without the date
    // line.
    if (!tellsItsDate) platform::WriteFile(Path("run1.qvx"), first.replace("\r\ndatetime=", "\r\nno_date="));
    for (const char* date : {"2026-01-01 08:00:00", "yesterday", ""}) {
      RemoveAllTests();
      ASSERT_TRUE(LoadTestFile("run1.qvx"));
      // The date is changed twice after each loading, so a backup that went by the date in the
      // cell would be taken for that of another recording.
      for (const char* typed : {date, "2025-12-24"}) {
        Tests.Text(0, column::DateTime, typed);
        ASSERT_TRUE(SaveTest(0));
        EXPECT_TRUE(platform::ReadFile(Path("run1.qvx_bak")) == first) << typed;
      }
    }
    EXPECT_TRUE(RestoreTestBackup(0));  // unasked
    // The one message is the report of the restored file; a question before it would make two.
    EXPECT_EQ(Shown().size(), 1);
    messages.shown.clear();
    RemoveAllTests();
    for (const char* name : {"run1.qvx", "run1.qvx_bak"}) QFile::remove(Path(name));
  }
}

}  // namespace
