/*
 * Takes the program through the table of windows in different states: without a unit, with
 * recorded tests, after the link is lost and during a run. VisitAll walks the rows as a tree,
 * opening the windows reached from another while that one is still open. The run tests visit rows
 * singly and check that the run goes on, or that a key ends it. A separate test compares the table
 * with the classes declared in the sources.
 */
#include "tests/program/windows/all_windows.h"

#include <QDirIterator>
#include <QMessageBox>

#include "app/sequencer/sequencer.h"
#include "platform/files.h"
#include "tests/program/windows/family_looks.h"
#include "tests/support/picture.h"

using namespace app;
using platform::Form;

namespace {

class EveryWindow : public testing::Test, public SafetyBench {
 protected:
  EveryWindow() {
    platform::ApplyLooks(*qApp);
    for (const char* feature : {"Sequencer", "enable_external_sources", "show_throttle"})
      Preset("enables", feature, "1");
    Preset("print", "report_type", "1");
    Preset("stepper", "enable", "1");
  }

  void RecordTests(int count) {
    for (int test = 0; test < count; ++test) {
      RecordPull(3);
      // Index 0 waits for one stored test, index 1 for two, which assumes the list is empty at
      // first. A failed ASSERT leaves this helper only, not the test.
      ASSERT_TRUE(Await([test] { return Tests.Count() > test && !IsRecording(); }, 5));
      Pass(1);
    }
    CloseOthers();
  }

  void CloseOthers() {
    for (Form* window : platform::Forms()) {
      // Closing one window can take another off the list, so each pointer is looked up again
      // before it is used.
      if (platform::Forms().contains(window) && window->isWindow() && window != &Window()) window->close();
    }
  }

  // A window that lacks its conditions is still tried.
  void VisitAll(
      int lacking, const std::function<void(Form&)>& work = [](Form&) {}, const QString& from = "frmMain") {
    for (const WindowWay& way : AllWindows()) {
      // lacking holds the conditions that are not met. With NeedsLink | NeedsTests = 3, frmHisto
      // gives 1 & 3 = 1 and may stay shut; with 0 every row visited must open.
      const bool lacks = way.conditions & lacking;
      // Unasked rows call straight into the program, with no locked entry to stop them, so they
      // are left out when a condition is lacking.
      if (way.from != from || (lacks && way.conditions & WindowWay::Unasked)) continue;
      const bool opened = VisitWindow(*this, way, [&](Form& window) {
        Pass(0.04);
        work(window);
        VisitAll(lacking, work, way.name);
      });
      EXPECT_TRUE(opened || lacks) << way.name << " does not open";
    }
  }

  // Yes only to going on without a unit.
  const MessageAnswers messages{[](const Message& asked) {
    return asked.text == LangText(texts::AskToGoOnWithoutUnit) ? Answer::Yes : Answer::No;
  }};
};

TEST(AllWindows, AreInTheTable) {
  // Takes definitions with a base class, such as "class frmGauge : public", and passes over
  // forward declarations like "class frmGauge;".
  const QRegularExpression declared(R"(class ((?:frm|MDI)\w+)(?: final)? *:)");
  QStringList missing, known = {"frmMain"};
  for (const WindowWay& way : AllWindows()) known << way.name;
  QDirIterator files(TORVANE_SOURCE_DIR "/app", {"*.h", "*.cpp"}, QDir::Files, QDirIterator::Subdirectories);
  while (files.hasNext()) {
    QFile source(files.next());
    ASSERT_TRUE(source.open(QIODevice::ReadOnly));
    for (const auto& match : declared.globalMatch(QString::fromUtf8(source.readAll()))) {
      // Each name is struck off once, so a class found twice lands in missing, and a row without a
      // class, or listed twice, stays in known.
      if (!known.removeOne(match.captured(1))) missing << match.captured(1);
    }
  }
  EXPECT_EQ(missing.join(' ').toStdString(), "");
  EXPECT_EQ(known.join(' ').toStdString(), "");
}

TEST_F(EveryWindow, OpensWithoutTestsBeforeTheUnitIsThereAndAgainAfterwards) {
  bench.Unplug();
  Start();
  VisitAll(WindowWay::NeedsLink | WindowWay::NeedsTests);
  bench.Plug();
  ASSERT_TRUE(AwaitConnection());
  Pass(1.5);
  // Now the link is there, so rows such as frmPIDMonitor, which could stay shut in the first pass,
  // must open.
  VisitAll(WindowWay::NeedsTests);
}

TEST_F(EveryWindow, IsOfTheFamilyWithTestsAndOpensAgainWhenTheLinkIsLost) {
  Connect();
  RecordTests(2);
  VisitAll(WindowWay::Always, [](Form& window) {
    EXPECT_TRUE(IsOfTheFamily(window));
    if (!qEnvironmentVariableIsSet("TORVANE_PICTURES") || !window.isWindow()) return;
    Pass(0.3);
    SavePicture(window, window.objectName());
    for (QTabWidget* tabs : window.findChildren<QTabWidget*>()) {
      // The front tab is already in the first picture. Of three tabs with the second in front,
      // this adds the pictures -0 and -2.
      const int before = tabs->currentIndex();
      for (int tab = 0; tab < tabs->count(); ++tab) {
        tabs->setCurrentIndex(tab);
        if (tab != before) SavePicture(window, QString("%1-%2").arg(window.objectName()).arg(tab));
      }
      tabs->setCurrentIndex(before);
    }
  });
  bench.Unplug();
  ASSERT_TRUE(Await([] { return !UnitConnected; }));
  VisitAll(WindowWay::NeedsLink);
}

TEST_F(EveryWindow, ThatDrivesTheBenchMovesNothingByAStrayEnterOrAltKey) {
  Connect();
  const auto outputs = [this] {
    using namespace shared;
    return std::vector{bench.LastValue(CMD_MODE), bench.LastValue(CMD_BRAKE1), bench.LastValue(CMD_THR1)};
  };
  const QStringList driving = {"frmHubMonitor", "frmPIDMonitor", "frmThrottle", "frmRatio", "frmSpeedCal"};
  for (const WindowWay& way : AllWindows()) {
    if (!driving.contains(way.name)) continue;
    EXPECT_TRUE(VisitWindow(*this, way, [&](Form& window) {
      Pass(0.3);
      const auto before = outputs();
      for (QPushButton* button : window.findChildren<QPushButton*>()) {
        // Not those that close it, open another, switch off, or are told to the operator as the way on.
        static const QRegularExpression meant("Aceptar|cmdPIDmap|cmdRoad|OFF|Continue|Load|Save|Pr[ei]");
        if (button->objectName().contains(meant)) continue;
        // Stands for the Alt key of the button; Return then presses it if it is a default or
        // autoDefault one.
        if (!button->shortcut().isEmpty()) button->click();
        QTest::keyClick(button, Qt::Key_Return);
        Pass(0.1);
        // Leaves the lambda only: the rest of this window's buttons are skipped, the next windows
        // are still tried.
        ASSERT_EQ(outputs(), before) << way.name << ' ' << qPrintable(button->objectName());
      }
    }));
  }
}

TEST_F(EveryWindow, AndEveryBoxLetsF5AndEscEndTheRun) {
  Connect();
  for (const Qt::Key key : {Qt::Key_F5, Qt::Key_Escape}) {
    const auto stops = [&](QWidget& window) {
      // Goes to the control with the focus, so that one which swallows the key is caught.
      QTest::keyClick(window.focusWidget() ? window.focusWidget() : &window, key);
      return Await([this] { return !IsRecording() && Throttle() == 0; }, 1);
    };
    for (const WindowWay& way : AllWindows()) {
      if (way.from != QString("frmMain") || !(way.conditions & WindowWay::AlsoInRun)) continue;
      Record();
      Pass(0.6);
      EXPECT_TRUE(VisitWindow(*this, way, [&](Form& window) { EXPECT_TRUE(stops(window)) << way.name << key; }));
      CloseOthers();
      Pass(0.6);
    }
    Record();
    Pass(0.6);
    QMessageBox box;
    // Set up before exec, which does not return until the box is closed.
    platform::Timer::singleShot(100, &box, [&] {
      EXPECT_TRUE(stops(box)) << "box" << key;
      box.close();
    });
    box.exec();
    Pass(0.6);
  }
}

TEST_F(EveryWindow, LeavesARunAlone) {
  Connect();
  Record();
  bench.driver.Pull();
  Pass(1);
  Window().resize(Window().size() - QSize(40, 40));
  Window().LayoutMainWindow();
  EXPECT_TRUE(Window().picREC->isVisible());
  EXPECT_TRUE(Window().lstChannels->geometry().contains(Window().picGauges->geometry()));
  for (const WindowWay& way : AllWindows()) {
    const bool may = way.conditions & WindowWay::AlsoInRun;
    // Leaves out frmLanguage (8), but keeps frmWarning (8 | 4 = 12).
    if (way.from != QString("frmMain") || (way.conditions & WindowWay::Unasked && !may)) continue;
    for (int time = 0; time < (may ? 2 : 1); ++time) {
      // A window not meant for a run must stay shut, so the result has to equal may. The others
      // are opened twice, to cover opening again after closing.
      EXPECT_EQ(VisitWindow(*this, way, [](Form&) { Pass(0.1); }), may) << way.name;
      ASSERT_TRUE(IsRecording()) << way.name;
    }
  }
  NextRunState(0);
  ASSERT_TRUE(Await([] { return !IsRecording(); }, 5));
  Pass(1);
  ASSERT_EQ(Tests.Count(), 1);
  EXPECT_GT(Tests.Number(0, column::PeakPower), 10);
  EXPECT_TRUE(QDirIterator(platform::HomeFolder() + "DynoTests", {"*.qvx"}, QDir::Files, QDirIterator::Subdirectories)
                  .hasNext());
}

TEST_F(EveryWindow, LeavesARunAloneThatAScriptControls) {
  Preset("dyno1", "ratio", QString::number(bench.model.Ratio(3)));
  Preset("menu", "ratio_mode", "2");
  Connect();
  SequencerSettings.FileName_seq = platform::HomeFolder() + "hold.seq";
  platform::WriteFile(SequencerSettings.FileName_seq, "MODE = S\nREF = 3000\nTHR = 60\nTIME = 9999\n");
  bench.model.gear = 3;
  StartSequencer(SEQ_SCRIPT);
  // REF in the script is 3000: an engine speed of 2960 counts as held, 2940 does not.
  const auto isHeld = [this] { return std::abs(bench.Now().engineRpm - 3000) < 50; };
  ASSERT_TRUE(Await(isHeld, 30));
  Pass(3);
  const QStringList endIt = {"MDIgauge", "frmSequencer",
                             "frmAutoComms"};  // by Start, with its own window, without a link
  for (const WindowWay& way : AllWindows()) {
    if (way.from != QString("frmMain") || way.conditions & WindowWay::Unasked || endIt.contains(way.name)) continue;
    // Only commands logged from here on are judged, including those sent shortly after the window
    // closes.
    const size_t before = bench.Log().size();
    VisitWindow(*this, way, [](Form&) { Pass(0.1); });
    Pass(0.3);
    for (size_t i = before; i < bench.Log().size(); ++i) {
      const virtualbench::Command& command = bench.Log()[i];
      EXPECT_FALSE(MovesBrake(command.key)) << way.name << ": " << command.key << " = " << command.value;
    }
  }
  EXPECT_TRUE(SequencerState.SequencerRunning && isHeld());
}

}  // namespace
