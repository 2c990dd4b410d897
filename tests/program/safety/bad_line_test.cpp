// A line that loses, delays and damages, and a unit that restarts.
#include "app/devices/devices.h"
#include "app/sequencer/alarms/alarms.h"
#include "tests/program/safety/safety_bench.h"

using namespace app;
using namespace shared;

namespace {

// With echoes and without.
const virtualbench::Options units[] = {{.model = DEVICE_QV6}, {.model = DEVICE_QV4, .firmware = 4}};

// Each order is given into 0.8 s of total loss and gets 0.7 s of a good line afterwards. One send
// would be gone, so the test passes only if the order is repeated until the unit has it.
TEST(BadLine, WhatMakesTheBenchSafeArrivesThoughEveryTryOfItsTimeWasLost) {
  const struct {
    const char* name;
    std::function<void()> order;
    std::function<bool(const virtualbench::VirtualBench&)> isObeyed;
  } orders[] = {
      {"Stop", [] { NextRunState(0); }, [](const auto& bench) { return bench.Parameter(CMD_THR1) == 0; }},
      {"alarm: throttle closed", [] { ExecuteAlarmAction(ALARM_THROTTLE_CLOSED, true); },
       [](const auto& bench) { return bench.Parameter(CMD_THR1) == 0; }},
      {"alarm: emergency brake", [] { ExecuteAlarmAction(ALARM_EMERGENCY_BRAKE, true); },
       [](const auto& bench) { return int(bench.Parameter(CMD_MODE)) == TM_BRAKE; }},
      {"alarm: ignition off", [] { ExecuteAlarmAction(ALARM_IGNITION_OFF, true); },
       [](const auto& bench) { return bench.Relays() == 1 << RELAY_FAN1; }},
  };
  for (const auto& unit : units) {
    SafetyBench program(unit);
    program.Connect();
    // Relays are switched on once per unit, not per order. Ignition off therefore stands last in
    // the table, and it must leave just the bit of the fan in the mask.
    for (const int relay : {RELAY_IGNITION, RELAY_FAN1}) RequestRelayState(relay, true);
    for (const auto& [name, order, isObeyed] : orders) {
      SCOPED_TRACE(testing::Message() << "model " << unit.model << ", " << name);
      program.Record();
      program.bench.driver.Pull();
      program.Pass(2);
      // An open throttle is made sure of first, or a throttle at 0 would prove nothing about the
      // order.
      ASSERT_EQ(program.bench.Parameter(CMD_THR1), 100);
      program.bench.faults = {.silent = true, .lost = 1};
      order();
      program.Pass(0.8);  // too short to be noticed
      program.bench.faults = {};
      program.Pass(0.7);
      // The link must have lasted through the gap. Otherwise the order could have come with a new
      // connection instead of by repetition.
      EXPECT_TRUE(UnitConnected);
      EXPECT_TRUE(isObeyed(program.bench));
      // Not each order ends the recording by itself, and the next turn begins with Record.
      if (IsRecording()) NextRunState(0);
      program.Pass(3);
    }
  }
}

TEST(BadLine, TheEmergencyStopIsHeardBehindDamagedFrames) {
  for (const int model : {DEVICE_QV4, DEVICE_QV6}) {
    SafetyBench program({.model = model});
    program.Connect();
    program.Record();
    for (int attempt = 0; attempt < 20; ++attempt) {
      SendUnitParameter(CMD_THR1, 100);
      // The wait grows from 0.1 s to 0.157 s over the twenty attempts, so that the damage begins
      // at another point of the stream each time.
      program.Pass(0.1 + attempt * 0.003);
      ASSERT_EQ(program.bench.Parameter(CMD_THR1), 100);
      program.bench.faults.damaged = 1;
      // Damage starts 0.02 s before the button is pressed, so damaged data is already on its way
      // when the stop has to be picked out.
      program.Pass(0.02);
      program.bench.PressEmergencyStop();
      program.Pass(0.1);
      program.bench.faults.damaged = 0;
      // There is no Pass after the damage ends, so the throttle must have closed within the 0.1 s
      // in which frames still came damaged.
      EXPECT_EQ(program.bench.Parameter(CMD_THR1), 0) << model << " " << attempt;
    }
  }
}

TEST(BadLine, TheOperatorIsWarnedWhenAnOrderThatMakesSafeIsNotConfirmed) {
  SafetyBench program;
  program.Connect();
  program.Record();
  program.Pass(1);
  program.bench.faults.lost = 1;  // the unit is still heard
  NextRunState(0);
  // The warning has its limits here: none after 1.5 s without confirmation, but one by 3 s.
  program.Pass(1.5);
  EXPECT_FALSE(WarningWindowOpen());
  program.Pass(1.5);
  ASSERT_TRUE(WarningWindowOpen());
  EXPECT_TRUE(platform::Get<frmWarning>()->lblWarning->text().contains("does not confirm"));
  // 13 s after the order the unit still has 100, as nothing reached it. Half a second of a good
  // line must then do, so the program may not have given up repeating when it warned.
  program.Pass(10);
  EXPECT_EQ(program.bench.Parameter(CMD_THR1), 100);
  program.bench.faults.lost = 0;
  program.Pass(0.5);
  EXPECT_EQ(program.bench.Parameter(CMD_THR1), 0);
}

TEST(BadLine, AfterASilenceOnlyWhatSwitchesOffIsMadeUp) {
  for (const auto& unit : units) {
    SCOPED_TRACE(unit.model);
    SafetyBench program(unit);
    // The on-time lets the fan run out during the silence, which leaves an order to switch off
    // that the unit has not heard.
    program.Preset("relays", "timer_5", "3");
    program.Connect();
    SetTestAirSpeed(60);
    RequestRelayState(RELAY_FAN1, true);
    program.Pass(1);
    ASSERT_EQ(program.bench.Relays(), 1 << RELAY_FAN1);
    program.bench.faults = {.silent = true, .lost = 1};
    program.Pass(0.6);  // the silence has not been noticed yet
    // Lift and throttle are ordered while the program still believes in the link. If they were
    // kept and delivered at the new connection, they would start something long after the operator
    // asked for it.
    SetRelay(RELAY_LIFT, 1);
    SendUnitParameter(CMD_THR1, 100);
    program.Pass(3);
    SetTestAirSpeed(0);
    program.Pass(9);
    program.bench.faults = {};
    ASSERT_TRUE(program.AwaitConnection());
    program.Pass(2);
    // The unit had the fan on and the lift off. A mask of 0 thus needs the switching off made up
    // and the switching on dropped.
    EXPECT_EQ(program.bench.Relays(), 0) << "fan by its on-time, and no lift";
    EXPECT_EQ(program.bench.Parameter(CMD_THR1), 0);
    EXPECT_EQ(program.bench.Parameter(CMD_AIR_SPEED_TEST), 0);
    // The end value alone would hide a throttle that opened for a moment after the connection, so
    // the log of commands is searched as well.
    for (const auto& command : program.bench.Log()) {
      EXPECT_FALSE(command.key == CMD_THR1 && command.value > 0) << command.time;
    }
  }
}

TEST(BadLine, ALateEchoUndoesNoNewerOrder) {
  for (const double delay : {0.02, 0.1, 0.4}) {
    SCOPED_TRACE(delay);
    SafetyBench program;
    program.Connect();
    // 184 is 8 + 16 + 32 + 128, four relays. The loop takes three of them away, and RELAY_FUNC
    // must be what is left.
    SendUnitParameter(CMD_RELAYS, 184);
    program.Pass(1);
    program.bench.faults.answersAfter = delay;
    // The orders follow each other after 0.02 s. With an answer delay of 0.4 s, the echo of the
    // first comes when all three are out, and believing it would bring back relays that were just
    // switched off.
    for (const int relay : {RELAY_FAN1, RELAY_IGNITION, RELAY_FAN2}) {
      RequestRelayState(relay, false);
      program.Pass(0.02);
    }
    program.Pass(2);
    EXPECT_EQ(program.bench.Relays(), 1 << RELAY_FUNC);
    // Unit and program are both asked, because a late echo could mislead the program while the
    // unit is right.
    EXPECT_EQ(RelayMask(), 1 << RELAY_FUNC);
  }
}

TEST(BadLine, DamagedAnswersAreNoStandstill) {
  for (const bool isEmergency : {false, true}) {
    SafetyBench program;
    program.Preset("dyno1", "ratio", QString::number(program.bench.model.Ratio(3)));
    program.Preset("sequencer", "stop_engine", "1");
    program.Connect();
    RequestRelayState(RELAY_IGNITION, true);
    Config.Brake_end_of_test = 1;
    // The brake at the end of a run and the emergency brake are both set to 5, so one expectation
    // serves both turns of the loop.
    Config.decel_brake = 5;
    SendUnitParameter(CMD_BRAKE_PANIC, 5);
    program.Record();
    program.bench.driver.Pull();
    program.Pass(10);
    if (isEmergency) ExecuteAlarmAction(ALARM_EMERGENCY_BRAKE, true);
    NextRunState(0);
    program.Pass(0.5);
    program.bench.faults.damaged = 1;
    program.Pass(3);
    program.bench.faults.damaged = 0;
    program.Pass(0.7);
    // The roller, converted to engine speed in third gear, must still turn well. Only then is it
    // wrong to act as at a standstill, and brake and ignition have to be as they were.
    ASSERT_GT(program.bench.Now().rollerRpm * program.bench.model.Ratio(3), 1500);
    EXPECT_EQ(program.bench.Parameter(CMD_MODE), double(TM_BRAKE)) << isEmergency;
    EXPECT_NEAR(program.bench.Parameter(CMD_BRAKE1), 5, 0.1);
    EXPECT_EQ(program.bench.Relays(), 1 << RELAY_IGNITION);
  }
}

TEST(BadLine, AUnitThatRestartsIsANewLink) {
  for (const int model : {DEVICE_QV3, DEVICE_QV4, DEVICE_QV6}) {
    SCOPED_TRACE(model);
    SafetyBench program({.model = model});
    program.Connect();
    const auto measure = [&program] {
      program.RecordPull(8);
      program.Pass(20);
      return Tests.Number(0, column::PeakPower);
    };
    // The first pull is the yardstick. The pull after the restart must come within 3 percent of
    // it, for example 97 to 103 for 100, which a unit left without its settings would not be sure
    // to give.
    const double power = measure();
    ASSERT_GT(power, 10);
    program.Record();
    program.Pass(1);
    program.bench.Restart();
    program.Pass(0.8);  // back before its silence would be noticed
    // The silence was too short to be noticed, so the end of the recording shows that the restart
    // itself was recognised.
    EXPECT_FALSE(IsRecording());
    ASSERT_TRUE(program.AwaitConnection());
    program.Pass(3);
    EXPECT_NEAR(measure(), power, power * 0.03);
  }
}

TEST(BadLine, AnIdentificationThatComesTwiceOrLateIsNoRestart) {
  SafetyBench program;
  int losses = 0;
  program.Connect();
  QObject owner;
  // The comparison adds 1 for a lost link and 0 for another way out.
  OnWayOut(&owner, [&losses](WayOut way) { losses += way == WayOut::LinkLost; });
  for (const double delay : {0.0, 0.3, 0.9}) {
    program.bench.faults.answersAfter = delay;
    program.Pass(2);
    for (int times = 0; times < 3; ++times) {
      TellUnit('R');
      // The two requests go out with a gap of 0, 0.1 and 0.2 s. In the first turn no wait follows,
      // so with a delay of 0.9 s its answers come in during the next one.
      program.Pass(0.1 * times);
      TellUnit('S');
      if (times == 1) TellUnit('S');
      program.Pass(times);
    }
  }
  // The last delayed answers must have arrived before the losses are counted.
  program.Pass(3);
  EXPECT_EQ(losses, 0);
}

TEST(BadLine, EditsInTheListOfTestsDoNotStarveTheUnit) {
  SafetyBench program;
  program.Connect();
  program.RecordPull(2);
  program.Pass(3);
  int losses = 0;
  QObject owner;
  OnWayOut(&owner, [&losses](WayOut way) { losses += way == WayOut::LinkLost; });
  program.Window().activateWindow();
  // Qt gives the keyboard focus only within an active window, and the edits below depend on the
  // focus moving.
  ASSERT_TRUE(program.Await([&] { return program.Window().isActiveWindow(); }, 5));
  const auto edit = [&] {
    program.Window().editor.Open(Tests.Id(0), column::Comments);
    program.Pass(0.3);
  };
  for (int cell = 0; cell < 12; ++cell) {
    edit();
    // Taking the focus away from the cell lets each turn open the editor anew.
    program.Window().setFocus();
  }
  EXPECT_EQ(losses, 0);
}

TEST(BadLine, ADamagedFrameChangesNoRawValue) {
  SafetyBench program({.consoleRelays = true});
  program.Connect();
  KeepUnitRunning = true;
  program.bench.PressRelay(RELAY_FAN1);
  program.Pass(1);
  const float cell = EngineControl->ChRaw(CH_LCELL1);
  program.bench.faults.damaged = 1;
  // Ten looks, one after each 0.02 s: a single wrong value would be gone again if only the end
  // were checked.
  for (int frame = 0; frame < 10; ++frame) {
    program.Pass(0.02);
    EXPECT_NEAR(EngineControl->ChRaw(CH_LCELL1), cell, 20) << "a load cell may just be zeroed";
    EXPECT_EQ(RelayMask(), 1 << RELAY_FAN1);
  }
}

// The emergency brake counts as taken off when the mode is another one.
TEST(BadLine, ALateFrameTakesBackNoMode) {
  // The second entry of units is the one without echoes, so no echo can tell the program that its
  // order has arrived.
  SafetyBench program(units[1]);
  program.Connect();
  KeepUnitRunning = true;
  program.Pass(1);
  program.bench.faults.answersAfter = 0.2;
  program.Pass(1);
  SendUnitParameter(CMD_MODE, TM_BRAKE);
  // Fifty steps of 0.02 s cover 1 s, five times the delay of the frames. The first look comes
  // before any time has passed, so the program must hold the new mode at once.
  for (int step = 0; step < 50; ++step) {
    ASSERT_EQ(GetUnitParameter(CMD_MODE), TM_BRAKE) << step;
    program.Pass(0.02);
  }
  EXPECT_EQ(program.bench.Parameter(CMD_MODE), TM_BRAKE);
}

}  // namespace
