// What a run lists and saves is what the vehicle delivered, whatever the bench.
#include "tests/program/numbers/kinds_of_run.h"

using namespace app;
using namespace shared;

namespace {

// Sends a virtual vehicle through the rows of runs and holds what the program lists against what
// the model delivered, within 2 %. The drive function of a row calls Watch, which gathers the
// peaks in program.truth, and ExpectTrue compares them with the newest test in the list. This is
// done once live and once from the saved file, and all of it again after Restart. Drive clears
// truth first, so a round is judged by its own peaks. The last test looks at live values in legacy
// mode before it records.
void ExpectTrue(const NumbersBench& program) {
  const NumbersBench::Figures shown = NumbersBench::Listed(), &truth = program.truth;
  const auto near = [](double value, double expected, const char* what) {
    // The tolerance follows the expected value: 80000 W may be off by 1600. An expected 0 leaves
    // no room at all.
    EXPECT_NEAR(value, expected, expected * 0.02) << what;
  };
  if (program.run.isCorrected)
    near(shown.enginePower, truth.enginePower, "engine power");
  else
    near(shown.wheelPower, truth.wheelPower, "wheel power");
  // Drives set the torque to 0 where the listed one cannot be judged, as Pull does because it goes
  // through several gears.
  if (truth.torque > 0) near(shown.torque, truth.torque, "torque");
  near(shown.rollerRpm, truth.rollerRpm, "roller speed");
  near(shown.speed, truth.speed, "vehicle speed");
}

double MostLosses() {
  return EngineControl->Info(0, EngineControl->FindCh(0, CH_LOSSES_HP), ch_max).toDouble();
}

class Numbers : public testing::TestWithParam<Run> {};

TEST_P(Numbers, AreThoseOfTheVehicleListedAndSavedAndAfterARestart) {
  NumbersBench program(GetParam());
  const auto check = [&](const char* when) {
    SCOPED_TRACE(when);
    program.Connect();
    program.Drive();
    ExpectTrue(program);
    const std::string speed = Tests.Text(0, column::MaxSpeed).toStdString();
    const double losses = MostLosses();
    const QString path = Tests.Text(0, column::Path);
    RemoveAllTests();
    OpenTestFiles(path);
    // A failed ASSERT leaves only this lambda, so the round after the restart is still run.
    ASSERT_EQ(Tests.Count(), 1);
    EXPECT_FLOAT_EQ(MostLosses(), losses);
    SCOPED_TRACE("in its file");
    ExpectTrue(program);
    // Compared as text: the file must give back the very digits, where ExpectTrue would let 2 %
    // pass.
    EXPECT_EQ(Tests.Text(0, column::MaxSpeed).toStdString(), speed);
    RemoveAllTests();
  };
  check("at first");
  program.Restart();
  check("after a restart");
}

// What the wheels, the engine and the drivetrain of the virtual vehicle take, beyond the slip that every run counts;
// its losses come from the coast-down. The wheels are felt at the rollers.
Run::Presets OfVehicle(const char* wheels) {
  // The argument depends on the rollers, as inertia felt there goes with the square of their
  // diameter: 0.98 at the front's 0.5 m becomes 0.98 * (0.4 / 0.5)² = 0.63 at the rear's 0.4 m.
  return {{"TestData", "drivetrain_inertia", wheels},
          {"TestData", "vehicle_engine_inertia", "0.08"},
          {"menu", "drivetrain_corr_enable", "Y"},
          {"menu", "engine_corr_enable", "Y"},
          {"menu", "transmission_correction", "4.3"}};
}

// The second one has the coast-down of the first.
void PullTwice(NumbersBench& program) {
  Config.KeepLastCoastingData = 0;
  program.Pull();
  RemoveAllTests();
  // Set before the second pull, which ends without a coast-down and needs the losses kept from the
  // first. Truth is not cleared in between, so its peaks cover both pulls.
  Config.KeepLastCoastingData = 1;
  program.Pull(false);
}

// The closing clutch adds the torque of the engine's own mass, which is none of the pull.
void ShiftUpAtFullThrottle(NumbersBench& program) {
  const virtualbench::DynoModel& model = program.bench.model;
  const auto goesAt = [&model](double rpm) {
    // Engine speed is reckoned from the rollers and the gear, so a slipping clutch cannot end the
    // wait early.
    return [&model, rpm] { return model.RollerRpm() * model.Ratio() > rpm; };
  };
  program.Record();
  for (const int gear : {1, 2, 3}) {
    program.bench.driver.Drive({{.seconds = 0.3, .throttle = 0.3, .gear = gear, .clutchPressed = true},
                                {.seconds = 60, .throttle = 1, .gear = gear}});
    // Outlasts the 0.3 s with the clutch pressed, so the wait for 3500 rpm begins in the new gear
    // at full throttle.
    program.Pass(0.4);
    // Await notes nothing in truth; the lower gears are recorded but only third gear is judged, so
    // its torque can stand.
    if (gear < 3) program.Await(goesAt(3500));
  }
  // Samples count only while engine and rollers agree within 5 rpm, which leaves out the closing
  // clutch.
  program.Watch(goesAt(6100), 60, [&] { return std::abs(model.EngineRpm() - model.RollerRpm() * model.Ratio()) < 5; });
  NextRunState(0);
  program.bench.driver.Stop();
  EXPECT_TRUE(program.Await([&] { return model.Stands(); }));
}

// It is the roller of a hub, whatever the bench was set to before.
const Run::Presets tyre = {{"TestData", "tyre_diameter", "600"},
                           {"dyno1", "diameter0", "325"},
                           {"dyno1", "diameter1", "325"},
                           {"dyno1", "diameter2", "325"},
                           {"dyno1", "diameter3", "325"}};

const Run::Presets sequencer = {{"enables", "Sequencer", "1"}, {"enables", "show_throttle", "1"}};

// The fields go by position, and those left out keep the defaults of Run: a null drive function
// means Pull. After the drive function, a lone true is hasFixedRatio, while "false, true" sets
// isCorrected. The order of the bench wrappers matters too: Holding gives every roller set a brake
// and LeftAndRight takes two away again, so LeftAndRight has to be the outer one.
const Run runs[] = {

    {"FrontAxle", Unlike(DEVICE_QV6)},
    {"RearAxle", Unlike(DEVICE_QV6), DT_CAR_AWD, WD_REAR},
    {"AllWheels", Unlike(DEVICE_QV6), DT_CAR_AWD, WD_AWD_MODE},
    {"FourSensors", LeftAndRight(Unlike(DEVICE_QV6)), DT_CAR_AWD_4_SENSORS, WD_AWD_MODE},
    {"SteadySpeedsOfFourSensors",
     LeftAndRight(Holding(Unlike(DEVICE_QV6))),
     DT_CAR_AWD_4_SENSORS,
     WD_AWD_MODE,
     {},
     HoldSpeedsAndStop,
     true},
    {"FrontHubs", Unlike(DEVICE_QV6, 0.6), DT_CAR_HUB4, WD_HUB2_FRONT},
    {"RearHubs", Unlike(DEVICE_QV6, 0.6), DT_CAR_HUB4, WD_HUB2_REAR},
    {"FourHubs", Unlike(DEVICE_QV6, 0.6), DT_CAR_HUB4, WD_HUB4_AWD},
    {"HubsWithATyre", Unlike(DEVICE_QV6, 0.6), DT_CAR_HUB4, WD_HUB4_AWD, tyre},
    {"EachRollerOnItsOwn", Unlike(DEVICE_QV6), DT_CAR_AWD, WD_REAR, {{"dyno1", "store_all_rollers", "1"}}},
    {"FourHubsAtTheEngine", Unlike(DEVICE_QV6, 0.6), DT_CAR_HUB4, WD_HUB4_AWD, OfVehicle("1.22"), PullInOneGear, false,
     true},
    {"RearAxleAtTheEngine", Unlike(DEVICE_QV5), DT_CAR_AWD, WD_REAR, OfVehicle("0.63"), PullInOneGear, false, true},
    {"AllWheelsAtTheEngine", Unlike(DEVICE_QV6), DT_CAR_AWD, WD_AWD_MODE, OfVehicle("0.78"), PullInOneGear, false,
     true},
    {"SmallUnitAtTheEngine", Unlike(DEVICE_QV3), DT_CAR_SINGLE_AXLE, WD_FRONT, OfVehicle("0.98"), PullInOneGear, false,
     true},
    {"WithTheLossesOfTheRunBefore", Unlike(DEVICE_QV6, 0.6), DT_CAR_HUB4, WD_HUB2_FRONT, OfVehicle("1.22"), PullTwice,
     false, true},
    {"SmallUnit", Unlike(DEVICE_QV4)},
    {"SmallUnitWithTheProfileOfABenchForAllWheels", Unlike(DEVICE_QV1), DT_CAR_AWD, WD_AWD_MODE},
    {"TwoAxleUnitFront", Unlike(DEVICE_QV5), DT_CAR_AWD, WD_FRONT},
    {"ThroughTheGears", Unlike(DEVICE_QV6), DT_CAR_SINGLE_AXLE, WD_FRONT, {}, ShiftUpAtFullThrottle},
    {"BrakedPull", Unlike(DEVICE_QV6), DT_CAR_SINGLE_AXLE, WD_FRONT, {}, BrakeInAPull},
    {"AgainstTheBrake", Unlike(DEVICE_QV6), DT_CAR_AWD, WD_AWD_MODE, {}, PullAgainstTheBrake},
    {"StepsOnFourHubs", Unlike(DEVICE_QV6, 0.6), DT_CAR_HUB4, WD_HUB4_AWD, steps, StepThroughSpeeds, true},
    {"Steps", Holding(Unlike(DEVICE_QV6)), DT_CAR_SINGLE_AXLE, WD_FRONT, steps, StepThroughSpeeds, true},
    {"StepsOfFourSensors", LeftAndRight(Holding(Heavy(Unlike(DEVICE_QV6)))), DT_CAR_AWD_4_SENSORS, WD_AWD_MODE, steps,
     StepThroughSpeeds, true},
    {"SteadySpeeds", Holding(Unlike(DEVICE_QV6)), DT_CAR_AWD, WD_REAR, {}, HoldSpeedsAndStop, true},
    {"SteadySpeedsByOneBrake",
     HoldingInFront(Unlike(DEVICE_QV6)),
     DT_CAR_AWD,
     WD_AWD_MODE,
     {},
     HoldSpeedsAndStop,
     true},
    {"SteadySpeedsOfASmallUnit",
     Holding(Unlike(DEVICE_QV4)),
     DT_CAR_SINGLE_AXLE,
     WD_FRONT,
     {},
     HoldSpeedsAndStop,
     true},
    {"RampUp", Holding(Unlike(DEVICE_QV6)), DT_CAR_AWD, WD_REAR, {}, RampUp, true},
    {"RampDown", Holding(Unlike(DEVICE_QV6)), DT_CAR_AWD, WD_AWD_MODE, reversed, RampDown, true},
    {"Script", Holding(Unlike(DEVICE_QV6, 0.6)), DT_CAR_HUB4, WD_HUB4_AWD, sequencer, PlayScript, true},
    {"ContinuousTests", Unlike(DEVICE_QV6), DT_CAR_AWD, WD_REAR, {}, PullThroughTests<>},
    {"OnTheRoad", Holding(Unlike(DEVICE_QV6)), DT_CAR_AWD, WD_AWD_MODE, {}, PullOnTheRoad, true},
    {"TwoAxleUnitRear", Unlike(DEVICE_QV5), DT_CAR_AWD, WD_REAR},
    {"LegacyUnitRear", Unlike(DEVICE_QV5), DT_CAR_AWD, WD_REAR, {{"COMMS", "new_scales", "0"}}, PullInLegacyMode},
    {"TwoAxleUnitAllWheels", Unlike(DEVICE_QV5), DT_CAR_AWD, WD_AWD_MODE},
};
// The row's name becomes part of the test's name, so it must be unique and free of spaces and
// punctuation.
INSTANTIATE_TEST_SUITE_P(Runs, Numbers, testing::ValuesIn(runs),
                         [](const auto& info) { return std::string(info.param.name); });

// The road's load comes from the live values, which are to be right without another start of the program.
TEST(LegacyUnit, MeasuresTheRearAxleLiveAsSoonAsTheModeIsChosen) {
  struct Run rear = {.name = "", .bench = Holding(Unlike(DEVICE_QV5)), .type = DT_CAR_AWD, .drive = WD_REAR};
  rear.settings = {{"COMMS", "new_scales", "0"}};
  rear.hasFixedRatio = true;
  // Gives the rear cell the front's factor in place of the 4000 from Unlike, so both get the same
  // load_cell_scale preset.
  rear.bench.otherSets[0].cellFactor = rear.bench.rollers.cellFactor;
  NumbersBench program(rear);
  program.Connect();
  ChooseLegacyMode(program);
  // Inertia over radius squared, for the rear set: 14 / 0.04 = 350. The front set would give 9 /
  // 0.0625 = 144.
  EXPECT_NEAR(MassOfRollers(), 14 / 0.2 / 0.2, 1);
  EXPECT_FLOAT_EQ(MainRollerDiameter(), 400);
  ChooseKind(program, TM_INERTIAL);
  program.bench.driver.GetReady();
  program.Pass(3);
  const double turns = program.bench.model.Turns(1), metres = RecCtrl(CTRL_Odometer);
  program.Pass(5);
  // Both counts are differences over the same 5 s, so earlier travel drops out. Ten turns of the
  // 0.4 m rear roller make 12.57 m.
  const double way = (program.bench.model.Turns(1) - turns) * 0.4 * M_PI;
  EXPECT_NEAR(RecCtrl(CTRL_Odometer) - metres, way, way * 0.02);
  PullOnTheRoad(program);
  ExpectTrue(program);
}

}  // namespace
