/*
 * Checks the settings store through the file it leaves on disk. Values set in one store are read
 * back by another on the same folder, so that they must have passed through the file and not just
 * through memory. Further tests cover stores that write side by side, damaged or cut files, and a
 * folder that cannot be written. Failures are reported by the Failed signal, which the tests
 * collect in a list to check that a report comes once or not at all.
 */
#include "platform/settings_store.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QTemporaryDir>
#include <QThread>

#include "platform/files.h"
#include "platform/timer.h"
#include "platform/wait.h"

using platform::SettingsStore;

namespace {

// Gives each test an empty folder that vanishes with it. The members are initialised in this order
// and build on each other, so the order has to stay.
struct SettingsStoreTest : testing::Test {
  QTemporaryDir home;
  QString folder = home.path() + "/";
  QString path = folder + "bench.settings";
};

TEST_F(SettingsStoreTest, KeepsValuesAsWrittenAndIgnoresCaseOfNames) {
  const QStringList values = {"", " blanks ", "a,b;\"c\"", "x=y", "c:\\new\\r", "line\r\nline", "ºC €", "[x]"};
  const QString oddKey = "[a=b\\";
  {
    // Nobody calls Save here: the store writes when it is destroyed, and the block ends it before
    // the second one reads.
    SettingsStore store(folder);
    for (int i = 0; i < values.size(); ++i) store.Set("bench", "Main", "key" + QString::number(i), values[i]);
    store.Set("bench", "Main", oddKey, "odd");
    store.Set("bench", "se]ct=ion\n", "", "no name");
  }
  SettingsStore store(folder);
  for (int i = 0; i < values.size(); ++i) {
    EXPECT_EQ(store.Get("BENCH", "MAIN", "KEY" + QString::number(i), "default"), values[i]);
  }
  EXPECT_EQ(store.Get("bench", "main", oddKey), "odd");
  EXPECT_EQ(store.Get("bench", "se]ct=ion\n", ""), "no name");
  EXPECT_EQ(store.Get("bench", "main", "missing", "default"), "default");
  EXPECT_EQ(store.Get("other", "main", "key0", "default"), "default");
}

TEST_F(SettingsStoreTest, IsWrittenWithinASecond) {
  const platform::HeldClock clock;
  SettingsStore store(folder);
  store.Set("bench", "main", "key", "1");
  platform::HeldClock::Run(1);
  // The first store still lives, so it was the second of held time that brought the value into the
  // file and not its destruction.
  EXPECT_EQ(SettingsStore(folder).Get("bench", "main", "key"), "1");
}

TEST_F(SettingsStoreTest, TakesTheLineEndsOfAnyEditorAndALockThatAKillHasLeft) {
  // The backslash and r within the value stand for a carriage return that belongs to it; the real
  // \r\n behind them is only the end of the line.
  platform::WriteFile(path, "[main]\r\nkey=a\\r\r\n\r\n");
  platform::WriteFile(path + ".lock", "");
  SettingsStore store(folder);
  EXPECT_EQ(store.Get("bench", "main", "key"), "a\r");
  store.Set("bench", "main", "other", "1");
  EXPECT_TRUE(store.Save());
  EXPECT_FALSE(QFile::exists(path + ".damaged"));
}

TEST_F(SettingsStoreTest, MovesAndDeletesSections) {
  SettingsStore store(folder);
  for (const char* key : {"c", "a", "b"}) store.Set("bench", "dyno2", key, QString("2") + key);
  store.Set("bench", "dyno1", "A", "1a");
  store.Set("bench", "dyno1", "old", "1old");
  EXPECT_EQ(store.Keys("bench", "DYNO2"), QStringList({"c", "a", "b"}));

  // Names differ only in case, so this moves the section onto itself and must not lose it.
  store.MoveSection("bench", "dyno2", "Dyno2");
  store.MoveSection("bench", "dyno2", "dyno1");
  store.MoveSection("bench", "nothing", "dyno1");
  EXPECT_EQ(store.Keys("bench", "dyno2"), QStringList());
  // Moving onto an existing section merges: A keeps its place and spelling but takes the value
  // "2a", old stays, and c and b are added behind in their order.
  EXPECT_EQ(store.Keys("bench", "dyno1"), QStringList({"A", "old", "c", "b"}));
  EXPECT_EQ(store.Get("bench", "dyno1", "a"), "2a");

  ASSERT_TRUE(store.Save());
  store.DeleteSection("bench", "dyno1");
  // Set again after the deletion, so the section must come back with this key alone and none of
  // the earlier ones.
  store.Set("bench", "dyno1", "new", "n");
  store.Set("bench", "main", "x", "1");
  store.Set("bench", "main", "y", "1");
  store.Delete("bench", "main", "X");
  ASSERT_TRUE(store.Save());
  EXPECT_EQ(platform::ReadFile(path), "[dyno1]\nnew=n\n\n[main]\ny=1\n");
}

TEST_F(SettingsStoreTest, InstancesThatRunSideBySideKeepEachOthersChanges) {
  {
    SettingsStore first(folder);
    first.Set("bench", "main", "shared", "old");
    first.Set("bench", "gone", "key", "1");
  }
  SettingsStore one(folder), two(folder);
  // Both stores read before either writes, so two still knows the section that one deletes and the
  // old state of the rest.
  EXPECT_EQ(one.Get("bench", "main", "shared"), "old");
  EXPECT_EQ(two.Get("bench", "main", "shared"), "old");
  one.Set("bench", "main", "one", "1");
  one.DeleteSection("bench", "gone");
  two.Set("bench", "main", "two", "2");
  two.Set("bench", "main", "shared", "new");
  ASSERT_TRUE(one.Save());
  ASSERT_TRUE(two.Save());
  // Each save brings in only the changes of its own store: two adds its key and the new shared
  // value, keeps the key of one and does not bring "gone" back.
  EXPECT_EQ(platform::ReadFile(path), "[main]\nshared=new\none=1\ntwo=2\n");

  std::vector<std::unique_ptr<QThread>> writers;
  for (int writer = 0; writer < 4; ++writer) {
    // The number is captured by value because the loop goes on while the thread runs; each thread
    // has a store of its own.
    writers.emplace_back(QThread::create([this, writer] {
      SettingsStore store(folder);
      for (int i = 0; i < 10; ++i) {
        store.Set("bench", "writer" + QString::number(writer), QString::number(i), "1");
        store.Save();
      }
    }));
    writers.back()->start();
  }
  for (auto& writer : writers) writer->wait();
  SettingsStore after(folder);
  for (int writer = 0; writer < 4; ++writer) {
    EXPECT_EQ(after.Keys("bench", "writer" + QString::number(writer)).size(), 10);
  }
}

TEST_F(SettingsStoreTest, KeepsADamagedFileAsideAndSaysSoOnce) {
  // The literal keeps the zero bytes, at which a plain C string would end. Besides them there are
  // a byte that is not valid UTF-8 and a last line that breaks off.
  const QByteArray damaged = QByteArrayLiteral("[main]\ngood=1\n\0\0\0\nbad\xFF=2\n[print]\nalso=3\ncut o");
  ASSERT_TRUE(platform::WriteFile(path, damaged));
  SettingsStore store(folder);
  QStringList reports;
  QObject::connect(&store, &SettingsStore::Failed, [&](const QString& text) { reports += text; });
  EXPECT_EQ(store.Get("bench", "main", "good"), "1");
  EXPECT_EQ(store.Get("bench", "print", "also"), "3");
  ASSERT_TRUE(store.Save());
  store.Set("bench", "main", "good", "2");
  ASSERT_TRUE(store.Save());
  ASSERT_EQ(reports.size(), 1);
  EXPECT_TRUE(reports[0].contains(path + ".damaged")) << qPrintable(reports[0]);
  // The copy put aside holds the old file byte for byte, while the new file keeps the lines that
  // could be read. The second save adds no further report.
  EXPECT_EQ(platform::ReadFile(path + ".damaged"), damaged);
  EXPECT_EQ(platform::ReadFile(path), "[main]\ngood=2\n\n[print]\nalso=3\n");
}

// Behind the end of a line nobody can tell it.
TEST_F(SettingsStoreTest, TellsOfAFileThatWasCutWithinALineAndTakesNoHalfValue) {
  const QByteArray whole = "[bench]\ndiameter=318.5\n\n[alarms]\noil=\\\\a\n";
  // Writes the bytes, reads both values and saves; returns the number of reports. A value must be
  // whole or missing: a file cut after "diameter=318" must not give 318. The copy is removed
  // first, so that one from an earlier length is not mistaken for a new one.
  const auto open = [this](const QByteArray& bytes) {
    QFile::remove(path + ".damaged");
    EXPECT_TRUE(platform::WriteFile(path, bytes));
    QStringList reports;
    SettingsStore store(folder);
    QObject::connect(&store, &SettingsStore::Failed, [&](const QString& text) { reports += text; });
    const QString diameter = store.Get("bench", "bench", "diameter"), oil = store.Get("bench", "alarms", "oil");
    EXPECT_TRUE(diameter == "318.5" || diameter.isEmpty()) << qPrintable(diameter);
    EXPECT_TRUE(oil == "\\a" || oil.isEmpty()) << qPrintable(oil);
    EXPECT_TRUE(store.Save());
    EXPECT_EQ(platform::ReadFile(path + ".damaged"), reports.isEmpty() ? QByteArray() : bytes);
    return reports.size();
  };
  // Tries every length. A report is due exactly when the last byte is not a line end; an empty
  // file and a cut right behind a line give none.
  for (qsizetype size = 0; size <= whole.size(); ++size)
    EXPECT_EQ(open(whole.left(size)), size == 0 || whole[size - 1] != '\n') << size;
}

TEST_F(SettingsStoreTest, OfAProgramWithoutAnyIsNoDamagedFile) {
  QStringList reports;
  // The first start writes a value and then deletes the whole application; the later ones have to
  // accept what that leaves on disk without a report.
  for (int start = 0; start < 3; ++start) {
    SettingsStore store(folder);
    QObject::connect(&store, &SettingsStore::Failed, [&](const QString& text) { reports += text; });
    EXPECT_EQ(store.Get("bench", "main", "key", "default"), "default");
    if (start == 0) store.Set("bench", "main", "key", "1");
    EXPECT_TRUE(store.Save());
    store.DeleteApplication("bench");
    EXPECT_TRUE(store.Save());
  }
  EXPECT_TRUE(reports.isEmpty()) << qPrintable(reports.join('\n'));
}

TEST_F(SettingsStoreTest, LosesNothingWhileTheFolderCanNotBeWritten) {
  const QString missing = folder + "share/";
  SettingsStore store(missing);
  QStringList reports;
  QObject::connect(&store, &SettingsStore::Failed, [&](const QString& text) { reports += text; });
  store.Set("bench", "main", "a", "1");
  EXPECT_FALSE(store.Save());
  store.Set("bench", "main", "b", "2");
  EXPECT_FALSE(store.Save());
  // Two saves failed but only the first is reported, so a lasting fault does not bring a message
  // each time.
  EXPECT_EQ(reports.size(), 1);
  ASSERT_TRUE(QDir().mkpath(missing));
  // Both values were kept in memory through the failures, so one save writes them as soon as the
  // folder exists.
  EXPECT_TRUE(store.Save());
  EXPECT_EQ(platform::ReadFile(missing + "bench.settings"), "[main]\na=1\nb=2\n");
}

}  // namespace
