// The next run repeats the conditions of a stored test, also of one from other rollers; a run that goes on keeps its
// own.
#include "app/analysis/analysis.h"
#include "tests/program/sequencer/plain_runs.h"

using namespace app;
using namespace shared;
using plain_runs::PlainRuns;

namespace {

void ChooseDriveMode(SequencerBench& program, int mode) {
  program.Control<QComboBox>("cmbAWDmode").setCurrentIndex(mode);
  program.Pass(2);
}

TEST(ImportedSetup, GivesTheSameRamp) {
  for (const bool keepsGauges : {false, true}) {
    PlainRuns program(keepsGauges);
    const PlainRuns::State first = program.Run(TM_RAMP);
    program.Type("txtRampRPM_ini", "2600");
    program.Type("txtRampRPM_end", "4300");
    program.Type("txtRampTime", "17");
    program.Type("txtRatio", "5");
    program.ChooseType(TM_INERTIAL);
    ImportTestSetup(0);
    EXPECT_EQ(program.Difference(program.Run(Config.TestTypeMode), first), "");
  }
}

// Older tests do not tell how they stop.
TEST(ImportedSetup, OfAPullIsNotReversedByTheRampBeforeIt) {
  PlainRuns program(true);
  program.Run(TM_INERTIAL);
  Tests.Text(0, column::InertiaDetails, "");
  program.ChooseType(TM_RAMP);
  program.Click(platform::At("optStopMode", SM_STOP_REVERSED));
  ImportTestSetup(0);
  EXPECT_EQ(Config.TestTypeMode, TM_INERTIAL);
  EXPECT_NE(RecCtrlInt(CTRL_stopmode), SM_STOP_REVERSED);
}

TEST(ImportedSetup, OfAPullAfterASteadyPhaseIsNoRamp) {
  PlainRuns program(true);
  program.ChooseType(TM_INERTIAL);
  program.Click("chkSteadyInertia");
  const PlainRuns::State pull = program.Run(TM_INERTIAL);
  ASSERT_EQ(Tests.Number(0, column::TestMode), TM_RAMP);
  program.Run(TM_RAMP);  // its details tell the steady phase of pulls, too
  program.ChooseType(TM_INERTIAL);
  program.Click("chkAutomaticStart");
  ImportTestSetup(0);
  EXPECT_EQ(Config.TestTypeMode, TM_RAMP);
  ImportTestSetup(1);
  EXPECT_EQ(Config.TestTypeMode, TM_INERTIAL);
  EXPECT_EQ(program.Difference(program.Run(Config.TestTypeMode), pull), "");
}

// The next vehicle on the hubs may have told no tyre.
TEST(ImportedSetup, BringsTheTyreThatTheHubsTurnAs) {
  SequencerBench program({{"dyno1", "dyno_type", "8"}}, {.fourHubs = true});
  program.Type("txtTireSize", "245/55/17");
  AddTestToList("with a tyre");
  FillTestIdentification();
  program.Type("txtTireSize", "");
  AddTestToList("without");
  FillTestIdentification();
  for (const auto& [test, diameter] : {std::pair(1, 702), {0, 325}, {1, 702}}) {
    ImportTestSetup(test);
    EXPECT_EQ(program.Text("txtTireDiameter"), diameter == 702 ? "702" : "0");
    EXPECT_EQ(TestValue(TEST_GRD, TD_Diameter1), diameter);
  }
}

TEST(ImportedSetup, TakesNoResultsForConditions) {
  PlainRuns program(true);
  program.Run(TM_INERTIAL);
  const QString standard = Config.correction;
  ASSERT_FALSE(standard.isEmpty());
  Tests.Text(0, column::Comments,
             "cold start|\tTarget: 3000 RPM\t\tActual: 2998 RPM\t\t51.0 HP \t\t120.0 N*m\t\t|new tyres");
  ImportTestSetup(0);
  EXPECT_EQ(Config.CurrentTestHeader.comment, "cold start|new tyres");
  Tests.Text(0, column::Comments, "Manual Step Test|-----------------|\tTarget: 3000 RPM\t\tActual: 2998 RPM\t\t|");
  ImportTestSetup(0);
  EXPECT_EQ(Config.CurrentTestHeader.comment, "");

  // Its samples are corrected already.
  ASSERT_TRUE(BuildAveragedTest({{Tests.Id(0)}, {CH_POWER, CH_TORQUE}}));
  const QString power = Tests.Text(0, column::PeakPower);
  StoreProperty(Tests.Id(0), column::CorrectionStandard, "DIN 70020");
  StoreProperty(Tests.Id(0), column::Pressure, "800");
  EXPECT_EQ(Tests.Text(0, column::PeakPower), power);
  ImportTestSetup(0);
  EXPECT_EQ(Config.correction, standard);
}

TEST(ImportedRollers, AreRecordedAndOutliveALostLink) {
  virtualbench::Options options;
  options.rollers = {.diameter = 0.5};
  options.otherSets = {{.diameter = 0.4}};
  SequencerBench program({{"dyno1", "dyno_type", "7"}, {"main", "keep_gauges_open", "1"}}, options);
  ASSERT_EQ(Config.DynoType, DT_CAR_AWD_4_SENSORS);
  const auto record = [&] {
    program.Click("cmdEmpezar");
    EXPECT_TRUE(program.AwaitState(WM_RECORD, 40));
    program.Pass(1);
    HandleEscape(true);
    EXPECT_TRUE(program.Await([] { return !IsBenchTaken(); }));  // the brake slows the vehicle down
    return TestValue(0, TD_rollers_array);
  };
  ChooseDriveMode(program, WD_AWD_MODE);
  const auto allRollers = record();
  const float ratio = Bench.GearRatio;
  ChooseDriveMode(program, WD_FRONT);
  EXPECT_NE(record(), allRollers);
  ImportTestSetup(1);
  EXPECT_EQ(record(), allRollers);
  EXPECT_EQ(Bench.GearRatio, ratio);
  program.bench.Unplug();
  program.Pass(5);
  program.bench.Plug();
  ASSERT_TRUE(program.AwaitConnection());
  EXPECT_EQ(program.bench.Parameter(CMD_DRIVE_MODE), WD_AWD_MODE);
}

TEST(ImportedRatio, GivesTheSameEngineSpeedOnOtherRollers) {
  PlainRuns program(true);
  program.Run(TM_INERTIAL);
  const double perMetre = Bench.GearRatio / Bench.RollerDiameter[0];
  program.Window().cmbProfiles->setCurrentIndex(1);
  Q_EMIT program.Window().cmbProfiles->activated(1);
  ASSERT_EQ(Bench.RollerDiameter[0], 700);
  ImportTestSetup(0);
  program.Pass(0.2);
  EXPECT_NEAR(Bench.GearRatio / 700, perMetre, 1e-4);
  EXPECT_NEAR(program.bench.Parameter(CMD_RATIO), Bench.GearRatio, 0.01);
}

TEST(ImportedRatio, GivesTheSameEngineSpeedOnHubsAndBack) {
  SequencerBench program({{"main", "number_dynos", "2"},
                          {"dyno1", "dyno_type", "1"},
                          {"dyno1", "diameter0", "500"},
                          {"dyno2", "dyno_type", "6"},
                          {"dyno2", "teeth0", "60"}});
  const auto choose = [&](int profile) {
    program.Window().cmbProfiles->setCurrentIndex(profile);
    Q_EMIT program.Window().cmbProfiles->activated(profile);
    program.Pass(0.2);
  };
  const auto store = [&](float ratio, const char* tyre) {
    program.Type("txtTireDiameter", tyre);
    SendUnitParameter(CMD_RATIO, ratio);
    AddTestToList("a car");
    FillTestIdentification();
  };
  store(4, "640");
  choose(1);
  ImportTestSetup(0);
  EXPECT_NEAR(Bench.GearRatio, 4 * 640 / 500., 0.01) << "the wheels turn more slowly than the rollers";
  store(5.12F, "640");
  store(5, "0");
  program.Type("txtTireDiameter", "700");
  ImportTestSetup(1);
  EXPECT_NEAR(Bench.GearRatio, 5.12, 0.01);
  choose(0);
  ImportTestSetup(1);
  EXPECT_NEAR(Bench.GearRatio, 4, 0.01);
  ImportTestSetup(0);
  EXPECT_NEAR(Bench.GearRatio, 5, 0.01) << "nobody has told its tyre";
}

TEST(SpeedHeldByHand, GoesDownBeforeTheBrakeIsFreed) {
  for (const int next : {TM_INERTIAL, TM_RAMP, TM_STEADY}) {
    SequencerBench program({{"main", "keep_gauges_open", "1"}});
    program.ChooseType(TM_STEADY);
    program.Click("cmdTarget(3)");
    program.Click("cmdThrottle(6)");
    program.Pass(15);
    ASSERT_NEAR(program.bench.Now().engineRpm, 3000, 50);
    next == TM_STEADY ? ReloadTestSetup() : program.ChooseType(next);
    double highest = 0;
    EXPECT_TRUE(program.Await([&] {
      highest = std::max(highest, program.bench.Now().engineRpm);
      return program.bench.Parameter(CMD_MODE) == 0;
    }));
    EXPECT_LT(highest, 3100) << next;
    EXPECT_EQ(program.bench.Parameter(CMD_THR1), 0);
    EXPECT_EQ(Config.TestTypeMode, next);
  }
}

// Its throttle is open, and its brake holds the engine.
TEST(SetupWhileTheBenchIsInUse, LeavesTheBrakeAlone) {
  SequencerBench program({{"main", "number_dynos", "2"}});
  AddTestToList("old");
  program.Window().UpdateButtons();
  const auto* menu = program.Window().Find<QAction>("mnImportTestSetup");
  const auto sent = [&] {
    return program.SentBy([&] {
      program.Control<QAbstractButton>("optTestType(2)").click();
      program.Control<QAbstractButton>("optTestType(0)").click();
      ReloadTestSetup();
    });
  };
  EXPECT_TRUE(menu->isEnabled() && program.Window().cmbProfiles->isEnabled());
  SequencerSettings.FileName_seq = program.Written("a.seq", "MODE = S\nREF = 3000\nTHR = 60\nTIME = 60\n");
  StartSequencer(SEQ_SCRIPT);
  program.Pass(10);
  EXPECT_EQ(sent(), SequencerBench::Sent());
  EXPECT_FALSE(menu->isEnabled() || program.Window().cmbProfiles->isEnabled());
  HandleEscape(true);
  program.bench.driver.Stop();
  EXPECT_TRUE(program.Await([&] { return program.bench.model.Stands() && !EndOfTestHold(); }));
  EXPECT_TRUE(menu->isEnabled() && program.Window().cmbProfiles->isEnabled());

  program.bench.driver.Drive({{.gear = 3}});
  program.ChooseType(TM_STEADY);
  program.Type("txtSteadyRPM", "3000");
  program.Click("cmdEmpezar");
  ASSERT_TRUE(program.AwaitState(WM_STEADY, 20));
  program.Pass(1);
  ASSERT_EQ(program.bench.Parameter(CMD_THR1), 100);
  EXPECT_EQ(sent(), SequencerBench::Sent());
  EXPECT_EQ(Config.TestTypeMode, TM_STEADY);
}

}  // namespace
