/*
 * Checks what the exported functions do for the devices in common: how they treat unknown numbers,
 * name channels, run simulators, write the log, and open and lose ports. The tests with the
 * fixture run on its held clock. The last one needs a process that really ends, so it uses a child
 * process with real time, which reports through its exit code.
 */
#include <QCoreApplication>
#include <QTemporaryDir>

#include "platform/wait.h"
#include "shared/unit_commands.h"
#include "tests/devicelib/devices.h"

namespace devicelib {
namespace {

using Exports = Devices;

TEST_F(Exports, UnknownDevicesAndChannelsAnswerNothing) {
  // 65536 would pass for device 0 if the number were cut to 16 bits.
  for (const int device : {-1, 5, 20, 1 << 16}) {
    char text[] = "kept";
    EXPECT_EQ(COMM_Open_Connection(device, DEV_PORT_SIMULATOR, 0), 0);
    EXPECT_EQ(COMM_Get_Status(device), 0);
    EXPECT_EQ(COMM_Get_Status_txt(device, text), 0);
    EXPECT_EQ(COMM_Get_CH_Name(device, 0, text, text), 0);
    EXPECT_STREQ(text, "kept");
    EXPECT_EQ(COMM_Get_CH_Address(device, 0), nullptr);
  }
  // Device 16 has no channels, so its last channel, -1, has no address either.
  const std::map<int, int> channels = {{3, 6}, {4, 10}, {6, 3}, {7, 32}, {9, 32}, {10, 48}, {13, 10}, {15, 7}, {16, 0}};
  for (const auto& [device, count] : channels) {
    COMM_Open_Connection(device, DEV_PORT_SIMULATOR, 0);
    EXPECT_EQ(COMM_Get_CH_Address(device, count - 1) != nullptr, count > 0) << device;
    for (const int channel : {-32768, -3, count, 32767}) {
      // A huge value is written under twenty-one attribute numbers to channels that do not exist;
      // the reads below must still give 0.
      for (int attribute = -1; attribute < 20; ++attribute)
        COMM_Set_CH_Attr(device, channel, attribute, 1e30f, nullptr);
      EXPECT_EQ(COMM_Get_CH_Address(device, channel), nullptr) << device;
      EXPECT_EQ(Value(device, channel), 0) << device;
      EXPECT_EQ(COMM_Get_CH_Raw(device, channel), 0) << device;
      EXPECT_EQ(COMM_Get_CH_Attr(device, channel, ATTR_SCALE, nullptr), 0) << device;
    }
  }
  EXPECT_EQ(COMM_Set_IP(DEV_MODBUS, "127.0.0.1", 502), -1);
  int16_t flag = 4;
  EXPECT_EQ(COMM_Get_Addr(&flag), &flag);
  EXPECT_EQ(flag, 5);
}

TEST_F(Exports, NamesChannels) {
  char name[channelNameSize], unit[channelUnitSize];
  EXPECT_EQ(COMM_Get_CH_Name(DEV_POWER_SUPPLY, SUPPLY_TEMPERATURE, name, unit), 4);
  // An octal escape ends after three digits, so the C is a letter of its own.
  EXPECT_EQ(std::string(name) + unit, "Temp\272C");
  EXPECT_EQ(COMM_Get_CH_Name(DEV_MOTOR_CONTROLLER, MOTOR_ERPM, name, unit), 10);
  EXPECT_EQ(std::string(name) + unit, "Motor ERPMRPM");
  EXPECT_EQ(COMM_Get_CH_Name(DEV_MOTOR_CONTROLLER, MOTOR_CURRENT, name, nullptr), 13);
  // Channel 10 is one past the last, and no buffer for the name is given.
  EXPECT_EQ(COMM_Get_CH_Name(DEV_MOTOR_CONTROLLER, 10, nullptr, unit), 0);
}

TEST_F(Exports, SimulatorsDeliverIntoSlotsThatStayAndAreClosedForGood) {
  const struct {
    int device, channel;
    float least, most;
  } cases[] = {{DEV_INFRARED3, 0, 30, 31.1f},
               {DEV_GAS_ANALYSER, GAS_CO2, 2.55f, 2.57f},
               {DEV_POWER_SUPPLY, SUPPLY_BUS_VOLTAGE, 300, 310},
               {DEV_MODBUS, 25, 30, 31.1f},
               {DEV_WEATHER2, WEATHER_TEMPERATURE, 25, 37}};
  for (const auto& simulated : cases) {
    SCOPED_TRACE(simulated.device);
    // The address is taken before the device opens and must still be the same after it closes.
    const float* slot = COMM_Get_CH_Address(simulated.device, simulated.channel);
    ASSERT_EQ(COMM_Open_Connection(simulated.device, DEV_PORT_SIMULATOR, 0), 1);
    Pass(3);
    EXPECT_EQ(COMM_Get_Status(simulated.device), DEV_DATA);
    EXPECT_THAT(*slot, testing::AllOf(testing::Ge(simulated.least), testing::Le(simulated.most)));
    COMM_Close_Connection(simulated.device);
    if (simulated.device == DEV_WEATHER2) COMM_Open_Connection(DEV_WEATHER2, DEV_PORT_NONE, 0);
    Pass(3);
    EXPECT_EQ(COMM_Get_Status(simulated.device), DEV_CLOSED);
    EXPECT_EQ(COMM_Get_CH_Address(simulated.device, simulated.channel), slot);
  }
  // These two show -1, not 0, when closed.
  EXPECT_EQ(Value(DEV_INFRARED3), -1);
  EXPECT_EQ(Value(DEV_MODBUS, 7), -1);
}

TEST_F(Exports, LogsTheEcuChannelsOnceASecond) {
  QTemporaryDir folder;
  QFile log(folder.filePath("ecu.log"));
  COMM_Set_Log_File(0, qPrintable(log.fileName()));
  ChannelSlot(DEV_CAN_ECU, 0)->Copy(1.5);
  // Device 5 is unknown, yet reading it writes the log. Calls come every 0.126 s, so the first one
  // at least a second later is the eighth step, at 1.008 s, and then the sixteenth, at 2.016 s.
  for (int call = 0; call < 20; ++call, Pass(0.126)) Value(5);
  ASSERT_TRUE(log.open(QIODevice::ReadOnly));
  // The line holds 48 channels with a decimal comma, and a carriage return alone ends it.
  const QByteArray values = "1,500000 ; " + QByteArray("0,000000 ; ").repeated(47) + "\r";
  EXPECT_EQ(log.readAll().toStdString(), ("0,000 ;" + values + "1,008 ;" + values + "2,016 ;" + values).toStdString());
}

TEST_F(Exports, OpensEachPortAtItsSpeedAndClosesItWhenUnplugged) {
  const struct {
    int device, option;
    speed_t speed;
  } cases[] = {{DEV_INFRARED2, 0, B19200},     {DEV_GAS_ANALYSER, GAS_FRAMED, B19200},
               {DEV_GAS_ANALYSER, 2, B9600},   {DEV_POWER_SUPPLY, 0, B115200},
               {DEV_MODBUS, 0, B9600},         {DEV_PID_UNIT, 0, B115200},
               {DEV_FAN_INVERTER, 0, B19200},  {DEV_MOTOR_CONTROLLER, 0, B115200},
               {DEV_CAN, CAN_SERIAL, B115200}, {DEV_WEATHER1, 0, B9600}};
  for (const auto& serial : cases) {
    for (const bool eventsRun : {true, false}) {
      SCOPED_TRACE(testing::Message() << serial.device << (eventsRun ? " with events" : " in ticks"));
      EXPECT_EQ(COMM_Open_Connection(serial.device, 77, serial.option), 0) << "no such port";
      SerialPeer peer(77);
      ASSERT_NE(COMM_Open_Connection(serial.device, 77, serial.option), 0);
      EXPECT_EQ(peer.Speed(), serial.speed);
      peer.Unplug();
      if (eventsRun) {
        platform::RunEvents();
      } else {
        // Without events the loss shows up when the device is called or polled; the inverter gets
        // a real command, the others -1.
        COMM_Send_Command(serial.device, serial.device == DEV_FAN_INVERTER ? INVERTER_CONTROL : -1, 0);
      }
      if (serial.device == DEV_CAN || !eventsRun) Pass(1);
      EXPECT_EQ(COMM_Get_Status(serial.device), DEV_CLOSED);
    }
  }
}

TEST_F(Exports, AnOpenLinkKeepsItsPort) {
  SerialPeer first(3), second(4);
  ASSERT_EQ(COMM_Open_Connection(DEV_FAN_INVERTER, 3, 0), 1);
  EXPECT_EQ(COMM_Open_Connection(DEV_FAN_INVERTER, 4, 0), 0);
  COMM_Send_Command(DEV_FAN_INVERTER, INVERTER_CONTROL, 1);
  EXPECT_FALSE(first.Received().isEmpty());
  EXPECT_TRUE(second.Received().isEmpty());
}

// The peer lives in the process that ends, so a later exit handler looks at what it was sent last.
void EndWithDevicesOpen(bool endsApplication) {
  static SerialPeer* actuator = new SerialPeer(3);
  // Exit handlers run in reverse order of registration, so this one comes after any added further
  // down. It turns the last frame into the exit code: 0 if its level is 0, else 1.
  std::atexit([] { std::_Exit(actuator->Received().right(9).startsWith(Hex("AA 55 04 00 00")) ? 0 : 1); });
  COMM_Open_Connection(DEV_PID_UNIT, 3, 0);
  COMM_Set_CH_Attr(DEV_PID_UNIT, shared::CMD_MODE, 0, 1, nullptr);
  auto* module = new TcpPeer;
  COMM_Set_IP(DEV_MODBUS_TCP1, TcpPeer::address, module->Port());
  COMM_Open_Connection(DEV_MODBUS_TCP1, DEV_PORT_NETWORK, 0);
  COMM_Open_Connection(DEV_THROTTLE_BOX, DEV_PORT_SIMULATOR, 0);
  // The actuator must have run at level 8A first, or the stop would prove nothing; 2 means that it
  // never did.
  if (!platform::WaitUntil([] { return actuator->Received().startsWith(Hex("AA 55 04 00 8A")); }, 30)) std::_Exit(2);
  if (endsApplication) QCoreApplication::instance()->~QCoreApplication();
  // The handler ends the process first, so the 3 is not seen.
  std::exit(3);
}

TEST(ExportsDeathTest, TheEndOfTheHostStopsTheActuator) {
  // This style starts the program anew for the child instead of only forking, which matters as
  // other threads may be running.
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  EXPECT_EXIT(EndWithDevicesOpen(true), testing::ExitedWithCode(0), "");
  EXPECT_EXIT(EndWithDevicesOpen(false), testing::ExitedWithCode(0), "");
}

}  // namespace
}  // namespace devicelib
