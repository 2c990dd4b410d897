/*
 * Switches relays by mouse, key, direct call and console, and compares what the simulated unit has
 * on with RelayMask, the program's own picture of it. The tests let time run with Pass between an
 * action and its check, because orders and reports need it to travel. Masks are written as
 * numbers: 0x80 is the ignition, 0x40 the starter, 0x20 fan 1, 0x08 the function relay, 2 and 1
 * the bed in and out. The wheel base tests also keep a SetupWindow open and convert between volts
 * and millimetres.
 */
#include <QWindow>

#include "tests/app/config/setup_window.h"
#include "tests/program/relays/relay_bench.h"

namespace {

using namespace app;
using namespace shared;

TEST(Relays, ButtonsToggleThemWhoeverOwnsThem) {
  for (const auto owner : {RelayBench::Pc, RelayBench::Console}) {
    RelayBench program(owner);
    // The ignition is the sign bit of the unit's report.
    for (const int relay : {RELAY_IGNITION, RELAY_FUNC}) QTest::mouseClick(program.Button(relay), Qt::LeftButton);
    // A right click must not switch: fan 1 would add 0x20 to the masks below.
    QTest::mouseClick(program.Button(RELAY_FAN1), Qt::RightButton);
    EXPECT_EQ(RelayMask(), owner == RelayBench::Pc ? 0x88 : 0) << "the console's are shown when they are reported";
    program.Pass(1);
    EXPECT_EQ(program.bench.Relays(), 0x88);
    EXPECT_EQ(RelayMask(), 0x88);
    // Counts the orders of the other owner's kind, as each owner is addressed by a command of its
    // own.
    EXPECT_EQ(program.Orders(owner == RelayBench::Pc ? CMD_CONS_RELAY : CMD_RELAYS), 0);
    QTest::mouseClick(program.Button(RELAY_FUNC), Qt::LeftButton);
    program.Pass(1);
    EXPECT_EQ(program.bench.Relays(), 0x80);
  }
}

TEST(Relays, RequestsMeanWhatTheySayThoughTheConsoleReportsLate) {
  RelayBench program(RelayBench::Console);
  // Each case starts with the ignition on and gives the mask expected after it. The calls in a
  // case follow each other before a report can arrive, so the second one can't rely on the
  // reported mask: two requests for off must not switch the ignition back on. A plain request for
  // the starter leaves 0x80 as it was.
  const std::pair<std::function<void()>, int> cases[] = {
      {[] { RequestRelayState(RELAY_IGNITION, false), RequestRelayState(RELAY_IGNITION, false); }, 0},
      {[] { SetRelay(RELAY_IGNITION, 1), RequestRelayState(RELAY_IGNITION, false); }, 0},
      {[] { RequestRelayState(RELAY_IGNITION, false), RequestRelayState(RELAY_IGNITION, true); }, 0x80},
      {[] { RequestRelayState(RELAY_IGNITION, false), SetRelay(RELAY_FAN1, 1, true); }, 0x20},
      {[] { SwitchAllRelaysOff(), ApplyRelayOutputs(0x80), RequestRelayState(RELAY_IGNITION, false); }, 0},
      {[] { RequestRelayState(RELAY_START, true); }, 0x80},
      // The starter is reported on when a fan is forced.
      {[] { SetRelay(RELAY_START, 1), WholeProgram::Pass(1), SetRelay(RELAY_FAN1, 1, true); }, 0xA0},
  };
  for (const auto& one : cases) {
    // Puts the unit back to ignition alone, whatever the last case left on. The pause lets the
    // report reach RelayMask.
    SendUnitParameter(CMD_RELAYS, 0x80);
    program.Pass(2);
    one.first();
    program.Pass(2);
    // The pointer difference is the index of the failing case.
    EXPECT_EQ(program.bench.Relays(), one.second) << &one - cases;
    EXPECT_EQ(RelayMask(), one.second);
  }
}

TEST(Relays, AHeldStarterIsReleasedByEveryEndOfThePress) {
  RelayBench program(RelayBench::Console);
  frmMain& window = program.Window();
  QWidget* button = program.Button(RELAY_START);
  // A second window that takes no focus when shown, so that its opening and its activation can be
  // tested as separate events.
  QWidget other;
  other.setAttribute(Qt::WA_ShowWithoutActivating);
  const auto byMouse = [&] { QTest::mousePress(button, Qt::LeftButton); };
  const auto keyIn = [](QWidget& in) { RelayBench::Key(in, QEvent::KeyPress, Qt::Key_F2, Qt::ShiftModifier); };
  const auto byKey = [&] { keyIn(window); };
  // The order of the cases matters: one shows the other window, the next activates it and the one
  // after closes it. The exit comes last because it closes the main window.
  const struct {
    const char* name;
    std::function<void()> press, end;
  } cases[] = {
      {"release", byMouse, [&] { QTest::mouseRelease(button, Qt::LeftButton); }},
      {"release beside it", byMouse,
       [&] {
         // The position is relative to the button, so this releases outside it.
         QTest::mouseRelease(button, Qt::LeftButton, {}, {-50, -50});
       }},
      {"panel hidden", byMouse, [&] { window.ShowRelayPanel(false), window.ShowRelayPanel(true); }},
      {"key", byKey, [&] { program.Key(window, QEvent::KeyRelease, Qt::Key_F2, Qt::ShiftModifier); }},
      {"Shift first", byKey, [&] { program.Key(window, QEvent::KeyRelease, Qt::Key_Shift); }},
      {"window opens", byKey, [&] { other.show(); }},
      {"focus lost", byKey, [&] { program.Front(other); }},
      {"window closes", byKey, [&] { other.close(); }},
      {"key in a warning",
       [&] { platform::Get<frmWarning>()->ShowWarning("!"), program.Pass(0.2), keyIn(*platform::Get<frmWarning>()); },
       [&] { program.Key(*platform::Get<frmWarning>(), QEvent::KeyRelease, Qt::Key_F2); }},
      {"emergency stop", byKey, [&] { program.bench.PressEmergencyStop(); }},
      {"link lost", byKey, [&] { program.bench.Unplug(), program.Pass(3), program.bench.Plug(), program.Pass(12); }},
      {"exit", byKey, [&] { window.close(); }},
  };
  for (const auto& [name, press, end] : cases) {
    // An earlier case may have left another window active, and the key has to reach this one.
    program.Front(window);
    press();
    program.Pass(0.5);
    // The release is marked as a repeat, so the starter has to stay on through it.
    program.Key(window, QEvent::KeyRelease, Qt::Key_F2, Qt::ShiftModifier, true);  // as a held key does
    program.Pass(0.5);
    EXPECT_TRUE(program.IsOn(RELAY_START)) << name;
    end();
    program.Pass(0.5);
    EXPECT_FALSE(program.IsOn(RELAY_START)) << name;
  }
}

TEST(Relays, AStarterThatLatchesOutlastsNeitherTheLinkNorTheProgram) {
  RelayBench program;
  // Press and release each. With the PC's relays both stay on after the release: 0x40 + 0x20 =
  // 0x60.
  for (const int relay : {RELAY_START, RELAY_FAN1}) SetRelay(relay, 1), SetRelay(relay, 0);
  program.Pass(1);
  EXPECT_EQ(program.bench.Relays(), 0x60);
  program.bench.Unplug();
  ASSERT_TRUE(program.Await([] { return !UnitConnected; }));
  // Without a link the press must leave no trace, or the starter would come on at the
  // reconnection.
  SetRelay(RELAY_START, 1);
  EXPECT_EQ(RelayMask(), 0);
  program.bench.Plug();
  ASSERT_TRUE(program.AwaitConnection());
  program.Pass(2);
  EXPECT_FALSE(program.IsOn(RELAY_START));
  EXPECT_EQ(RelayMask(), program.bench.Relays()) << "the buttons tell the truth again";

  // The second call asks for the state that is already ordered and must not toggle it off.
  DriveRelay(RELAY_START, true);
  DriveRelay(RELAY_START, true);
  program.Pass(0.2);
  EXPECT_TRUE(program.IsOn(RELAY_START));
  program.Window().close();
  program.Pass(0.2);
  EXPECT_FALSE(program.IsOn(RELAY_START));
}

TEST(Relays, TheEmergencyStopEndsMotorsThatLatch) {
  RelayBench program;
  for (const int relay : {RELAY_START, RELAY_BED_OUT, RELAY_FAN1}) SetRelay(relay, 1), SetRelay(relay, 0);
  program.Pass(1);
  // Starter, fan 1 and bed out: 0x40 + 0x20 + 0x01. The stop has to clear the first and the last.
  ASSERT_EQ(program.bench.Relays(), 0x61);
  program.bench.PressEmergencyStop();
  program.Pass(1);
  EXPECT_EQ(program.bench.Relays(), 0x20) << "the fan cools on";
}

TEST(Relays, AKeyThatIsHeldTogglesOnce) {
  RelayBench program;
  for (int press = 0; press < 4; ++press) {
    // The first press is a new stroke, the other three are marked as repeats.
    program.Key(program.Window(), QEvent::KeyPress, Qt::Key_F3, Qt::ShiftModifier, press > 0);
    program.Pass(0.2);
  }
  EXPECT_EQ(program.Orders(CMD_RELAYS), 1);
}

// On a busy PC Qt does not mark them: only their common time tells a release and a press from a new stroke.
TEST(Relays, RepeatsThatComeUnmarkedNeitherToggleNorInterruptTheStarter) {
  RelayBench program(RelayBench::Console);
  // The events carry this clock instead of the real one. A hold that begins at 1000 presses at
  // 1001, repeats at 1001, 1201 and so on to 1801, and leaves the clock at 2001.
  quint64 time = 1000;
  const auto send = [&](QEvent::Type type, Qt::Key key) {
    QKeyEvent event(type, key, Qt::ShiftModifier);
    event.setTimestamp(time);
    // Goes to the native window, so that Qt passes the key on to the widgets itself.
    QApplication::sendEvent(program.Window().windowHandle(), &event);
  };
  const auto repeatForASecond = [&](Qt::Key key) {
    for (int repeat = 0; repeat < 5; ++repeat, time += 200) {
      // The release and the press share one timestamp, which marks the pair as a repeat.
      send(QEvent::KeyRelease, key);
      send(QEvent::KeyPress, key);
      program.Pass(0.2);
    }
  };
  const auto hold = [&](Qt::Key key) {
    // Moves the clock on, so that this press is not paired with an earlier release.
    ++time;
    send(QEvent::KeyPress, key);
    repeatForASecond(key);
  };
  hold(Qt::Key_F3);
  EXPECT_EQ(program.Orders(CMD_CONS_RELAY), 1);

  hold(Qt::Key_F2);
  EXPECT_TRUE(program.IsOn(RELAY_START));
  // No press follows at the same time, so this is a real release and has to end the starter.
  send(QEvent::KeyRelease, Qt::Key_F2);
  program.Pass(0.5);
  EXPECT_FALSE(program.IsOn(RELAY_START));

  hold(Qt::Key_F2);
  HandleEmergencyStop();
  // The key is still down after the stop, and its repeats must not start the motor again.
  repeatForASecond(Qt::Key_F2);
  EXPECT_FALSE(program.IsOn(RELAY_START));
}

TEST(Relays, OnTimesFansAndNamesFollowTheSettings) {
  // The number in a timer's name is the relay's: timer_5 gives fan 1 five seconds. It is still on
  // after 4.8 s and off after 5.6 s, which makes two orders, one on and one off.
  RelayBench program(RelayBench::Pc, {{"relays", "timer_5", "5"},
                                      {"relays", "timer_4", "1"},
                                      {"enables", "set_air_speed_on_fan1", "1"},
                                      {"enables", "last_air_speed", "40"}});
  SetRelay(RELAY_FAN1, 1);
  program.Pass(4.8);
  EXPECT_EQ(program.bench.Relays(), 0x20);
  // The air speed follows fan 1: the stored 40 while it runs and 0 once it is off.
  EXPECT_NEAR(program.bench.LastValue(CMD_AIR_SPEED_TEST), 40, 0.5);
  program.Pass(0.8);
  EXPECT_EQ(program.bench.Relays(), 0);
  EXPECT_EQ(program.bench.LastValue(CMD_AIR_SPEED_TEST), 0);
  EXPECT_EQ(program.Orders(CMD_RELAYS), 2);

  {
    const TextAnswers answer("Exhaust");
    program.Button(RELAY_FAN2)->findChild<QAction*>("mnRename")->trigger();
    EXPECT_THAT(answer.asked.at(0).prompt.toStdString(), testing::HasSubstr("Fan 2 (4)"));
  }
  // Hides the panel through the menu. The restart then shows that the choice and the new name were
  // stored.
  program.Choose("mnRelays");
  program.Restart();
  EXPECT_EQ(RelayCaption(RELAY_FAN2), "Fan 2\rExhaust");
  EXPECT_EQ(platform::Settings().Get(settingsOwner, "relays", "timer_5"), "0");
  EXPECT_FALSE(program.Window().fraRelay->isVisible());
  const TextAnswers none("");
  program.Button(RELAY_FAN2)->Rename();
  EXPECT_EQ(none.asked.at(0).proposal, "Exhaust");
  // The last argument is the fallback, so getting it back shows that the name is no longer stored.
  EXPECT_EQ(platform::Settings().Get(settingsOwner, "relays", "func_name_4", "gone"), "gone");
}

TEST(Relays, ADamagedFirstFrameTurnsNoFan) {
  // With these settings, fan 1 coming on would send an air speed. A mask misread from the damaged
  // frame would therefore show up as an order in the log.
  RelayBench program(RelayBench::Console,
                     {{"enables", "set_air_speed_on_fan1", "1"}, {"enables", "last_air_speed", "40"}});
  program.bench.CloseInMidFrame();
  ASSERT_TRUE(program.Await([] { return !UnitConnected; }));
  program.bench.faults.damaged = 1;
  ASSERT_TRUE(program.Await([] { return UnitConnected; }));
  program.Pass(5);
  EXPECT_EQ(program.Orders(CMD_AIR_SPEED_TEST), 0);
}

TEST(Relays, TheLiftWarnsWithoutTakingTheBedOutOfTheOperatorsHand) {
  RelayBench program(RelayBench::Console);
  // The warning about blocked rollers is expected for this type of dyno.
  Config.DynoType = DT_CAR_SINGLE_AXLE;
  program.bench.PressRelay(RELAY_LIFT);
  program.Pass(1);
  ASSERT_TRUE(WarningWindowOpen());
  EXPECT_EQ(platform::Get<frmWarning>()->lblWarning->text(), LangText(texts::RollersBlocked));
  platform::Get<frmWarning>()->chkDoNotShow->click();
  EXPECT_FALSE(WarningWindowOpen());
  EXPECT_EQ(platform::Settings().Get(settingsOwner, "enables", "do_not_show_rollers_blocked"), "1");
  // The warning was in front, so the main window is activated again before the button is held.
  program.Front(program.Window());
  QTest::mousePress(program.Button(RELAY_BED_OUT), Qt::LeftButton);
  program.Pass(2);
  EXPECT_TRUE(program.IsOn(RELAY_BED_OUT));
}

TEST(Relays, AUnitWithoutThemHasNoUseForThePanel) {
  WholeProgram program({.model = DEVICE_QV1});
  program.Start();
  ASSERT_TRUE(program.AwaitConnection());
  program.Pass(1);
  // Breaks the link once, since the panel has to stay disabled after a reconnection too.
  program.bench.CloseInMidFrame();
  ASSERT_TRUE(program.Await([] { return !UnitConnected; }));
  ASSERT_TRUE(program.AwaitConnection());
  program.Pass(1);
  EXPECT_EQ(UnitParameterOr(CMD_MODE, TM_INERTIAL), TM_INERTIAL) << "it reports none";
  EXPECT_TRUE(program.Window().fraRelay->isVisible());
  EXPECT_FALSE(program.Window().fraRelay->isEnabled());
}

TEST(WheelBase, TheMotorStopsAtTheTargetAndOnEveryOtherWayOut) {
  for (const auto owner : {RelayBench::Pc, RelayBench::Console}) {
    RelayBench program(owner, {{"enables", "enable_wheel_base", "1"}});
    KeepUnitRunning = true;
    SetupWindow setup;
    program.Pass(1);
    // The bed starts at 2500 mm and the sensor counts from 2000, so the present reading stands for
    // 500 mm. A target of 2550 becomes 550 / 500 = 1.1 times that reading.
    const float volts = EngineControl->ChValue(CH_ANA6) / 500;  // of a millimetre
    const auto driveTo = [&](float target) {
      Config.WheelBaseTarget = (target - 2000) * volts;
      StartWheelBaseDrive();
      program.Pass(1);
      // Bed out lengthens the wheel base and is bit 0, bed in shortens it and is bit 1.
      EXPECT_EQ(program.bench.Relays(), target > program.bench.WheelBase() ? 1 : 2);
    };
    // One target lies above the starting position and the next below it, so both directions are
    // driven.
    for (const float target : {2550.f, 2480.f}) {
      driveTo(target);
      program.Pass(4);
      EXPECT_NEAR(program.bench.WheelBase(), target, 12);
      EXPECT_EQ(program.bench.Relays(), 0);
    }
    // Closing the setup window comes last, as it is not opened again for another drive.
    const std::function<void()> waysOut[] = {
        StopWheelBaseDrive,
        [&] { program.bench.PressEmergencyStop(); },
        [] { EngineControl->ChTimeout(CH_ANA6, 0), UpdateWheelBasePositioning(); },
        [&] { setup.close(); },
    };
    for (const auto& wayOut : waysOut) {
      // Far enough away that the motor is still running when the way out is taken.
      driveTo(2900);
      wayOut();
      program.Pass(0.6);
      EXPECT_EQ(program.bench.Relays(), 0) << &wayOut - waysOut;
      EXPECT_EQ(WheelBaseState(), WHEEL_BASE_IDLE);
    }
  }
}

TEST(WheelBase, TheOppositeDirectionGoesOffFirst) {
  RelayBench program(RelayBench::Pc, {{"enables", "enable_wheel_base", "1"}});
  KeepUnitRunning = true;
  SetupWindow setup;
  program.Pass(1);
  // The bed is moving in when the drive asks for out, so one relay has to go off before the other
  // comes on.
  SetRelay(RELAY_BED_IN, 1);
  program.Pass(0.2);
  const size_t before = program.bench.Log().size();
  Config.WheelBaseTarget = EngineControl->ChValue(CH_ANA6) * 1.5F;
  StartWheelBaseDrive();
  program.Pass(0.5);
  EXPECT_EQ(program.bench.Relays(), 1 << RELAY_BED_OUT);
  // Value 3 has bits 0 and 1 set, which is both directions in one order.
  const auto bothAreOn = [](const auto& order) { return order.key == CMD_RELAYS && int(order.value) == 3; };
  EXPECT_TRUE(std::none_of(program.bench.Log().begin() + long(before), program.bench.Log().end(), bothAreOn));
}

TEST(WheelBase, TheMotorDoesNotStartForATargetThatItsSensorNeverReads) {
  RelayBench program(RelayBench::Pc, {{"enables", "enable_wheel_base", "1"}});
  KeepUnitRunning = true;
  SetupWindow setup;
  const auto starts = [&](float target) {
    Config.WheelBaseTarget = target;
    program.Pass(0.5);
    StartWheelBaseDrive();
    program.Pass(0.5);
    // Read before the stop below, which would clear the mask in any case.
    const bool isOn = program.bench.Relays() != 0;
    StopWheelBaseDrive();
    program.Pass(0.5);
    return isOn;
  };
  EXPECT_FALSE(starts(2630)) << "it reads volts";
  // Now the channel reads millimetres: 2630 is reached at (2630 - 2000) / 200 = 3.15 V.
  EngineControl->GchKey(CH_ANA6, ch_user_scale, 200);
  EngineControl->GchKey(CH_ANA6, ch_user_offset, 2000);
  EXPECT_TRUE(starts(2630));

  // Scaled by a table of points instead.
  EngineControl->GchKey(CH_ANA6, ch_user_scale, 1);
  EngineControl->GchKey(CH_ANA6, ch_user_offset, 0);
  EngineControl->GchKey(CH_ANA6, ch_interpolate, 1);
  const int channel = EngineControl->FindGch(CH_ANA6);
  // These points lie on the same line as before, 2000 + 200 per volt, but the table ends at 2900.
  const std::pair<float, float> points[] = {{0.5F, 2100}, {2.5F, 2500}, {4.5F, 2900}};
  for (int point = 0; point < 3; ++point) {
    EngineControl->VoltageArray(channel, point, points[point].first);
    EngineControl->ValueArray(channel, point, points[point].second);
  }
  EXPECT_TRUE(starts(2630));
  EXPECT_FALSE(starts(2900)) << "it reads nothing beyond, and so would never pass it";
}

}  // namespace
