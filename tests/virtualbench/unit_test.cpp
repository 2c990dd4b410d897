/*
 * Plays the PC to a VirtualBench: commands go in through Receive, Advance moves the bench on by
 * some seconds, and the bytes it returns, or the state of its model and driver, are compared with
 * what is expected. The first tests cover commands, echoes and requested faults, the next one the
 * TCP, serial and UDP links, and the rest the driver who reacts to the PC's orders. The order of
 * calls matters throughout, because each test keeps working on the state that its earlier steps
 * have left.
 */
#include <fcntl.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <QTcpSocket>
#include <QUdpSocket>

#include "platform/wait.h"
#include "shared/bench.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"
#include "tests/virtualbench/orders.h"
#include "virtualbench/bench/virtual_bench.h"

using namespace virtualbench;

namespace {

class UnitModels : public testing::TestWithParam<int> {};
// Range leaves out its end, so the models are 1 to 6.
INSTANTIATE_TEST_SUITE_P(All, UnitModels, testing::Range(1, 7));

TEST_P(UnitModels, StreamsOnlyWhenTold) {
  VirtualBench bench({.model = GetParam()});
  EXPECT_TRUE(bench.Advance(1).isEmpty());
  bench.Receive("S");
  const QByteArray identity = bench.Advance(1);
  EXPECT_TRUE(identity.contains("%QV-") && identity.contains("%V-"));
  bench.Receive("D");
  const QByteArray frame = bench.Advance(1);
  EXPECT_GT(frame.size(), 20);
  bench.Receive("R");
  // One second must hold as many bytes as 50 frames of the size that D gave, so a change of the
  // rate or of the frame length shows here.
  EXPECT_EQ(bench.Advance(1).size(), 50 * frame.size());
  bench.Receive("S");
  // Equality, not contains: a single frame sent after the S would fail it.
  EXPECT_EQ(bench.Advance(1), identity);
}

TEST(Unit, KeepsWhatItIsToldUnlessTheCheckIsWrong) {
  VirtualBench bench({.model = shared::DEVICE_QV5});
  const QByteArray order = OrderBytes(shared::CMD_KP, 2.5);
  bench.Receive(order);
  // The order itself is the expected answer, so the echo has to match byte for byte, check byte
  // included.
  EXPECT_EQ(bench.Advance(0), order);  // its echo
  EXPECT_EQ(bench.Parameter(shared::CMD_KP), 2.5);
  EXPECT_EQ(bench.LastValue(shared::CMD_KP), 2.5);

  QByteArray damaged = OrderBytes(shared::CMD_KP, 7);
  // The check byte was computed before this change and no longer fits. The order must then have no
  // effect at all: no echo, KP still at 2.5, and a log entry that is not good.
  damaged[3] = char(damaged[3] + 1);
  bench.Receive(damaged);
  EXPECT_TRUE(bench.Advance(1).isEmpty());
  EXPECT_EQ(bench.Parameter(shared::CMD_KP), 2.5);
  EXPECT_FALSE(bench.Log().back().good);

  bench.Receive(order.left(2));  // the rest never comes
  // The second lets the unit give up the two bytes. Were they still pending, the & would count as
  // the third byte of that order.
  bench.Advance(1);
  bench.Receive("&");
  EXPECT_TRUE(bench.Advance(0).startsWith('\xFE'));
}

TEST(Unit, MisbehavesOnRequest) {
  VirtualBench bench;
  bench.faults.stubbornKey = shared::CMD_TI;
  Order(bench, shared::CMD_TI, 9);
  EXPECT_EQ(bench.Parameter(shared::CMD_TI), 1);
  // Fetches what is still to be sent, so that the next check for silence concerns the answer to C
  // alone.
  bench.Advance(0);

  bench.faults.answersAfter = 0.5;
  bench.Receive("C");
  EXPECT_TRUE(bench.Advance(0.4).isEmpty());
  // 0.4 s and 0.2 s make 0.6 s, which is past the delay of 0.5 s.
  EXPECT_TRUE(bench.Advance(0.2).startsWith('$'));

  bench.faults.silent = true;
  bench.Receive("RC");
  EXPECT_TRUE(bench.Advance(2).isEmpty());
  bench.faults.silent = false;
  // No order follows the silence, so these bytes show that what came during it was still received.
  EXPECT_FALSE(bench.Advance(0.1).isEmpty());

  // Assigning the whole struct also resets the stubborn key and the delay, so only the loss can
  // explain that TI stays at 1.
  bench.faults = {.lost = 1};
  Order(bench, shared::CMD_TI, 9);
  EXPECT_EQ(bench.Parameter(shared::CMD_TI), 1);
  bench.faults = {};
  Order(bench, shared::CMD_TI, 9);
  Order(bench, shared::CMD_RELAYS, 128);
  bench.Advance(0);
  bench.Restart();
  Order(bench, shared::CMD_THR1, 50);  // nobody is there
  EXPECT_TRUE(bench.Advance(0.2).isEmpty());
  EXPECT_TRUE(bench.Advance(1).startsWith("%QV-"));  // it says who it is, and streams no more
  // One sum checks three values: TI is back from 9 to 1, the 50 for THR1 never arrived and the
  // relays have dropped from 128 to 0.
  EXPECT_EQ(bench.Parameter(shared::CMD_TI) + bench.Parameter(shared::CMD_THR1) + bench.Relays(), 1);
}

TEST(Unit, IsReachedOverTcpAndSerialAndFound) {
  VirtualBench bench;
  const quint16 port = bench.ListenTcp();
  ASSERT_GT(port, 0);
  QTcpSocket socket;
  auto arrives = [&socket] { return platform::WaitUntil([&socket] { return socket.bytesAvailable() > 0; }, 5); };
  socket.connectToHost("127.0.0.1", port);
  ASSERT_TRUE(arrives());
  // Nothing has been sent yet, so connecting alone must bring the identity.
  EXPECT_TRUE(socket.readAll().startsWith("%QV-6"));

  const QString device = bench.OpenSerial();
  // O_NOCTTY keeps the device from becoming the controlling terminal of the test process.
  const int serial = open(qPrintable(device), O_RDWR | O_NOCTTY);
  ASSERT_GE(serial, 0) << qPrintable(device);
  ASSERT_EQ(write(serial, "V", 1), 1);
  ASSERT_TRUE(arrives());  // every link hears the unit
  char answer[100] = {};
  // The device is open without O_NONBLOCK, so read blocks until bytes come. Waiting on the socket
  // first makes a mute unit fail the test instead of hanging it.
  EXPECT_GT(read(serial, answer, sizeof answer), 0);
  EXPECT_TRUE(QByteArray(answer).startsWith("%ver:"));

  // Frames have to be streaming for the link to close in the middle of one.
  bench.Receive("R");
  bench.CloseInMidFrame();
  bench.Advance(0.1);
  EXPECT_TRUE(platform::WaitUntil([&] { return socket.state() == QTcpSocket::UnconnectedState; }, 5));
  bench.Unplug();
  // read gives 0 at the end of file and -1 on an error; either one means that the line is gone.
  EXPECT_LE(read(serial, answer, sizeof answer), 0);
  close(serial);
  // Clears what the old connection left, so that arrives speaks of the new one. The port must
  // still be the same after Plug.
  socket.readAll();
  bench.Plug();
  socket.connectToHost("127.0.0.1", port);
  EXPECT_TRUE(arrives());

  // A PC that searches does not run its events meanwhile.
  ASSERT_TRUE(bench.AnswerDiscovery(18181));
  QUdpSocket search;
  // The length is given because the text holds zero bytes, at the first of which it would
  // otherwise end.
  search.writeDatagram(QByteArray("D4VQ\0\0\0\0", 8), QHostAddress::LocalHost, 18181);
  // waitForReadyRead runs no event loop, so the bench has to answer without the events of this
  // thread.
  ASSERT_TRUE(search.waitForReadyRead(2000));
  char found[4];
  search.readDatagram(found, 4);
  EXPECT_EQ(QByteArray(found, 4), "R4VQ");
}

TEST(OwnDriver, PullsWhenThePcRecordsAndHoldsWhenItBrakes) {
  VirtualBench bench({.ownDriver = true});
  bench.Receive("R");  // a window with live values has opened
  bench.Advance(2);
  EXPECT_FALSE(bench.driver.Busy());
  // Repeating R every 0.5 s, for 15 s in all, is what starts the driver; the single R before it
  // must not.
  for (int tick = 0; tick < 30; ++tick) {
    bench.Receive("R");
    bench.Advance(0.5);
  }
  EXPECT_GT(bench.Now().rollerRpm, 1000);  // pulled through the gear
  EXPECT_FALSE(bench.driver.Accelerates());
  bench.Advance(30);

  Order(bench, shared::CMD_PID_TARGET, 800);
  Order(bench, shared::CMD_MODE, 1);
  bench.Advance(12);
  EXPECT_NEAR(bench.Now().rollerRpm, 800, 10);
  bench.Receive("S");
  bench.Advance(20);
  EXPECT_EQ(bench.Now().rollerRpm, 0);
}

TEST(OwnDriver, WhoWaitsPullsOnceFromALowSpeedInHisGearWheneverTheLightsCome) {
  VirtualBench bench({.ownDriver = true, .driverWaits = true});
  const auto lights = [&bench] { Order(bench, shared::CMD_THR1, 100); };
  for (const double wait : {0.5, 0.5, 30.0}) {  // from rest, while the rollers still spin, and at leisure
    bench.Receive("R");
    bench.Advance(wait / 2);
    bench.Receive("R");  // out of step, as from a busy PC
    bench.Advance(wait / 2);
    EXPECT_FALSE(bench.driver.Accelerates());
    lights();
    double from = 0;  // the engine speed at which he opens the throttle
    // At most 60 s. The goal of 6000 rpm lies below the 6200 at which Driver ends a pull of the
    // default car.
    for (int step = 0; step < 600 && (from == 0 || bench.Now().engineRpm < 6000); ++step) {
      bench.Advance(0.1);
      if (step == 5) lights();  // green
      // A throttle of exactly 1 marks the pull, as Approach uses at most 0.7 and Settle at most
      // 0.6.
      if (from == 0 && bench.model.throttle == 1) from = bench.Now().engineRpm;
      ASSERT_TRUE(from == 0 || bench.model.gear == 3);
    }
    // The driver settles at 1.7 times the idle speed, 1530 rpm for an idle of 900, which is well
    // within 1450 to 1750.
    EXPECT_NEAR(from, 1600, 150) << wait;
    EXPECT_GT(bench.Now().engineRpm, 6000);
    Order(bench, shared::CMD_THR1, 0);
    bench.Receive("S");
    bench.Advance(0.5);
    // The foot brake tells Coast from Stop, as both press the clutch but Stop brakes with 0.4
    // until the rollers stand.
    EXPECT_TRUE(bench.model.clutchPressed && bench.model.footBrake == 0) << "he coasts";
  }
}

// The gauges may stay open, and the start lights be red.
TEST(OwnDriver, WhoWaitsCoastsAsLongAsThePcRecordsAndThenSlowsDown) {
  for (const bool isHeld : {false, true}) {  // a pull, and a step test: its brake keeps the last speed
    SCOPED_TRACE(isHeld);
    VirtualBench bench({.ownDriver = true, .driverWaits = true});
    bench.Receive("R");
    // With the default Rollers and Vehicle, third gear turns the engine 3.05 times per roller
    // turn. 2000 rpm at the rollers are then about 6100 at the engine, just enough to end the loop
    // below.
    if (isHeld) Order(bench, shared::CMD_PID_TARGET, 2000);
    if (isHeld) Order(bench, shared::CMD_MODE, shared::TM_STEADY);
    Order(bench, shared::CMD_THR1, 100);
    for (int step = 0; step < 600 && bench.Now().engineRpm < 6000; ++step) bench.Advance(0.1);
    Order(bench, shared::CMD_THR1, 0);
    for (int repeat = 0; repeat < 20; ++repeat) {
      bench.Receive("R");
      bench.Advance(0.5);
      ASSERT_TRUE(bench.model.clutchPressed && bench.model.footBrake == 0);
    }
    bench.Advance(15);
    // Third gear instead of neutral, at a low engine speed: he is back at the speed from which the
    // next pull begins.
    EXPECT_EQ(bench.model.gear, 3);
    EXPECT_LT(bench.Now().engineRpm, 2000);
  }
}

// For its live values the PC may repeat the order that it repeats while it records.
TEST(OwnDriver, WhoWaitsSlowsDownOnceTheBrakeHoldsHimAfterHisRun) {
  VirtualBench bench({.rollers = {.inertia = 24}, .ownDriver = true, .driverWaits = true});
  bench.Receive("R");
  Order(bench, shared::CMD_PID_TARGET, 1200);
  Order(bench, shared::CMD_MODE, shared::TM_STEADY);
  Order(bench, shared::CMD_THR1, 100);
  bench.Advance(30);
  EXPECT_NEAR(bench.Now().rollerRpm, 1200, 10);
  Order(bench, shared::CMD_THR1, 0);
  Order(bench, shared::CMD_PID_TARGET, 1200);
  for (const int mode : {shared::TM_STEADY, shared::TM_BRAKE, shared::TM_STEADY}) Order(bench, shared::CMD_MODE, mode);
  // R is repeated as in the test before, but here he must not go on coasting for it.
  for (int repeat = 0; repeat < 20; ++repeat) {
    bench.Receive("R");
    bench.Advance(0.5);
  }
  // The roller speed is converted to third gear because the engine says nothing about it while the
  // clutch is pressed. With a ratio of 3.05 the limit is about 656 rpm at the rollers.
  EXPECT_LT(bench.Now().rollerRpm * bench.model.Ratio(3), 2000);
}

TEST(OwnDriver, WhoWaitsKeepsAnOrderUntilTheWindowThatNeedsItIsClosed) {
  VirtualBench bench({.ownDriver = true, .driverWaits = true});
  bench.driver.Cruise(2000);
  bench.Advance(10);
  // The R must not replace the cruise that was ordered directly; only the S further down ends it.
  bench.Receive("R");
  bench.Advance(20);
  EXPECT_NEAR(bench.Now().engineRpm, 2000, 30);
  bench.Receive("S");
  bench.Advance(20);
  EXPECT_EQ(bench.Now().rollerRpm, 0);
}

TEST(OwnDriver, WhoWaitsAtRestForACycleStillPullsAtTheLights) {
  VirtualBench bench({.ownDriver = true, .driverWaits = true});
  // From 0 to 20 km/h within 5 s in first gear. The rollers must still stand after 5 s of
  // recording, so R alone does not start it.
  bench.cycle = {{0, 20, 5, 1}};
  bench.Receive("R");
  bench.Advance(5);
  EXPECT_EQ(bench.Now().rollerRpm, 0);
  Order(bench, shared::CMD_THR1, 100);
  for (int step = 0; step < 600 && bench.Now().engineRpm < 6000; ++step) bench.Advance(0.1);
  EXPECT_GT(bench.Now().engineRpm, 6000);
}

}  // namespace
