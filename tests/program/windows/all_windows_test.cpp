#include "tests/program/windows/all_windows.h"

#include <QDirIterator>

#include "tests/program/windows/family_looks.h"
#include "tests/support/looks.h"

using namespace app;
using platform::Form;

namespace {

class EveryWindow : public testing::Test, public SafetyBench {
 protected:
  EveryWindow() {
    platform::ApplyLooks(*qApp);
    for (const char* feature : {"Sequencer", "enable_external_sources", "show_throttle"}) Preset("enables", feature, "1");
    Preset("print", "report_type", "1");
    Preset("stepper", "enable", "1");
  }

  void RecordTests(int count) {
    for (int test = 0; test < count; ++test) {
      RecordPull(4);
      ASSERT_TRUE(Await([test] { return Tests.Count() > test && !IsRecording(); }, 5));
      Pass(1);
    }
    CloseOthers();
  }

  void CloseOthers() {
    for (Form* window : platform::Forms()) {
      if (platform::Forms().contains(window) && window->isWindow() && window != &Window()) window->close();
    }
  }

  // Twice each; what lacks its conditions is still tried.
  void OpenAndCloseAll(int lacking) {
    for (const WindowWay& way : AllWindows()) {
      if (way.conditions & WindowWay::Unasked && way.conditions & lacking) continue;
      for (const char* time : {"at first", "again"}) {
        const bool opened = VisitWindow(*this, way, [](Form&) { Pass(0.1); });
        EXPECT_TRUE(opened || way.conditions & lacking) << way.name << " does not open " << time;
        EXPECT_FALSE(QuestionOpen()) << way.name;
        Pass(0.6);  // Start takes no second press sooner
      }
    }
  }

  void LookAtAll(size_t share, size_t shares) {
    Connect();
    RecordTests(2);
    for (size_t i = share; i < AllWindows().size(); i += shares) {
      const WindowWay& way = AllWindows()[i];
      if (!QString(way.name).contains(QRegularExpression(qEnvironmentVariable("ONLY")))) continue;
      Pass(0.6);
      EXPECT_TRUE(VisitWindow(*this, way, [](Form& window) {
        Pass(0.3);
        EXPECT_TRUE(IsOfTheFamily(window));
        if (!qEnvironmentVariableIsSet("TORVANE_PICTURES") || !window.isWindow()) return;
        std::ignore = LooksRight(window);  // for its pictures: each window's own test judges them
      })) << way.name;
    }
  }

  const MessageAnswers messages{Answer::No};
};

TEST(AllWindows, AreInTheTable) {
  const QRegularExpression declared(R"(class ((?:frm|MDI)\w+)(?: final)? *:)");
  QStringList missing, known = {"frmMain"};
  for (const WindowWay& way : AllWindows()) known << way.name;
  QDirIterator files(TORVANE_SOURCE_DIR "/app", {"*.h", "*.cpp"}, QDir::Files, QDirIterator::Subdirectories);
  while (files.hasNext()) {
    QFile source(files.next());
    ASSERT_TRUE(source.open(QIODevice::ReadOnly));
    for (const auto& match : declared.globalMatch(QString::fromUtf8(source.readAll()))) {
      if (!known.removeOne(match.captured(1))) missing << match.captured(1);
    }
  }
  EXPECT_EQ(missing.join(' ').toStdString(), "");
  EXPECT_EQ(known.join(' ').toStdString(), "");
}

TEST_F(EveryWindow, OpensAndClosesWithoutUnitAndTests) {
  bench.Unplug();
  Start();
  OpenAndCloseAll(WindowWay::NeedsLink | WindowWay::NeedsTests);
}

TEST_F(EveryWindow, OpensAndClosesWithUnitButWithoutTests) {
  Connect();
  OpenAndCloseAll(WindowWay::NeedsTests);
}

TEST_F(EveryWindow, OpensAndClosesWithTestsAfterTheLinkIsLost) {
  Connect();
  RecordTests(1);
  bench.Unplug();
  ASSERT_TRUE(Await([] { return !UnitConnected; }));
  OpenAndCloseAll(WindowWay::NeedsLink);
}

TEST_F(EveryWindow, OpensWithUnitAndTestsAndIsOfTheFamily) {
  setvbuf(stdout,0,_IONBF,0); LookAtAll(qEnvironmentVariableIntValue("SH"), std::max(1,qEnvironmentVariableIntValue("SHS")));
}

TEST_F(EveryWindow, LeavesARunAlone) {
  Connect();
  Record();
  bench.driver.Pull();
  for (const WindowWay& way : AllWindows()) {
    const bool may = way.conditions & WindowWay::AlsoInRun;
    if (way.from || qstrcmp(way.name, "MDIgauge") == 0 || (way.conditions & WindowWay::Unasked && !may)) continue;
    for (int time = 0; time < (may ? 2 : 1); ++time) {
      EXPECT_EQ(VisitWindow(*this, way, [](Form&) { Pass(0.1); }), may) << way.name;
      ASSERT_TRUE(IsRecording()) << way.name;
    }
  }
  NextRunState(0);
  ASSERT_TRUE(Await([] { return !IsRecording(); }, 5));
  Pass(1);
  ASSERT_EQ(Tests.Count(), 1);
  EXPECT_GT(Tests.Number(0, column::PeakPower), 10);
  EXPECT_TRUE(QDirIterator(platform::HomeFolder() + "DynoTests", {"*.qvx"}, QDir::Files, QDirIterator::Subdirectories).hasNext());
}

}  // namespace
