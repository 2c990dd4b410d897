/*
 * Checks how the chosen units reach the engine: a test changes fields of Bench, calls ApplyUnits
 * or ApplyUnitScaleFactors, and reads the scale, offset and unit text back from the engine's
 * channels. Further tests cover speeds, pick-ups, colours, axis values and inertia, which depend
 * on the same engine and Bench. Both are reached through globals that the fixture sets anew for
 * each test.
 */
#include "app/services/vehicle/units.h"

#include <gtest/gtest.h>

#include "app/services/program.h"
#include "app/services/text/channel_texts.h"
#include "app/services/text/language.h"
#include "app/services/vehicle/vehicles.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"
#include "shared/chart_options.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

using namespace app;
using namespace shared;

namespace {

// Each test gets its own engine and tab bar, and the globals point at them, so SetUp must run
// before any function under test. Bench is cleared to undo what an earlier test changed, including
// its callbacks. The roller of 500 mm and the numbered texts are the base of the values expected
// below.
struct UnitsTest : testing::Test {
  engine::QVView41 chart;
  QTabBar optX;

  void SetUp() override {
    EngineControl = &chart;
    MainWindow.optX = &optX;
    for (const char* tab : {"T", "Speed", "RPM"}) optX.addTab(tab);
    Bench = {};
    Bench.RollerDiameter[0] = 500;
    const std::pair<int, const char*> texts[] = {{7, "Kmh"}, {17, "vs"},      {49, "RPM"},
                                                 {50, "KW"}, {151, "Roller"}, {168, "HP"}};
    for (const auto& [entry, text] : texts) LangText(entry, text);
    chart.RecCtrl(CTRL_vehicle, 1);
  }

  // Reads what the engine holds now, so the units have to be applied first.
  float Scale(int key) const { return chart.GchKey(key, ch_graph_scale).toFloat(); }
  QString Unit(int key) const { return chart.GchKey(key, ch_unit).toString(); }
};

TEST_F(UnitsTest, TheEngineShowsItsChannelsInTheChosenUnits) {
  Bench.unit_hp = 2;
  Bench.unit_tq = 1;
  Bench.GearRatio = 4;
  Bench.unit_temp = Bench.unit_pressure = 1;
  ApplyUnits();
  // Power is held in watts and 736 W make one PS. A scale is the factor from the engine's value to
  // the shown one.
  for (const int key : {CH_POWER, CH_ENGINE_HP, CH_LOSSES_HP, CH_CALC_HP1, CH_CALC_HP4})
    EXPECT_FLOAT_EQ(Scale(key), 1 / 736.f);
  // Torque is divided by the gear ratio as well as by the unit's factor: 1 / (1.3545715 * 4) is
  // about 0.1846.
  for (const int key : {CH_TORQUE, CH_CALC_TQ1, CH_CALC_TQ4}) EXPECT_FLOAT_EQ(Scale(key), 1 / (1.3545715f * 4));
  EXPECT_EQ(MeasurementUnits.PowerUnitText, "PS");
  EXPECT_EQ(MeasurementUnits.TorqueUnitText, "FT*LB");
  // Scale and offset together turn Celsius into Fahrenheit: 100 * 1.8 + 32 = 212.
  for (const int key : {CH_TERMO1, CH_WS_TEMP, CH_OBD_ENGINE_TEMP}) {
    EXPECT_FLOAT_EQ(Scale(key), 1.8f);
    EXPECT_EQ(chart.GchKey(key, ch_graph_offset).toFloat(), 32);
    EXPECT_EQ(Unit(key), QStringLiteral("ºF"));
  }
  EXPECT_FLOAT_EQ(Scale(CH_WS_PRESS), float(1 / 33.8638));
  EXPECT_EQ(Unit(CH_WS_PRESS), "inHg");

  // The correction factor of the test multiplies the power scale, but only once the factors are
  // applied again.
  chart.Test(TEST_GRD, TD_WSCorrFactor, 1.1f);
  ApplyUnitScaleFactors();
  EXPECT_FLOAT_EQ(Scale(CH_POWER), 1.1f / 736);
}

// Each row starts with the opposite unit setting, gives the channel the text and scale that the
// source has under it, and then switches. The "ºC" row thus begins with scale 1 and must end with
// 1.8, not 1.8 * 1.8. A source that measures Fahrenheit is shown as "F" without the sign and keeps
// scale 1 under both settings, which sets it apart from "ºF", the converted Celsius. Other units
// are left alone.
TEST_F(UnitsTest, ATemperatureOfASourceIsConvertedOnce) {
  const struct {
    const char* measured;
    bool isFahrenheit;
    float scale;
    const char* shown;
  } rows[] = {{"ºC", true, 1.8f, "ºF"}, {"C", true, 1.8f, "ºF"}, {"C", false, 1, "ºC"},
              {"ºF", true, 1, "F"},     {"F", false, 1, "F"},    {"%", true, 1, "%"}};
  for (const auto& row : rows) {
    SCOPED_TRACE(row.measured);
    Bench.unit_temp = !row.isFahrenheit;
    ApplyUnits();
    const ShownUnit before = UnitOfSource(CH_OBD_ENGINE_TEMP, row.measured);
    chart.GchKey(CH_OBD_ENGINE_TEMP, ch_unit, before.text);
    chart.GchKey(CH_OBD_ENGINE_TEMP, ch_graph_scale, before.scale);
    Bench.unit_temp = row.isFahrenheit;
    ApplyUnits();  // while the source is live
    EXPECT_FLOAT_EQ(Scale(CH_OBD_ENGINE_TEMP), row.scale);
    EXPECT_EQ(Unit(CH_OBD_ENGINE_TEMP), row.shown);
    EXPECT_EQ(UnitOfSource(CH_OBD_ENGINE_TEMP, row.measured).text, row.shown);
  }
}

TEST_F(UnitsTest, RatiosAndDiametersThatCanNotBeAreMended) {
  // The ratio is a divisor of the torque scale, so it is raised to a lower limit and the mended
  // value is written back to Bench.
  Bench.GearRatio = 0.01f;
  ApplyUnitScaleFactors();
  EXPECT_EQ(Bench.GearRatio, 0.05f);
  EXPECT_EQ(Scale(CH_TORQUE), 1 / MeasurementUnits.torqueFactor);

  Bench.RollerDiameter[0] = 0;
  // Wheel force is torque divided by the roller's radius, so a diameter of 0 can not be used; it
  // becomes 1.
  chart.RecCtrl(CTRL_aux_torque_mode, AT_WHEEL_FORCE);
  ApplyUnits();
  EXPECT_EQ(Bench.RollerDiameter[0], 1);
}

TEST_F(UnitsTest, AuxiliaryTorqueHasTheScaleThatStoredTestsUse) {
  // The roller of 500 mm has a radius of 0.25 m, so 1 N*m makes 4 N at the wheel, which is then
  // divided by 4.44528 for LB or 9.8 for Kg. The gear ratio of 2 counts in the uncorrected mode
  // alone: 1 / 2 = 0.5.
  const std::tuple<int, int, float, const char*> cases[] = {{AT_ROLLER, 0, 1, "N*m"},
                                                            {AT_ROLLER, 1, 1 / 1.3545715f, "FT*LB"},
                                                            {AT_WHEEL_FORCE, 0, 4, "N"},
                                                            {AT_WHEEL_FORCE, 1, 4 / 4.44528f, "LB"},
                                                            {AT_WHEEL_FORCE, 2, 4 / 9.8f, "Kg"},
                                                            {AT_UNCORRECTED, 0, 0.5f, "N*m"}};
  Bench.GearRatio = 2;
  for (const auto& [mode, torque, scale, unit] : cases) {
    chart.RecCtrl(CTRL_aux_torque_mode, float(mode));
    Bench.unit_tq = torque;
    ApplyUnits();
    EXPECT_FLOAT_EQ(Scale(CH_AUX_TQ), scale) << mode << ' ' << torque;
    EXPECT_EQ(Unit(CH_AUX_TQ), unit);
  }
}

TEST_F(UnitsTest, AxesAreNamedAfterTheSpeedUnit) {
  optX.setCurrentIndex(1);
  ApplyUnits();
  EXPECT_EQ(chart.Xname(), "Kmh");
  EXPECT_EQ(optX.tabText(1), "vs Kmh");
  // The argument is the diameter in mm: one turn a minute moves 3.14159 m, and 3.14159 * 60 / 1000
  // = 0.188496 km/h.
  EXPECT_NEAR(RollerSpeedFactor(1000), 0.188496, 1e-6);

  Bench.unit_speed = 1;
  ApplyUnits();
  EXPECT_EQ(chart.Xname(), "MPH");
  EXPECT_NEAR(RollerSpeedFactor(1000), 0.188496 / 1.609, 1e-6);
  // KmhPerRollerRpm stays in km/h whatever unit is chosen, unlike RollerSpeedFactor.
  EXPECT_NEAR(KmhPerRollerRpm(1000), 0.188496, 1e-6);

  // Without a vehicle there is no road speed: the axis shows RPM, the tab names the roller and the
  // factor is 1.
  chart.RecCtrl(CTRL_vehicle, 0);
  ApplyUnits();
  EXPECT_EQ(chart.Xname(), "RPM");
  EXPECT_EQ(optX.tabText(1), "vs Roller");
  EXPECT_EQ(VehicleSpeedFactor(1000), 1);
  optX.setCurrentIndex(0);
  ApplyUnits();
  EXPECT_EQ(chart.Xname(), "T  ");
}

TEST_F(UnitsTest, SpeedOfTheVehicle) {
  // At 1000 rpm the 500 mm roller runs at 94.25 km/h, and the ratio of 2 halves that to 47.12,
  // given as 47. A ratio as small as 0.04 is not used as a divisor, so the speed stays at 94.
  EXPECT_EQ(SpeedFromRpm(1000, 2), 47);
  EXPECT_EQ(SpeedFromRpm(1000, 0.04f), 94);
}

TEST_F(UnitsTest, PickUpsFollowTheUnit) {
  // Values that can not be used are replaced: a clock of 0 by 921600, no teeth by 1 and the
  // prescaler 99 by 16.
  UnitClockFrequency = 0;
  Bench.Prescaler = 99;
  ApplyUnits();
  EXPECT_EQ(UnitClockFrequency, 921600);
  EXPECT_EQ(Bench.RollerTeeth[0], 1);
  EXPECT_EQ(Bench.Prescaler, 16);

  chart.RecCtrl(CTRL_has_commands, 1);
  if (chart.RecCtrl(CTRL_has_commands) == 0) GTEST_SKIP() << "the engine knows it from the unit's model";
  // The unit reports 300 teeth, which is cut to 255. The prescaler then follows from the teeth,
  // and with 50 or more the callback gives 4.
  Bench.GetUnitParameter = [](int key) { return key == CMD_TEETH ? 300.f : 0.f; };
  Bench.EffectivePrescaler = [](int32_t teeth) { return int16_t(teeth >= 50 ? 4 : 1); };
  ApplyUnits();
  EXPECT_EQ(Bench.RollerTeeth[0], 255);
  EXPECT_EQ(Bench.Prescaler, 4);
}

TEST_F(UnitsTest, ChannelsByNameAndColour) {
  chart.GchKey(CH_POWER, ch_name, "Power");
  chart.GchKey(CH_POWER, ch_unit, "HP");
  EXPECT_EQ(ChannelLabelText(0, CH_POWER), "Power\r(HP)");
  EXPECT_EQ(ChannelLabelText(0, 9999), "");

  chart.GroupChannelColors(0);
  chart.GchKey(CH_POWER, ch_color, 0x0000FF);
  EXPECT_EQ(ChannelColour(0, CH_POWER), 0x0000FFu);
  chart.GchKey(CH_POWER, ch_color, 0);
  // Black is returned as 1, because 0 is the answer for a channel that does not exist.
  EXPECT_EQ(ChannelColour(0, CH_POWER), 1u);
  EXPECT_EQ(ChannelColourByIndex(0, 9999), 0u);
  chart.GroupChannelColors(GC_GROUP_BY_TEST);
  // When colours are grouped by test, the channel's own colour no longer counts; test 1 takes the
  // one set here.
  chart.Constant(-2, 0x00FF00);
  EXPECT_EQ(ChannelColour(1, CH_POWER), 0x00FF00u);
}

TEST_F(UnitsTest, TheXAxisAtASampleOfATest) {
  chart.AddTest(200);
  const int channel = chart.AddCh(0, CH_ROLLER_M, 0);
  ASSERT_GE(channel, 0);
  chart.DataMatrix(0, 100, channel, 1234);
  chart.Xratio(0, 0.1f);
  chart.Info(0, channel, ch_decs, 0);
  chart.Mode(GM_MODE_TIME);
  // The time comes from the sample's position alone. The other two modes read the channel: 1234 *
  // 0.1 = 123.4 as speed, and 123 without the fraction as RPM.
  EXPECT_EQ(XAxisValueAt(0, 100), 2);
  chart.Mode(GM_MODE_SPEED);
  EXPECT_FLOAT_EQ(XAxisValueAt(0, 100), 123.4f);
  chart.Mode(GM_MODE_RPM);
  EXPECT_EQ(XAxisValueAt(0, 100), 123);
}

TEST_F(UnitsTest, TheInertiaOfATest) {
  // The third argument decides whether the 1 is added to 4.5. The engine's 0.25 is not part of
  // either sum; it is stored in the test together with its flag.
  EXPECT_EQ(ComputeTestInertia(-1, 4.5f, false, 1, true, 0.25f), 4.5f);
  EXPECT_EQ(ComputeTestInertia(-1, 4.5f, true, 1, true, 0.25f), 5.5f);
  EXPECT_EQ(chart.Test(-1, TD_Enable_EngInertia).toInt(), 1);
  EXPECT_EQ(chart.Test(-1, TD_EngineInertia).toFloat(), 0.25f);
}

TEST(FilterReport, TellsTimeAndFrequency) {
  // Strength 0 has no figures to tell, so it gives a fixed text.
  EXPECT_EQ(FilterReportText(0), "N/A");
  EXPECT_EQ(FilterReportText(4), "Min Test Time: 1.59 sec (99%) \r\nCut Freq: 3.14 Hz");
}

}  // namespace
