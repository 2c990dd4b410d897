/*
 * Checks how a test enters the list and the engine, which bench settings it takes over, and how
 * its values survive saving, loading and new filters; a last case covers the usage counters and
 * their log. Most cases fill Config, Bench or a hook, call AddTestToList or Record, and then
 * compare the cells of row 0 with the engine's values for test 0. The settings must stand before
 * the test is added, because that is when they are copied into it. The usage log needs no test and
 * works on stored settings and a file instead.
 */
#include "platform/places.h"
#include "recorded_tests.h"
#include "shared/bench.h"
#include "shared/unit_commands.h"

using namespace app;
using namespace shared;

namespace {

using Records = RecordedTests;

TEST_F(Records, ANewTestStandsFirstAndTakesOverTheBench) {
  int inserted = 0;
  // The handler refers to a local counter while Tests outlives this case, so the connection is cut
  // before the counter goes.
  const auto follow = QObject::connect(&Tests, &TestList::Inserted, [&] { ++inserted; });
  NextTest& next = Config.CurrentTestHeader;
  next.customer = "Ann";
  next.weight = 1250.5f;
  next.temperature = 21;
  Config.correction.clear();
  Config.engine_corr_enable = 1;
  Config.DynoName = "Hall 2";
  for (const char* name : {"run1", "run2", "run3"}) AddTestToList(name);
  FillTestIdentification();
  QObject::disconnect(follow);
  EXPECT_EQ(inserted, 3);
  EXPECT_EQ(engine.TestCount(), 3);
  EXPECT_EQ(Cell(0, column::Name), "run3");
  EXPECT_EQ(Cell(2, column::Name), "run1");
  EXPECT_EQ(Cell(0, column::Path), Path("run3.qvx"));
  EXPECT_EQ(Cell(0, column::Customer), "Ann");
  // Numbers are written with a leading space where a minus sign would stand; texts such as the
  // customer are not.
  EXPECT_EQ(Cell(0, column::Weight), " 1250.5");
  EXPECT_EQ(Cell(0, column::Temperature), " 21");
  EXPECT_EQ(Cell(0, column::CorrectionFactor), "1");
  EXPECT_EQ(Cell(0, column::EngineCorrected), "Y");
  EXPECT_EQ(Cell(0, column::DynoName), "Hall 2");
  EXPECT_EQ(Cell(0, column::FirstRatio), " 2.5");
  EXPECT_EQ(Cell(0, column::UnitConfiguration), "");  // no unit yet
  EXPECT_EQ(Cell(0, column::DriveMode), "0");
  EXPECT_EQ(Mark(0), "n");
  EXPECT_TRUE(Tests.IsReadOnly(0, column::Path));
  EXPECT_FALSE(Tests.IsReadOnly(0, column::Customer));

  // Rows are run3, run2, run1, so this removes run2. Row 7 does not exist and removing it must
  // change nothing.
  RemoveTestFromList(1);
  RemoveTestFromList(7);
  EXPECT_EQ(engine.TestCount(), 2);
  EXPECT_EQ(Tests.Count(), 2);
  EXPECT_EQ(Cell(1, column::Name), "run1");
}

// A bare name is put into save_path, which gains its closing slash on the way. A full path keeps
// its folder, and a known ending such as .qv1 stays; "_bak" makes the ending unknown, so .qvx is
// added and the rest becomes the name. With ManageFolders the path is the file name alone.
TEST_F(Records, KeepThePathTheyAreGiven) {
  Config.save_path = "/tests";
  AddTestToList("run1");
  EXPECT_EQ(Cell(0, column::Path), "/tests/run1.qvx");
  EXPECT_EQ(Config.save_path, "/tests/");
  AddTestToList("C:\\x\\run1.qv1");
  EXPECT_EQ(Cell(0, column::Path), "C:\\x\\run1.qv1");
  EXPECT_EQ(Cell(0, column::Name), "run1");
  AddTestToList("/x/run1.qvx_bak");
  EXPECT_EQ(Cell(0, column::Path), "/x/run1.qvx_bak.qvx");
  EXPECT_EQ(Cell(0, column::Name), "run1.qvx_bak");
  Config.ManageFolders = 1;
  AddTestToList("run2");
  EXPECT_EQ(Cell(0, column::Path), "run2.qvx");
}

TEST_F(Records, FollowUnitAndRun) {
  engine.RecCtrl(CTRL_qvx_device, DEVICE_QV5);
  // Lets the bench read the parameters that SetUnitParameter writes here, so that each new test
  // sees the drive mode of its case.
  Bench.GetUnitParameter = GetUnitParameter;
  SetUnitParameter(CMD_QVX_OPTIONS2, 0);
  // Every roller has a different value, so the expected text tells which one was taken: the rear
  // drive uses the second, the other modes here the first.
  Bench.RollerDiameter = {310, 320, 330, 340};
  Config.RollerInertia = {11, 12, 13, 14};
  struct Case {
    int driveMode, awdMode;
    const char *diameter, *inertia;
  };
  for (const Case& c : {Case{WD_FRONT, AWD_NO, " 310", " 11"}, Case{WD_REAR, AWD_NO, " 320", " 12"},
                        Case{WD_AWD_MODE, AWD_2_AWD, " 310", " 11"}, Case{WD_HUB2_FRONT, AWD_4_HUB, " 310", " 11"}}) {
    SetUnitParameter(CMD_DRIVE_MODE, float(c.driveMode));
    AddTestToList("run");
    EXPECT_EQ(Cell(0, column::Diameter1), c.diameter) << c.driveMode;
    EXPECT_EQ(Cell(0, column::Inertia1), c.inertia) << c.driveMode;
    EXPECT_EQ(engine.Test(0, TD_AWD_mode), c.awdMode) << c.driveMode;
    EXPECT_EQ(Cell(0, column::DriveMode), QString::number(c.driveMode));
  }
  // Belongs to the last case of the loop, whose drive mode is the 3 expected below.
  const QString configuration = Cell(0, column::UnitConfiguration);
  EXPECT_EQ(configuration.count('|'), 94);
  EXPECT_TRUE(configuration.contains(engine.GetConfigName(CMD_DRIVE_MODE) + ":3|"));

  // After a steady phase an inertial run is braked like a ramp.
  Config.mark_steady_inertia_as_ramp = Config.steady_inertia_on = 1;
  Config.ActiveTestType = TM_INERTIAL;
  AddTestToList("run");
  EXPECT_EQ(Cell(0, column::TestMode), "2");
  EXPECT_EQ(Config.ActiveTestType, TM_INERTIAL);  // the next run is the operator's
  EXPECT_TRUE(Cell(0, column::InertiaDetails).startsWith("steady_inertia_on=1|steady_inertia="));
}

TEST_F(Records, HaveTheSameNumbersInListAndEngine) {
  const auto expectSame = [](const char* when) {
    // The loop variable does not hide the namespace: before "::" the compiler looks for namespaces
    // and types only.
    for (int column = 0; column < column::Count; ++column) {
      if (ItemOf(column) == inListAlone) continue;
      // A "Y" cell has no number to read and stands for the engine's 1.
      const double listed = Cell(0, column) == "Y" ? 1 : Tests.Number(0, column);
      EXPECT_FLOAT_EQ(TestValue(0, ItemOf(column)), float(listed)) << when << ", column " << column;
    }
  };
  // Two calls with different arguments leave no setting alike: 1.5 gives the filters 4 and 15 and
  // a weight of 1500, 2.5 gives 6, 25 and 2500.
  const auto setUpBench = [&](int16_t isOn, float number) {
    Config.engine_corr_enable = Config.update_losses_by_compesation = Config.UsePolynomHP = isOn;
    Config.UsePolynomCoast = Config.EnhancedFilter = isOn;
    Config.ClutchFilter = Config.transmission_correction = Config.CurrentTestHeader.vehicle_engine_inertia = number;
    Config.CurrentTestHeader.weight = 1000 * number;
    Config.RollerInertia = {11 * number, 12 * number, 13 * number, 14 * number};
    engine.HFfilter(int(2 * number) + 1);
    engine.LPfilter(int(10 * number));
  };
  setUpBench(1, 1.5f);
  Record("run");
  expectSame("recorded");
  ASSERT_TRUE(SaveTest(0));
  RemoveAllTests();
  // The bench now differs from the file. If the list took a number from one and the engine from
  // the other, they would disagree after loading.
  setUpBench(0, 2.5f);
  ASSERT_TRUE(LoadTestFile(Path("run.qvx")));
  expectSame("loaded");
  ApplyFiltersToTests();
  expectSame("filtered");
}

// The mark K tells that the losses were taken over from the last run. It appears once even if the
// stored text already has it, and is gone after other losses are parsed.
TEST_F(Records, KeepTheLastLossesWhenAsked) {
  Config.KeepLastCoastingData = 1;
  for (const char* text : {"12.5;0.8", " 12.5;0.8", "K12.5;0.8"}) {
    Config.LastCoastingData = text;
    AddTestToList("run");
    EXPECT_EQ(FormatLossesData(0), "K 12.5; .8") << text;
  }
  ParseLossesData(0, " 3;4");
  EXPECT_EQ(FormatLossesData(0), " 3; 4");
}

TEST_F(Records, NameTheVehiclesElectronics) {
  for (const auto& [vehicle, text] : {std::pair(VehicleElectronics{}, ""),
                                      {{VehicleElectronics::Obdii, -1, "ISO 9141-2"}, "ISO 9141-2"},
                                      {{VehicleElectronics::Ecu, 1, "ABC"}, "KLN.Honda. ECM ID: ABC"},
                                      {{VehicleElectronics::Ecu, 5, "ABC"}, "ECM ID: ABC"}}) {
    // The capture gives the structured binding a name of its own, as C++17 does not allow
    // capturing one directly.
    hooks::IdentifyVehicle = [&vehicle = vehicle] { return vehicle; };
    AddTestToList("run");
    FillTestIdentification();
    EXPECT_EQ(Cell(0, column::VehicleLink), text);
  }
}

// Both tests were recorded with other filters, and the call has to change every test, in the list
// as well as in the engine.
TEST_F(Records, TakeNewFilters) {
  Record("run1");
  Record("run2");
  engine.HFfilter(11);
  Config.ClutchFilter = 1.5f;
  ApplyFiltersToTests();
  for (const int test : {0, 1}) {
    EXPECT_EQ(engine.Test(test, TD_HFfilter), 11);
    EXPECT_EQ(Cell(test, column::HighFilter), " 11");
    EXPECT_EQ(Cell(test, column::ClutchFilter), " 1.5");
  }
}

TEST(UsageLog, CountsRunsHoursAndMaintenance) {
  MessageAnswers messages;
  // Stored counters from an earlier run would spoil the expected starting values of 0 and 1000.
  platform::Settings().DeleteApplication("tv_common");
  const auto stored = [](const char* key) { return platform::Settings().Get("tv_common", "log", key); };
  const auto log = [] { return platform::ReadFile(platform::DataFolder() + "tv.log"); };
  OpenUsageLog();
  EXPECT_EQ(stored("maintenance_counter_restart"), "1000");
  for (const char* line : {"Number of tests: 0\r\n", "Run time (hours): 0.00\r\n", "Maintenance Counter: 1000\r\n"}) {
    EXPECT_TRUE(log().contains(line)) << line;
  }
  CountFinishedTest();
  EXPECT_EQ(stored("number_of_tests"), "1");
  EXPECT_EQ(stored("maintenance_counter"), " 999");

  // Also after many years each second counts.
  Usage.hours = 9000;
  // One second is 1 / 3600 = 0.00028 hours. Near 9000 the neighbouring float values lie about
  // 0.001 apart, so adding a second to a float would be rounded away and the counter would stand
  // still.
  for (int i = 0; i < 3600; ++i) AddRunTime();
  EXPECT_NEAR(Usage.hours, 9001, 1e-6);
  // The stored text may be 0.02 hours, or 72 seconds, away from the counter in memory.
  EXPECT_NEAR(TextValue(stored("hour_counter")), 9001, 0.02);

  // At the largest int32_t the count starts again at 1 instead of overflowing. The same call takes
  // maintenance from 1 to 0, where the notice is due if it is enabled.
  Usage.tests = std::numeric_limits<int32_t>::max();
  Usage.maintenance = 1;
  CountFinishedTest();
  EXPECT_EQ(Usage.tests, 1);
  Config.enable_maintenance_notice = 0;
  CheckMaintenanceNotice();
  EXPECT_EQ(messages.shown.size(), 0u);
  Config.enable_maintenance_notice = 1;
  CheckMaintenanceNotice();
  EXPECT_EQ(messages.shown.size(), 1u);
  ResetMaintenanceCounter();
  CloseUsageLog();
  EXPECT_TRUE(log().contains("000 ") && log().contains(": Maintenance Counter RESET: 1000\r\n"));
  EXPECT_TRUE(log().endsWith(": Torvane End\r\n"));
  // After closing, a line is dropped without reopening the file.
  WriteUsageLogLine(0, "lost");
  EXPECT_FALSE(log().contains("lost"));
  OpenUsageLog();
  // Closing has stored the hours more finely than the 0.02 allowed above, and the reset counter as
  // well.
  EXPECT_NEAR(Usage.hours, 9001, 1e-4);
  EXPECT_EQ(Usage.maintenance, 1000);
  CloseUsageLog();
}

}  // namespace
