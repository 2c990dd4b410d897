// What the PC makes of live values for the unit's controllers.
#include <gtest/gtest.h>

#include "engine/data/channel_series.h"
#include "engine/data/dyno_test.h"
#include "engine/engine.h"
#include "engine/link/controller_maps.h"
#include "engine/link/daq_link.h"
#include "engine/link/gear_ratio.h"
#include "engine/link/resistance_meter.h"
#include "engine/link/unit_param_store.h"
#include "platform/clock.h"
#include "shared/bench.h"
#include "shared/channel_keys.h"
#include "shared/chart_options.h"
#include "shared/config_exchange.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"
#include "tests/engine/unit_peer.h"
#include "virtualbench/bench/frames.h"

using namespace engine;
using namespace shared;

namespace {

// Lets the tests act as the unit and as the operator: Frame feeds received bytes, SendCommand and
// RecCtrl give orders and settings, and ReadCommand shows what the controllers made of them.
// RecCtrl with a value sets an item, without one it reads it. The reference needs the engine to be
// built first, so the order of the two members matters.
class ControlTest : public testing::Test {
 protected:
  ControlTest() {
    link.RecCtrl(CTRL_qvx_device, 4);
    link.RecCtrl(CTRL_vFW, 5);
  }

  // A frame on which the calculated engine speed is what the test says.
  void Frame(float calculatedRpm = 0, float rollerSpeed = 0) {
    link.Item(CTRL_calc_rpm) = calculatedRpm;
    virtualbench::RawChannels raw{};
    // The raw channel counts in halves, so 1000 travels as 2000 and anything finer than 0.5 is cut
    // off.
    raw[CH_ROLLER_M] = static_cast<uint16_t>(rollerSpeed * 2);
    for (const char byte : virtualbench::CheckedFrame({CH_ROLLER_M}, raw)) link.Receive(static_cast<uint8_t>(byte));
  }

  Engine engine;
  DaqLink& link = *engine.link;
};

TEST_F(ControlTest, MovesTheRampRateGraduallyToItsTarget) {
  link.RecCtrl(CTRL_ramp_transition_time, 2);
  link.SendCommand(CMD_RAMP_RATE, 1000);
  EXPECT_EQ(link.ReadCommand(CMD_RAMP_RATE), 0);
  link.Tick();
  EXPECT_EQ(link.ReadCommand(CMD_RAMP_RATE), 0);  // not in this mode
  link.SendCommand(CMD_MODE, 2);
  // One of the two seconds of transition has passed, hence half of 1000. After 2.1 s the target
  // must be met exactly, not just approached.
  platform::SkipAhead(1);
  link.Tick();
  EXPECT_NEAR(link.ReadCommand(CMD_RAMP_RATE), 500, 10);
  platform::SkipAhead(1.1);
  link.Tick();
  EXPECT_EQ(link.ReadCommand(CMD_RAMP_RATE), 1000);
  link.SendCommand(CMD_MODE, 0);
  EXPECT_EQ(link.ReadCommand(CMD_RAMP_RATE), 0);
}

TEST_F(ControlTest, ReachesTheRampRateHoweverOftenItIsSent) {
  link.RecCtrl(CTRL_ramp_transition_time, 0.5);
  const auto settle = [&] {
    for (int i = 0; i < 2; ++i) {
      platform::SkipAhead(1);
      link.Tick();
    }
  };
  for (const int modeBefore : {TM_INERTIAL, TM_RAMP, TM_BRAKE}) {
    link.SendCommand(CMD_MODE, float(modeBefore));
    // The second press repeats a rate that is already reached, which must neither be lost nor
    // leave the ramp stuck on its way.
    for (int press = 0; press < 2; ++press) {
      link.SendCommand(CMD_RAMP_RATE, 200);
      link.SendCommand(CMD_MODE, TM_RAMP);
      settle();
      EXPECT_EQ(link.ReadCommand(CMD_RAMP_RATE), 200) << modeBefore;
    }
  }
}

TEST_F(ControlTest, LetsTheRampRateFollowTheBrake) {
  link.RecCtrl(CTRL_ramp_brake_decay, 1);
  link.SendCommand(CMD_MODE, 2);
  link.SendCommand(CMD_RAMP_RATE, 300);
  link.Tick();
  EXPECT_LT(link.ReadCommand(CMD_RAMP_RATE), 300);  // nothing to brake: it dies away
  const float lower = link.ReadCommand(CMD_RAMP_RATE);
  link.SetKeyValue(CH_BRAKE1, 30);
  link.Tick();
  EXPECT_GT(link.ReadCommand(CMD_RAMP_RATE), lower);
  // The return to the ordered rate has to stop at 300 and not overshoot.
  for (int i = 0; i < 60; ++i) link.Tick();
  EXPECT_EQ(link.ReadCommand(CMD_RAMP_RATE), 300);
}

TEST_F(ControlTest, ChangesTheRampRateOncePerRun) {
  link.RecCtrl(CTRL_ramp_change_rpm, 4000);
  link.RecCtrl(CTRL_ramp_change_slope, -200);
  Frame();  // arms it
  link.RecCtrl(CTRL_waiting, WM_RECORD);
  Frame(3900);
  EXPECT_EQ(link.ReadCommand(CMD_RAMP_RATE), 0);
  Frame(4100);
  EXPECT_EQ(link.ReadCommand(CMD_RAMP_RATE), -200);
  // The change at 4000 rpm has been used up, so a rate ordered afterwards must survive the next
  // frame above that speed.
  link.SendCommand(CMD_RAMP_RATE, 50);
  Frame(4200);
  EXPECT_EQ(link.ReadCommand(CMD_RAMP_RATE), 50);
}

TEST_F(ControlTest, TakesTheRampRateFromAMap) {
  link.RecCtrl(CTRL_ramp_map_enabled, 1);
  const float speeds[] = {1000, 2000, 3000}, slopes[] = {100, 200, 300};
  for (int i = 0; i < 3; ++i) {
    link.Map(MAP_RAMP_RPM, i, speeds[i]);
    link.Map(MAP_RAMP_SLOPE, i, slopes[i]);
  }
  link.RecCtrl(CTRL_waiting, WM_RECORD);
  // The rate is that of the last point passed, without interpolation: 2900 still gives 200. The
  // first frame of the run changes nothing, although the point at 1000 already lies behind it, and
  // beyond the last point its rate stays.
  for (const auto& [rpm, rate] :
       {std::pair{1900.f, 0.f}, {2100.f, 200.f}, {2900.f, 200.f}, {3100.f, 300.f}, {9e4f, 300.f}}) {
    Frame(rpm);
    EXPECT_EQ(link.ReadCommand(CMD_RAMP_RATE), rate) << rpm;
  }
}

TEST_F(ControlTest, TakesTheRampRateFromTheBoostPressure) {
  link.RecCtrl(CTRL_ramp_map_enabled, 2);
  link.RecCtrl(CTRL_ramp_transition_time, 0.5);
  for (const auto& [key, unit] : {std::pair{CH_OBD_INTAKE_AIR_PRES, 100.f}, {CH_ANA1, 1.f}}) {  // kPa and bar
    link.RecCtrl(CTRL_RP_turbo_ch, float(key));
    link.RecCtrl(CTRL_waiting, WM_GREEN);
    link.SetKeyValue(key, 0.8f * unit);
    Frame();
    link.SendCommand(CMD_RAMP_RATE, 200);  // as each run begins
    link.SendCommand(CMD_MODE, TM_RAMP);
    link.RecCtrl(CTRL_waiting, WM_RECORD);
    // The pressure falls from 1.5 to 1.2 and the rate stays at 300: within a run it follows the
    // highest pressure. It must also be there after a single Tick with no time skipped, so the
    // transition time of 0.5 s does not apply to it.
    for (const auto& [pressure, rate] : {std::pair{0.8f, 100.f}, {1.5f, 300.f}, {1.2f, 300.f}, {2.5f, 500.f}}) {
      link.SetKeyValue(key, pressure * unit);
      Frame();
      link.Tick();
      EXPECT_EQ(link.ReadCommand(CMD_RAMP_RATE), rate) << pressure;
    }
  }
}

TEST(ControllerMaps, InterpolateUpToTheLastPointInUse) {
  ControllerMaps maps;
  maps.Set(MAP_BRK_RPM, 0, 1000);
  maps.Set(MAP_BRK_RPM, 1, 2000);
  maps.Set(MAP_BRK_VAL, 0, 10);
  maps.Set(MAP_BRK_VAL, 1, 30);
  const auto value = [&](float rpm) { return maps.Lookup(MAP_BRK_RPM, MAP_BRK_VAL, rpm); };
  // Outside the points in use the nearest value holds; in between, 1500 lies halfway from 10 to 30
  // and gives 20. Unset points must not pull the end of the curve down.
  EXPECT_FLOAT_EQ(value(500), 10);
  EXPECT_FLOAT_EQ(value(1500), 20);
  EXPECT_FLOAT_EQ(value(2500), 30);
  for (int i = 0; i < 20; ++i) {
    maps.Set(MAP_BRK_RPM, i, static_cast<float>(1000 * (i + 1)));
    maps.Set(MAP_BRK_VAL, i, static_cast<float>(i));
  }
  EXPECT_FLOAT_EQ(value(90000), 19);  // all points in use
  // With all 20 points set there is no unused one to mark the end. 19500 lies between 18 at 19000
  // and 19 at 20000.
  EXPECT_FLOAT_EQ(value(19500), 18.5f);
  // A point never set, an index past the end and a map that does not exist all answer -1.
  EXPECT_EQ(maps.Get(MAP_PID_SP, 0), -1);
  EXPECT_EQ(maps.Get(MAP_BRK_RPM, 20), -1);
  EXPECT_EQ(maps.Get(13, 0), -1);
}

TEST_F(ControlTest, SteersBrakeAndGainByMap) {
  link.Map(MAP_BRK_RPM, 0, 1000);
  link.Map(MAP_BRK_VAL, 0, 80);
  // The base scales the map: 50 % of 80 is 40, which goes to both brakes and is shown as a live
  // value. Until the map is enabled, nothing is sent.
  link.RecCtrl(CTRL_base_Brk, 50);
  link.SampleStep(TM_BRAKE, 1000, 0, 0);
  EXPECT_EQ(link.ReadCommand(CMD_BRAKE1), 0);
  link.RecCtrl(CTRL_enable_brake_map, 1);
  link.SampleStep(TM_BRAKE, 1000, 0, 0);
  EXPECT_FLOAT_EQ(link.ReadCommand(CMD_BRAKE1), 40);
  EXPECT_FLOAT_EQ(link.ReadCommand(CMD_BRAKE2), 40);
  EXPECT_FLOAT_EQ(link.LiveValue(CH_BRAKE1), 40);

  link.RecCtrl(CTRL_enable_brake_map, 0);
  link.RecCtrl(CTRL_enable_brake_time, 1);
  link.Map(MAP_BRK_TIME, 1, 10);
  link.Map(MAP_BRK_TVAL, 1, 100);
  link.SampleStep(TM_BRAKE, 1000, 0, 350);  // 5 s after the lead time
  EXPECT_FLOAT_EQ(link.ReadCommand(CMD_BRAKE1), 50);

  link.RecCtrl(CTRL_CELL_FF_ENABLE, 1);
  link.SetKeyValue(CH_LCELL1, 2000);
  link.SampleStep(TM_STEADY, 1000, 0, 0);
  EXPECT_FLOAT_EQ(link.ReadCommand(CMD_KP), 4);
  EXPECT_FLOAT_EQ(link.LiveValue(CH_KP_FB), 4);

  engine.Live().header.rollers_array = 0x10101;  // the rear rollers
  // Only the cells of the rollers in use may count. The 3000 on CH_LCELL1 is more than the 2000
  // before, and yet the gain falls from 4 to 3.5.
  for (const auto& [cell, torque] : {std::pair(CH_LCELL1, 3000), {CH_LCELL2, 1200}, {CH_LCELL4, 300}}) {
    engine.Live().ChannelOf(cell)->available = 1;
    link.SetKeyValue(cell, float(torque));
  }
  link.SampleStep(TM_STEADY, 1000, 0, 0);
  EXPECT_FLOAT_EQ(link.ReadCommand(CMD_KP), 3.5f);
}

TEST_F(ControlTest, LeavesTheBrakeToWhoeverHasOrderedOneUntilTheNextRun) {
  link.Map(MAP_BRK_RPM, 0, 1000);
  link.Map(MAP_BRK_VAL, 0, 40);
  link.RecCtrl(CTRL_enable_brake_map, 1);
  // Sets the state of the run and takes one sample, the moment at which the map may write the
  // brake.
  const auto brakeAfter = [&](int state) {
    link.RecCtrl(CTRL_waiting, float(state));
    link.SampleStep(TM_BRAKE, 1000, 0, 0);
    return link.ReadCommand(CMD_BRAKE1);
  };
  EXPECT_EQ(brakeAfter(WM_IDLE), 40);
  for (const int key : {CMD_BRAKE1, CMD_BRAKE4}) {
    for (const float percent : {100.f, 40.f, 0.f}) {
      SCOPED_TRACE(testing::Message() << key << ' ' << percent);
      link.SendCommand(int16_t(key), percent);
      // Read back instead of assumed, because an order to CMD_BRAKE4 also stops the map but need
      // not change the first brake.
      const float ordered = link.ReadCommand(CMD_BRAKE1);
      // Moving the map to 30 tells the two sources apart even when the order equals the map's 40.
      // In idle the order holds; from WM_GREEN on the map has the brake again and keeps it when
      // idle returns.
      link.Map(MAP_BRK_VAL, 0, 30);
      EXPECT_EQ(brakeAfter(WM_IDLE), ordered);
      EXPECT_EQ(brakeAfter(WM_GREEN), 30);
      EXPECT_EQ(brakeAfter(WM_RECORD), 30);
      link.Map(MAP_BRK_VAL, 0, 40);
      EXPECT_EQ(brakeAfter(WM_IDLE), 40);
    }
  }
}

// 1000 N on 1000 kg without any resistance: 1 m/s² of road speed.
TEST_F(ControlTest, AcceleratesTheTargetSpeedLikeAVehicleOnTheRoad) {
  // In millimetres this makes a circumference of 1 m, so 60 rpm are 1 m/s. The torque below is
  // 1000 N times the radius of 0.159155 m. The 50 samples are one second, in which 1 m/s² raises
  // the target from 600 to 660.
  engine.Live().header.diameter[0] = 318.31f;
  for (const int item : {CTRL_road_A, CTRL_road_B, CTRL_road_C}) link.RecCtrl(item, 0);
  link.SampleStep(TM_ROAD_SIMUL, 600, 0, 0);
  link.SendCommand(CMD_MODE, 3);
  link.SetKeyValue(CH_BRAKE1, 10);
  for (int i = 0; i < 50; ++i) link.SampleStep(TM_ROAD_SIMUL, 600, 1000 * 0.159155f, 0);
  EXPECT_NEAR(link.ReadCommand(CMD_PID_TARGET), 660, 0.1);
  // The limit is below the 60 rpm/s that the force would give, so another second adds only 20.
  link.RecCtrl(CTRL_road_max_accel, 20);  // rpm/s of the rollers
  for (int i = 0; i < 50; ++i) link.SampleStep(TM_ROAD_SIMUL, 600, 1000 * 0.159155f, 0);
  EXPECT_NEAR(link.ReadCommand(CMD_PID_TARGET), 680, 0.1);
  // The driver has braked: the road begins again at the speed that is left.
  link.SetKeyValue(CH_BRAKE1, 0);
  for (int i = 0; i < 50; ++i) link.SampleStep(TM_ROAD_SIMUL, 300, -100, 0);
  EXPECT_NEAR(link.ReadCommand(CMD_PID_TARGET), 300, 5);
  // Without a diameter there is no radius to divide by; the target must still be a finite number.
  engine.Live().header.diameter[0] = 0;
  link.SampleStep(TM_ROAD_SIMUL, 600, 100, 0);
  EXPECT_TRUE(std::isfinite(link.ReadCommand(CMD_PID_TARGET)));
}

TEST_F(ControlTest, EstimatesTheGearRatioWhileTheVehicleAccelerates) {
  // Five of seven readings are within 2 %, the others are a dropout and a doubled pulse. A plain
  // average would be drawn off by them, so they have to be left out. The 42 frames of a drive are
  // six full rounds of this list.
  constexpr float readings[] = {1, 1.02f, 0, 0.98f, 1.01f, 2, 0.99f};  // of the clamp, as parts of the engine speed
  float speed = 500;
  const auto drive = [&](float ratio, float gain) {
    for (int i = 0; i < 42; ++i) {
      speed += gain;
      link.SetKeyValue(CH_ENGINE, speed * ratio * readings[i % 7]);
      platform::SkipAhead(0.02);
      Frame(0, speed);
    }
    return link.RecCtrl(CTRL_get_calc_ratio);
  };
  EXPECT_NEAR(drive(4, 20), 4, 0.05);
  EXPECT_EQ(link.RecCtrl(CTRL_RatioChanged), 1);
  EXPECT_NEAR(drive(4.4F, -0.5F), 4, 0.05) << "the clutch is open";
  // With the brake on, a steady speed is enough for a new ratio, as the 3 shows. The 6 comes under
  // the same conditions and is still refused.
  link.SetKeyValue(CH_BRAKE1, 10);
  EXPECT_NEAR(drive(6, 0), 4, 0.05) << "it slips";
  EXPECT_NEAR(drive(3, 0), 3, 0.05);
}

TEST_F(ControlTest, TakesNoSlippingClutchForAGear) {
  link.SetKeyValue(CH_ENGINE, 1600);
  // The engine stays at 1600 while the rollers climb from 8 to 480, so the quotient slides from
  // 200 down to 3.3 without ever resting on a gear.
  for (int i = 1; i <= 60; ++i) {
    platform::SkipAhead(0.02);
    Frame(0, static_cast<float>(i) * 8);
  }
  EXPECT_EQ(link.RecCtrl(CTRL_get_calc_ratio), 0);
}

// The samples of a test begin while the vehicle is getting faster.
TEST(GearReader, KnowsBetweenWhatALateEngineSpeedLeavesTheRatio) {
  const auto read = [](double late, Delay delay, double gain = 230, double seconds = 4) {
    GearReader gears;
    const auto roller = [gain](double time) { return static_cast<float>(600 + gain * time); };
    // The engine speed is three times what the rollers did some time ago, so the quotient is too
    // low while they gain speed: 0.5 s late at the start, it is 3 * 485 / 600 = 2.4 instead of 3.
    for (double time = 0; time < seconds; time += 0.02) gears.Add(time, roller(time - late) * 3, roller(time), delay);
    return gears.Before(gears.Size());
  };
  for (const float late : {0.f, 0.3f, 0.5f}) {
    SCOPED_TRACE(late);
    const GearReading gear = read(late, delayOfDiagnostics);
    EXPECT_TRUE(gear.IsDriven());
    // The argument is a ratio known from before. One that lies within the possible range is
    // returned as it is, so 3 gives exactly 3; 0 and 9 lie outside and only come near it. When the
    // delay is known exactly, the ratio is too.
    EXPECT_NEAR(gear.Ratio(0), 3, 0.3);
    EXPECT_NEAR(gear.Ratio(9), 3, 0.5);
    EXPECT_FLOAT_EQ(gear.Ratio(3), 3) << "was known";
    EXPECT_NEAR(read(late, {late, late}).Ratio(0), 3, 0.001);
    EXPECT_FALSE(read(late, delayOfDiagnostics, 2000, 1.5).IsGear()) << "so quick that it may be another one";
  }
}

TEST(RatioAverager, AveragesTheLastValues) {
  RatioAverager averager;
  averager.weight = 0;
  averager.Window(20);
  // The result is -1 until enough values are in, and 20 updates are not yet enough. With the next
  // one the 2.5 of this first call no longer counts, or the average would be below 50.
  EXPECT_EQ(averager.Update(5, 2), -1);
  for (int i = 0; i < 19; ++i) averager.Update(100, 2);
  EXPECT_FALSE(averager.IsValid());
  EXPECT_FLOAT_EQ(averager.Update(100, 2), 50);
  EXPECT_TRUE(averager.IsValid());
  for (int i = 0; i < 20; ++i) averager.Update(40, 2);
  EXPECT_FLOAT_EQ(averager.Update(40, 2), 20);
}

TEST_F(ControlTest, EndsTheHomingOfTheStepper) {
  link.RecCtrl(CTRL_STP_homing_type, HT_SWITCH);
  // The item is order and state in one: 1 asks for homing, 2 follows once the switch signals on
  // CH_ANA3, and 0 means done after the signal has gone.
  link.RecCtrl(CTRL_STP_do_homing, 1);
  link.SetKeyValue(CH_ANA3, 5);
  Frame();
  EXPECT_EQ(link.RecCtrl(CTRL_STP_do_homing), 2);
  link.SetKeyValue(CH_ANA3, 0);
  Frame();
  Frame();
  EXPECT_EQ(link.RecCtrl(CTRL_STP_do_homing), 0);
}

TEST_F(ControlTest, ForwardsAThrottleBox) {
  ValueSlot throttle, speed, brake;
  // The link gets the address of a slot, so later Store calls reach it at the next Tick. A speed
  // alone is not forwarded; the throttle must be connected too.
  link.SetSlot(CH_HID_RPM, &speed);
  speed.Store(3000);
  link.Tick();
  EXPECT_EQ(link.ReadCommand(CMD_PID_TARGET), 0);  // the pedal is missing
  link.SetSlot(CH_HID_THR, &throttle);
  link.SetSlot(CH_HID_BRAKE, &brake);
  throttle.Store(25);
  link.Tick();
  EXPECT_EQ(link.ReadCommand(CMD_MODE), 1);
  EXPECT_EQ(link.ReadCommand(CMD_THR1), 25);
  EXPECT_EQ(link.ReadCommand(CMD_PID_TARGET), 3000);
  // Pressing the brake changes the mode from 1 to 4. CMD_BRAKE4 stays at 0 until the drive mode is
  // set to all-wheel drive.
  brake.Store(40);
  link.Tick();
  EXPECT_EQ(link.ReadCommand(CMD_MODE), 4);
  EXPECT_EQ(link.ReadCommand(CMD_BRAKE2), 40);
  EXPECT_EQ(link.ReadCommand(CMD_BRAKE4), 0);
  engine.parameters->SetConfig(CFG_CURR_VALUE, CMD_DRIVE_MODE, WD_HUB4_AWD);
  link.Tick();
  EXPECT_EQ(link.ReadCommand(CMD_BRAKE4), 40);
}

TEST_F(ControlTest, SendsAFormulaToTheFan) {
  // C30 is the roller speed here, 1000 / 20 = 50. Handing over the same formula again each time
  // must not disturb the output, from the first round on.
  for (int i = 0; i < 60; ++i) {
    Frame(0, 1000);
    link.FormulaOutput("C30 / 20");
    link.Tick();
    ASSERT_FLOAT_EQ(link.ReadCommand(CMD_AIR_SPEED_TEST), 50) << i;
  }
  link.FormulaOutput("");
  link.SendCommand(CMD_AIR_SPEED_TEST, 0);
  link.Tick();
  EXPECT_EQ(link.ReadCommand(CMD_AIR_SPEED_TEST), 0);
}

}  // namespace
