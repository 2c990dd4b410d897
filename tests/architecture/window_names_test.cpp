// The compiler checks no name that stands in a string.
#include <gtest/gtest.h>

#include <QDirIterator>
#include <QRegularExpression>

namespace {

QMap<QString, QString> ProgramSources() {  // by path
  QMap<QString, QString> sources;
  QDirIterator files(TORVANE_SOURCE_DIR "/app", {"*.h", "*.cpp"}, QDir::Files, QDirIterator::Subdirectories);
  while (files.hasNext()) {
    QFile source(files.next());
    EXPECT_TRUE(source.open(QIODevice::ReadOnly));
    sources[source.fileName()] = QString::fromUtf8(source.readAll());
  }
  return sources;
}

// Downwards a type finds a window, upwards an interface or a hook; the main window's controls stand in MainWindow.
TEST(WindowNames, FindNoWindowAndNoControlOfAnotherArea) {
  const QRegularExpression window(R"re(\bLoadedForm\b|objectName\(\)\s*[!=]=\s*"(frm[A-Z]|MDIgauge))re");
  const QRegularExpression control(R"re((MainWindow\.\w+|Open(Form|Window)<\w+>\(\))->(findChild|Find)\b)re");
  const QMap<QString, QString> sources = ProgramSources();
  ASSERT_FALSE(sources.isEmpty());
  for (const auto& [path, text] : sources.asKeyValueRange()) {
    EXPECT_EQ(window.match(text).captured().toStdString(), "") << qPrintable(path);
    if (path.contains("/app/mainwindow/")) continue;
    EXPECT_EQ(control.match(text).captured().toStdString(), "") << qPrintable(path);
  }
}

TEST(WindowNames, ThatHeadSettingsBelongToWindows) {
  const QRegularExpression defined(R"re(\)\s*:\s*[\w:]+\(\s*"(\w+)")re"), used(R"re("(frm[A-Z]\w*|MDIgauge)")re");
  // Sections of the settings that are spelt otherwise than their window.
  QSet<QString> names = {"frmPIDmonitor"};
  QMap<QString, QString> uses;
  const QMap<QString, QString> sources = ProgramSources();
  for (const auto& [path, text] : sources.asKeyValueRange()) {
    for (const auto& match : defined.globalMatch(text)) names << match.captured(1);
    for (const auto& match : used.globalMatch(text)) uses[match.captured(1)] = path;
  }
  ASSERT_TRUE(uses.contains("frmGauge"));
  for (const QString& name : uses.keys()) EXPECT_TRUE(names.contains(name)) << qPrintable(name + " in " + uses[name]);
}

}  // namespace
