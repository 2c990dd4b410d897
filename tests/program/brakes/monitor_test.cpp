// The PID monitor on the virtual bench.
#include "app/brakecontrol/monitor/frm_pid_monitor.h"
#include "tests/program/brakes/brake_bench.h"

namespace {

using namespace app;
using namespace shared;
using testing::HasSubstr;

TEST(PidMonitor, ATypedValueIsLimitedSentOnceAndShown) {
  BrakeBench program;
  program.Preset("modes", "max_ramp", "300");
  program.Connect();
  program.OpenMonitor();
  EXPECT_TRUE(program.bench.Streams());
  program.Sent();
  program.Pass(1);
  EXPECT_EQ(program.Sent(), "");  // no ratio has been measured
  program.Control<QComboBox>("cmbRatioMode").setCurrentIndex(RM_FIXED_RATIO);
  const struct {
    const char *field, *typed, *sent, *shown;
  } table[] = {{"txtP", "2,5", "208=2.5", "2.50"},
               {"txtI", "-3", "201=0", "0.00"},
               {"txtBrake(0)", "150", "194=100 229=100", "100.0"},
               {"txtBrake(0)", "50", "194=50 229=50", "50.0"},
               {"txtRatio", "200", "198=127", "127.000"},
               {"txtRPMStep", "250", "176=250", "250"}};
  for (const auto& edit : table) {
    program.Enter(edit.field, edit.typed);
    EXPECT_EQ(program.Sent(), edit.sent);
    EXPECT_EQ(program.Shown(edit.field), edit.shown);
  }
  EXPECT_EQ(Bench.GearRatio, 127);
  EXPECT_EQ(Config.PidRpmStep, 250);
  EXPECT_EQ(TextValue(GetSettingValue(settingsOwner, "dyno1", "PID_KP", "")), 2.5);

  program.Enter("txtRAMP", "500");
  program.Click("cmdMode(2)");
  program.Pass(1);
  EXPECT_EQ(program.bench.Parameter(CMD_RAMP_RATE), 300);

  // What the unit reports is shown, and goes nowhere, also when the operator passes through its field.
  Config.DisableQV5reconfig = 0;
  program.bench.Receive(QByteArray::fromHex("d00004d4"));  // KP 4
  program.bench.Receive(QByteArray::fromHex("c2ff013c"));  // brake 49.95 %
  program.Sent();
  program.Control("txtP").setFocus();
  program.Control("txtI").setFocus();
  EXPECT_EQ(program.Shown("txtP"), "4.00");
  EXPECT_EQ(program.Shown("txtBrake(0)"), "50");
  EXPECT_EQ(program.Sent(), "");

  program.window->close();
  program.Pass(0.2);
  EXPECT_FALSE(program.bench.Streams());
}

TEST(PidMonitor, ShowsAllItsSettingsWhenTheyGrowWithIt) {
  BrakeBench program;
  program.Preset("menu", "allow_resize_controls", "1");
  program.Connect();
  platform::Form& monitor = program.OpenMonitor();
  const double before = program.Control("txtP").font().pointSizeF();
  monitor.resize(1900, 1040);
  program.Pass(2);
  EXPECT_GT(program.Control("txtP").font().pointSizeF(), before * 1.2);
  const auto& page = *monitor.Find<QScrollArea>("pageTest");
  EXPECT_LE(page.widget()->width(), page.viewport()->width());
}

TEST(PidMonitor, BadGainsSwingAndGoodOnesSettle) {
  BrakeBench program;
  program.Connect();
  program.OpenMonitor();
  program.Enter("txtRatio", "3");
  program.Enter("txtSteadyRPM", "3000");
  program.Sent();
  program.Click("cmdMode(1)");
  EXPECT_EQ(program.Sent(), "210=3000 205=1 210=3000");
  EXPECT_TRUE(program.Control<QRadioButton>("optModo_(1)").isChecked());
  program.bench.driver.Hold();
  const auto swing = [&program](const char* kp, const char* ti) {
    program.Enter("txtP", kp);
    program.Enter("txtI", ti);
    program.Pass(8);
    double furthest = 0;
    for (int i = 0; i < 50; ++i, program.Pass(0.04)) {
      furthest = std::max(furthest, std::abs(program.bench.Now().engineRpm - 3000));
    }
    return furthest;
  };
  EXPECT_LT(swing("1", "0.5"), 15);
  EXPECT_GT(swing("0.5", "0.01"), 30);

  program.Control<QAction>("mnSplit").trigger();
  program.Control<QTabWidget>("stab").setTabVisible(1, true);
  ShowSteadyTimer(1);
  EXPECT_TRUE(LooksRight(*program.window));
  EXPECT_TRUE(CountDownSteadyTimer());
  EXPECT_EQ(program.Shown("txtSteadyTimer"), "0");
  EXPECT_FALSE(CountDownSteadyTimer());
  program.Click("cmdMode(0)");
  EXPECT_TRUE(program.Control("txtSteadyTimer").isHidden());
}

TEST(PidMonitor, LimitsTheRampOfADriverWhoIsHeldUntilItIsUnderWay) {
  BrakeBench program;
  program.Connect();
  program.OpenMonitor();
  program.Enter("txtRatio", "3");
  program.Enter("txtSteadyRPM", "3000");
  program.Click("cmdMode(1)");
  program.bench.driver.Hold();
  program.Pass(10);
  program.Enter("txtMAXRPM", "3500");
  program.Enter("txtRAMP", "300");
  program.Click("cmdMode(2)");
  program.Pass(6);
  EXPECT_NEAR(program.bench.Now().engineRpm, 3500, 100);
  program.Enter("txtMAXRPM", "2500");
  EXPECT_EQ(program.Shown("txtMAXRPM"), "3500");
}

TEST(PidMonitor, ShowsTheSpeedThatItWillHoldAfterARoadSimulation) {
  BrakeBench program;
  program.Connect();
  program.OpenMonitor();
  program.Enter("txtSteadyRPM", "3000");
  program.bench.driver.Cruise(2500);
  program.Click("cmdMode(3)");
  program.Pass(8);
  program.bench.driver.Stop();
  program.Pass(10);
  program.Click("cmdMode(0)");
  program.Pass(1);
  EXPECT_EQ(program.Shown("txtSteadyRPM"), "3000");
}

TEST(PidMonitor, KeysAndWheelStepTheField) {
  BrakeBench program;
  program.Preset("pid", "pid_rpm_step", "500");
  program.Connect();
  auto& monitor = static_cast<frmPIDMonitor&>(program.OpenMonitor());
  const auto press = [&](const char* field, const char* from, Qt::Key key) {
    program.Enter(field, from);
    program.Sent();
    program.Control(field).setFocus();
    QTest::keyClick(&program.Control(field), key);
    return program.Sent();
  };
  EXPECT_EQ(press("txtSteadyRPM", "3040", Qt::Key_PageDown), "210=3500");
  program.Enter("txtSteadyRPM", "2.500");  // a slip for 2500
  EXPECT_EQ(program.Sent(), "");
  EXPECT_EQ(program.Shown("txtSteadyRPM"), "3500");
  EXPECT_EQ(press("txtSteadyRPM", "700", Qt::Key_PageUp), "210=700") << "nothing holds 200";
  EXPECT_EQ(press("txtBrake(0)", "98", Qt::Key_PageDown), "194=100 229=100");
  EXPECT_EQ(press("txtRPMStep", "150", Qt::Key_PageUp), "");
  EXPECT_EQ(Config.PidRpmStep, 100);
  hooks::MoveStepIndex = [](int delta) { return 4000 + 250 * delta; };
  program.Click("optSteps(1)");
  EXPECT_EQ(press("txtSteadyRPM", "1000", Qt::Key_PageDown), "210=4250");

  const auto turn = [&](const char* field) {
    const QPoint at = program.Control(field).mapToGlobal(QPoint(5, 5));
    monitor.mousewheel(0, 120, at.x(), at.y());
    return program.Sent();
  };
  program.Enter("txtP", "2");
  program.Sent();
  EXPECT_EQ(turn("txtP"), "208=2.1");
  EXPECT_EQ(turn("txtBrake(1)"), "");  // a bench with one axle
  EXPECT_EQ(turn("txtTeeth"), "");
}

TEST(PidMonitor, AFieldBrakesAllWheelsOfItsAxle) {
  const struct {
    const char* name;
    int type, drive;
    std::array<double, 4> felt;  // N·m, of 50, after 10 % in the first field and 20 % in the second
  } benches[] = {{"rear rollers of one axle", DT_CAR_SINGLE_AXLE_2_SENSOR, WD_REAR, {0, 5}},
                 {"two axles", DT_CAR_AWD, WD_AWD_MODE, {5, 10}},
                 {"two hubs", DT_CAR_HUB2, WD_AWD_MODE, {10, 10}},
                 {"front hubs", DT_CAR_HUB4, WD_HUB2_FRONT, {10, 0, 10, 0}},
                 {"rear hubs", DT_CAR_HUB4, WD_HUB2_REAR, {0, 10, 0, 10}},
                 {"four hubs", DT_CAR_HUB4, WD_HUB4_AWD, {5, 10, 5, 10}}};
  for (const auto& [name, type, drive, felt] : benches) {
    SCOPED_TRACE(name);
    virtualbench::Options options{.fourHubs = type == DT_CAR_HUB4};
    options.rollers.brakeTorque = 50;
    BrakeBench program(options);
    program.Preset("dyno1", "dyno_type", QString::number(type));
    program.Preset("dyno1", "AWD_MODE", QString::number(drive));
    program.Connect();
    program.OpenMonitor();
    program.bench.driver.Cruise(4000);
    SendBrakes(50, SendByHand);
    SendByHand(CMD_MODE, TM_BRAKE);
    program.Enter("txtBrake(0)", "10");
    if (program.Control("txtBrake(1)").isEnabled()) program.Enter("txtBrake(1)", "20");
    program.Pass(10);
    for (int set = 0; set < 4; ++set) EXPECT_NEAR(program.bench.model.BrakeTorque(set), felt[size_t(set)], 0.5) << set;
  }
}

TEST(PidMonitor, TakesTheTeethOfARearAxleThatDiffers) {
  BrakeBench program;
  program.Preset("dyno1", "dyno_type", QString::number(DT_CAR_AWD));
  program.Connect();
  program.OpenMonitor();
  program.Enter("txtTeeth2", "90");
  program.Pass(0.5);
  EXPECT_EQ(program.Shown("txtTeeth2"), "90");
  EXPECT_EQ(program.bench.Parameter(CMD_TEETH2), 90);
  EXPECT_EQ(program.bench.Parameter(CMD_TEETH), 60);
}

TEST(PidMonitor, OptionsChangeTheirOwnBits) {
  BrakeBench program;
  program.Connect();
  program.OpenMonitor();
  SendUnitParameter(CMD_QVX_OPTIONS, 0x3600);
  program.Pass(0.1);
  EXPECT_TRUE(program.Control<QCheckBox>("chkOptions(10)").isChecked());
  EXPECT_EQ(program.Control<QComboBox>("cmbPWM").currentText(), "x4");
  EXPECT_EQ(program.Control<QComboBox>("cmbTC_EH").currentIndex(), 0);
  program.Click("chkOptions(15)");
  program.Control<QComboBox>("cmbTC_EH").setCurrentIndex(1);
  program.Control<QComboBox>("cmbPWM").setCurrentIndex(1);
  program.Pass(0.1);
  EXPECT_EQ(program.bench.Parameter(CMD_QVX_OPTIONS), 0x9500);
  EXPECT_FALSE(program.Control<QCheckBox>("chkOptions2(0)").isEnabled());
  EXPECT_FALSE(program.IsListed(CH_VRX2_R));
  program.Click("chkEnableRmeas");
  EXPECT_TRUE(program.IsListed(CH_VRX2_R));
}

TEST(PidMonitor, KeepsItsChannelsAndFollowsAUnitThatComesLater) {
  for (const char* selfUpdate : {"0", "1"}) {
    BrakeBench program;
    program.Preset("main", "gauges_self_update", selfUpdate);
    program.Preset("frmPIDmonitor", "gauges8", "31");
    program.Preset("frmPIDmonitor", "picCell", "0;0;FFFF;4A;");
    program.bench.Unplug();
    program.Start();
    program.OpenMonitor();
    EXPECT_LT(ConnectionState, LINK_STOPPED);
    EXPECT_FALSE(program.Control<gauge::Dialix41>("gauge_mid(2)").enabled());
    program.bench.Plug();
    EXPECT_TRUE(program.AwaitConnection());
    program.Pass(3);
    EXPECT_NEAR(program.Control<gauge::Dialix41>("gauge_mid(2)").Value(0), 900, 50) << selfUpdate;
    EXPECT_NEAR(program.Control<gauge::Dialix41>("picRPM").Value(2), 900, 50) << selfUpdate;
    EXPECT_EQ(program.Shown("txtTeeth"), "60");
    EXPECT_EQ(ConnectionState, LINK_RUNNING);
    EXPECT_NE(EngineControl->ChTimeout(CH_POWER), 0);  // which is computed only while somebody watches

    const TextAnswers answer("500");
    QTest::mouseClick(&program.Control<QWidget>("picRPM"), Qt::LeftButton, {}, {20, 40});
    program.Pass(0.1);
    EXPECT_EQ(Config.max_engine_rpm, 12000);
    program.window->close();
    EXPECT_EQ(GetSettingValue(settingsOwner, "frmPIDmonitor", "gauges8", ""), "31");
    EXPECT_EQ(GetSettingValue(settingsOwner, "frmPIDmonitor", "picCell", ""), "49;0;0;4A;0;0;");
  }
}

TEST(BrakePulseTest, ReportsTheCurrentOfEachSupply) {
  BrakeBench program;
  program.Connect();
  program.OpenMonitor();
  program.Sent();
  program.Click("cmdBrakeConnTest");
  program.Pass(0.25);
  EXPECT_EQ(program.Shown("txtVRX(0)"), "6.01A");
  program.Pass(0.25);
  EXPECT_EQ(program.Sent(), "205=4 194=50 229=50 194=0 229=0");
  const std::string report = program.Control<QPlainTextEdit>("txtVRXresults").toPlainText().toStdString();
  EXPECT_THAT(report, HasSubstr("50% pulse sent\n VRX1: OK. (current=6.0A )\n"));
  EXPECT_THAT(report, HasSubstr(" VRX3: NOK. (current=0.0A )\n"));
}

TEST(BrakePulseTest, EndsWithAllBrakesOffOnEveryWayOut) {
  BrakeBench program({.fourHubs = true});
  program.Connect();
  const std::pair<const char*, std::function<void()>> ways[] = {
      {"pressed twice", [&] { program.Click("cmd100CurrentTest"), program.Pass(4.2); }},
      {"closed", [&] { program.window->close(); }},
      {"emergency stop", [&] { program.bench.PressEmergencyStop(); }},
      {"link lost", [&] { program.LoseLinkAndReturn(); }},
      {"program ended", [&] { program.Window().close(); }}};
  for (const auto& [name, way] : ways) {
    program.OpenMonitor();
    program.Click("cmd100CurrentTest");
    program.Pass(1);
    EXPECT_THAT(program.bench.model.brake, testing::Each(1)) << name;
    way();
    program.Pass(0.2);
    EXPECT_THAT(program.bench.model.brake, testing::Each(0)) << name;
  }
}

}  // namespace
