// Whatever makes the bench safe arrives, acts once and ends, though the line loses commands.
#include "app/devices/devices.h"
#include "app/sequencer/alarms/alarms.h"
#include "app/sequencer/alarms/emergency_stop.h"
#include "tests/program/safety/safety_bench.h"

using namespace app;
using namespace shared;

namespace {

// The alarm hangs on a number at the PC, so a test can set it off while no command reaches the
// unit. Arm fills slot 0, RaiseAlarm and EndAlarm move the value across the limit, and the timer
// delivers it.
struct OrderBench : SafetyBench {
  explicit OrderBench(const virtualbench::Options& options) : SafetyBench(options) {
    // Presets are set before Connect, because Connect starts the program.
    Preset("dyno1", "ratio", QString::number(bench.model.Ratio(3)));
    Preset("menu", "ratio_mode", "2");
    Connect();
    KeepUnitRunning = true;
    // The 60 percent that Brakes(60) looks for in the emergency brake tests.
    SendUnitParameter(CMD_BRAKE_PANIC, 60);
    sensor.start();
  }
  // An instrument at the PC: its value needs no command.
  void Arm(int action) {
    // The limit is 70, so the resting value of 10 leaves the alarm off and 90 sets it off. The
    // channel is written in hexadecimal, the action in decimal.
    const QString text = QString("%1,Oil,0,0,0,Higher,70,%2,,0,").arg(QString::number(CH_OBD_LAST, 16)).arg(action);
    // The whole slot is replaced, so the state of an earlier alarm goes with it. The text has to
    // be one that ReadAlarmRecord can parse, since its result is dereferenced at once.
    Alarms.slot[0] = {.text = text, .isFree = false, .record = *ReadAlarmRecord(text)};
    Alarms.alarm_enabled = 1;
  }
  // Waits for the alarm, so what follows in a test begins with it on. A failed assertion leaves
  // just this helper, and the test goes on.
  void RaiseAlarm() {
    value = 90;
    ASSERT_TRUE(Await([] { return Alarms.slot[0].state.alarmOn; }, 2));
  }
  void EndAlarm() {
    value = 10;
    ASSERT_TRUE(Await([] { return !Alarms.slot[0].state.alarmOn; }, 2));
  }
  // His foot is down, and the brake holds him.
  void HoldDriver() {
    // So long that the driver does not let go by himself; the tests end it with Stop.
    bench.driver.Drive({{.seconds = 1e9, .throttle = 1, .gear = 3}});
    // Target before mode: the brake then has its 3000 rpm when it starts to hold.
    SendByHand(CMD_PID_TARGET, 3000);
    SendByHand(CMD_MODE, TM_STEADY);
    ASSERT_TRUE(Await([&] { return bench.Now().engineRpm > 2950; }, 40));
    // Time to settle near 3000, since the tests take more than 3300 as running away.
    Pass(3);
  }
  bool IsOn(int relay) const { return bench.Relays() >> relay & 1; }
  int Mode() const { return int(bench.Parameter(CMD_MODE)); }
  bool Brakes(double percent) const {
    return Mode() == TM_BRAKE && std::abs(bench.Parameter(CMD_BRAKE1) - percent) < 1;
  }

  // Declared before the timer that reads it, so it is there first and outlives the timer.
  float value = 10;
  platform::Timer sensor{50, [this] {
                           if (EngineControl) EngineControl->ChValue(CH_OBD_LAST, value);
                         }};
};

// The order matters: the emergency brake test with the dead link takes the first two entries,
// which have no relays at the console.
const virtualbench::Options unitsOfTable[] = {{.model = DEVICE_QV6},
                                              {.model = DEVICE_QV4, .firmware = 4},
                                              {.model = DEVICE_QV6, .consoleRelays = true},
                                              {.model = DEVICE_QV4, .firmware = 4, .consoleRelays = true}};
constexpr double losses[] = {0.1, 0.25, 0.8, 2.5, 6};

// Four units with five losses give 20 checks but four programs: the losses of one unit share a
// program, so a check has to leave the bench as the next one needs it.
void ForEachLine(const std::function<void(OrderBench&, double)>& check) {
  for (const auto& unit : unitsOfTable) {
    OrderBench program(unit);
    for (const double loss : losses) {
      SCOPED_TRACE(testing::Message() << "model " << unit.model << (unit.consoleRelays ? ", relays of the console" : "")
                                      << ", " << loss << " s lost");
      check(program, loss);
    }
  }
}

// The order is given while commands are lost, and the loss goes on for the given time after it.
// The last second is all that the order then has to arrive.
void Lose(OrderBench& program, double seconds, const std::function<void()>& order) {
  program.bench.faults.lost = 1;
  order();
  program.Pass(seconds);
  program.bench.faults.lost = 0;
  program.Pass(1);
}

TEST(LostOrders, TheThrottleCloses) {
  ForEachLine([](OrderBench& program, double loss) {
    program.Arm(ALARM_THROTTLE_CLOSED);
    SendUnitParameter(CMD_THR1, 20);
    program.Pass(0.5);
    ASSERT_NEAR(program.bench.Parameter(CMD_THR1), 20, 1);
    Lose(program, loss, [&] { program.RaiseAlarm(); });
    EXPECT_EQ(program.bench.Parameter(CMD_THR1), 0);
    // The alarm is still on here. If it acted again, or its order were still repeated, the 20
    // would be back at 0 when the last line looks.
    SendUnitParameter(CMD_THR1, 20);  // by hand
    program.EndAlarm();
    program.Pass(2);
    EXPECT_NEAR(program.bench.Parameter(CMD_THR1), 20, 1);
  });
}

TEST(LostOrders, RelaysSwitchOffOnce) {
  for (const int action : {ALARM_IGNITION_OFF, ALARM_ALL_RELAYS_OFF}) {
    ForEachLine([action](OrderBench& program, double loss) {
      program.Arm(action);
      for (const int relay : {RELAY_IGNITION, RELAY_FUNC}) RequestRelayState(relay, true);
      SetRelay(RELAY_START, 1, true);
      program.Pass(0.6);
      ASSERT_EQ(program.bench.Relays(), 1 << RELAY_IGNITION | 1 << RELAY_FUNC | 1 << RELAY_START);
      Lose(program, loss, [&] { program.RaiseAlarm(); });
      // The ignition's alarm takes RELAY_START with it and leaves RELAY_FUNC on.
      EXPECT_EQ(program.bench.Relays(), action == ALARM_IGNITION_OFF ? 1 << RELAY_FUNC : 0);
      // Switched on again during the alarm, at the console where the relays are the console's. An
      // order still being repeated would switch it off during the waits below.
      ConsoleRelayMode > 0 ? program.bench.PressRelay(RELAY_IGNITION) : RequestRelayState(RELAY_IGNITION, true);
      program.Pass(1.5);
      program.EndAlarm();
      program.Pass(1.5);
      EXPECT_TRUE(program.IsOn(RELAY_IGNITION)) << "the engine may run again";
      SwitchAllRelaysOff();
      program.Pass(1);
    });
  }
}

TEST(LostOrders, TheIgnitionGoesOffWhenTheLinkIsBackThatDiedWithIt) {
  for (const auto& unit : unitsOfTable) {
    OrderBench program(unit);
    program.Arm(ALARM_IGNITION_OFF);
    for (const double loss : {0.8, 2.5, 6.0}) {
      SCOPED_TRACE(testing::Message() << "model " << unit.model << ' ' << unit.consoleRelays << ", " << loss << " s");
      RequestRelayState(RELAY_IGNITION, true);
      program.Pass(0.6);
      ASSERT_TRUE(program.IsOn(RELAY_IGNITION));
      // Commands are lost before the alarm and the line falls silent after it, so the order is
      // given first and has to outlast the loss of the link.
      program.bench.faults.lost = 1;
      program.RaiseAlarm();
      program.bench.faults.silent = true;
      program.Pass(loss);
      program.bench.faults = {};
      ASSERT_TRUE(program.AwaitConnection());
      program.Pass(1);
      EXPECT_FALSE(program.IsOn(RELAY_IGNITION));
      program.EndAlarm();
      program.Pass(2);
    }
  }
}

// The ignition is pressed at the console while the order might still be repeated.
TEST(LostOrders, AllRelaysOffEndsWhenItHasArrived) {
  for (const bool isMute : {false, true}) {
    OrderBench program({.model = DEVICE_QV4, .firmware = 4, .consoleRelays = true});
    program.bench.faults.mute = isMute;
    // Each delay puts the press at another moment of a possible repetition. A late repeat would
    // switch the ignition off again, and the relays would read 0 instead of the ignition's bit
    // alone.
    for (const double later : {0.15, 0.35, 0.7, 1.0, 1.3}) {
      RequestRelayState(RELAY_FUNC, true);
      program.Pass(0.5);
      ASSERT_EQ(program.bench.Relays(), 1 << RELAY_FUNC);
      SwitchAllRelaysOff();
      program.Pass(later);
      program.bench.PressRelay(RELAY_IGNITION);
      program.Pass(2);
      EXPECT_EQ(program.bench.Relays(), 1 << RELAY_IGNITION) << isMute << ' ' << later;
      // A second press switches it off, since the next round expects RELAY_FUNC alone.
      program.bench.PressRelay(RELAY_IGNITION);
      program.Pass(0.5);
    }
  }
}

TEST(LostOrders, TheEmergencyBrakeHoldsADriverWithHisFootDown) {
  ForEachLine([](OrderBench& program, double loss) {
    program.Arm(ALARM_EMERGENCY_BRAKE);
    program.HoldDriver();
    // Not through Lose, because the engine speed has to be watched during the loss as well.
    program.bench.faults.lost = 1;
    program.RaiseAlarm();
    const auto races = [&] { return program.bench.Now().engineRpm > 3300; };
    // Await returns early if the engine races; otherwise it uses up the whole loss, so this check
    // is also the wait.
    EXPECT_FALSE(program.Await(races, loss));
    program.bench.faults.lost = 0;
    EXPECT_FALSE(program.Await(races, 1));
    EXPECT_TRUE(program.Brakes(60));
    // The foot comes off before the alarm ends, so the engine does not pull against a brake that
    // is being released.
    program.bench.driver.Stop();
    program.EndAlarm();
    EXPECT_TRUE(program.Await([&] { return program.Mode() == TM_INERTIAL; }, 10));
  });
}

TEST(LostOrders, TheBrakeAfterARunSlowsTheRollersDownAndEnds) {
  ForEachLine([](OrderBench& program, double loss) {
    Config.Brake_end_of_test = 1;
    Config.decel_brake = 10;
    program.Record();
    program.bench.driver.Pull();
    ASSERT_TRUE(program.Await([&] { return program.bench.Now().engineRpm > 5000; }, 40));
    program.bench.driver.Coast();
    Lose(program, loss, [] { HandleEscape(true); });
    EXPECT_TRUE(program.Brakes(10));
    EXPECT_TRUE(program.Await([&] { return program.Mode() == TM_INERTIAL; }, 60));
    // Roller speed times ratio is the engine's speed in gear 3: at a ratio of 4, rollers at 500
    // rpm count as 2000. The brake must end because the rollers are slow, not merely after a
    // while.
    EXPECT_LT(program.bench.Now().rollerRpm * program.bench.model.Ratio(3), RecCtrl(CTRL_auto_rpm_ini) + 100);
    program.bench.driver.Stop();
    program.Pass(5);
  });
}

TEST(LostOrders, TheEmergencyBrakeComesWhenTheLinkIsBackThatDiedWithIt) {
  for (const auto& unit : {unitsOfTable[0], unitsOfTable[1]}) {
    OrderBench program(unit);
    program.Arm(ALARM_EMERGENCY_BRAKE);
    for (const double loss : {0.8, 2.5, 6.0}) {
      SCOPED_TRACE(testing::Message() << "model " << unit.model << ", " << loss << " s silent");
      program.HoldDriver();
      program.bench.faults.lost = 1;
      program.RaiseAlarm();
      program.bench.faults.silent = true;
      const auto races = [&] { return program.bench.Now().engineRpm > 3300; };
      EXPECT_FALSE(program.Await(races, loss));
      program.bench.faults = {};
      ASSERT_TRUE(program.AwaitConnection());
      EXPECT_FALSE(program.Await(races, 1));
      EXPECT_TRUE(program.Brakes(60));
      program.bench.driver.Stop();
      program.EndAlarm();
      EXPECT_TRUE(program.Await([&] { return program.Mode() == TM_INERTIAL; }, 10));
    }
  }
}

// Only the main window is open: a unit at rest speaks when it is asked.
TEST(LostOrders, ABenchAtRestIsSafeWithinASecondOfTheLineBeingBack) {
  const std::pair<const char*, void (*)(virtualbench::VirtualBench&)> lines[] = {
      {"loses commands", [](auto& bench) { bench.faults.lost = 1; }},
      {"is silent", [](auto& bench) { bench.faults = {.silent = true, .lost = 1}; }},
      {"is unplugged", [](auto& bench) { bench.Unplug(); }},
  };
  for (const auto& unit : unitsOfTable) {
    OrderBench program(unit);
    // Undoes what the constructor set, and the wait lets the unit come to rest.
    KeepUnitRunning = false;
    program.Pass(3);
    for (const auto& [name, fail] : lines) {
      for (const double loss : {0.7, 1.0, 1.3, 2.5, 6.0}) {
        SCOPED_TRACE(testing::Message() << "model " << unit.model << ", line " << name << " for " << loss << " s");
        SendUnitParameter(CMD_THR1, 30);
        SetRelay(RELAY_START, 1, true);
        program.Pass(0.7);
        ASSERT_TRUE(program.IsOn(RELAY_START));
        fail(program.bench);
        // The stop is given after the line has failed, so its orders cannot get through at first.
        HandleEmergencyStop();
        program.Pass(loss);
        // Both cures are applied whichever way the line failed, so the rows need none of their
        // own.
        program.bench.faults = {};
        program.bench.Plug();
        // The second counts from the line, not from the connection: the expectations come before
        // AwaitConnection.
        program.Pass(1);
        EXPECT_EQ(program.bench.Parameter(CMD_THR1), 0);
        EXPECT_FALSE(program.IsOn(RELAY_START));
        EXPECT_TRUE(TellsOfEmergencyStop() || loss > 5) << "it goes after ten seconds";
        ASSERT_TRUE(program.AwaitConnection());
        program.Pass(3);
      }
    }
  }
}

}  // namespace
