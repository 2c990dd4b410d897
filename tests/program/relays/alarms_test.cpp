/*
 * Runs the whole program against a simulated unit and checks what alarms do to relays, brake,
 * throttle, ignition, sound and windows, then how the alarm editor stores them and what an
 * emergency stop leaves behind. A test writes alarm records into the settings before the program
 * starts, moves the fan speed across their limits, lets program time pass, and reads the result
 * from the unit's relays and its log of orders or from the windows. Alarms, SequencerState, Config
 * and the hooks are global, so the tests change them directly to set a scene. Time has to pass
 * between a change and its check, because the alarms act on values that come back from the unit.
 */
#include <QTemporaryDir>

#include "app/sequencer/alarms/frm_alarm_warning.h"
#include "app/sequencer/alarms/frm_alarms.h"
#include "platform/files.h"
#include "platform/places.h"
#include "tests/app/mainwindow/hands.h"
#include "tests/program/relays/relay_bench.h"
#include "tests/support/looks.h"

namespace {

using namespace app;
using namespace shared;
using platform::Get, platform::Loaded;

// The position in the list is the slot, so an empty string leaves its slot free and the records
// after it keep their numbers. Sound is off here, and a test that wants it switches it on later.
RelayBench::Settings WithAlarms(const QStringList& records) {
  RelayBench::Settings settings = {{"alarms", "alarm_enabled", "1"}, {"alarms", "audio_on", "0"}};
  for (int slot = 0; slot < records.size(); ++slot)
    settings.push_back({"alarms", AlarmSettingKey(slot), records[slot]});
  return settings;
}

// The unit reports the speed of its fan as a channel: a value that a test can set.
QString FanAlarm(const QString& warning, const QString& alarm, const char* running = "") {
  // Each argument fills several fields of the record: `warning` is "off limit,on limit,action" and
  // `alarm` is "direction,level,action". With "40,50,3-Fan 1" and "Higher,70,9-Emergency Brake",
  // the warning comes at 50, goes at 40, and the alarm trips at 70. A `running` of "1" limits the
  // alarm to a turning roller. The channel is written in hexadecimal.
  return QString("%1,Fan,%2,%3,%4,0,").arg(QString::number(CH_AIR_SPEED_OUT, 16), warning, alarm, running);
}
// The second that passes covers both the way of the value to the unit and back and the next check,
// so callers may look at the result at once.
void SetFan(float percent) {
  SendUnitParameter(CMD_AIR_SPEED_TEST, percent);
  WholeProgram::Pass(1);
}
// The 0.6 seconds let the stream begin before a test goes on. The test that leaves this call out
// still finds the link at LINK_STOPPED at its end.
void StreamData() {
  KeepUnitRunning = true;
  WholeProgram::Pass(0.6);
}

TEST(Alarms, ActWithinASecondAndOncePerChange) {
  // Two of these records must stay silent although the fan is over their 10 from the first step.
  // The one for Fan 2 acts only while running, and nothing turns here; the last one stands behind
  // a free slot, where the check does not reach.
  RelayBench program(
      RelayBench::Pc,
      WithAlarms({FanAlarm("40,50,3-Fan 1", "Higher,70,9-Emergency Brake"), FanAlarm("0,0,0", "Higher,10,4-Fan 2", "1"),
                  FanAlarm("0,0,0", "Higher,80,2-Throttle"), "", FanAlarm("0,0,0", "Higher,10,5-After a free slot")}));
  StreamData();
  SendUnitParameter(CMD_BRAKE_PANIC, 60);
  // Brake and throttle may have had orders before the alarms act, so the steps compare differences
  // from these counts. Relay orders are compared as they are, from zero.
  const int throttles = program.Orders(CMD_THR1), brakes = program.Orders(CMD_BRAKE2);
  // The counts add up from step to step. At 55 the warning switches 0x20 on with one order; back
  // at 45 it holds, since its off limit is 40. At 90 both the brake and the throttle alarm trip
  // and the window opens; 95 adds nothing, because they are on already. At 30 a second relay order
  // switches the relay off, and brake and throttle get no further order.
  const struct {
    float fan;
    int relays, relayOrders, brakeOrders, throttleOrders;
    bool shown;
  } steps[] = {{45, 0, 0, 0, 0, false},   {55, 0x20, 1, 0, 0, false}, {45, 0x20, 1, 0, 0, false},
               {90, 0x20, 1, 2, 2, true}, {95, 0x20, 1, 2, 2, true},  {30, 0, 2, 2, 2, false}};
  for (const auto& step : steps) {
    SendUnitParameter(CMD_AIR_SPEED_TEST, step.fan);
    MainWindowLoading() = true;  // no reason to lose an action
    program.Pass(1);
    MainWindowLoading() = false;
    EXPECT_EQ(program.bench.Relays(), step.relays) << step.fan;
    EXPECT_EQ(program.Orders(CMD_RELAYS), step.relayOrders) << step.fan;
    EXPECT_EQ(program.Orders(CMD_BRAKE2) - brakes, step.brakeOrders) << step.fan;
    EXPECT_EQ(program.Orders(CMD_THR1) - throttles, step.throttleOrders) << step.fan;
    EXPECT_EQ(bool(Loaded<frmAlarmWarning>()), step.shown) << step.fan;
    EXPECT_EQ(program.Window().estado->findChild<QWidget*>("warning")->isVisible(), step.shown);
  }
  // The vehicle stands: the brake is freed at once.
  const auto wasSent = [&](int key, double value) {
    // The log is searched because the 60 is gone again from the unit's parameters by now. The
    // tolerance of 0.2 allows for rounding on the way.
    return std::ranges::any_of(program.bench.Log(), [=](const auto& order) {
      return order.key == key && std::abs(order.value - value) < 0.2;
    });
  };
  EXPECT_TRUE(wasSent(CMD_BRAKE1, 60) && wasSent(CMD_MODE, TM_BRAKE));
  EXPECT_EQ(program.bench.Parameter(CMD_BRAKE1), 0);

  const auto* deed = program.Window().estado->findChild<QToolButton*>("alarm");
  EXPECT_TRUE(deed->isVisible() && deed->text().endsWith(": throttle closed")) << qPrintable(deed->text());
  Alarms.alarm_enabled = 0;  // what they have done is past at the next Start all the same
  RunState(WM_START);
  program.Pass(1);
  EXPECT_FALSE(deed->isVisible());
}

// It is asked for one frame every half second, and the limit may be passed at any moment between two.
TEST(Alarms, ActWithinASecondWhileTheUnitIsStopped) {
  RelayBench program(RelayBench::Pc, WithAlarms({FanAlarm("0,0,0", "Higher,70,3-Fan 1")}));
  // Each step lasts 1.05 seconds, which moves the change by 0.05 seconds against the half-second
  // requests. Ten steps go once through all these offsets, and twenty do so twice.
  for (int step = 0; step < 20; ++step) {
    const bool isHigh = step % 2 == 0;
    SetFan(isHigh ? 90 : 30);
    EXPECT_EQ(program.IsOn(RELAY_FAN1), isHigh) << step;
    program.Pass(0.05);
  }
  EXPECT_EQ(ConnectionState, LINK_STOPPED);
}

// No oil pressure was measured: that is not too little of it.
TEST(Alarms, AChannelWithoutAValueTripsNone) {
  // The limit is "Lower,10", so a missing value that was read as 0 would trip it. That makes this
  // direction the one worth testing.
  RelayBench program(RelayBench::Pc,
                     WithAlarms({QString("%1,Oil,0,0,0,Lower,10,3-Fan 1,0,").arg(QString::number(CH_OBD_LAST, 16))}));
  const auto news = [&] { return program.Window().estado->Text("alarm"); };
  StreamData();
  program.Pass(2);
  EXPECT_FALSE(program.IsOn(RELAY_FAN1));
  EXPECT_EQ(news(), "");
  RunState(WM_START);
  program.Pass(1);
  EXPECT_TRUE(news().startsWith("Alarm without a value: ")) << "a run that it can not guard";
  // Once the channel has a value, 5 is below 10 and the same alarm trips, which shows that it was
  // waiting and not broken.
  EngineControl->ChValue(CH_OBD_LAST, 5);
  program.Pass(1);
  EXPECT_TRUE(program.IsOn(RELAY_FAN1));
}

// Some units leave the engine speed that belongs to the rollers to the program. The pulls meet the check at different
// moments.
TEST(Alarms, ARollerThatStandsIsNotMissedNorWhatIsCalculatedFromIt) {
  for (const int model : {DEVICE_QV3, DEVICE_QV6}) {
    QStringList alarms;
    // The level of 90000 is out of reach, so no alarm trips, and the only news that could appear
    // is about a missing value.
    for (const int key : {CH_ROLLER1, CH_ACCEL1, CH_CALC_RPM})
      alarms << QString("%1,Roller,0,0,0,Higher,90000,2-Throttle,0,").arg(key, 0, 16);
    RelayBench program(RelayBench::Pc, WithAlarms(alarms), model);
    StreamData();
    std::set<std::string> news;
    const auto await = [&](const std::function<bool()>& seen) {
      // The news is noted at every poll and not only at the end, so a message that shows for a
      // moment is caught too. The set holds each text once, and the test passes only if the empty
      // one is alone in it.
      return program.Await([&] { return news.insert(program.Window().estado->Text("alarm").toStdString()), seen(); });
    };
    RunState(WM_START);
    for (int pull = 0; pull < 3; ++pull) {
      program.bench.driver.Cruise(2500);
      ASSERT_TRUE(await([] { return EngineControl->ChValue(CH_ROLLER1) > 100; }));
      program.bench.driver.Stop();
      // The pull is over only when ChTimeout has come down to 0. The two seconds after it give the
      // check time to meet the standing roller.
      ASSERT_TRUE(await([] { return EngineControl->ChTimeout(CH_ROLLER1) == 0; }));
      program.Pass(2);
    }
    EXPECT_THAT(news, testing::ElementsAre("")) << model;
  }
}

TEST(Alarms, SwitchBackWhatNobodyElseHasSwitchedOn) {
  for (const auto owner : {RelayBench::Pc, RelayBench::Console}) {
    SCOPED_TRACE(owner);
    // Two alarms share the Func relay: one from 70 while running, one from 60 at any time. Lift
    // has only one, from 70 while running. When the roller stops, Lift must go off, but Func must
    // stay for the alarm that is still on.
    RelayBench program(owner,
                       WithAlarms({FanAlarm("0,0,0", "Higher,70,5-Func", "1"), FanAlarm("0,0,0", "Higher,60,5-Func"),
                                   FanAlarm("0,0,0", "Higher,70,6-Lift", "1")}));
    const auto relays = [&] { return std::pair(program.IsOn(RELAY_FUNC), program.IsOn(RELAY_LIFT)); };
    const std::pair none(false, false), func(true, false), both(true, true);
    StreamData();
    // The roller has to turn before the fan rises, or the two alarms that act only while running
    // would not trip.
    program.bench.driver.Cruise(2500);
    ASSERT_TRUE(program.Await([] { return EngineControl->ChValue(CH_ROLLER_M) > 100; }));
    SetFan(90);
    EXPECT_EQ(relays(), both);
    program.bench.driver.Stop();
    ASSERT_TRUE(program.Await([] { return EngineControl->ChValue(CH_ROLLER_M) == 0; }));
    program.Pass(1);
    EXPECT_EQ(relays(), func) << "one that is not due any more is off, and the other one stands";
    SetFan(30);
    EXPECT_EQ(relays(), none);

    // Now the operator switches Func on first. The alarm comes and goes on top of that, and its
    // end must not take away what was on before it.
    SetRelay(RELAY_FUNC, 1);
    program.Pass(1);
    SetFan(90);
    SetFan(30);
    EXPECT_EQ(relays(), func) << "the operator's";
  }
}

TEST(Alarms, SwitchBackWhatIsOnWhenTheyAreDeletedOrDisabled) {
  // "alarm1" is the record of slot 0, so the first round deletes the alarm and the second disables
  // all of them.
  for (const char* setting : {"alarm1", "alarm_enabled"}) {
    SCOPED_TRACE(setting);
    RelayBench program(RelayBench::Pc, WithAlarms({FanAlarm("0,0,0", "Higher,70,5-Func")}));
    StreamData();
    SetFan(90);
    EXPECT_TRUE(program.IsOn(RELAY_FUNC));
    // The fan stays at 90 meanwhile. The relay can therefore only go off because the alarm is
    // gone, not because its value fell.
    SaveSettingValue(settingsOwner, "alarms", setting, "");
    LoadAlarms();
    program.Pass(1);
    EXPECT_FALSE(program.IsOn(RELAY_FUNC));
  }
}

TEST(Alarms, AreNamedForAsLongAsTheyHoldTheThrottle) {
  RelayBench program(RelayBench::Pc, WithAlarms({FanAlarm("0,0,0", "Higher,70,2-Throttle"),
                                                 FanAlarm("0,0,0", "Higher,80,10-All Relays OFF")}));
  // Counts how often a throttle alarm is named, so an alarm that was listed twice would show as 2.
  const auto names = [&] { return program.Window().estado->Text("alarm").count(": throttle closed"); };
  StreamData();
  SetFan(90);
  EXPECT_EQ(names(), 1);
  // A new run clears old news, but this alarm is still on and has to be named again.
  RunState(WM_START);
  program.Pass(1);
  EXPECT_EQ(names(), 1);
  SetFan(30);
  EXPECT_EQ(names(), 0) << "it is over, and is of no news in this run";
  // 75 is over 70 and below 80, so only the throttle alarm trips, this time within the run. It
  // therefore stays named after it ends, unlike the one that had tripped before Start.
  SetFan(75);
  SetFan(30);
  EXPECT_EQ(names(), 1) << "nobody may have looked yet";
}

TEST(Alarms, IgnitionStaysOffThoughTheSequenceSwitchesItOffToo) {
  RelayBench program(RelayBench::Console, WithAlarms({FanAlarm("0,0,0", "Higher,70,1-Ignition OFF")}));
  StreamData();
  program.bench.PressRelay(RELAY_IGNITION);
  program.Pass(1);
  SequencerState.SequencerRunning = true;
  // Takes the place of the sequencer's own stop and switches the ignition off as well, so the same
  // relay is asked to go off twice in a row. If the second request were taken as a toggle, the
  // ignition would come on again.
  hooks::StopSequencer = [] {
    SequencerState.SequencerRunning = false;
    RequestRelayState(RELAY_IGNITION, false);
  };
  SetFan(90);
  program.Pass(1);
  EXPECT_FALSE(SequencerState.SequencerRunning);
  EXPECT_EQ(program.bench.Relays(), 0);
}

// The unit keeps its relays while the link is down; the program has forgotten them.
TEST(Alarms, ALimitPassedWhileTheLinkWasDownSwitchesTheIgnitionOff) {
  for (const auto owner : {RelayBench::Pc, RelayBench::Console}) {
    RelayBench program(owner, WithAlarms({FanAlarm("0,0,0", "Higher,70,1-Ignition OFF")}));
    RequestRelayState(RELAY_IGNITION, true);
    // With the alarms disabled the fan passes the limit without effect and the ignition stays on.
    // They are enabled again only while the link is down, so the limit is first acted on after the
    // reconnection.
    Alarms.alarm_enabled = 0;
    SetFan(90);
    ASSERT_TRUE(program.IsOn(RELAY_IGNITION));
    program.bench.Unplug();
    ASSERT_TRUE(program.Await([] { return !UnitConnected; }));
    Alarms.alarm_enabled = 1;
    program.bench.Plug();
    ASSERT_TRUE(program.AwaitConnection());
    program.Pass(3);
    // Makes sure that the alarm is on before the relay is judged; otherwise a failure below could
    // just mean that it had not tripped yet.
    ASSERT_TRUE(Alarms.slot[0].state.alarmOn) << owner;
    EXPECT_FALSE(program.IsOn(RELAY_IGNITION)) << owner;

    program.bench.Unplug();
    ASSERT_TRUE(program.Await([] { return !UnitConnected; }));
    // Row 0 holds the titles, so row 1 is the alarm. Without a link its value is unknown, and the
    // last reading must not stay there as if it were current.
    EXPECT_EQ(Get<frmAlarmWarning>()->Find<platform::FlexGrid>("grd")->Text(1, 2), "-");
  }
}

// An order to the unit holds all relays, and the operator's lift carries a vehicle.
TEST(Alarms, SwitchTheirOwnRelayAloneWhenTheLinkOrTheProgramIsBack) {
  for (const auto owner : {RelayBench::Pc, RelayBench::Console}) {
    for (const bool restarts : {false, true}) {
      SCOPED_TRACE(testing::Message() << "owner " << owner << ", restarts " << restarts);
      RelayBench program(owner, WithAlarms({FanAlarm("0,0,0", "Higher,70,5-Func")}));
      RequestRelayState(RELAY_LIFT, true);
      program.Pass(1);
      // Before a restart the alarm must have acted already, so that the new run finds its relay
      // on. In the other case it stays disabled until the link is down and acts only after the
      // reconnection.
      Alarms.alarm_enabled = restarts;
      SetFan(90);
      if (restarts) {
        // Clearing the table imitates a new process, which remembers nothing of what tripped
        // before. The unit keeps its relays meanwhile.
        program.Restart([] { Alarms = {}; });
      } else {
        program.bench.Unplug();
        ASSERT_TRUE(program.Await([] { return !UnitConnected; }));
        Alarms.alarm_enabled = 1;
        program.bench.Plug();
      }
      ASSERT_TRUE(program.AwaitConnection());
      program.Pass(3);
      // The alarm wants only Func, but an order with Func alone would drop the lift. Once the fan
      // is low, Func alone must go, even when it was switched on before the restart.
      EXPECT_EQ(program.bench.Relays(), 1 << RELAY_LIFT | 1 << RELAY_FUNC);
      SetFan(30);
      EXPECT_EQ(program.bench.Relays(), 1 << RELAY_LIFT);
    }
  }
}

TEST(Alarms, ADamagedOneIsReportedAndKeptAndTheOthersWork) {
  // The decimal comma in "90,5" makes four fields out of three. The 100 then stands in the place
  // of the warning's action, and "3-Fan 1" in that of the direction.
  const QString damaged = FanAlarm("90,5,100,3-Fan 1", "Higher,70,4-Fan 2");
  // Made before the program, because the message appears while the alarms are loaded at the start.
  const MessageAnswers messages;
  RelayBench program(RelayBench::Pc, WithAlarms({damaged, FanAlarm("0,0,0", "Higher,70,5-Func")}));
  ASSERT_EQ(messages.shown.size(), 1u);
  EXPECT_TRUE(messages.shown[0].text.contains("Alarm 1: " + damaged));
  StreamData();
  SetFan(90);
  EXPECT_EQ(program.bench.Relays(), 1 << RELAY_FUNC);
  program.Choose("mnAlarms");
  // Update stores all rows again. The damaged record must come through this letter for letter, and
  // the alarm that is on must keep its state, or it would send a second relay order.
  Get<frmAlarms>()->Find<QPushButton>("cmdUpdate")->click();
  EXPECT_EQ(Alarms.slot[0].text, damaged);
  program.Pass(1);
  EXPECT_EQ(program.Orders(CMD_RELAYS), 1) << "an alarm that is as it was does not act again";
}

TEST(Alarms, TheWarningListsWhatIsOnAndClearForgetsWarningsOnly) {
  // At 80 the first alarm only warns: its level of 0 does not trip although the fan is above it.
  // The second one is over its 70.
  RelayBench program(RelayBench::Pc, WithAlarms({FanAlarm("40,50,0", "Higher,0,0"), FanAlarm("0,0,0", "Higher,70,0")}));
  StreamData();
  SetFan(80);
  frmAlarmWarning* window = Loaded<frmAlarmWarning>();
  ASSERT_TRUE(window);
  ASSERT_EQ(window->grd->Rows(), 3);
  EXPECT_EQ(window->grd->CellBack(1, 2), 0x60B0FF);
  EXPECT_EQ(window->grd->CellBack(2, 2), 255);
  EXPECT_NEAR(window->grd->Text(2, 2).toDouble(), 80, 0.5);
  EXPECT_TRUE(LooksRight(*window));
  // Clear takes back the warning, but the fan is still over 70, so the alarm stays on and keeps
  // the window open.
  window->Find<QPushButton>("cmdClear")->click();
  EXPECT_FALSE(Alarms.slot[0].state.warningOn);
  EXPECT_TRUE(Alarms.slot[1].state.alarmOn);
  program.Pass(1);
  EXPECT_TRUE(Loaded<frmAlarmWarning>());
}

// Whichever of the two opens first.
TEST(Alarms, TheWarningLeavesTheControlsUnderAndInTheDashboardInSight) {
  for (const bool warnsFirst : {true, false}) {
    SCOPED_TRACE(warnsFirst);
    RelayBench program(RelayBench::Pc, WithAlarms({FanAlarm("0,0,0", "Higher,70,0")}));
    StreamData();
    // With `warnsFirst` the warning is already open when the dashboard comes. Otherwise the second
    // SetFan trips the alarm with the dashboard in place.
    if (warnsFirst) SetFan(90);
    NextRunState(0);
    SetFan(90);
    const QRect warning = Loaded<frmAlarmWarning>()->frameGeometry();
    for (const char* name : {"picRelays", "vBrake", "cmdEmpezar"}) {
      const auto* control = platform::LoadedForm("MDIgauge")->findChild<QWidget*>(name);
      // A hidden control would pass the check below without proving anything.
      ASSERT_TRUE(control && control->isVisible()) << name;
      EXPECT_FALSE(warning.intersects(QRect(control->mapToGlobal(QPoint()), control->size()))) << name;
    }
  }
}

// Which of the two windows came to the front last: offscreen, nothing else tells it.
struct FrontOfLightsAndWarning : QObject {
  // A filter on the application sees the events of all its objects, so it needs no windows to
  // begin with and may be installed before either one opens.
  FrontOfLightsAndWarning() { qApp->installEventFilter(this); }
  bool eventFilter(QObject* object, QEvent* event) override {
    // Both are looked up again at each event, because the windows open and close during the test.
    const bool isOne = object == Loaded<frmSemaphore>() || object == Loaded<frmAlarmWarning>();
    const bool comes = event->type() == QEvent::Show || event->type() == QEvent::ZOrderChange;
    if (isOne && comes) front = object;
    return false;
  }
  // Only compared and never followed, so it does no harm if the window it points to is gone.
  const QObject* front = nullptr;
};

TEST(Alarms, TheWarningStaysInFrontOfTheStartLightsAndLeavesThemTheKeyboard) {
  RelayBench::Settings settings = WithAlarms({FanAlarm("0,0,0", "Higher,70,0")});
  settings.push_back({"modes", "inertial_auto_start", "1"});
  settings.push_back({"modes", "ramp_rpm_mode", QString::number(RAM_ROLLER)});
  RelayBench program(RelayBench::Pc, settings);
  const FrontOfLightsAndWarning windows;
  StreamData();
  SetFan(90);
  // Time passes before each press, so that the second one meets the state that the first one led
  // to.
  for (int press = 0; press < 2; ++press) program.Pass(0.6), NextRunState(0);
  ASSERT_TRUE(program.Await([] { return Loaded<frmSemaphore>(); }, 3));
  program.Pass(1);
  ASSERT_TRUE(Loaded<frmSemaphore>() && Loaded<frmAlarmWarning>());
  EXPECT_EQ(windows.front, Loaded<frmAlarmWarning>());
  frmSemaphore& lights = *Loaded<frmSemaphore>();
  EXPECT_TRUE(lights.isActiveWindow());

  // Measured anew at each call, since the lights move their speeds aside while the warning covers
  // them and back when it closes.
  const auto speeds = [&] { return QRect(lights.picRPM->mapToGlobal(QPoint()), lights.picRPM->size()); };
  const QRect warning = Loaded<frmAlarmWarning>()->frameGeometry(), besideIt = speeds();
  EXPECT_FALSE(besideIt.intersects(warning));
  SetFan(30);
  EXPECT_FALSE(Loaded<frmAlarmWarning>());
  EXPECT_TRUE(speeds().intersects(warning)) << "they have their room again";

  SetFan(90);
  // The warning's position is relative to the inside of the lights. In "over the left part" its
  // right edge lies at 450 of 700, which leaves 250 pixels free on the right, just as "over the
  // right part" leaves 250 on the left. The lower edge is covered from 242 of 270, so there the
  // letters may stay large.
  const struct {
    const char* where;
    QSize lights;
    QPoint warning;
    int leastLetters;
  } places[] = {{"over the lower edge", {760, 270}, {40, 242}, 50},
                {"over the right part", {700, 200}, {250, -20}, 20},
                {"over the left part", {700, 200}, {450 - warning.width(), -20}, 20},
                {"over the lower half", {700, 200}, {-20, 100}, 20}};
  for (const auto& place : places) {
    SCOPED_TRACE(place.where);
    lights.resize(place.lights);
    Loaded<frmAlarmWarning>()->move(lights.mapToGlobal(place.warning));
    program.Pass(1);
    EXPECT_FALSE(speeds().intersects(Loaded<frmAlarmWarning>()->frameGeometry()));
    EXPECT_GE(lights.txtActual->font().pixelSize(), place.leastLetters);
    EXPECT_GE(lights.txtActual->height(), lights.txtActual->sizeHint().height()) << "cut";
  }
}

// Players that play until they are stopped, in place of the desktop's.
struct SoundPlayers : QObject {
  SoundPlayers() {
    const QString player = folder.filePath("pw-play");
    // `exec` puts the sleep in the place of the shell, so that stopping the player ends the sleep
    // itself and leaves no process behind. Sixty seconds outlast the test.
    platform::WriteFile(player, "#!/bin/sh\nexec sleep 60\n");
    QFile::setPermissions(player, QFile::ReadOwner | QFile::ExeOwner);
    // The folder comes first, so its player is found before the desktop's. The old path stays
    // behind it, because the script needs `sleep` from there.
    qputenv("PATH", folder.path().toUtf8() + ':' + path);
    qApp->installEventFilter(this);
  }
  ~SoundPlayers() override { qputenv("PATH", path); }
  bool eventFilter(QObject* object, QEvent* event) override {
    // Counts every object that becomes a child of the application as one player. A test must
    // therefore create no other such child while this exists.
    if (object == qApp && event->type() == QEvent::ChildAdded) ++started;
    return false;
  }
  const QTemporaryDir folder;
  // Filled before the constructor's body changes PATH, so it holds the original value that the
  // destructor puts back.
  const QByteArray path = qgetenv("PATH");
  int started = 0;
};

TEST(Alarms, SoundEveryNineTenthsOfASecondAndTheOperatorsOwnSoundWhole) {
  RelayBench program(RelayBench::Pc, WithAlarms({FanAlarm("0,0,0", "Higher,70,0")}));
  const QString own = platform::HomeFolder() + "own.wav";
  // The contents do not matter, since the player only sleeps. The file just has to exist.
  platform::WriteFile(own, "RIFF");
  StreamData();
  for (const bool isOwn : {true, false}) {
    program.Preset("alarms", "audiofile", isOwn ? own : platform::ProgramFolder() + "chord.wav");
    program.Preset("alarms", "audio_on", "1");
    SoundPlayers players;
    SetFan(90);
    program.Pass(8);
    // SetFan takes one second and the wait eight. Nine seconds at 0.9 seconds each make ten
    // starts, with one more or less allowed. The operator's own sound must start once and be left
    // to play, as this player does not end by itself.
    EXPECT_NEAR(players.started, isOwn ? 1 : 10, isOwn ? 0 : 1);
    SetFan(30);
  }
}

void ClickAlarmCell(int row, int col) {
  hands::ClickCell(Get<frmAlarms>()->grd, row, col);
}
// The click opens the cell for typing. The keys go to whatever has the focus then, and Return
// hands the text over to the grid.
void TypeInAlarmCell(int row, int col, const QString& text) {
  ClickAlarmCell(row, col);
  QTest::keyClicks(QApplication::focusWidget(), text);
  QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
}
void ChooseInAlarmCell(int row, int col, QComboBox* list, const QString& begin) {
  ClickAlarmCell(row, col);
  ASSERT_TRUE(list->isVisible());
  list->setCurrentIndex(list->findText(begin, Qt::MatchStartsWith));
  // Qt sends `activated` only for a choice by the user and not for setCurrentIndex, so it is sent
  // by hand; without it the editor would not learn of the choice.
  Q_EMIT list->activated(list->currentIndex());
}

TEST(AlarmEditor, WhatIsEnteredReachesTheCheckByUpdateAndByYesOnClosing) {
  RelayBench program;
  program.Choose("mnAlarms");
  frmAlarms& editor = *Get<frmAlarms>();
  program.Front(editor);
  ClickAlarmCell(1, frmAlarms::Name);
  ClickAlarmCell(2, frmAlarms::Name);
  EXPECT_EQ(editor.grd->Rows(), 3) << "no second row below one without a channel";
  ChooseInAlarmCell(1, frmAlarms::Key, editor.cmbChannel, "31-");
  // The comma separates the fields of a record, so in a name it becomes a space. In the next entry
  // "90,5" becomes 90.5.
  TypeInAlarmCell(1, frmAlarms::Name, "Engine,hot");
  TypeInAlarmCell(1, frmAlarms::WarningOff, "90,5");
  TypeInAlarmCell(1, frmAlarms::WarningOn, "100");
  ChooseInAlarmCell(1, frmAlarms::Action, editor.cmbAction, "1-");
  ClickAlarmCell(1, frmAlarms::OnlyIfRunning);
  TypeInAlarmCell(1, frmAlarms::Level, "120");
  editor.Find<QCheckBox>("chkAlarmEnabled")->click();
  // The check box works at once, while the rows wait for Update or for Yes on closing: slot 0 is
  // still free further down.
  EXPECT_EQ(Alarms.alarm_enabled, 1);
  {
    // The braces end this answer before the next one begins. Cancel keeps the window open with all
    // that was entered, and nothing reaches the alarms.
    const MessageAnswers cancel(Answer::Cancel);
    EXPECT_FALSE(editor.close());
  }
  EXPECT_TRUE(Alarms.slot[0].isFree);
  const MessageAnswers yes;
  editor.close();
  EXPECT_EQ(platform::Settings().Get(settingsOwner, "alarms", "alarm1"),
            "31,Engine hot,90.5,100,,Higher,120,1-Ignition OFF / Seq OFF,1,,");
  // The key is hexadecimal in the record: "31" is 3 * 16 + 1 = 49.
  const AlarmRecord entered{.key = 49,
                            .warningOff = 90.5,
                            .warningOn = 100,
                            .isHigh = true,
                            .level = 120,
                            .action = 1,
                            .onlyIfRunning = true};
  EXPECT_EQ(Alarms.slot[0].record, entered);

  program.Choose("mnAlarms");
  EXPECT_TRUE(LooksRight(*Get<frmAlarms>()));
  // A second click on this cell takes the flag back, and Update must pass that on while the window
  // stays open.
  ClickAlarmCell(1, frmAlarms::OnlyIfRunning);
  Get<frmAlarms>()->Find<QPushButton>("cmdUpdate")->click();
  EXPECT_FALSE(Alarms.slot[0].record.onlyIfRunning);
}

TEST(AlarmEditor, WhoeverClosesItIsToldOfAlarmsThatAreOff) {
  RelayBench program;
  // Opens the list, edits it, closes it with the given answer and reports whether the warning
  // came. It closes the warning again so that the next call starts without one.
  const auto isToldAfter = [&](const std::function<void(frmAlarms&)>& edit, Answer answer = Answer::Yes) {
    program.Choose("mnAlarms");
    edit(*Get<frmAlarms>());
    const MessageAnswers answers(answer);
    Get<frmAlarms>()->close();
    program.Pass(0.5);
    const bool isTold = WarningWindowOpen();
    if (isTold) Get<frmWarning>()->close();
    return isTold;
  };
  const auto leave = [](frmAlarms&) {};
  const auto add = [&](frmAlarms& editor) {
    program.Front(editor);
    ClickAlarmCell(1, frmAlarms::Name);
    ChooseInAlarmCell(1, frmAlarms::Key, editor.cmbChannel, "31-");
  };
  const auto setLevel = [&](frmAlarms& editor) {
    program.Front(editor);
    TypeInAlarmCell(1, frmAlarms::Level, "120");
  };
  const auto pressEnable = [](frmAlarms& editor) { editor.Find<QCheckBox>("chkAlarmEnabled")->click(); };
  // These calls build on each other and their order matters. The alarm of `add` is kept without a
  // level, the level is dropped by No, and after Cancel it stays in the open list until the next
  // `leave` closes it with Yes. Only from then on is there an alarm with a level that is off.
  EXPECT_FALSE(isToldAfter(leave)) << "no alarm";
  EXPECT_FALSE(isToldAfter(add)) << "one without a level";
  EXPECT_FALSE(isToldAfter(setLevel, Answer::No)) << "it is not kept";
  EXPECT_FALSE(isToldAfter(setLevel, Answer::Cancel)) << "the list stays open";
  EXPECT_TRUE(isToldAfter(leave));
  EXPECT_TRUE(isToldAfter(leave)) << "again: they still guard nothing";
  EXPECT_FALSE(isToldAfter(pressEnable));
  // The run starts before the list is closed, and no warning may come up over a run.
  const auto disableInRun = [&](frmAlarms& editor) { pressEnable(editor), RunState(WM_START); };
  EXPECT_FALSE(isToldAfter(disableInRun));
}

TEST(AlarmEditor, ALevelThatWasLeftEmptyStaysEmpty) {
  // Holds an empty off limit, an empty level and a space before 50. If Update wrote its own
  // numbers for them, the text would differ, and an empty field could turn into a 0.
  const QString alarm = FanAlarm(", 50,3-Fan 1", "Higher,,0");
  RelayBench program(RelayBench::Pc, WithAlarms({alarm}));
  program.Choose("mnAlarms");
  Get<frmAlarms>()->Find<QPushButton>("cmdUpdate")->click();
  EXPECT_EQ(platform::Settings().Get(settingsOwner, "alarms", "alarm1"), alarm);
}

TEST(AlarmEditor, AnAlarmThatMovesUpInheritsNothing) {
  // Fills the table to its end. Only the first alarm trips at 80, as the others wait for 99.
  QStringList records(AlarmTable::size, FanAlarm("0,0,0", "Higher,99,10-All Relays OFF"));
  records[0] = FanAlarm("0,0,0", "Higher,70,3-Fan 1");
  RelayBench program(RelayBench::Pc, WithAlarms(records));
  StreamData();
  SetFan(80);
  SetRelay(RELAY_FUNC, 1);
  program.Choose("mnAlarms");
  frmAlarms& editor = *Get<frmAlarms>();
  EXPECT_EQ(editor.grd->RowHeight(21), 0) << "twenty are all there can be";
  const MessageAnswers yes;
  // The alarm from row 2 moves into slot 0, whose old alarm was on. If that state stayed with the
  // slot, "All Relays OFF" could count as on and take the operator's relay with it.
  ClickAlarmCell(1, frmAlarms::Delete);
  EXPECT_GT(editor.grd->RowHeight(20), 0);
  editor.Find<QPushButton>("cmdUpdate")->click();
  program.Pass(1);
  EXPECT_TRUE(Alarms.slot[19].isFree);
  EXPECT_EQ(program.bench.Relays(), 1 << RELAY_FUNC) << "the operator's, and not the fan of the deleted alarm";
}

TEST(EmergencyStop, EndsTheSequenceAndSaysSoWhateverTheRelaysDo) {
  for (const bool relaysOff : {false, true}) {
    RelayBench program(RelayBench::Console, {{"alarms", "em_stop_relays_off", relaysOff ? "1" : "0"}});
    Config.DynoType = DT_CAR_SINGLE_AXLE;
    for (const int relay : {RELAY_IGNITION, RELAY_LIFT}) program.bench.PressRelay(relay);
    program.Pass(1);
    // The sequence runs only in the round that also switches the relays off, so the second line of
    // the message is expected there alone.
    SequencerState.SequencerRunning = relaysOff;
    hooks::StopSequencer = [] { SequencerState.SequencerRunning = false; };
    program.bench.PressEmergencyStop();
    program.Pass(2);
    // 0x84 has the bits of the two relays pressed above. Without the setting both must outlast the
    // emergency stop.
    EXPECT_EQ(program.bench.Relays(), relaysOff ? 0 : 0x84);
    EXPECT_FALSE(SequencerState.SequencerRunning);
    ASSERT_TRUE(WarningWindowOpen());
    EXPECT_EQ(Get<frmWarning>()->lblWarning->text(),
              relaysOff ? "EMERGENCY STOP\nSequencer Stopped" : "EMERGENCY STOP");
    EXPECT_FALSE(Get<frmWarning>()->chkDoNotShow->isVisible());
  }
}

}  // namespace
