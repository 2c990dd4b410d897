// Whole runs on the virtual bench, as an operator does them.
#include <numeric>

#include "tests/app/runcontrol/run_bench.h"

using namespace app;
using platform::Get, platform::Loaded;
using namespace shared;

namespace {

// The highest power at the wheels during the run, smoothed over half a second as the calculation does.
struct TruePower {
  // Keeps the last 25 frames and always divides by 25. While fewer are there the mean is too low,
  // never too high: five frames of 1000 W count as 200 W, so the beginning cannot pass for the
  // peak.
  explicit TruePower(RunBench& on) {
    QObject::connect(&on.control, &engine::QVView41::OnDataFrame, &context, [this, &on] {
      if (!IsRecording()) return;
      last.push_back(on.bench.Now().wheelPower);
      if (last.size() > 25) last.erase(last.begin());
      highest = std::max(highest, std::accumulate(last.begin(), last.end(), 0.0) / 25);
    });
  }
  QObject context;
  std::vector<double> last;
  double highest = 0;
};

// Dividing by the slip of the simulated vehicle makes the recorded maximum comparable with the
// wheel power of the bench: 9500 at a slip of 0.95 would be 10000.
double PowerOfTest(RunBench& on) {
  return on.control.Info(0, on.control.FindCh(0, CH_POWER), ch_max).toDouble() / on.bench.model.vehicle.slip;
}

TEST(InertialRun, IsRecordedBetweenTwoPresses) {
  RunBench on;
  ASSERT_TRUE(on.Connect());
  on.control.RecCtrl(CTRL_AutomaticStart, 0);
  on.control.RecCtrl(CTRL_AutomaticStop, 0);
  const TruePower truth(on);
  on.Press();
  EXPECT_EQ(WM_GAUGES, RunState());
  on.bench.driver.Pull();
  on.Pass(2);
  on.Press();
  EXPECT_EQ(WM_RECORD, RunState());
  EXPECT_TRUE(IsRecording());
  on.Pass(12);
  on.Press();
  EXPECT_EQ(WM_IDLE, RunState());
  EXPECT_EQ((QList<int>{WM_GAUGES, WM_START, WM_START_PAUSE, WM_RECORD, WM_END_NOW, WM_IDLE}), on.states);

  EXPECT_NEAR(truth.highest, PowerOfTest(on), truth.highest * 0.02);
  EXPECT_EQ(QStringList{"TEST_001.qvx"}, on.Files());
  EXPECT_EQ("", on.Cell(column::Mark));
  // The accepted range is 12.3 to 12.9 s, so the test must be longer than the 12 s waited between
  // the presses.
  EXPECT_NEAR(12.6, on.Cell(column::Duration).toDouble(), 0.3);
  EXPECT_EQ(2, Config.CurrentTestHeader.test_num);
  EXPECT_TRUE(PopupWindowOpen());
  EXPECT_FALSE(on.bench.Streams());

  // Emptied first, so that test 0 is the one from the file when the power is compared again.
  RemoveAllTests();
  ASSERT_TRUE(LoadTestFile(on.folder.filePath("TEST_001.qvx")));
  EXPECT_NEAR(truth.highest, PowerOfTest(on), truth.highest * 0.02);
}

TEST(InertialRun, BeginsAndEndsByItselfWithTheStartLights) {
  RunBench on;
  ASSERT_TRUE(on.Connect());
  on.control.RecCtrl(CTRL_AutomaticStart, 1);
  on.control.RecCtrl(CTRL_AutomaticStop, 1);
  const TruePower truth(on);
  on.Press();
  on.Press();
  // With automatic start the second press leads to the lights instead of to WM_RECORD. Their
  // window closes for the recording, returns with another text for the coast-down and closes again
  // at the end.
  ASSERT_TRUE(Loaded<frmSemaphore>());
  EXPECT_EQ("GO", Get<frmSemaphore>()->lblStatus->text());
  on.bench.driver.Pull();
  ASSERT_TRUE(on.Reach(WM_RECORD));
  EXPECT_FALSE(Loaded<frmSemaphore>());
  ASSERT_TRUE(on.Reach(WM_COASTING));
  EXPECT_EQ("CLUTCH", Get<frmSemaphore>()->lblStatus->text());
  ASSERT_TRUE(on.Reach(WM_IDLE));
  EXPECT_FALSE(Loaded<frmSemaphore>());
  EXPECT_NEAR(truth.highest, PowerOfTest(on), truth.highest * 0.02);
  EXPECT_EQ(QStringList{"TEST_001.qvx"}, on.Files());
}

TEST(InertialRun, EndsWithEscAndKeepsWhatItHas) {
  RunBench on;
  ASSERT_TRUE(on.Connect());
  on.control.RecCtrl(CTRL_AutomaticStart, 0);
  on.Press();
  on.Press();
  on.bench.driver.Pull();
  on.Pass(5);
  HandleEscape(false);
  EXPECT_EQ(WM_IDLE, RunState());
  EXPECT_EQ("esc_pressed", on.control.Test(0, TD_debug_info).toString());
  EXPECT_NEAR(5.6, on.Cell(column::Duration).toDouble(), 0.3);
  EXPECT_EQ(QStringList{"TEST_001.qvx"}, on.Files());
  // The text after << is evaluated only if the check fails, and then there is a first message to
  // print.
  EXPECT_TRUE(on.messages.shown.empty()) << qPrintable(on.messages.shown[0].text);
}

TEST(InertialRun, EndsWhereTheLinkIsLost) {
  RunBench on;
  ASSERT_TRUE(on.Connect());
  on.control.RecCtrl(CTRL_AutomaticStart, 0);
  on.Press();
  on.Press();
  on.bench.driver.Pull();
  on.Pass(5);
  // The link stays open but nothing answers. The three silent seconds must not count: the duration
  // is the same 5.6 s as in the run ended with Esc.
  on.bench.faults.silent = true;
  on.Pass(3);
  EXPECT_EQ(LINK_DOWN, ConnectionState);
  EXPECT_EQ(WM_IDLE, RunState());
  EXPECT_NEAR(5.6, on.Cell(column::Duration).toDouble(), 0.3);
  EXPECT_EQ(QStringList{"TEST_001.qvx"}, on.Files());

  on.bench.faults.silent = false;
  ASSERT_TRUE(on.Connect());
  on.Press();
  on.Press();
  EXPECT_EQ(WM_RECORD, RunState());
  // The run that has just begun is already in the list, next to the one that was cut off.
  EXPECT_EQ(2, Tests.Count());
}

TEST(ContinuousTests, NoneFollowsAnEmergencyStop) {
  RunBench on;
  ASSERT_TRUE(on.Connect());
  Config.continuous_tests = Config.keep_gauges_open = 1;
  on.control.RecCtrl(CTRL_AutomaticStart, 0);
  on.control.RecCtrl(CTRL_Max_Test_Length, 200);
  on.Press();
  on.Press();
  on.Pass(0.5);
  // Leaves the test in progress alone and only breaks the chain. It ends at its full length within
  // the next five seconds, and the gauges follow instead of another recording.
  HaltRuns();
  EXPECT_EQ(WM_RECORD, RunState());
  on.Pass(5);
  EXPECT_EQ(WM_GAUGES, RunState());
  EXPECT_EQ(1, Tests.Count());
}

// A full test is finished while the next one goes on; Esc ends that.
TEST(ContinuousTests, FollowEachOther) {
  RunBench on;
  ASSERT_TRUE(on.Connect());
  Config.continuous_tests = Config.keep_gauges_open = 1;
  on.control.RecCtrl(CTRL_AutomaticStart, 0);
  on.control.RecCtrl(CTRL_AutomaticStop, 0);
  on.control.RecCtrl(CTRL_Max_Test_Length, 300);
  // The drive lasts longer than the whole test, so the roller speed changes only gradually and a
  // jump between neighbouring samples would mean a gap.
  on.bench.driver.Drive({{.seconds = 100, .throttle = 0.5, .gear = 2}});
  on.Press();
  on.Press();
  // The third test is in the list as soon as it begins, so just two files exist at this point.
  // After Esc the count stays at 3, which shows that no fourth follows.
  platform::WaitUntil([] { return Tests.Count() == 3; }, 60);
  EXPECT_EQ(WM_RECORD, RunState());
  EXPECT_TRUE(PopupWindowOpen());
  EXPECT_EQ((QStringList{"TEST_001.qvx", "TEST_002.qvx"}), on.Files());
  on.Pass(2);
  HandleEscape(false);
  EXPECT_EQ(WM_GAUGES, RunState());
  on.Pass(10);
  EXPECT_EQ(3, Tests.Count());
  // Without a gap, and with the second before.
  for (const int test : {0, 1}) {
    const int channel = on.control.FindCh(test, CH_ROLLER_M);
    for (int i = 2; i < on.control.testsize(test); ++i) {  // a saved test begins with the key of the channel
      ASSERT_NEAR(on.control.DataMatrix(test, i - 1, channel), on.control.DataMatrix(test, i, channel), 20)
          << test << ' ' << i;
    }
  }
}

TEST(InertialRun, MayEndAtOnce) {
  // These runs end with hardly a sample, or before the first moments are over; each must still
  // leave one test and one file.
  for (const double seconds : {0.0, 0.1, 0.6}) {
    RunBench on;
    ASSERT_TRUE(on.Connect());
    on.control.RecCtrl(CTRL_AutomaticStart, 0);
    on.Press();
    NextRunState(0);
    ASSERT_TRUE(on.Reach(WM_RECORD));
    on.Pass(seconds);
    HandleEscape(false);
    EXPECT_EQ(WM_IDLE, RunState());
    EXPECT_EQ(1, Tests.Count());
    EXPECT_EQ(QStringList{"TEST_001.qvx"}, on.Files());
  }
}

// Alarms may watch it.
TEST(LiveFormula, OfThePowerHasItInEachFrame) {
  RunBench on;
  ASSERT_TRUE(on.Connect());
  EngineControl->GchKey(CH_CALC_BASE, ch_formula, "C32");
  EngineControl->Process(-1, -1);
  KeepUnitRunning = true;
  on.bench.driver.Pull();
  // Lets the power build up before the frames are watched, as the low values at the beginning
  // would spoil the minimum.
  on.Pass(5);
  // A single frame without the power would pull the minimum below 5000. If no frame came at all it
  // would stay at 1e9, which the upper limit catches.
  float least = 1e9F;
  QObject::connect(&on.control, &engine::QVView41::OnDataFrame,
                   [&] { least = std::min(least, EngineControl->ChValue(CH_CALC_BASE)); });
  on.Pass(2);
  EXPECT_GT(least, 5000);
  EXPECT_LT(least, 1e5F);
}

}  // namespace
