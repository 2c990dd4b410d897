// Calls go down: a folder includes only what lies below it, and of an area of the program only its door.
#include <gtest/gtest.h>

#include <QDirIterator>
#include <QFile>
#include <QRegularExpression>

namespace {

// One area on each line, the lowest first, as Refusal compares their positions. If the file cannot
// be opened the list is empty and no area lies above another; RefusesWhatItShould then fails.
const QStringList areas = [] {
  QFile list(TORVANE_SOURCE_DIR "/app/areas.txt");
  return list.open(QIODevice::ReadOnly) ? QString(list.readAll()).split('\n') : QStringList();
}();

// The keys are also the folders that are searched. Every permitted folder is named, because
// permission is not passed on from one folder to the next.
const QMap<QString, QStringList> mayInclude = {
    {"platform", {}},
    {"shared", {}},
    {"engine", {"shared", "platform"}},
    {"gauge", {"shared", "platform"}},
    {"devicelib", {"shared", "platform"}},
    {"diaglib", {"shared", "platform"}},
    {"virtualbench", {"shared"}},
    {"app", {"shared", "platform", "engine", "gauge", "devicelib", "diaglib"}},
};

// The reason why `file` may not include `included`, or an empty text.
QString Refusal(const QString& file, const QString& included) {
  const QStringList from = file.split('/'), to = included.split('/');
  // Anything that does not start with one of the folders is let through, such as a header named
  // without its path.
  if (!mayInclude.contains(to[0])) return {};
  if (from[0] != to[0]) return mayInclude[from[0]].contains(to[0]) ? QString() : "runs upwards";
  // Within a folder only app has rules, and only between two different areas. A file directly in
  // app belongs to none and may include them all.
  if (from[0] != "app" || from.size() < 3 || to.size() < 3 || from[1] == to[1]) return {};
  if (areas.indexOf(to[1]) > areas.indexOf(from[1])) return "runs upwards";
  return to[2] == to[1] + ".h" ? QString() : "goes past the door " + to[1] + ".h";
}

TEST(IncludeOrder, NoIncludeRunsUpwardsOrPastADoor) {
  const QDir root(TORVANE_SOURCE_DIR);
  // The multiline option lets ^ match at every line, not just at the start of the file. Includes
  // in angle brackets are not looked at.
  const QRegularExpression include(R"re(^\s*#include\s+"([^"]+)")re", QRegularExpression::MultilineOption);
  int read = 0;
  for (const QString& folder : mayInclude.keys()) {
    QDirIterator files(root.filePath(folder), {"*.h", "*.cpp"}, QDir::Files, QDirIterator::Subdirectories);
    while (files.hasNext()) {
      const QString path = root.relativeFilePath(files.next());
      QFile source(root.filePath(path));
      ASSERT_TRUE(source.open(QIODevice::ReadOnly));
      ++read;
      for (const auto& match : include.globalMatch(QString::fromUtf8(source.readAll()))) {
        const QString refusal = Refusal(path, match.captured(1));
        EXPECT_TRUE(refusal.isEmpty()) << qPrintable(path + " includes " + match.captured(1) + ": " + refusal);
      }
    }
  }
  // With a wrong source folder no file would be found and the loop would pass without checking
  // anything.
  EXPECT_GT(read, 0);
}

TEST(Timers, AllFollowTheClockThatTestsHold) {
  // Finds timers that are declared, created with new or started by startTimer. A singleShot with a
  // delay of 0 is allowed, as it waits for no clock.
  const QRegularExpression realTimer(R"(\bQTimer +\w|new QTimer|QTimer::singleShot\((?!\s*0,)|\bstartTimer\()");
  for (const QString folder : {"/app", "/engine", "/gauge"}) {
    QDirIterator files(TORVANE_SOURCE_DIR + folder, {"*.h", "*.cpp"}, QDir::Files, QDirIterator::Subdirectories);
    while (files.hasNext()) {
      QFile source(files.next());
      ASSERT_TRUE(source.open(QIODevice::ReadOnly));
      EXPECT_FALSE(QString::fromUtf8(source.readAll()).contains(realTimer))
          << qPrintable(source.fileName())
          << ": take platform::Timer or platform::Timer::singleShot (platform/timer.h)";
    }
  }
}

// In order: a lower area reaching up, a private header behind the door, a lower folder including
// app, then a permitted door and a file that stands in no area.
TEST(IncludeOrder, RefusesWhatItShould) {
  EXPECT_FALSE(Refusal("app/config/a.cpp", "app/channels/channels.h").isEmpty());
  EXPECT_FALSE(Refusal("app/channels/a.cpp", "app/config/private.h").isEmpty());
  EXPECT_FALSE(Refusal("engine/a.cpp", "app/config/config.h").isEmpty());
  EXPECT_TRUE(Refusal("app/channels/a.cpp", "app/config/config.h").isEmpty());
  EXPECT_TRUE(Refusal("app/main.cpp", "app/mainwindow/mainwindow.h").isEmpty());
}

}  // namespace
