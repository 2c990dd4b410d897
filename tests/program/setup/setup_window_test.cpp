#include "app/devices/devices.h"
#include "app/gauges/gauges.h"
#include "tests/program/setup/setup_bench.h"
#include "tests/support/instruments.h"
#include "tests/support/picture.h"

using namespace app;
using namespace shared;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Pair;

namespace {

TEST(SetupWindow, LooksRightWithEveryOption) {
  SetupBench program;
  CloseGaugeFrame();
  (program.window = platform::Get<frmTestData>())->show();
  program.Type("txtCustomer", "Garage Miller");
  program.Type("txtTireSize", "205/55R16");
  EXPECT_TRUE(LooksRight(*program.window, "setup_plain"));

  Config.show_throttle = Config.enable_gears = Config.enable_engine_OFF = Config.enable_inverted_tests = 1;
  Config.Sequencer = Config.engine_corr_enable = Config.EnableWheelBase = Config.KeepLastCoastingData = 1;
  Config.DynoLinkedType = 1;
  program.Preset("EGA", "COM", "1000");
  LoadSourceSettings();
  peers::SerialPeer station(3);
  station.Answer("D", peers::WeatherLine(21.5, 48, 1004));
  ChooseWeatherPort(0, 3);
  ChooseWeatherPort(1, 44);
  program.Pass(3);
  program.window->close();
  (program.window = platform::Get<frmTestData>())->show();
  EXPECT_TRUE(LooksRight(*program.window, "setup_full"));
  EXPECT_LE(program.window->sizeHint().height(), 320);
  for (const TestKind& kind : TestKinds()) {
    const int type = kind.type;
    program.ChooseType(type);
    if (type == TM_STEP_TEST) program.Click("cmdGenerateStepList");
    const bool hasOwnFrames = type != TM_INERTIAL && type != TM_ROAD_SIMUL && type != TM_BRAKE;
    EXPECT_TRUE(!hasOwnFrames || LooksRight(*program.window, "setup_type" + QString::number(type))) << type;
  }
  program.ChooseType(TM_RAMP);
  program.Click("cmdAdvanced");
  EXPECT_TRUE(LooksRight(*program.window, "setup_ramp_advanced"));
}

// A button between them would be pressed by the first space of a customer's name.
TEST(SetupWindow, TabLeadsFromTheNumberOfTheTestToTheCustomer) {
  SetupBench program;
  program.Reach("txtTestNum").setFocus();
  QTest::keyClick(program.window->focusWidget(), Qt::Key_Tab);
  QTest::keyClicks(program.window->focusWidget(), "Ann Miller");
  EXPECT_EQ(program.Text("txtCustomer"), "Ann Miller");
  EXPECT_EQ(Config.ManageFolders, 0);
}

// Or it would cover gauges that were arranged above it.
TEST(SetupWindow, TakesTheSameRoomWhateverItOpensWith) {
  SetupBench program;
  const int first = program.window->height();
  for (const int type : {TM_RAMP, TM_STEADY}) {
    program.ChooseType(type);
    program.Key(Qt::Key_Escape);
    program.Open();
    EXPECT_EQ(program.window->height(), first) << type;
  }
}

TEST(SetupWindow, EscDropsWhatIsBeingTyped) {
  SetupBench program;
  const NextTest& next = Config.CurrentTestHeader;
  for (const auto& [name, stored] :
       {std::pair{"txtCustomer", &next.customer}, {"txtBrand", &next.brand}, {"txtTireSize", &next.tyre_size}}) {
    if (!platform::Loaded<frmTestData>()) program.Open();
    program.Type(name, "Miller");
    program.Type(name, "Xy", false);
    QTest::keyClick(&program.Control(name), Qt::Key_Escape);
    EXPECT_EQ(*stored, "Miller") << name;
  }
}

TEST(SetupWindow, GrowsWithItsFrameWhenAskedTo) {
  SetupBench program({{"menu", "allow_resize_controls", "1"}});
  const auto typeSize = [&] { return program.Control("txtCustomer").font().pointSizeF(); };
  const double before = typeSize();
  program.window->window()->resize(1900, 1100);
  program.Pass(3);
  SavePicture(*program.window->window(), "setup_grown");
  EXPECT_GT(typeSize(), before * 1.3);
  EXPECT_TRUE(program.window->window()->rect().contains(program.window->geometry()));
  program.window->window()->resize(1150, 700);
  program.Pass(3);
  SavePicture(*program.window->window(), "setup_shrunk");
  EXPECT_LT(typeSize(), before * 1.15);
}

TEST(SetupWindow, NamesTheTestAfterVehicleAndCustomer) {
  SetupBench program;
  program.Click("chkGenerateTestName");
  program.Type("txtBrand", "Alpha");
  program.Type("txtModel", "Two");
  program.Type("txtCustomer", "A/B");
  program.Type("txtYear", "2019");
  program.Type("txtEmail", "a_b@example.org");
  program.Type("txtTestNum", "7");
  EXPECT_EQ(program.messages.shown.size(), 1u);
  EXPECT_EQ(program.Text("txtCustomer"), "A_B");
  EXPECT_EQ(program.Text("txtTestName"), "ALPHA_TWO_A_B_2019");
  EXPECT_EQ(program.Text("txtTestNum"), "007");
  program.Control<QPlainTextEdit>("txtComentario").setPlainText("first #1\nsecond");

  program.Key(Qt::Key_F5);
  ASSERT_TRUE(program.AwaitState(WM_RECORD, 2));
  EXPECT_EQ(Tests.Text(0, column::Name), "ALPHA_TWO_A_B_2019_007");
  EXPECT_EQ(Tests.Text(0, column::Email), "a_b@example.org");
  EXPECT_EQ(Tests.Text(0, column::Comments), "first []1|second");
}

// Also by whoever types faster than the program draws.
TEST(SetupWindow, IsFilledInByEnter) {
  SetupBench program;
  const QString typed = "7\r Miller\rAlpha\rTwo\rB-XY\r2018\ra@b.c\r";
  program.Reach("txtTestNum").setFocus();
  for (const QChar key : typed) QTest::keyClick(QApplication::focusWidget(), key.toLatin1());
  const NextTest& next = Config.CurrentTestHeader;
  QString stored;
  for (const QString& value : {QString::number(next.test_num), next.customer, next.brand, next.model, next.plate,
                               next.year, next.vehicle_customer_email})
    stored += value + '\r';
  EXPECT_EQ(stored.toStdString(), typed.toStdString());
  EXPECT_TRUE(program.Control("cmbEngineType").hasFocus());
}

TEST(SetupWindow, FillsTheStepListByEnter) {
  SetupBench program({{"enables", "Sequencer", "1"}});
  program.ChooseType(TM_STEP_TEST);
  program.Reach("txtStepMinRPM").setFocus();
  for (const char key : std::string("1500\r4500\r1000\r\r")) QTest::keyClick(QApplication::focusWidget(), key);
  EXPECT_EQ(SpeedsOfSteps(), (StepList{1500, 2500, 3500, 4500}));
  program.Type("txtStepList", "2000\r3000", false);
  QTest::keyClick(&program.Control("txtStepList"), Qt::Key_Return, Qt::ControlModifier);
  program.Control("txtStepList").clearFocus();
  EXPECT_EQ(SpeedsOfSteps(), (StepList{2000, 3000})) << "typed by hand";
}

TEST(SetupWindow, TakesNoBadInputAsZero) {
  SetupBench program({{"enables", "show_throttle", "1"}});
  const struct {
    int type;
    const char *field, *typed, *shown;
  } cases[] = {
      {TM_INERTIAL, "txtRatio", "", "3.048"},
      {TM_INERTIAL, "txtRatio", "-2", "3.048"},
      {TM_INERTIAL, "txtRatio", "200", "127.000"},
      {TM_INERTIAL, "txtRatio", "3,5", "3.500"},
      {TM_INERTIAL, "txtTemp(0)", "x", "25.0"},
      {TM_INERTIAL, "txtHumedad(0)", "", "60.0"},
      {TM_INERTIAL, "txtPresion(0)", "10090", "1009.0"},
      {TM_INERTIAL, "txtThrottle", "", "100"},
      {TM_INERTIAL, "txtMaxTests", "55", "40"},
      {TM_INERTIAL, "txtTimeToStopAirSpeed", "250", "100"},
      {TM_INERTIAL, "txtTestNum", "", "001"},
      {TM_STEADY, "txtSteadyRPM", "", "2000"},
      {TM_STEADY, "txtSteadyRPM", "1e99", "2000"},
      {TM_STEADY, "txtSteadyRPM", "2.500", "2000"},
      {TM_STEADY, "txtSteadyRPM", "200", "2000"},
      {TM_STEADY, "txtSteadyRPM", "0", "2000"},
      {TM_STEADY, "txtSteadySpeed", "7", "35"},
      {TM_STEADY, "txtSteadySpeed", "0", "35"},
      {TM_RAMP, "txtRampTime", "", "10"},
      {TM_RAMP, "txtRampRPM_end", "", "7500"},
      {TM_RAMP, "txtRampRPM_end", "70000", "7500"},
      {TM_RAMP, "txtRampRPM_ini", "2.000", "2000"},
      {TM_RAMP, "txtRampRPM_ini", "", "6000"},
      {TM_RAMP, "txtRampSpeed_end", "9000", "131"},
  };
  for (const auto& one : cases) {
    program.ChooseType(one.type);
    program.Type(one.field, one.typed);
    EXPECT_EQ(program.Text(one.field), one.shown) << one.field << ' ' << one.typed;
  }
}

TEST(SetupWindow, LetsTheUnitThatIsTypedInLead) {
  SetupBench program;
  program.Type("txtRampSpeed_ini", "50");
  EXPECT_EQ(RecCtrlInt(CTRL_ramp_rpm_mode), RAM_SPEED);
  EXPECT_EQ(program.Text("txtRampRPM_ini"), "2487");
  program.Type("txtRatio", "4", false);
  program.Pass(5.5);
  EXPECT_NEAR(Bench.GearRatio, 3.047, 0.002);
  program.Pass(1);
  EXPECT_EQ(program.bench.Parameter(CMD_RATIO), 4);
  EXPECT_EQ(program.Text("txtRampSpeed_ini"), "50");
  EXPECT_EQ(program.Text("txtRampRPM_ini"), "3264");
  EXPECT_EQ(Config.RampStartRpm, 3264);

  program.Type("txtRatio", "0");
  EXPECT_EQ(RecCtrlInt(CTRL_RatioMode), RM_USE_CLAMP);
  EXPECT_TRUE(program.Control<QLineEdit>("txtRatio").isReadOnly());
}

TEST(SetupWindow, KeepsTheSpeedThatIsTypedWhenTheUnitRoundsIt) {
  SetupBench program({{"dyno1", "ratio", "0.9"}});
  program.ChooseType(TM_STEADY);
  for (const char* speed : {"34", "48", "69", "97", "132"}) {
    program.Type("txtSteadySpeed", speed);
    program.Click("cmdSetMode");
    program.Pass(1);
    EXPECT_EQ(program.Text("txtSteadySpeed"), speed);
  }
}

// Its ratio is 1: the speeds are those of the wheels, which turn slower than any engine.
TEST(SetupWindow, HoldsTheWheelsOfAVehicleWithoutAnEngineSpeed) {
  SetupBench program({{"dyno1", "ratio", "1"}, {"menu", "ratio_mode", "2"}});
  program.ChooseType(TM_STEADY);
  for (const auto& [field, typed, shown] :
       {std::tuple("txtSteadySpeed", "20", "20"), {"txtSteadyRPM", "300", "300"}, {"txtSteadyRPM", "2.500", "300"}}) {
    program.Type(field, typed);
    EXPECT_EQ(program.Text(field), shown) << typed;
  }
  EXPECT_EQ(Config.SteadyTarget, 300);
  hooks::UpdateQVxEnables();
  EXPECT_EQ(program.Text("txtSteadyRPM"), "300") << "shown again";
  StepTestSettings.step_list_RPM = "200|300|";
  EXPECT_EQ(SpeedsOfSteps(), (StepList{200, 300}));
}

TEST(SetupWindow, HoldsASlowMachineOnItsOwnBench) {
  SetupBench program({{"dyno1", "dyno_type", "0"}, {"dyno1", "ratio", "2"}, {"menu", "ratio_mode", "2"}});
  program.ChooseType(TM_STEADY);
  for (const char* typed : {"300", "2.500"}) {  // that is a slip for 2500
    program.Type("txtSteadyRPM", typed);
    EXPECT_EQ(program.Text("txtSteadyRPM"), "300");
  }
  EXPECT_EQ(Config.SteadyTarget, 300);
}

TEST(SetupWindow, SendsAMeasuredRatioOnlyOnceThereIsOne) {
  SetupBench program({{"menu", "ratio_mode", "0"},
                      {"enables", "enable_gears", "1"},
                      {"TestData", "gears_list", "7.9-4.6-3.05-2.2-1.8"}});
  EXPECT_THAT(program.SentBy([&] { program.Pass(2); }), IsEmpty());
  program.bench.driver.Pull();
  program.Pass(8);
  EXPECT_NEAR(program.bench.Parameter(CMD_RATIO), program.bench.model.Ratio(3), 0.02);
  EXPECT_EQ(program.Text("lblGearVal"), "3");
  program.Click("cmdUpdateRatio");
  EXPECT_THAT(program.SentBy([&] { program.Pass(2); }), IsEmpty());
}

TEST(SetupWindow, HoldsNoEngineSpeedBeforeTheRatioIsMeasured) {
  SetupBench program({{"menu", "ratio_mode", "0"}, {"TestData", "auto_update_ratio_on", "0"}});
  program.ChooseType(TM_STEADY);
  SetRatioEnabled(RatioUpdate::Off);
  program.bench.PressStart();
  program.Pass(1);
  EXPECT_EQ(RunState(), WM_GAUGES);
  EXPECT_EQ(program.bench.Parameter(CMD_MODE), TM_INERTIAL);
  EXPECT_TRUE(program.Control("lblNoRatio").isVisible());
  EXPECT_TRUE(LooksRight(*program.window, "frmTestData_no_ratio"));

  program.bench.driver.Pull();
  program.Pass(6);
  EXPECT_FALSE(program.Control("lblNoRatio").isVisible());
  program.bench.PressStart();
  ASSERT_TRUE(program.AwaitState(WM_STEADY, 2));
  EXPECT_NEAR(program.bench.Parameter(CMD_RATIO), program.bench.model.Ratio(3), 0.02);
}

TEST(SetupWindow, CorrectsByTheAirThatIsTypedOrMeasured) {
  SetupBench program;
  const NextTest& next = Config.CurrentTestHeader;
  Bench.unit_temp = 1;
  ApplyUnits();
  program.Type("txtTemp(0)", "95");
  EXPECT_NEAR(next.temperature, 35, 0.01);
  EXPECT_GT(TestValue(-1, TD_WSCorrFactor), 1.02);
  const float percent = next.humidity;

  // The unit's fourth thermocouple lies in the intake; nothing delivers the vehicle's own sensor.
  auto& intake = program.Control<QComboBox>("cmbAirIntake");
  intake.setCurrentText("44-TC4");
  EXPECT_NEAR(next.temperature, 22, 1);
  EXPECT_NEAR(next.humidity, 100, 0.01);  // it cannot hold the 60 % of 35 degrees
  intake.setCurrentText("95-OBDII");
  EXPECT_NEAR(next.temperature, 35, 0.01);
  shared::ValueSlot ecu;
  EngineControl->SetChPeekAddr(CH_OBD_INTAKE_AIR_TEMP, &ecu);
  const std::tuple<float, float, float> intakes[] = {{-2, -2, 100}, {300, 35, percent}, {50, 50, 27.3F}};
  for (const auto& [measured, temperature, humidity] : intakes) {
    ecu.Store(measured);
    program.Pass(0.7);
    EXPECT_NEAR(next.temperature, temperature, 0.01) << measured;
    EXPECT_NEAR(next.humidity, humidity, 0.5) << measured;
  }
  EXPECT_EQ(program.Text("txtHumedad(0)"), "60.0");
  EngineControl->SetChPeekAddr(CH_OBD_INTAKE_AIR_TEMP, nullptr);

  intake.setCurrentIndex(0);
  peers::SerialPeer station(3);
  station.Answer("D", peers::WeatherLine(18, 40, 980));
  ChooseWeatherPort(0, 3);
  program.Pass(3);
  EXPECT_EQ(program.Text("txtPresion(0)"), "980.0");
  const std::string factor = program.Text("txtCorrFact");
  station.Unplug();
  program.Pass(3);
  program.Reach("txtPresion(0)").setFocus();
  program.Reach("txtTestName");
  EXPECT_EQ(program.Text("txtPresion(0)"), "");
  EXPECT_EQ(program.Control<QPushButton>("lblCOM").text(), "COM 3") << "silent";
  EXPECT_NEAR(next.pressure, 980, 0.001);
  EXPECT_EQ(program.Text("txtCorrFact"), factor);
}

TEST(SetupWindow, TakesTheTyreAsRollerOnHubBenchesOnly) {
  SetupBench program;
  program.Type("txtTireSize", "245/55/17");
  EXPECT_EQ(program.Text("txtTireDiameter"), "702");
  EXPECT_EQ(TestValue(-1, TD_Diameter1), 325);
  Config.DynoType = DT_CAR_HUB4;
  program.Type("txtTireDiameter", "650");
  EXPECT_EQ(TestValue(-1, TD_Diameter1), 650);
  EXPECT_EQ(TestValue(-1, TD_Diameter4), 650);
  EXPECT_EQ(MainRollerDiameter(), 650);

  // It is the vehicle's, and goes with it.
  SaveDynoProfile();
  LoadDynoProfile();
  EXPECT_EQ(TestValue(-1, TD_Diameter1), 650);
  program.Type("txtTireDiameter", "0");
  EXPECT_EQ(TestValue(-1, TD_Diameter1), 325);
  EXPECT_EQ(MainRollerDiameter(), 325);
}

TEST(SetupWindow, StartsEitherByItselfOrAfterASteadyPhase) {
  SetupBench program;
  program.Click("chkAutomaticStart");
  program.Click("chkSteadyInertia");
  EXPECT_EQ(RecCtrl(CTRL_AutomaticStart), 0);
  EXPECT_EQ(Config.SteadyTarget, 2000);
  program.Click("chkAutomaticStart");
  EXPECT_FALSE(program.Control<QCheckBox>("chkSteadyInertia").isChecked());
  EXPECT_EQ(RecCtrl(CTRL_AutomaticStart), 1);
  EXPECT_EQ(Config.SteadyTarget, 0);
  program.ChooseType(TM_STEADY);
  EXPECT_EQ(RecCtrl(CTRL_AutomaticStart), 0);
  program.ChooseType(TM_BRAKE);
  EXPECT_EQ(RecCtrl(CTRL_AutomaticStart), 1);
}

TEST(SetupWindow, GivesARestrictedOperatorTheRampOfHisEngine) {
  SetupBench program({{"enables", "enable_auto_rpm_assign", "1"}, {"enables", "PasswordLevel", "1"}});
  program.Control<QComboBox>("cmbEngineType").setCurrentText("Diesel");
  EXPECT_EQ(Config.TestTypeMode, TM_RAMP);
  EXPECT_EQ(program.Text("txtRampRPM_end"), "4000");
  EXPECT_EQ(program.Text("txtRampTime"), "5.0");
  for (const char* name : {"optTestType(1)", "txtRampRPM_ini", "txtRampRate", "optStopMode(1)", "cmdSetMode"}) {
    EXPECT_FALSE(program.Control(name).isEnabled()) << name;
  }
}

TEST(SetupWindow, ShowsTheEchoWithoutSendingItBack) {
  SetupBench program({{"enables", "show_throttle", "1"}});
  program.ChooseType(TM_STEADY);
  const auto echo = [](int key, float value) { ApplyUnitParameter(key, value); };
  EXPECT_THAT(program.SentBy([&] {
    echo(CMD_THR1, 120);
    echo(CMD_BRAKE1, 30.6F);
    echo(CMD_PID_TARGET, 3250.7F);
  }),
              IsEmpty());
  EXPECT_EQ(program.Text("lblTHR"), "100%");
  EXPECT_EQ(program.Text("lblBRK"), "30%");
  EXPECT_EQ(program.Control<QSlider>("vBrake").value(), 31);
  EXPECT_EQ(program.Text("txtSteadyRPM"), "3250");
  EXPECT_EQ(Config.TestTypeMode, TM_STEADY);
}

TEST(SetupWindow, KeepsBrakeThrottleAndTargetsInTheHandDuringARun) {
  SetupBench program({{"enables", "show_throttle", "1"}, {"main", "keep_gauges_open", "1"}}, {.ownDriver = true});
  program.ChooseType(TM_STEADY);
  {
    const TextAnswers answer("4200");
    Q_EMIT program.Control("cmdTarget(3)").customContextMenuRequested({});
  }
  program.Key(Qt::Key_F5);
  ASSERT_TRUE(program.AwaitState(WM_RECORD, 30));
  EXPECT_EQ(program.Text("cmdEmpezar"), "Stop");
  for (const char* name : {"txtTestName", "txtRatio", "optTestType(0)", "vAir", "txtMaxTests", "cmbAWDmode"}) {
    EXPECT_FALSE(program.Control(name).isEnabled()) << name;
  }
  program.Click("cmdTarget(3)");
  program.Pass(8);
  EXPECT_NEAR(program.bench.Now().engineRpm, 4200, 30);

  // A page key steps the target, whichever slider has the focus.
  QWidget& brake = program.Reach("vBrake");
  EXPECT_THAT(program.SentBy([&] { QTest::keyClick(&brake, Qt::Key_PageUp); }),
              ElementsAre(Pair(CMD_PID_TARGET, 4100)));
  EXPECT_EQ(program.Text("txtSteadyRPM"), "4100");
  program.Click("cmdEmpezar");
  EXPECT_FALSE(IsRecording());
  EXPECT_EQ(program.Text("cmdEmpezar"), "Start");
  EXPECT_TRUE(program.Control("txtTestName").isEnabled());
}

void PushAllSliders(SetupBench& program) {
  for (const char* slider : {"vThrottle", "vBrake", "vAir"}) program.Control<QSlider>(slider).setValue(40);
  program.Pass(0.3);
  for (const int key : {CMD_THR1, CMD_BRAKE1, CMD_BRAKE2, CMD_AIR_SPEED_TEST}) {
    EXPECT_NEAR(program.bench.Parameter(key), 40, 0.5) << key;
  }
  EXPECT_EQ(program.bench.Parameter(CMD_MODE), TM_BRAKE);
}

TEST(SetupWindow, LeavesNothingOnWhenItClosesOrTheLinkWasLost) {
  const std::function<void(SetupBench&)> waysOut[] = {
      [](SetupBench& program) { program.Key(Qt::Key_Escape); },
      [](SetupBench& program) { program.Window().close(); },
      [](SetupBench& program) {
        program.bench.Unplug();
        ASSERT_TRUE(program.Await([] { return !UnitConnected; }));
        program.bench.Plug();
        ASSERT_TRUE(program.AwaitConnection());
      },
  };
  for (const auto& leave : waysOut) {
    SetupBench program({{"enables", "show_throttle", "1"}, {"modes", "CloseThrottle", "0"}});
    PushAllSliders(program);
    leave(program);
    program.Pass(2);
    for (const int key : {CMD_THR1, CMD_MODE, CMD_BRAKE1, CMD_AIR_SPEED_TEST}) {
      EXPECT_EQ(program.bench.Parameter(key), 0) << key << " on way " << &leave - waysOut;
    }
  }
}

TEST(SetupWindow, FreesTheBrakeOfASteadyPhaseThatIsCalledOff) {
  SetupBench program;
  program.ChooseType(TM_RAMP);
  program.Key(Qt::Key_F5);
  program.Pass(1);
  EXPECT_EQ(program.bench.Parameter(CMD_MODE), TM_STEADY);
  platform::LoadedForm("frmSemaphore")->close();
  program.Pass(1);
  EXPECT_EQ(program.bench.Parameter(CMD_MODE), TM_INERTIAL);
}

TEST(SetupWindow, NeverBrakesWithAnotherValueThanItsSliderShows) {
  SetupBench program;
  PushAllSliders(program);
  program.Control<QSlider>("vBrake").setValue(0);
  EXPECT_EQ(Config.TestTypeMode, TM_INERTIAL);
  program.ChooseType(TM_BRAKE);
  program.Pass(0.3);
  EXPECT_EQ(program.bench.Parameter(CMD_BRAKE1), 0);
}

TEST(SetupWindow, TurnsItsPagesRoundByKeys) {
  SetupBench program;
  auto& tabs = program.Control<QTabWidget>("stab");
  program.Key(Qt::Key_Left, Qt::ControlModifier);
  EXPECT_EQ(tabs.currentIndex(), 3);
  program.Key(Qt::Key_F8);
  EXPECT_EQ(Config.TestTypeMode, TM_RAMP);
  program.Key(Qt::Key_Right, Qt::ControlModifier);
  EXPECT_EQ(tabs.currentIndex(), 0);
}

TEST(SetupWindow, RepeatsTheSetupOfAnEarlierTest) {
  SetupBench program;
  program.Type("txtCustomer", "Miller, Joe");
  program.ChooseType(TM_RAMP);
  program.Type("txtRampRPM_ini", "2400");
  program.Type("txtRampTime", "13");
  program.ChooseType(TM_TORQUE);
  program.Key(Qt::Key_F5);
  ASSERT_TRUE(program.AwaitState(WM_RECORD, 2));
  program.Pass(2);
  program.Press(Qt::Key_F5);
  program.Pass(1);

  program.Open();
  program.Type("txtCustomer", "Smith");
  program.Type("txtRatio", "5");
  program.ChooseType(TM_RAMP);
  program.Type("txtRampSpeed_ini", "20");
  program.Choose("mnImportTestSetup");
  program.Pass(0.3);
  EXPECT_EQ(program.Text("txtCustomer"), "Miller, Joe");
  EXPECT_EQ(program.Text("txtRampRPM_ini"), "2400");
  EXPECT_EQ(program.Text("txtRampRate"), "200");
  EXPECT_EQ(program.bench.Parameter(CMD_MODE), TM_TORQUE);
  EXPECT_NEAR(program.bench.Parameter(CMD_RATIO), 3.047, 0.005);

  // An older test has only the unit's parameters, and no limit where it had none.
  Tests.Text(0, column::RampDetails, "");
  Tests.Text(0, column::UnitConfiguration, "Min RPM:1800|Max RPM:0|");
  Config.DoNotHoldAtMaxRpm = 0;
  ImportTestSetup(0);
  EXPECT_EQ(program.Text("txtRampRPM_ini"), "1800");
  EXPECT_EQ(program.Text("txtRampRPM_end"), "5000");
  EXPECT_TRUE(Config.DoNotHoldAtMaxRpm);
}

}  // namespace
