#pragma once

#include <QDirIterator>
#include <set>

#include "platform/text.h"
#include "tests/app/mainwindow/whole_program.h"

// The test files of the home. Only one that the operator has opened or has chosen to replace may change or vanish.
class StoredTests {
 public:
  static QStringList Paths() {
    QStringList paths;
    QDirIterator files(platform::HomeFolder(), {"*.qvx"}, QDir::Files, QDirIterator::Subdirectories);
    while (files.hasNext()) paths += files.next();
    paths.sort();
    return paths;
  }

  void Remember() {
    untouched.clear();
    for (const QString& path : Paths()) {
      if (!path.contains("backup", Qt::CaseInsensitive)) untouched[path] = Bytes(path);  // restoring takes one away
    }
  }

  void GiveUp(const QString& path) { untouched.remove(path); }

  // A new run that has taken the place of a file does not count as having opened it.
  void NoticeOpened() {
    for (int test = 0; test < app::Tests.Count(); ++test) {
      const QString path = app::Tests.Text(test, app::column::Path);
      if (!app::Tests.Is(test, app::TestList::HasFile) || !seen.insert(app::Tests.Id(test)).second) continue;
      if (untouched.contains(path) && IsSameRun(untouched[path], Bytes(path))) GiveUp(path);
    }
  }

  void ExpectUntouchedAsTheyWere() const {
    for (const QString& path : untouched.keys()) EXPECT_TRUE(Bytes(path) == untouched[path]) << qPrintable(path);
  }

  // A test that counts as saved is what its file holds.
  static void ExpectSavedTestsInTheirFiles() {
    using namespace app;
    for (int test = IsRecording() ? 1 : 0; test < Tests.Count(); ++test) {
      const bool isSaved = Tests.Is(test, TestList::HasFile) && Tests.Text(test, column::Mark).isEmpty();
      if (!isSaved || Tests.Is(test, TestList::Damaged)) continue;
      const QByteArray stored = Bytes(TestFilePath(test)), held = platform::ToBytes(BuildTestHeader(test));
      for (const char* key : {"datetime", "length", "customer", "brand", "comments", "temp", "humidity", "corr_type",
                              "transmission_corr", "weight", "ratio2", "inertia1"}) {
        EXPECT_EQ(Line(held, key), Line(stored, key)) << qPrintable(TestFilePath(test));
      }
    }
  }

  // In a program that has nothing else to do.
  static void ExpectAllWhole() {
    for (const QString& path : Paths()) {
      const app::MessageAnswers complaints(app::Answer::No);
      EXPECT_TRUE(app::LoadTestFile(path) && !app::Tests.Is(0, app::TestList::Damaged)) << qPrintable(path);
      for (const app::Message& message : complaints.shown) {
        EXPECT_NE(message.buttons, app::Buttons::Ok) << qPrintable(path + ": " + message.text);  // an offer is none
      }
      app::RemoveAllTests();
    }
  }

 private:
  static std::string Line(const QByteArray& header, const char* key) {
    const qsizetype at = header.indexOf(QByteArray("\n") + key + '=');
    return header.mid(at, header.indexOf('\r', at) - at).replace(" ", "").trimmed().toStdString();
  }

  // As soon as it is open, a filter that was just chosen for all tests may change and save it.
  static bool IsSameRun(const QByteArray& one, const QByteArray& other) {
    return Line(one, "datetime") == Line(other, "datetime") && Line(one, "length") == Line(other, "length");
  }

  static QByteArray Bytes(const QString& path) {
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
  }

  QMap<QString, QByteArray> untouched;
  std::set<app::TestId> seen;
};
