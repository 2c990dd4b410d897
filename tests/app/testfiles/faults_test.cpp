// Whatever fails on the way, no recording is lost and none is replaced by another.
#include <sys/resource.h>
#include <unistd.h>

#include <csignal>
#include <random>

#include "recorded_tests.h"

using namespace app;
using namespace shared;

namespace {

struct Faults : RecordedTests {
  // Numbered names start with this, as in TEST_001.
  Faults() { Config.CurrentTestHeader.test_name = "TEST"; }
  QByteArray Content(const QString& name) const { return platform::ReadFile(Path(name)); }
};

// No file can grow while it lives.
struct FullDisk {
  // A write beyond `room` bytes fails with EFBIG. The signal sent along with it would end the
  // process by default, so it is ignored before the limit falls.
  explicit FullDisk(rlim_t room = 4096) : handler(std::signal(SIGXFSZ, SIG_IGN)) {
    getrlimit(RLIMIT_FSIZE, &before);
    // Just the soft limit is lowered. The hard one stays, or an ordinary user could not raise the
    // limit again.
    const rlimit full{room, before.rlim_max};
    setrlimit(RLIMIT_FSIZE, &full);
  }
  ~FullDisk() {
    // The reverse order of the constructor: the limit goes first, so the signal can not strike in
    // between.
    setrlimit(RLIMIT_FSIZE, &before);
    std::signal(SIGXFSZ, handler);
  }
  void (*handler)(int);
  rlimit before{};
};

// For the superuser no folder is read-only.
struct OrdinaryUser {
  explicit OrdinaryUser(const QString& folder) {
    // Anyone but the superuser is already held by the permissions, and nothing needs to change.
    if (before != 0) return;
    // Has to come before seteuid, which gives up the right to do it. The new user must own the
    // folder to change its permissions. As the real user stays the superuser, the destructor can
    // switch back.
    EXPECT_EQ(chown(qPrintable(folder), 65534, 65534), 0);
    EXPECT_EQ(seteuid(65534), 0);
  }
  ~OrdinaryUser() { EXPECT_EQ(seteuid(before), 0); }
  uid_t before = geteuid();
};

TEST_F(Faults, AFailedSaveKeepsFileAndMark) {
  Record("run1");
  ASSERT_TRUE(SaveTest(0));
  const QByteArray good = Content("run1.qvx");
  // The mark "*" stands for changes that are not saved. It must survive the failure, or the
  // operator would believe they are on disk.
  MarkTestEdited(0);
  {
    const FullDisk full;
    EXPECT_FALSE(SaveTest(0));
  }
  ASSERT_EQ(messages.shown.size(), 1u);
  EXPECT_EQ(messages.shown[0].title, "Writing file");
  // The message carries the reason given by the system, not a general one.
  EXPECT_EQ(messages.shown[0].text, Path("run1.qvx") + "\r\n" + qt_error_string(EFBIG));
  EXPECT_EQ(Mark(0), "*");
  EXPECT_TRUE(Content("run1.qvx") == good);

  // A new run in a folder that can not be written, saved automatically.
  Config.autosave = 1;
  Record("run2");
  {
    const OrdinaryUser user(folder.path());
    QFile::setPermissions(folder.path(), QFile::ReadOwner | QFile::ExeOwner);
    // With autosave on, marking the test tries to save it, and that is the attempt that fails
    // here.
    MarkTestEdited(0);
    // Given back while the folder's owner is still the current user, since SaveTest below has to
    // succeed.
    QFile::setPermissions(folder.path(), QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
  }
  EXPECT_EQ(messages.shown.size(), 2u);
  // A recording that has never reached the disk stays "n", and no half-written file is left in the
  // folder.
  EXPECT_EQ(Mark(0), "n");
  EXPECT_EQ(Files(), QStringList("run1.qvx"));
  ASSERT_TRUE(SaveTest(0));
  EXPECT_EQ(Mark(0), "");
}

// All of it waits in memory until the file is closed: each write before that goes well.
TEST_F(Faults, ASmallFileOutlivesAFullDiskToo) {
  Record("run1");
  engine.Core().Test(0)->Cut(0, 60);
  ASSERT_TRUE(SaveTest(0));
  const QByteArray good = Content("run1.qvx");
  // Guards the premise of this test: a larger file would overflow the write buffer and fail before
  // it is closed.
  ASSERT_LT(good.size(), 16000);
  MarkTestEdited(0);
  {
    // Less than the file needs, so the failure comes when the buffer is written out.
    const FullDisk full(100);
    EXPECT_FALSE(SaveTest(0));
    // The plain WriteFile has to keep the old content as well: 1000 bytes do not fit into 100.
    EXPECT_FALSE(platform::WriteFile(Path("run1.qvx"), QByteArray(1000, 'x')));
  }
  EXPECT_EQ(Mark(0), "*");
  EXPECT_TRUE(Content("run1.qvx") == good);
}

TEST_F(Faults, AFileThatIsGoneIsToldAndWrittenAnew) {
  Record("run1");
  ASSERT_TRUE(SaveTest(0));
  ASSERT_TRUE(QFile::remove(Path("run1.qvx")));
  EXPECT_FALSE(LoadTestFile("run1.qvx"));
  EXPECT_EQ(Shown(), QStringList("no " + Path("run1.qvx")));
  // The test in memory is untouched by the failed loading, and so it can be written again.
  EXPECT_EQ(Tests.Count(), 1);
  EXPECT_TRUE(SaveTest(0));
  EXPECT_TRUE(QFile::exists(Path("run1.qvx")));
  // Names that are not those of a test file are refused without a message, so the count stays at
  // one.
  EXPECT_FALSE(LoadTestFile("notes.txt") || LoadTestFile("qvx"));
  EXPECT_EQ(messages.shown.size(), 1u);
}

TEST_F(Faults, ADamagedFileIsNeverSavedOver) {
  Record("run1");
  ASSERT_TRUE(SaveTest(0));
  const QByteArray good = Content("run1.qvx");
  // The first # ends the header text; the samples follow it.
  const qsizetype header = good.indexOf('#');
  RemoveAllTests();
  Config.autosave = Config.AddAuxTorque = 1;
  // Cuts inside the header, right before and right after the #, within the first value of four
  // bytes, among the samples, and one byte before the end.
  for (const qsizetype length : {header / 3, header, header + 1, header + 3, header + 5000, good.size() - 1}) {
    // Names the case by its distance from the #; a negative number lies in the header.
    SCOPED_TRACE(length - header);
    const QByteArray cut = good.left(length);
    platform::WriteFile(Path("cut.qvx"), cut);
    messages.shown.clear();
    ASSERT_TRUE(LoadTestFile("cut.qvx"));
    EXPECT_EQ(Shown(), QStringList(Path("cut.qvx") + "\r\nThe file is damaged: samples are missing."));

    // Changes are marked, not saved; and the operator is asked before he loses the rest.
    InvertLoadCellData(0);
    EXPECT_EQ(Mark(0), "*");
    EXPECT_TRUE(Content("cut.qvx") == cut);
    {
      // Saving over the damaged file needs a yes. After a no the test is not saved and the file
      // keeps every byte.
      const MessageAnswers no(Answer::No);
      EXPECT_FALSE(SaveTest(0));
      EXPECT_EQ(no.shown.size(), 1u);
    }
    EXPECT_TRUE(Content("cut.qvx") == cut);

    // Under another name what was read becomes a file of its own.
    Tests.Text(0, column::Name, "read");
    // Marks the test as renamed, so that it is saved under the name just given.
    Tests.Text(0, column::Mark, "r");
    EXPECT_TRUE(SaveTest(0));
    EXPECT_TRUE(Content("cut.qvx") == cut);
    // Otherwise the next round would meet this file under the same name.
    QFile::remove(Path("read.qvx"));
    RemoveAllTests();
  }
  platform::WriteFile(Path("empty.qvx"), "");
  EXPECT_TRUE(LoadTestFile("empty.qvx"));
  EXPECT_TRUE(Tests.Is(0, TestList::Damaged));
}

TEST_F(Faults, OpeningWhatIsNotWholeWarnsAndWritesNothing) {
  Record("run1", {CH_LCELL1});
  // Taken out so that opening has something to add, which would show in the file if it were
  // written back.
  engine.RemoveCh(0, engine.FindCh(0, CH_AUX_TQ));  // a whole test gets it on opening
  ASSERT_TRUE(SaveTest(0));
  const QByteArray good = Content("run1.qvx"), length = QByteArray::number(engine.testsize(0));
  // Each channel is a block of four bytes per sample, so 120 samples would make 480 bytes. The
  // first value of a block is its key.
  const qsizetype body = good.indexOf('#') + 1, block = engine.testsize(0) * 4;
  RemoveAllTests();
  Config.autosave = Config.AddAuxTorque = Config.check_load_cells = 1;
  // Replaces the first `text` that follows `after`, so one channel can be changed while the same
  // text further up stays as it is.
  const auto with = [&](const QByteArray& text, const QByteArray& other, const QByteArray& after = "TORVANE") {
    const qsizetype at = good.indexOf(text, good.indexOf(after));
    EXPECT_GE(at, 0) << text.data();
    return QByteArray(good).replace(at, text.size(), other);
  };
  const auto sized = [&](const QByteArray& size, const char* channel = "channel_info=0") {
    return with(' ' + length + '|', size + '|', channel);
  };
  const std::pair<const char*, QByteArray> cases[] = {
      {"a text", "Remember the milk.\r\n#1: oil\r\n"},
      {"line feeds", good.left(body).replace("\r\n", "\n") + good.mid(body)},
      {"zeroed", QByteArray(4096, 0) + good.mid(4096)},
      {"a size beyond all", sized("2147483647")},
      {"a size that is refused", sized("20000000", "channel_info=2")},
      {"a small size", sized("90")},
      {"another size of one channel", sized("90", "channel_info=2")},
      {"another length", with("length=" + length, "length=90")},
      {"no length", with("length=", "l=")},
      {"an old version", with("version= 4.1", "version= 2.1")},
      {"a block without key", QByteArray(good).replace(body + block, 4, QByteArray(4, 0))},
      {"a key twice", QByteArray(good).replace(body + block, 4, good.mid(body, 4))},
      {"more than its blocks", good + good.right(block)},
  };
  for (const auto& [name, bad] : cases) {
    SCOPED_TRACE(name);
    platform::WriteFile(Path("bad.qvx"), bad);
    messages.shown.clear();
    ASSERT_TRUE(LoadTestFile("bad.qvx"));
    EXPECT_EQ(Shown(), QStringList(Path("bad.qvx") + "\r\nThe file is damaged: samples are missing."));
    // Whatever size the file claims, each channel gets room for all samples of the test and for at
    // least one, as other code counts on that.
    for (int channel = 0; channel < engine.Test(0, TD_Channels).toInt(); ++channel) {
      EXPECT_GE(engine.Info(0, channel, ch_size).toInt(), std::max(engine.testsize(0), 1));
    }
    engine.grab();
    MarkTestEdited(0);
    // Autosave is on and the test was just marked as edited, yet the file must not be touched.
    EXPECT_TRUE(Content("bad.qvx") == bad);
    RemoveAllTests();
  }

  // Nor is one written that seems whole.
  messages.shown.clear();
  ASSERT_TRUE(LoadTestFile("run1.qvx"));
  EXPECT_EQ(Shown(), QStringList());
  // The channel was added in memory alone: no mark, no message and the same bytes on disk.
  EXPECT_GE(engine.FindCh(0, CH_AUX_TQ), 0);
  EXPECT_EQ(Mark(0), "");
  EXPECT_TRUE(Content("run1.qvx") == good);
}

TEST_F(Faults, SaveAsAsksAboutTheFileThatWouldBeReplaced) {
  Record("run1");
  ASSERT_TRUE(SaveTest(0));
  // Typed without an ending and in other letters, it still leads to the stored file, so the
  // operator is asked about the right one.
  const FileAnswers typed({Path("RUN1")});
  EXPECT_EQ(AskSaveFile({}, "Tests|*.qvx", {}, "*.qvx"), Path("run1.qvx"));
}

TEST_F(Faults, ADamagedHeaderDoesNoHarm) {
  AddTestToList("run1");
  engine.testsize(0, 120);
  for (const int key : {CH_ROLLER_M, CH_ENGINE, CH_LCELL1}) engine.AddCh(0, key, 120);
  ASSERT_TRUE(SaveTest(0));
  const QByteArray good = Content("run1.qvx");
  const qsizetype header = good.indexOf('#');
  // A fixed seed, so that a failing round can be repeated.
  std::minstd_rand random(1);
  // Gives 0 to end - 1, so `end` must be at least 1.
  const auto pick = [&](qsizetype end) { return std::uniform_int_distribution<qsizetype>(0, end - 1)(random); };
  // Numbers too large or below zero, nothing at all, no number, and the separators of the format
  // itself.
  const QList<QByteArray> values = {"1e30", "-99999999999", "", "nan", "|||", "\r", "\xFF\xFF", "16777216", "70000"};
  for (int round = 0; round < 300; ++round) {
    QByteArray bad = good;
    for (int i = 0; i < 8; ++i) {
      // Another value for a whole line or field, or another byte.
      const qsizetype at = pick(header), start = bad.indexOf(round % 2 ? '=' : '|', at) + 1;
      const qsizetype end = bad.indexOf(round % 2 ? '\r' : '|', start);
      // Each third round changes bytes only. The others replace a line when odd and a field when
      // even: round 1 a line, round 2 a field, round 3 bytes. A byte is also changed when no
      // separator is found, when the value is empty or when it reaches beyond the header.
      if (round % 3 && start > 0 && end > start && end < header) {
        bad.replace(start, end - start, values[pick(values.size())]);
      } else {
        bad[at] = char(pick(256));
      }
    }
    QFile::remove(Path("bad.qvx"));
    QFile file(Path("bad.qvx"));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(bad) == bad.size());
    file.close();
    // Each of these files has to load, and the results must then be calculated from it without a
    // crash.
    ASSERT_TRUE(LoadTestFile("bad.qvx"));
    RefreshTestResults(true);
    RemoveAllTests();
  }
}

TEST_F(Faults, TwoTestsWithOneNameAreTwoQuestions) {
  Record(GetNumberedTestName());
  ASSERT_TRUE(SaveTest(0));
  const QByteArray first = Content("TEST_001.qvx");
  Config.autosave = 1;
  // The second recording gets TEST_001 again but has other channels, so the two files differ.
  Record(GetNumberedTestName(), {CH_LCELL1});  // its number was set back
  {
    const MessageAnswers no(Answer::No);
    MarkTestEdited(0);
    ASSERT_EQ(no.shown.size(), 1u);
    EXPECT_EQ(no.shown[0].text, Path("TEST_001.qvx") + "\r\ntext 397");
    EXPECT_TRUE(no.shown[0].destroys);  // Enter keeps the file
  }
  // After a no the recording is still unsaved and the stored file is unchanged.
  EXPECT_EQ(Mark(0), "n");
  EXPECT_TRUE(Content("TEST_001.qvx") == first);
  EXPECT_TRUE(SaveTest(0));  // yes
  EXPECT_FALSE(Content("TEST_001.qvx") == first);

  // The new file of an old test is another test's file too.
  platform::WriteFile(Path("TEST_001.qv1"), Content("TEST_001.qvx"));
  const QByteArray second = Content("TEST_001.qvx");
  // A test loaded from a .qv1 file is saved as .qvx, and that name is already taken by another
  // test.
  ASSERT_TRUE(LoadTestFile("TEST_001.qv1"));
  const MessageAnswers no(Answer::No);
  MarkTestEdited(0);
  EXPECT_EQ(no.shown.size(), 1u);
  EXPECT_TRUE(Content("TEST_001.qvx") == second);
}

TEST_F(Faults, RestoringATestReplacesNoOtherTestsFile) {
  Config.backup_files = 1;
  Record("run1");
  ASSERT_TRUE(SaveTest(0));
  const QByteArray stored = Content("run1.qvx");
  Record("older", {CH_LCELL1});
  ASSERT_TRUE(SaveTest(0));
  // Here run1.qv1 and the backup both hold the other test. Restoring would put it in the place of
  // run1.qvx, which was stored on its own.
  for (const char* name : {"run1.qv1", "run1.qvx_bak"}) platform::WriteFile(Path(name), Content("older.qvx"));
  ASSERT_TRUE(LoadTestFile("run1.qv1"));
  EXPECT_FALSE(RestoreTestBackup(0));
  EXPECT_TRUE(Content("run1.qvx") == stored);
}

// Its first name is that of a stored test.
TEST_F(Faults, ARecordingRenamedBeforeItsFirstSaveLeavesTheStoredTest) {
  Config.backup_files = 1;
  Record("run1");
  ASSERT_TRUE(SaveTest(0));
  const QByteArray stored = Content("run1.qvx");
  Record("run1", {CH_LCELL1});
  // A cut with backups on would normally keep a copy first. The file of that name belongs to
  // another test, so there is nothing to copy and nothing to restore.
  engine.curPos(500);
  CutTestAtCursor(0);
  EXPECT_FALSE(RestoreTestBackup(0));
  EXPECT_EQ(Files(), QStringList("run1.qvx"));

  Tests.Text(0, column::Mark, "r");  // renamed, and back again
  {
    const MessageAnswers no(Answer::No);
    EXPECT_FALSE(SaveTest(0));
    EXPECT_EQ(no.shown.size(), 1u);
  }
  // Under a free name it is saved without a question, next to the first.
  Tests.Text(0, column::Name, "run2");
  EXPECT_TRUE(SaveTest(0));
  EXPECT_EQ(Files(), QStringList({"run1.qvx", "run2.qvx"}));
  EXPECT_TRUE(Content("run1.qvx") == stored);
}

TEST_F(Faults, NoNameLeavesTheFolder) {
  NextTest& next = Config.CurrentTestHeader;
  next.generate_testname = Config.ManageFolders = 1;
  // A dot at the start and each separator become "_", so "../../x" turns into "_._.._x". The model
  // consists of dots and spaces alone and is replaced by "MODEL".
  next.brand = "../../x";
  next.model = " .. . ";
  next.customer = "a\\b:c";
  next.plate = "/etc/";
  EXPECT_EQ(BuildTestName(), Path("_._.._x/MODEL/a_b_c/_._.._x_MODEL_a_b_c__etc__"));
  Record(GetNumberedTestName());
  ASSERT_TRUE(SaveTest(0));
  EXPECT_EQ(TestFilePath(0), Path("_._.._x/MODEL/a_b_c/_._.._x_MODEL_a_b_c__etc___001.qvx"));
  EXPECT_TRUE(QFile::exists(TestFilePath(0)));

  // A new name is treated the same way and stays in the folder of the test.
  Tests.Text(0, column::Name, "../../out");
  ASSERT_TRUE(SaveTest(0));
  EXPECT_EQ(TestFilePath(0), Path("_._.._x/MODEL/a_b_c/_._.._out.qvx"));
  // An empty name is no name: the file keeps the one it had.
  Tests.Text(0, column::Name, "");
  ASSERT_TRUE(SaveTest(0));
  EXPECT_EQ(TestFilePath(0), Path("_._.._x/MODEL/a_b_c/_._.._out.qvx"));
}

// A finished run changes its filter and its name before it is complete.
TEST_F(Faults, ARunIsSavedOnceUnderItsFinalName) {
  Config.autosave = 1;
  Config.CurrentTestHeader.add_postfix_testmode = 1;
  Config.TestTypeMode = TM_RAMP;
  Record("run1");
  {
    // While this lives, changes do not save by themselves. Otherwise the filter would already
    // write run1.qvx, and the suffix would then leave that file behind.
    const HoldAutomaticSaves run;
    SetAutoLowPassFilter(0);
    AddTestNameSuffixes(0);
    EXPECT_EQ(Files(), QStringList());
    // Saving on request still works during the hold.
    EXPECT_TRUE(SaveTest(0));
  }
  EXPECT_EQ(Files(), QStringList("run1_RAMP.qvx"));
  EXPECT_EQ(Mark(0), "");
  EXPECT_EQ(Shown(), QStringList());
}

}  // namespace
