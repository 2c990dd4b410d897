// Controller maps and the advanced ramp: from the editor to what the unit is told in a run.
#include "app/brakecontrol/maps/ramp_points.h"
#include "platform/forms/plot.h"
#include "shared/chart_options.h"
#include "tests/program/brakes/brake_bench.h"

namespace {

using namespace app;
using namespace shared;
using platform::FlexGrid;
using platform::Plot;

void OpenMapEditor(BrakeBench& program, int map) {
  program.Open("frmPIDmap", [map] { ShowPidMap(map); });
}

TEST(ControllerMaps, TableAndGraphShowWhatTheUnitGets) {
  BrakeBench program;
  program.Connect();
  program.OpenMonitor();
  OpenMapEditor(program, 0);
  program.Sent();
  program.Enter("txtBase", "2");
  program.EnterCell("grd", 1, 2, "1.5");
  program.EnterCell("grd", 1, 2, "");  // no number, and no 0 either
  EXPECT_EQ(program.Sent(), "");
  EXPECT_EQ(platform::LoadedForm("frmPIDMonitor")->Find<QLineEdit>("txtP")->text(), "2.00");
  EXPECT_EQ(program.Control<FlexGrid>("grd").Text(1, 3), "3");
  EXPECT_EQ(program.Control<Plot>("picGraph").Curves().back().points, QList<QPointF>({{1000, 3}, {5000, 2}}));
  program.Control<FlexGrid>("grd").Current(2, 3);
  EXPECT_TRUE(program.Control("txtGrd").isHidden());

  program.Click("chkEnablePIDMap");
  EXPECT_EQ(RecCtrl(CTRL_enable_mapped_PID), 1);
  EXPECT_TRUE(program.IsListed(CH_KP_FB));
  program.Click("chkEnablePIDMap");
  EXPECT_EQ(program.Sent(), "208=2");
  program.Click("chkEnableBrakeTime");
  program.Click("chkEnableBrakeMap");
  EXPECT_EQ(RecCtrl(CTRL_enable_brake_time), 0);

  EXPECT_TRUE(LooksRight(*program.window));
  program.Control<QAction>("mnAdvancedTd").trigger();
  program.Control<QAction>("mnLoadcellFF").trigger();
  program.Enter("txtMaxTD", "0.7");
  EXPECT_TRUE(LooksRight(*program.window, "frmPIDmap-panels"));
  for (int press = 0; press < 3; ++press) QTest::keyClick(program.window, Qt::Key_Escape);
  EXPECT_FALSE(platform::LoadedForm("frmPIDmap"));
  EXPECT_FLOAT_EQ(TextValue(GetSettingValue(settingsOwner, "dyno1", "TD_max_TD", "")), 0.7);
}

TEST(ControllerMaps, DriveTheBrakeInARunAfterARestart) {
  BrakeBench program;
  program.Preset("modes", "Test_Type_Mode", "4");
  program.Connect();
  OpenMapEditor(program, 1);
  program.EnterCell("grd", 1, 2, "8");
  program.EnterCell("grd", 2, 2, "8");
  program.Enter("txtBase", "50");
  program.Click("chkEnableBrakeMap");
  program.Click("chkEnableAirspeedMap");
  program.Restart();
  EXPECT_TRUE(program.AwaitConnection());
  program.Pass(1.5);
  EXPECT_EQ(RecCtrl(CTRL_enable_airspeed_map), 1);
  program.Record();
  program.bench.driver.Hold();
  program.Pass(6);
  EXPECT_NEAR(program.bench.Parameter(CMD_BRAKE1), 4, 0.1);
}

void RestartAndRamp(BrakeBench& program) {
  program.Restart();
  EXPECT_TRUE(program.AwaitConnection());
  program.Pass(1.5);
  program.Open("frmTestData", [] { NextRunState(0); });
  program.Click("optTestType(2)");
  program.Pass(0.6);
  program.Click("cmdEmpezar");
  EXPECT_TRUE(program.AwaitState(WM_RECORD, 40));
}

TEST(ControllerMaps, TheGainFollowsTheSpeedInARunAfterARestart) {
  BrakeBench program({.ownDriver = true});
  program.Preset("menu", "ratio_mode", "2");
  program.Preset("dyno1", "ratio", "3.05");
  program.Connect();
  OpenMapEditor(program, 0);
  program.Enter("txtBase", "2");
  program.EnterCell("grd", 1, 1, "500");
  program.EnterCell("grd", 1, 2, "1");
  program.EnterCell("grd", 2, 1, "1500");
  program.EnterCell("grd", 2, 2, "0.5");
  program.Click("chkEnablePIDMap");
  RestartAndRamp(program);
  for (const double rollerRpm : {900, 1300}) {
    ASSERT_TRUE(program.Await([&] { return program.bench.Now().engineRpm / 3.05 > rollerRpm; }, 15));
    EXPECT_NEAR(program.bench.Parameter(CMD_KP), 2 - (rollerRpm - 500) / 1000, 0.05) << rollerRpm;
  }
}

TEST(AdvancedRamp, PointsAreAddedRemovedTypedAndDragged) {
  BrakeBench program;
  program.Connect();
  program.Open("frmRampAdvanced", ShowRampAdvanced);
  auto& table = program.Control<FlexGrid>("grdRamp");
  auto& graph = program.Control<Plot>("picRamp");
  EXPECT_EQ(table.Rows(), 6);
  EXPECT_FALSE(graph.isEnabled());
  program.Click("chkRatePressRamp");
  program.Click("chkRateRPMRamp");
  EXPECT_EQ(RecCtrl(CTRL_ramp_map_enabled), 1);
  EXPECT_FALSE(program.Control<QCheckBox>("chkRatePressRamp").isChecked());
  EXPECT_EQ(table.Text(2, 3), "3800");
  EXPECT_EQ(table.Text(1, 4), "225");
  EXPECT_TRUE(LooksRight(*program.window));
  program.EnterCell("grdRamp", 1, 2, table.Text(1, 2));
  EXPECT_EQ(table.Row(), 2) << "Enter goes on to the next point";

  QTest::mousePress(&graph, Qt::LeftButton, {}, graph.PixelOf({8, 3800}).toPoint());
  QTest::mouseRelease(&graph, Qt::LeftButton, {}, graph.PixelOf({5, 1000}).toPoint());
  EXPECT_NEAR(GetRampPoint(1).time, 50, 0.5);
  EXPECT_EQ(GetRampPoint(1).speed, 0);
  program.EnterCell("grdRamp", 3, 0, "0");
  EXPECT_EQ(RampPointCount(), 2);
  EXPECT_EQ(GetSettingValue(settingsOwner, "modes", "ramp_advanced_r1", "").count(';'), 3);

  for (int i = 1; i < mostRampPoints; ++i) SetRampPoint(i, {});
  AddRampPoint(0);
  AddRampPoint(0);
  EXPECT_EQ(GetRampPoint(1), (RampPoint{50, 50}));
  EXPECT_EQ(GetRampPoint(2), (RampPoint{100, 100}));
  RemoveRampPoint(0);
  EXPECT_EQ(GetRampPoint(0), (RampPoint{50, 50}));
  for (int i = 0; i < 20; ++i) AddRampPoint(0);
  EXPECT_EQ(RampPointCount(), mostRampPoints);
  EXPECT_EQ(GetRampPoint(mostRampPoints), RampPoint());

  program.Control<QTabWidget>("stab").setCurrentIndex(1);
  program.Enter("txtMinRate", "600");
  EXPECT_EQ(program.Shown("txtMinRate") + ' ' + program.Shown("txtMaxRate"), "500 600");
  EXPECT_EQ(RecCtrl(CTRL_RP_min_rate), 500);
  EXPECT_EQ(RecCtrl(CTRL_RP_max_rate), 600);
  program.Control<QComboBox>("cmbTurboChannel").setCurrentIndex(2);
  EXPECT_EQ(RecCtrl(CTRL_RP_turbo_ch), CH_ANA3);
}

TEST(AdvancedRamp, ChangesTheRateInARunAfterARestart) {
  BrakeBench program({.ownDriver = true});
  program.Preset("menu", "ratio_mode", "2");
  program.Preset("dyno1", "ratio", "3.05");
  program.Connect();
  program.Open("frmRampAdvanced", ShowRampAdvanced);
  program.Click("chkRateRPMRamp");
  program.EnterCell("grdRamp", 2, 0, "50");  // 1800 rpm in 5 s, then 1050 in 4.5 s
  RestartAndRamp(program);
  const auto ramps = [&program](double rate) {
    return program.Await(
        [&] {
          return program.bench.Parameter(CMD_MODE) == 2 && std::abs(program.bench.Parameter(CMD_RAMP_RATE) - rate) < 1;
        },
        15);
  };
  EXPECT_TRUE(ramps(360));
  EXPECT_TRUE(ramps(233));
  EXPECT_GT(program.bench.Now().engineRpm, 3700);
}

}  // namespace
