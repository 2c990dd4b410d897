// An area knows a window above it by its name alone, and the compiler does not check that name.
#include <gtest/gtest.h>

#include <QDirIterator>
#include <QRegularExpression>

namespace {

TEST(WindowNames, ThatAreLookedUpBelongToWindows) {
  const QRegularExpression defined(R"re(\)\s*:\s*[\w:]+\(\s*"(\w+)")re"), used(R"re("(frm[A-Z]\w*|MDIgauge)")re");
  // Sections of the settings that are spelt otherwise than their window.
  QSet<QString> names = {"frmPIDmonitor"};
  QMap<QString, QString> uses;
  QDirIterator files(TORVANE_SOURCE_DIR "/app", {"*.h", "*.cpp"}, QDir::Files, QDirIterator::Subdirectories);
  while (files.hasNext()) {
    QFile source(files.next());
    ASSERT_TRUE(source.open(QIODevice::ReadOnly));
    const QString text = QString::fromUtf8(source.readAll());
    for (const auto& match : defined.globalMatch(text)) names << match.captured(1);
    for (const auto& match : used.globalMatch(text)) uses[match.captured(1)] = source.fileName();
  }
  ASSERT_TRUE(uses.contains("frmGauge"));
  for (const QString& name : uses.keys()) EXPECT_TRUE(names.contains(name)) << qPrintable(name + " in " + uses[name]);
}

}  // namespace
