/*
 * Drives a fan inverter, a motor controller, a PID unit and a throttle box through the exported
 * COMM_ calls while a peer plays the hardware. The fixtures for the serial devices own that peer
 * as a member, so the port exists before the constructor body opens the device. A test lets the
 * peer send bytes, passes held time and compares frames and channel values. The box delivers its
 * reports from a thread, so its tests wait in real time.
 */
#include <QDeadlineTimer>
#include <QThread>
#include <future>

#include "shared/unit_commands.h"
#include "tests/devicelib/devices.h"

namespace devicelib {
namespace {

struct Inverter : Devices {
  Inverter() { COMM_Open_Connection(DEV_FAN_INVERTER, 3, 0); }

  // The reading waits within its call, so the answer comes from another thread.
  float Read(int channel, const QByteArray& reply) {
    // The future's destructor waits for the thread, so request is complete once Read returns.
    auto answered = std::async(std::launch::async, [&] {
      request = inverter.Received(30000);
      inverter.Send(reply);
    });
    return Value(DEV_FAN_INVERTER, channel);
  }
  // On a busy machine that thread may miss its 30 ms.
  float ReadPatiently(int channel, const QByteArray& reply) {
    float value = -1;
    for (int tries = 0; tries < 50 && value == -1; ++tries) value = Read(channel, reply);
    return value;
  }

  SerialPeer inverter{3};
  QByteArray request;
};

TEST_F(Inverter, SendsItsFrames) {
  // Four commands give three frames: 2500 travels as 09 C4, and the pairs with 300 and 7 share the
  // second frame as 07 01 2C.
  const std::pair<int, int> commands[] = {{5, 2500}, {0, 300}, {2, 7}, {3, 1}};
  for (const auto& [function, value] : commands) EXPECT_EQ(COMM_Send_Command(DEV_FAN_INVERTER, function, value), 1);
  EXPECT_EQ(inverter.Received(), Hex("01 05 02 09 C4 BF 0F  01 02 03 07 01 2C C9 C2  01 03 01 01 31 88"));
}

TEST_F(Inverter, HoldsNobodyUpButLeavesTheBusToItsAnswer) {
  const double start = platform::Now();
  COMM_Send_Command(DEV_FAN_INVERTER, INVERTER_FREQUENCY, 2500);
  EXPECT_EQ(platform::Now(), start);
  COMM_Send_Command(DEV_FAN_INVERTER, INVERTER_FREQUENCY, 0);
  // The second frame has to wait until 30 ms after the first, and closing waits as long again,
  // hence 0.06 s in total.
  EXPECT_NEAR(platform::Now() - start, 0.03, 1e-6);
  COMM_Close_Connection(DEV_FAN_INVERTER);
  EXPECT_NEAR(platform::Now() - start, 0.06, 1e-6);
}

TEST_F(Inverter, ReadsOnlyTheAnswerToItsRequest) {
  const QByteArray good = Hex("01 04 03 00 01 F4 F0 59");
  // In turn: a wrong last CRC byte, a cut frame, a flood, a length of FF, another address and
  // another function.
  for (const QByteArray& bad :
       {good.chopped(1) + "x", good.first(6), QByteArray(3000, 1), Hex("01 04 FF 00 01 F4 F0 59"),
        peers::WithCrc(Hex("02 04 03 00 01 F4")), peers::WithCrc(Hex("01 03 03 00 01 F4"))}) {
    EXPECT_EQ(Read(0, bad), -1);
  }
  float value = -1;
  for (int tries = 0; tries < 50 && value == -1; ++tries) {
    inverter.Send(Hex("01 05 02 09 C4 BF 0F"));  // an acknowledgement that nobody has read
    value = Read(0, good);
  }
  EXPECT_EQ(value, 500);
  EXPECT_EQ(request, peers::WithCrc(Hex("01 04 01 00")));
  EXPECT_EQ(ReadPatiently(InverterParameterChannel(200), peers::WithCrc(Hex("01 01 02 C8 2A"))), 42);
  EXPECT_EQ(request, peers::WithCrc(Hex("01 01 01 C8")));
  EXPECT_EQ(Read(InverterParameterChannel(7), peers::WithCrc(Hex("01 01 02 C8 2A"))), -1);
}

struct Motor : Devices {
  Motor() { COMM_Open_Connection(DEV_MOTOR_CONTROLLER, 3, 0); }
  static QByteArray Values(int32_t erpm, int size = 59) {
    // The fields take 58 bytes, so the usual size of 59 adds one filler byte. They arrive scaled:
    // 01C2 is 450 and reads 45, 3A98 is 15000 and reads 1.5.
    const QByteArray payload = Hex("04 01C2 FF9C 00000BB8 FFFFFC18 0000000000000000 01F4") + peers::HighFirst(erpm) +
                               Hex("01E6 00003A98") + QByteArray(20, 2) + Hex("FD 002625A0");
    return peers::MotorPacket(payload.leftJustified(size, 3, true));
  }
  void Says(const QByteArray& bytes) {
    controller.Send(bytes);
    Pass(0.015);
  }

  SerialPeer controller{3};
};

TEST_F(Motor, AsksDecodesAndDrives) {
  EXPECT_EQ(COMM_Send_Command(DEV_MOTOR_CONTROLLER, MOTOR_DUTY, 500), 10);
  // The reply is split over two ticks, and its first 30 bytes must be kept until the rest arrives.
  Says(Values(12000).first(30));
  EXPECT_EQ(controller.Received(), Hex("02 05 05 00 00 C3 50 3A A5 03  02 01 04 40 84 03"));
  Says(Values(12000).sliced(30));
  ExpectValues(DEV_MOTOR_CONTROLLER, {-3, 12000, -10, 30, -10, 50, 48.6, 45, 1.5, 2.5});

  Says(Values(1, 66) + Values(2, 58) + Values(3).replace(5, 1, "x") + peers::MotorPacket(QByteArray(60, 5)));
  EXPECT_EQ(Value(DEV_MOTOR_CONTROLLER, MOTOR_ERPM), 12000);

  // Bytes that form no packet do not count as data, so after 70 ticks of 15 ms, 1.05 s, the values
  // fall to 0.
  for (int tick = 0; tick < 70; ++tick) Says(Hex("55 AA"));
  EXPECT_EQ(COMM_Get_Status(DEV_MOTOR_CONTROLLER), DEV_NO_DATA);
  EXPECT_EQ(Value(DEV_MOTOR_CONTROLLER, MOTOR_ERPM), 0);
  Set(DEV_MOTOR_CONTROLLER, MOTOR_ERPM, {{ATTR_SCALE, 0.5}});
  Says(Values(-8000, 65));
  EXPECT_EQ(COMM_Get_Status(DEV_MOTOR_CONTROLLER), DEV_DATA);
  EXPECT_EQ(Value(DEV_MOTOR_CONTROLLER, MOTOR_ERPM), -4000);
}

TEST_F(Motor, TakesThePacketAfterNonsense) {
  int erpm = 0;
  for (const QByteArray& nonsense : Nonsense(Values(9))) {
    Says(nonsense + Values(++erpm));
    EXPECT_EQ(Value(DEV_MOTOR_CONTROLLER, MOTOR_ERPM), erpm);
  }
}

struct Pid : Devices {
  Pid() { COMM_Open_Connection(DEV_PID_UNIT, 3, 0); }
  // The unit holds the addresses of measured and setpoint, so it must be closed before these
  // members go.
  ~Pid() override { COMM_Close_Connection(DEV_PID_UNIT); }
  static void Put(int attribute, float value, float* address = nullptr) {
    COMM_Set_CH_Attr(DEV_PID_UNIT, attribute, 0, value, address);
  }
  int NextLevel() {
    Pass(0.02);
    const QByteArray frame = actuator.Received();
    // Exactly one frame of nine bytes counts; silence or two frames in one tick give -1.
    return frame.size() == 9 ? ByteAt(frame, 4) : -1;
  }

  SerialPeer actuator{3};
  float measured = 2100, setpoint = 2000;
};

TEST_F(Pid, ControlsAroundTheMidpoint) {
  EXPECT_EQ(NextLevel(), 0);
  Put(shared::CMD_MODE, 1.9f);
  Pass(0.02);
  EXPECT_EQ(actuator.Received(), Hex("AA 55 04 00 8A 01 00 00 8E"));

  Put(PID_MEASURED_ADDRESS, 0, &measured);
  Put(PID_SETPOINT_ADDRESS, 0, &setpoint);
  Put(shared::CMD_KP, 20);
  // The deviation of 100 times 20 runs past the range and is held at 255. In the other direction
  // the running unit stops at 1.
  EXPECT_EQ(NextLevel(), 255);
  measured = 1000;
  EXPECT_EQ(NextLevel(), 1);
  measured = 2000;
  Put(shared::CMD_KP, 0.5);
  Put(PID_INTEGRAL, 500);
  // The integral adds 63.5 to the midpoint of 128; the frame carries the whole part, PID_OUTPUT
  // the full 191.5.
  EXPECT_EQ(NextLevel(), 191);
  EXPECT_EQ(COMM_Get_CH_Attr(DEV_PID_UNIT, PID_OUTPUT, 0, nullptr), 191.5);
  Put(shared::CMD_MODE, 4);
  Put(shared::CMD_TI, 0);
  EXPECT_EQ(NextLevel(), 191);
  Put(shared::CMD_MODE, 1);
  EXPECT_EQ(NextLevel(), 128);
  measured = NAN;
  EXPECT_EQ(NextLevel(), 0);
}

TEST_F(Pid, RampsHoldsOffAndStopsWhenClosed) {
  Put(PID_SETPOINT_ADDRESS, 0, &setpoint);
  Put(shared::CMD_MIN_RPM, 1000);
  Put(shared::CMD_MAX_RPM, 2003);
  Put(shared::CMD_MODE, 2);
  // The unit moves the setpoint through its address, from 2000 up to the limit of 2003 and no
  // further. A maximum of 0 sets no limit, so the next frame takes it to 2005.
  for (const int level : {136, 135, 135}) EXPECT_EQ(NextLevel(), level);
  EXPECT_EQ(setpoint, 2003);
  Put(shared::CMD_MAX_RPM, 0);
  NextLevel();
  EXPECT_EQ(setpoint, 2005);
  Put(shared::CMD_MAX_RPM, 2003);

  COMM_Send_Command(DEV_PID_UNIT, PID_HOLD_OFF, 0);
  for (int frame = 0; frame < 40; ++frame) ASSERT_EQ(NextLevel(), 0);
  EXPECT_EQ(NextLevel(), 135);
  COMM_Close_Connection(DEV_PID_UNIT);
  // Closing sends one last frame of level 0, then the line is silent.
  EXPECT_EQ(NextLevel(), 0);
  EXPECT_EQ(NextLevel(), -1);
}

struct Box : Devices {
  // Its thread does not go by the held clock.
  static bool Soon(const std::function<bool()>& done) {
    for (const QDeadlineTimer end(30000); !done() && !end.hasExpired();) QThread::msleep(1);
    return done();
  }
};

TEST_F(Box, TurnsReportsIntoValuesThatFallWhenItIsUnplugged) {
  peers::HidPeer box;
  ASSERT_EQ(COMM_Open_Connection(DEV_THROTTLE_BOX, 1, 0), 1);
  EXPECT_EQ(COMM_Get_Status(DEV_THROTTLE_BOX), DEV_NO_DATA);
  Set(DEV_THROTTLE_BOX, BOX_LEVER1, {{ATTR_SCALE, 0.4f}, {ATTR_STEP, 5}});
  Set(DEV_THROTTLE_BOX, BOX_LEVER2, {{ATTR_OFFSET, 10}});
  // Reports of 1, 4 and 9 bytes are dropped. In the last one lever 1 counts down from 255: 255 -
  // 20 = 235, times 0.4 is 94, and the step of 5 makes it 90. Lever 2 gives 255 - 240 + 10 = 25.
  for (const char* report : {"00", "00 00 00 00", "00 00 00 00 00 00 00 00 00", "14 F0 00 C5 00"})
    box.Send(Hex(report));
  ASSERT_TRUE(Soon([] { return COMM_Get_Status(DEV_THROTTLE_BOX) == DEV_DATA; }));
  ExpectValues(DEV_THROTTLE_BOX, {90, 25, 0, 90, 1, 0, 5});
  EXPECT_EQ(COMM_Get_CH_Raw(DEV_THROTTLE_BOX, BOX_LEVER2), 0xF0);
  box.Send(Hex("00 FF 00 07 01"));
  ASSERT_TRUE(Soon([] { return Value(DEV_THROTTLE_BOX, BOX_KEYS) == 7; }));
  ExpectValues(DEV_THROTTLE_BOX, {100, 10, 0, 0, 0, 1, 7});

  const shared::ValueSlot* throttle = ChannelSlot(DEV_THROTTLE_BOX, BOX_LEVER1);
  box.Unplug();
  ASSERT_TRUE(Soon([] { return COMM_Get_Status(DEV_THROTTLE_BOX) == DEV_CLOSED; }));
  EXPECT_EQ(throttle->Load(), 0);
  int16_t fresh = 7;
  EXPECT_EQ(COMM_Get_CH_Value(DEV_THROTTLE_BOX, BOX_LEVER1, &fresh), 0);
  EXPECT_EQ(fresh, 7);
}

TEST_F(Box, ClosesWhileAReadIsPendingAndSimulates) {
  peers::HidPeer box;
  EXPECT_EQ(COMM_Open_Connection(DEV_THROTTLE_BOX, DEV_PORT_NONE, 0), 0);
  ASSERT_EQ(COMM_Open_Connection(DEV_THROTTLE_BOX, 1, 0), 1);
  ASSERT_EQ(COMM_Open_Connection(DEV_THROTTLE_BOX, DEV_PORT_SIMULATOR, 0), 1);
  // Opening the simulator releases the box although a read on it is still waiting.
  EXPECT_FALSE(box.Send(Hex("00"))) << "the box was let go";
  ASSERT_TRUE(Soon([] { return COMM_Get_Status(DEV_THROTTLE_BOX) == DEV_DATA; }));
  const shared::ValueSlot* lever = ChannelSlot(DEV_THROTTLE_BOX, BOX_LEVER2);
  EXPECT_NEAR(lever->Load(), 20, 21);
  COMM_Close_Connection(DEV_THROTTLE_BOX);
  EXPECT_EQ(lever->Load(), 0);
  EXPECT_EQ(ChannelSlot(DEV_THROTTLE_BOX, BOX_LEVER2), nullptr);
}

}  // namespace
}  // namespace devicelib
