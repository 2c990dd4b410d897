// The simulated road, and runs along a drive cycle.
#include "app/corrections/corrections.h"
#include "app/corrections/road/brake_table.h"
#include "app/corrections/road/frm_road_simul.h"
#include "platform/files.h"
#include "tests/program/safety/safety_bench.h"
#include "tests/support/looks.h"
#include "tests/support/picture.h"

using namespace app;
using namespace shared;

namespace {

// Fixture with the road window open and the sample cycle loaded. The presets have to be written
// before Connect, so that the program finds them when it starts. The destructor answers Yes,
// because closing the window asks about samples that were not saved.
struct RoadBench : testing::Test, SafetyBench {
  RoadBench() {
    platform::ApplyLooks(*qApp);
    Preset("roadsimul", "enable_WLTP_cycle", "1");
    Preset("roadsimul", "WLTP_file", platform::FindFile("sample_cycle.csv"));
    Connect();
    Choose("mnRoadSimul");
  }
  ~RoadBench() override {
    const MessageAnswers discard(Answer::Yes);
    CloseRoadSimulation();
  }
  static frmRoadSimul& Road() { return *platform::Loaded<frmRoadSimul>(); }
  static void Click(const char* button) { Road().Find<QAbstractButton>(button)->click(); }
  static void Type(const char* field, double value) { dynamic_cast<NumberField*>(Road().Find(field))->Enter(value); }
  // A failed ASSERT leaves this helper but not the calling test, so tests that depend on the run
  // check RoadRunActive again themselves.
  static void StartCycle() {
    QTest::keyClick(&Road(), Qt::Key_F5);
    ASSERT_TRUE(Await([] { return Road().RoadRunActive(); }, 2));
  }
  // Saves the report through the window and returns its rows without the heading. Splitting at the
  // line feed leaves a carriage return at the end of each row but the last, whose end was trimmed.
  // That is why the tests count ";0\r" in the rows but look for ";0;0" at the end of the last one.
  static QByteArrayList Report() {
    const FileAnswers file({platform::HomeFolder() + "report.csv"});
    Click("cmdSaveWLTP");
    return platform::ReadFile(file.paths[0]).trimmed().split('\n').mid(1);
  }
};

TEST_F(RoadBench, TheDriverFollowsTheSampleCycleAgainstTheRoad) {
  // Fields 0 and 2 are the quadratic and the constant part of the road's force in newtons, as the
  // expected torque below is built from them.
  Road().Find<QLineEdit>("txtCoef", 0)->setText("0.3");
  Road().Find<QLineEdit>("txtCoef", 2)->setText("120");
  Type("txtSimulMass", 700);
  Click("chkRecTest");
  // What ends an ordinary test must not end this one.
  RecCtrl(CTRL_Max_Test_Length, 500);
  RecCtrl(CTRL_AutomaticStop, 1);
  RecCtrl(CTRL_stopmode, SM_STOP_HIGHER);
  RecCtrl(CTRL_ramp_rpm_mode, RAM_ROLLER);
  RecCtrl(CTRL_auto_rol_end, 500);
  // Hands the loaded cycle to the bench's driver, so that the vehicle drives the speeds that the
  // window asks for. Tests that leave this out have a vehicle that does not follow the cycle.
  for (const RoadCycleRow& row : LoadedCycle.RoadCycleTable) {
    bench.cycle.push_back({row.StartSpeed, row.EndSpeed, row.Duration, row.Gear});
  }
  StartCycle();
  EXPECT_TRUE(IsRecording());
  Pass(21);
  EXPECT_EQ(bench.Parameter(CMD_THR1), 0);
  SavePicture(Road(), "cycle_run");
  Pass(28);
  EXPECT_EQ(bench.Parameter(CMD_MODE), TM_ROAD_SIMUL);
  // 49 seconds into the run the cycle is at 50 km/h, or 13.9 m/s. The road's force is 0.3 * 193 +
  // 120 = 178 N, and at the radius of the rollers it becomes the torque that the brake has to
  // hold.
  const double v = 50 / 3.6, road = (0.3 * v * v + 120) * bench.model.rollers.diameter / 2;
  EXPECT_NEAR(bench.model.BrakeTorque(0), road, road * 0.15);
  // Brings the run to 91 seconds, past the 90 of the cycle. It must still be going on then and end
  // by the Escape key.
  Pass(42);
  ASSERT_TRUE(Road().RoadRunActive()) << Road().Find<QLineEdit>("txtTime")->text().toStdString();
  QTest::keyClick(&Road(), Qt::Key_Escape);
  EXPECT_FALSE(IsRecording());
  EXPECT_EQ(Tests.Count(), 1);
  EXPECT_NEAR(Tests.Number(0, column::Duration), 91, 1);
  // Samples come 50 to the second, so index 47 * 50 = 2350 is the 47th second, in which the cycle
  // is at 50 km/h.
  const float recorded = EngineControl->DataMatrixF(0, 47 * 50, EngineControl->FindCh(0, CH_ROLLER_M));
  EXPECT_NEAR(recorded * RollerSpeedFactor(Bench.RollerDiameter[0]), 50, 4);
  // The limits were set aside for the cycle, and the user's own values must still be there after
  // it.
  EXPECT_EQ(RecCtrl(CTRL_Max_Test_Length), 500);
  EXPECT_EQ(RecCtrl(CTRL_AutomaticStop), 1);
  const QByteArrayList report = Report();
  // The report has 20 rows to the second, 1820 for 91 seconds. The row of a moment outside the
  // band ends in 0, and none may be among them. Saving then greys the button, as there is nothing
  // left to save.
  EXPECT_NEAR(report.size(), 91 * 20, 20);
  EXPECT_EQ(report.join().count(";0\r"), 0);
  EXPECT_FALSE(Road().Find("cmdSaveWLTP")->isEnabled());
}

TEST_F(RoadBench, F5BeginsNothingWhileStartIsGreyAndStillEndsARun) {
  // The fixture has the cycle enabled, so this click switches it off and greys the Start button.
  Click("chkEnableWLTPCycle");
  EXPECT_FALSE(Road().Find("cmdStart")->isEnabled());
  const auto press = [] {
    Pass(0.6);
    QTest::keyClick(&Road(), Qt::Key_F5);
  };
  press();
  EXPECT_FALSE(OpenTestSetup());
  ShowLights();
  press();
  EXPECT_EQ(RunState(), WM_RECORD);
  press();
  EXPECT_LE(RunState(), WM_GAUGES);
}

TEST_F(RoadBench, ARecordedRunEndsAtTheConsoleAndNoTestFollowsIt) {
  Click("chkRecTest");
  Road().Find<QCheckBox>("chkWLTPTrial")->setChecked(true);
  // Either setting would let another test or the gauges follow an ordinary run. Neither may do so
  // after a cycle.
  Config.continuous_tests = Config.keep_gauges_open = 1;
  NextRunState(0);  // the set-up has its own say about the brake's mode
  Pass(2);
  const MessageAnswers discard(Answer::Yes);
  // Ends one run by the console and one by the Stop button. The newest test is number 0 in both
  // rounds, so its duration is that of the run just stopped. The second start asks about the first
  // run's samples, which the Yes above discards.
  for (const auto& stop : std::initializer_list<std::function<void()>>{RemoteButtonStart, [] { Click("cmdStop"); }}) {
    StartCycle();
    Pass(3);
    ASSERT_TRUE(Road().RoadRunActive());
    stop();
    EXPECT_FALSE(Road().RoadRunActive());
    Pass(2);
    EXPECT_LE(RunState(), WM_GAUGES);
    EXPECT_NEAR(Tests.Number(0, column::Duration), 3, 0.3);
  }
}

TEST_F(RoadBench, TheConsoleStopsACycleAndLeavesTheRoadUnderTheVehicle) {
  const MessageAnswers discard(Answer::Yes);
  for (const auto& stop : std::initializer_list<std::function<void()>>{RemoteButtonStart, [] { HandleEscape(true); }}) {
    StartCycle();
    stop();
    EXPECT_FALSE(Road().RoadRunActive());
    Pass(1);
    EXPECT_FALSE(OpenTestSetup());
    // Stopping the cycle is not leaving the road: the unit must stay in its mode until the window
    // closes, so that the vehicle is not suddenly without its load.
    EXPECT_EQ(bench.Parameter(CMD_MODE), TM_ROAD_SIMUL);
  }
}

TEST_F(RoadBench, LeavingTheBandEndsTheRunAndItsSamplesStayUntilTheyAreSaved) {
  StartCycle();
  auto* pages = Road().Find<QTabWidget>("stab");
  // Going to the other page and back must neither end a run nor throw away its samples, so this is
  // done both during the run and after it.
  const auto turnPages = [pages] {
    for (const int page : {frmRoadSimul::RoadPage, frmRoadSimul::CyclePage}) pages->setCurrentIndex(page);
  };
  Pass(1);
  turnPages();
  EXPECT_TRUE(Road().RoadRunActive());
  EXPECT_TRUE(Await([] { return !Road().RoadRunActive(); }, 6));
  turnPages();
  Pass(3);
  {
    // Starting anew, closing the road window and closing the main window each ask before they drop
    // the samples, which makes three questions. No must stop all three. The block ends these
    // answers before the report is saved.
    const MessageAnswers keep(Answer::No);
    Click("cmdStart");
    EXPECT_FALSE(Road().close());
    EXPECT_FALSE(Window().close());
    EXPECT_EQ(keep.shown.size(), 3u);
  }
  const QByteArrayList report = Report();
  // The vehicle does not follow the cycle, so the run ends by itself after about 5.35 seconds,
  // which are 107 rows. The last of them is the one that left the band.
  EXPECT_NEAR(report.size(), 5.35 * 20, 3);
  EXPECT_TRUE(report.last().endsWith(";0;0"));
}

TEST_F(RoadBench, ATrialGoesOnOutsideTheBandAndTheRoadIsReleasedOnEveryWayOut) {
  Road().Find<QCheckBox>("chkWLTPTrial")->setChecked(true);
  StartCycle();
  Pass(8);
  EXPECT_TRUE(Road().RoadRunActive());
  // A lost connection ends even a trial, which goes on when the band is left. The unit must then
  // be found in the inertial mode once it is back.
  bench.faults.silent = true;
  EXPECT_TRUE(Await([] { return !UnitConnected; }));
  EXPECT_FALSE(Road().RoadRunActive());
  bench.faults.silent = false;
  ASSERT_TRUE(AwaitConnection());
  Pass(2);
  EXPECT_EQ(bench.Parameter(CMD_MODE), TM_INERTIAL);

  const MessageAnswers discard(Answer::Yes);
  StartCycle();
  Click("cmdStop");
  Pass(1);
  EXPECT_EQ(bench.Parameter(CMD_MODE), TM_ROAD_SIMUL);
  CloseRoadSimulation();
  Pass(1);
  EXPECT_EQ(Config.TestTypeMode, TM_INERTIAL);
  EXPECT_EQ(bench.Parameter(CMD_MODE), TM_INERTIAL);
}

TEST_F(RoadBench, NoSpeedCountsWhileTheUnitIsSilent) {
  StartCycle();
  Pass(1);
  bench.faults.silent = true;
  // A silence this short must not end the run. One that lasts until the connection counts as lost
  // does.
  Pass(0.6);
  bench.faults.silent = false;
  Pass(1);
  ASSERT_TRUE(Road().RoadRunActive());
  bench.faults.silent = true;
  ASSERT_TRUE(Await([] { return !Road().RoadRunActive(); }));
  const QByteArrayList report = Report();
  // The run takes more than 1 + 0.6 + 1 seconds, yet the report has about 2.4 * 20 = 48 rows,
  // since moments without a fresh speed are left out.
  EXPECT_NEAR(report.size(), 2.4 * 20, 4);
  EXPECT_EQ(report.join().count(";0\r"), 0);
}

TEST_F(RoadBench, ADamagedFileLeavesTheCycleAndItsName) {
  const FileAnswers file({platform::HomeFolder() + "damaged.csv"});
  // The first row is in order and the second has a duration of -5. The file must be refused as a
  // whole, so that the 90 seconds of the sample cycle stay and the setting still names its file.
  platform::WriteFile(file.paths[0], "0;99;5;1\n99;0;-5;1\n");
  const MessageAnswers answers;
  Click("cmdOpenWLTP");
  EXPECT_EQ(answers.shown.size(), 1u);
  EXPECT_EQ(LoadedCycle.CycleTotalTime, 90);
  EXPECT_TRUE(GetSettingValue(settingsOwner, "roadsimul", "WLTP_file", {}).endsWith("sample_cycle.csv"));
  EXPECT_TRUE(LooksRight(Road()));
}

TEST_F(RoadBench, MassAndGainsAreLimitedAndKeptInTheProfile) {
  // A mass of 10 is raised to the lowest that this bench allows, 178, and a negative Ti becomes 0.
  // The second that follows gives the program time to send the gains to the unit.
  Type("txtSimulMass", 10);
  Type("txtRDS_Ti", -1);
  Type("txtRDS_Kp", 2.5);
  Pass(1);
  EXPECT_NEAR(RecCtrl(CTRL_road_Inertia), 178, 0.1);
  EXPECT_EQ(bench.Parameter(CMD_RDS_TI), 0);
  EXPECT_EQ(bench.Parameter(CMD_RDS_KP), 2.5);
  EXPECT_EQ(TextValue(GetSettingValue(settingsOwner, "dyno1", "simulated_mass", {})), 178);
}

TEST_F(RoadBench, ABrakeTableCountsAsLoadedOnlyWhenTheUnitGivesItBack) {
  BrakeTable = {0, 50, 100};
  EXPECT_TRUE(VerifyBrakeTable(SendBrakeTable())) << BrakeTableReply.toStdString();
  BrakeTable = {};
  // The table was changed here without being sent, so the unit still gives back the former one and
  // the comparison must fail. With a silent unit there is no reply at all, which must count as a
  // failure too.
  EXPECT_FALSE(VerifyBrakeTable(BrakeTablePacket()));
  bench.faults.silent = true;
  EXPECT_FALSE(VerifyBrakeTable(SendBrakeTable()));
}

}  // namespace
