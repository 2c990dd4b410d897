// A day at the bench: the real windows, the whole program, a unit that answers.
#include "tests/app/mainwindow/whole_program.h"

#include <gmock/gmock.h>

#include "tests/support/picture.h"

using namespace app;
using namespace shared;
using testing::ElementsAre;
using virtualbench::Command;

namespace {

// What the tyres really gave to the rollers while a test was recorded, sample by sample.
class TruePower {
 public:
  // Each frame of a recording stretches the series to the record position of test 0 and fills the
  // new places with the present power. Index i therefore stays in step with sample i even if a
  // frame brings several samples: from 40 to 43, places 40 to 42 get the same value.
  explicit TruePower(const virtualbench::VirtualBench& bench) {
    QObject::connect(EngineControl, &engine::QVView41::OnDataFrame, &context, [this, &bench] {
      if (IsRecording()) watts.resize(EngineControl->Test(0, TD_PosRecord).toUInt(), bench.Now().wheelPower);
    });
  }
  // The filters of the calculation smooth over half a second.
  double Highest() const {
    // Takes the highest mean of 25 neighbouring samples, i - 12 to i + 12. Starting at 62 keeps
    // the first 50 samples out of every mean. With fewer than 75 samples the loop does not run and
    // the result is 0.
    double highest = 0;
    for (size_t i = 62; i + 12 < watts.size(); ++i) {
      highest = std::max(highest, std::accumulate(&watts[i - 12], &watts[i + 13], 0.0) / 25);
    }
    return highest;
  }

 private:
  std::vector<double> watts;
  // Declared after watts and so destroyed before it, which cuts the connection while the vector
  // still exists.
  QObject context;
};

// The table holds the power in the unit chosen for display; the factor turns it back into watts,
// to be compared with TruePower.
double ShownPower() {
  return Tests.Number(0, column::PeakPower) * MeasurementUnits.powerFactor;
}

// Joins the cells as they are displayed, so that a comparison before saving and after loading also
// notices a change in rounding or format.
std::string Shown() {
  QStringList texts;
  for (const int column : {column::PeakPower, column::PeakTorque, column::Ratio, column::Length}) {
    texts << Tests.Text(0, column);
  }
  return texts.join(" | ").toStdString();
}

TEST(Program, FindsTheUnitAndRecordsAPullBetweenPressesOfStart) {
  WholeProgram program;
  program.Start();
  ASSERT_TRUE(program.AwaitConnection());
  EXPECT_EQ(program.Window().estado->Text("connect"), "Connected (QV6)");
  const TruePower truth(program.bench);

  program.Press(Qt::Key_F5);
  EXPECT_EQ(RunState(), WM_GAUGES);
  program.Pass(0.6);
  program.Press(Qt::Key_F5);
  ASSERT_TRUE(program.AwaitState(WM_RECORD, 2));
  program.bench.driver.Pull();
  program.Pass(8);
  // In the middle of a recording the last throttle command that reached the bench is full
  // throttle. After Esc it has to be 0, as a test further down checks.
  EXPECT_EQ(program.bench.LastValue(CMD_THR1), 100);
  SavePicture(program.Window(), "program_recording");
  program.Pass(9);
  program.Press(Qt::Key_F5);
  EXPECT_EQ(RunState(), WM_IDLE);
  SavePicture(program.Window(), "program_recorded");

  ASSERT_EQ(Tests.Count(), 1);
  // Without this floor a run without power would pass the next line too, since 0 is near 0. The
  // tolerance there is 2 percent: for 20000 W, from 19600 to 20400.
  EXPECT_GT(truth.Highest(), 15000);
  EXPECT_NEAR(ShownPower(), truth.Highest(), truth.Highest() * 0.02);

  // Saved and opened again it is the same test.
  const std::string shown = Shown();
  // Fetched while the test is still loaded, because its row is gone after mnRemoveAll.
  const QString path = Tests.Text(0, column::Path);
  ASSERT_TRUE(QFile::exists(path)) << path.toStdString();
  program.Choose("mnRemoveAll");
  ASSERT_EQ(Tests.Count(), 0);
  const FileAnswers files({path});
  program.Choose("mnAbrir");
  ASSERT_EQ(Tests.Count(), 1);
  EXPECT_EQ(shown, Shown());
  EXPECT_FALSE(Tests.Is(0, TestList::Damaged));
}

TEST(Program, RecordsByItselfFromTheStartLightsToTheEndOfTheCoastDown) {
  WholeProgram program;
  // These must be written between the constructor, which clears the stored settings, and Start,
  // which brings up the program that is to find them.
  program.Preset("modes", "inertial_auto_start", "1");
  program.Preset("modes", "inertial_auto_stop", "1");
  program.Preset("modes", "ramp_rpm_mode", "2");
  program.Preset("modes", "auto_rol_ini", "800");
  program.Preset("modes", "auto_rol_end", "1900");
  program.Start();
  ASSERT_TRUE(program.AwaitConnection());
  const TruePower truth(program.bench);

  program.Press(Qt::Key_F5);
  program.Pass(0.6);
  program.Press(Qt::Key_F5);
  ASSERT_TRUE(program.Await([] { return platform::Loaded<frmSemaphore>(); }, 2));
  SavePicture(*platform::Loaded<frmSemaphore>(), "program_lights");
  // The frame geometry of a top-level window is in screen coordinates, so the widget's corner is
  // mapped to the screen as well. The lights are looked up at each call, because the window seen
  // before the start is gone while recording and is loaded again for the coast-down.
  const auto covers = [](const QWidget* seen) {
    const QRect lights = platform::Loaded<frmSemaphore>()->frameGeometry();
    return lights.intersects({seen->mapToGlobal(QPoint()), seen->size()});
  };
  EXPECT_FALSE(covers(platform::LoadedForm("frmGauge")));
  // A second at the lights must not create a test; with automatic start the recording waits for
  // the vehicle to pull.
  program.Pass(1);
  EXPECT_EQ(Tests.Count(), 0);
  program.bench.driver.Pull();
  ASSERT_TRUE(program.AwaitState(WM_RECORD, 10));
  EXPECT_FALSE(platform::Loaded<frmSemaphore>());
  frmMain& window = program.Window();
  // A fixed size gives the later check for covered parts the same layout each time.
  platform::WindowState(&window, 0);
  window.resize(1366, 740);
  // Row 1 of the grid belongs to test 0. Its peak power stays a dash while the test is still
  // growing and is filled in at the end.
  EXPECT_EQ(window.grd->Text(1, column::PeakPower), NumberOrDash(missingNumber, 0));
  ASSERT_TRUE(program.AwaitState(WM_COASTING, 20));
  EXPECT_FALSE(covers(window.picREC) || covers(window.picGauges) || covers(window.oGraphs));
  ASSERT_TRUE(program.Await([] { return !IsRecording(); }, 40));
  ASSERT_EQ(Tests.Count(), 1);
  EXPECT_EQ(window.grd->Text(1, column::PeakPower), Tests.Text(0, column::PeakPower));
  EXPECT_NEAR(ShownPower(), truth.Highest(), truth.Highest() * 0.02);
}

// A run that is going on: the vehicle pulls, the test grows.
struct Recording : WholeProgram {
  // Autosave is turned off before Start, so the test stays unsaved and closing the program has
  // something to ask about. When the constructor returns, the vehicle has been pulling for six
  // seconds and the recording goes on.
  Recording() {
    Preset("main", "autosave", "0");
    Start();
    EXPECT_TRUE(AwaitConnection());
    Press(Qt::Key_F5);
    Pass(0.6);
    Press(Qt::Key_F5);
    EXPECT_TRUE(AwaitState(WM_RECORD, 2));
    // Bench time, taken only once the recording has been noticed. The test may have begun slightly
    // earlier, which is why durations are compared with half a second of tolerance.
    began = bench.Now().time;
    bench.driver.Pull();
    Pass(6);
  }
  double Recorded() const { return bench.Now().time - began; }

 private:
  double began;
};

TEST(Program, TellsTheUnitToRunWhileItRecordsAndThatItIsThereAfterwards) {
  Recording program;
  // Collects the letters that reach the bench in the next two seconds; log entries without a
  // letter are left out. Comparing the count of one letter with the size then shows that no other
  // letter was among them, and the minimum of 3 rules out an empty result.
  const auto letters = [&program] {
    const size_t before = program.bench.Log().size();
    program.Pass(2);
    QByteArray sent;
    for (size_t i = before; i < program.bench.Log().size(); ++i) {
      if (const char letter = program.bench.Log()[i].letter) sent += letter;
    }
    return sent;
  };
  const QByteArray recording = letters();
  EXPECT_GE(recording.size(), 3);
  EXPECT_EQ(recording.count('R'), recording.size()) << recording.data();
  program.Press(Qt::Key_Escape);
  program.Pass(10);
  const QByteArray idle = letters();
  EXPECT_GE(idle.size(), 3);
  EXPECT_EQ(idle.count('D'), idle.size()) << idle.data();
}

TEST(Program, KeepsWhatWasRecordedBeforeEsc) {
  Recording program;
  program.Press(Qt::Key_Escape);
  EXPECT_EQ(RunState(), WM_IDLE);
  EXPECT_FALSE(IsRecording());
  ASSERT_EQ(Tests.Count(), 1);
  EXPECT_NEAR(Tests.Number(0, column::Duration), program.Recorded(), 0.5);
  program.Pass(0.2);
  EXPECT_EQ(program.bench.LastValue(CMD_THR1), 0);
}

TEST(Program, EndsTheRunWhenTheLinkIsLostAndRecordsTheNextOneWhenItIsBack) {
  Recording program;
  // Taken before the plug is pulled, because bench time runs on until the loss is noticed. The
  // test must end where the data ended, not up to five seconds later.
  const double recorded = program.Recorded();
  program.bench.Unplug();
  ASSERT_TRUE(program.AwaitState(WM_IDLE, 5));
  EXPECT_NEAR(Tests.Number(0, column::Duration), recorded, 0.5);
  program.Pass(5);
  EXPECT_FALSE(UnitConnected);
  EXPECT_EQ(program.Window().estado->Text("connect"), "Disconnected");

  program.bench.Plug();
  ASSERT_TRUE(program.AwaitConnection());
  program.Press(Qt::Key_F5);
  program.Pass(0.6);
  program.Press(Qt::Key_F5);
  ASSERT_TRUE(program.AwaitState(WM_RECORD, 2));
  program.Pass(2);
  program.Press(Qt::Key_F5);
  EXPECT_EQ(Tests.Count(), 2);
}

TEST(Program, WaitsForAUnitThatIsSilentAtTheStart) {
  WholeProgram program;
  // Set before Start, so that the first attempts already go unanswered. Once the silence ends
  // nothing is pressed: the program has to connect by itself.
  program.bench.faults.silent = true;
  program.Start();
  program.Pass(12);
  EXPECT_FALSE(UnitConnected);
  EXPECT_EQ(program.Window().estado->Text("connect"), "Disconnected");
  program.bench.faults.silent = false;
  EXPECT_TRUE(program.AwaitConnection());
}

TEST(Program, LeavesTheBenchSafeWhenItIsClosedDuringARecording) {
  Recording program;
  const size_t before = program.bench.Log().size();
  // Must exist before close(), which does not return until the modal question is answered; the
  // timer in here clicks the button meanwhile.
  const AnswerQuestions answer(frmMyMsgbox::No);
  EXPECT_TRUE(program.Window().close());
  EXPECT_EQ(answer.asked, 1);
  EXPECT_FALSE(platform::Loaded<frmMain>());
  program.Pass(1);
  std::vector<std::pair<int, double>> sent;
  for (size_t i = before; i < program.bench.Log().size(); ++i) {
    const Command& command = program.bench.Log()[i];
    EXPECT_TRUE(command.good);
    if (command.key) sent.emplace_back(command.key, command.value);
  }
  ASSERT_GE(sent.size(), 3u);
  // Just the end of the sequence matters: of five commands the first two are dropped. The size
  // check above must come first, as end() - 3 needs three elements.
  sent.erase(sent.begin(), sent.end() - 3);
  EXPECT_THAT(sent, ElementsAre(std::pair(CMD_THR1, 0), std::pair(CMD_BRAKE1, 0), std::pair(CMD_BRAKE2, 0)));
}

TEST(Program, WorksOnWhenClosingIsCancelled) {
  Recording program;
  {
    // The block stops the answering before the checks below, so a later question would not be
    // clicked away unseen.
    const AnswerQuestions answer(frmMyMsgbox::Cancel);
    EXPECT_FALSE(program.Window().close());
  }
  EXPECT_FALSE(ProgramClosing);
  EXPECT_EQ(Tests.Count(), 1);
  EXPECT_TRUE(program.Window().Find<QAction>("mnAbrir")->isEnabled());
  EXPECT_TRUE(program.Window().tbr->isVisible());
  EXPECT_TRUE(program.AwaitConnection());
}

TEST(Program, ConnectsOnAFreshInstallationAndAgainAfterARestartWithWhatWasSet) {
  WholeProgram program({}, WholeProgram::Fresh);
  program.Start();
  ASSERT_TRUE(program.AwaitConnection());
  // Changed in memory only. Restart closes the window and then resets Config, so the name can come
  // back only if it was stored on closing and read again at the start.
  Config.CurrentTestHeader.test_name = "KEPT";
  const int asked = program.bench.Count('&');
  program.Restart([] { EXPECT_FALSE(EngineControl); });
  EXPECT_TRUE(program.AwaitConnection());
  EXPECT_GT(program.bench.Count('&'), asked);
  EXPECT_EQ(Config.CurrentTestHeader.test_name, "KEPT");
}

TEST(Program, EndsWhileTheUnitIsBeingConnected) {
  WholeProgram program;
  QTimer close;
  // With an interval of 0 this runs whenever events are handled, so the main window is closed as
  // soon as the connecting window is there, in the middle of the attempt.
  close.callOnTimeout([] {
    auto* window = platform::Loaded<frmMain>();
    if (window && platform::LoadedForm("frmConnecting")) window->close();
  });
  close.start(0);
  program.Start();
  EXPECT_TRUE(program.Await([] { return !platform::Loaded<frmMain>(); }, 20));
  // Time goes on after the window is gone, so that anything left over from the attempt would still
  // run within this test.
  program.Pass(5);
}

}  // namespace
